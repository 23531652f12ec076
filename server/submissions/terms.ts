import { eq, sql } from 'drizzle-orm';
import type { ProposalDeposit } from '../../contract/projects.ts';
import type { Instant } from '../../contract/shared.ts';
import type { EntryRow } from '../calendar/entries.ts';
import type { Database } from '../database/connect.ts';
import { artistSettings } from '../database/schema/artists.ts';
import { calendarEntries } from '../database/schema/calendar.ts';

/** The artist's current terms. Each proposal keeps a copy, so later changes don't affect it. */
export async function termsOf(tx: Database, artistId: string, priceCents = Infinity) {
  const [{ depositCents, ...terms }] = await tx
    .select({
      depositCents: artistSettings.depositCents,
      depositDueHours: artistSettings.depositDueHours,
      releaseUnpaid: artistSettings.releaseUnpaidSlot,
      cancellationHours: artistSettings.cancellationHours,
    })
    .from(artistSettings)
    .where(eq(artistSettings.artistId, artistId));
  return { ...terms, depositCents: Math.min(depositCents, priceCents) };
}

/**
 * How clients pay. Always read from the current settings, even for older proposals: a former link may have been
 * wrong, or its account closed.
 */
export const WHERE_TO_PAY = {
  // Only http(s) links, because clients open them: a `javascript:` URL would run in their session.
  paymentLink: sql<string | null>`substring(${artistSettings.paymentLink} FROM '(?i)^https?://.*')`,
  methods: artistSettings.paymentMethods,
  note: artistSettings.paymentNote,
};
export type WhereToPay = Omit<ProposalDeposit, 'amountCents'>;

/**
 * Returns when an appointment's deposit is due, and whether the date is lost without it. If it's only due at the
 * appointment or later, it is settled in person, and the date can't be lost.
 */
export function deadlineOf({
  startsAt,
  depositDueAt,
  depositRelease,
}: Pick<EntryRow, 'startsAt' | 'depositDueAt' | 'depositRelease'>) {
  return depositDueAt && depositDueAt >= startsAt
    ? { dueAt: startsAt, released: false }
    : { dueAt: depositDueAt, released: depositDueAt !== null && depositRelease };
}

/** Deadline after which the date is released if the deposit hasn't been paid. Undefined if it is never released. */
export function lossOf(entry: Parameters<typeof deadlineOf>[0]): Instant | undefined {
  const { dueAt, released } = deadlineOf(entry);
  return (released && dueAt) || undefined;
}

const { startsAt, depositDueAt, depositRelease } = calendarEntries;

/** `lossOf` in SQL. */
export const LOST_AT = sql`CASE WHEN ${depositRelease} AND ${depositDueAt} < ${startsAt} THEN ${depositDueAt} END`;
