import { and, eq, inArray } from 'drizzle-orm';
import type { EntryRow } from '../calendar/entries.ts';
import type { Database } from '../database/connect.ts';
import { artistSettings } from '../database/schema/artists.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { proposals, submissions } from '../database/schema/projects.ts';
import type { Owner } from './exchange.ts';

/** What the artist asks for today. A proposal keeps it, whatever the settings say later, but for where to pay. */
export async function termsOf(tx: Database, artistId: string, priceCents = Infinity) {
  const [{ paymentLink, depositCents, ...terms }] = await tx
    .select({
      depositCents: artistSettings.depositCents,
      depositDueHours: artistSettings.depositDueHours,
      releaseUnpaid: artistSettings.releaseUnpaidSlot,
      paymentLink: artistSettings.paymentLink,
      paymentMethods: artistSettings.paymentMethods,
      paymentNote: artistSettings.paymentNote,
      cancellationHours: artistSettings.cancellationHours,
    })
    .from(artistSettings)
    .where(eq(artistSettings.artistId, artistId));
  // Clients open it: anything but a web address could run in their session.
  const link = paymentLink && /^https?:\/\//i.test(paymentLink) ? paymentLink : null;
  return { ...terms, depositCents: Math.min(depositCents, priceCents), paymentLink: link };
}

/** Clients who have been asked already pay where the artist says now, too: a link may have been wrong, or its account closed. */
export async function updateWhereToPay(tx: Database, { id, userId }: Owner): Promise<void> {
  const { paymentLink, paymentMethods, paymentNote } = await termsOf(tx, id);
  const asked = tx.select({ id: submissions.id }).from(submissions).where(eq(submissions.artistId, id));
  await tx
    .update(proposals)
    .set({ paymentLink, paymentMethods, paymentNote })
    .where(inArray(proposals.submissionId, asked));
  await tx
    .update(calendarEntries)
    .set({ depositLink: paymentLink })
    .where(and(eq(calendarEntries.personId, userId), eq(calendarEntries.depositState, 'DUE')));
}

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
