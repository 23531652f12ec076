import { eq, sql } from 'drizzle-orm';
import type { ProposalDeposit } from '../../contract/projects.ts';
import type { Instant } from '../../contract/shared.ts';
import type { EntryRow } from '../calendar/entries.ts';
import type { Database } from '../database/connect.ts';
import { artistSettings } from '../database/schema/artists.ts';

/** What the artist asks for today. A proposal keeps it, whatever the settings say later. */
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

/** Where clients pay, as the artist says now, whenever they were asked: a link may have been wrong, or its account closed. */
export const WHERE_TO_PAY = {
  // Clients open it: anything but a web address could run in their session.
  paymentLink: sql<string | null>`substring(${artistSettings.paymentLink} FROM '(?i)^https?://.*')`,
  methods: artistSettings.paymentMethods,
  note: artistSettings.paymentNote,
};
export type WhereToPay = Omit<ProposalDeposit, 'amountCents'>;

/**
 * Until when the deposit of an appointment is to be paid, and whether the date is lost without it. What is still
 * unpaid when the client sits there is settled in person, and costs nobody the date, nor another one to which it moves.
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

/** When the date is lost unless its deposit has come. */
export function lossOf(entry: Parameters<typeof deadlineOf>[0]): Instant | undefined {
  const { dueAt, released } = deadlineOf(entry);
  return (released && dueAt) || undefined;
}
