import { and, eq, inArray, isNull, not, notInArray, or } from 'drizzle-orm';
import { PERSON } from '../../auth/person.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { alertRules } from '../../database/schema/alerts.ts';
import { profileClaims, waitlistEntries } from '../../database/schema/artists.ts';
import { calendarEntries, openSlotClaims } from '../../database/schema/calendar.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { studioMembers } from '../../database/schema/studios.ts';

/** Where an address stands once in each place. */
const ONCE_EACH = [
  { table: waitlistEntries, place: waitlistEntries.artistId },
  { table: openSlotClaims, place: openSlotClaims.openSlotId },
  { table: profileClaims, place: profileClaims.unclaimedSlug },
  { table: studioMembers, place: studioMembers.studioId },
];

/**
 * Takes along what the account has left with its address, before it moves to another one. What only names the old
 * address stays there: it may be somebody else's by now.
 */
export async function takeAlong(tx: Database, userId: string, newEmail: string): Promise<void> {
  const [{ email, emailProven }] = await tx
    .select({ email: users.email, emailProven: PERSON.emailProven })
    .from(users)
    .where(eq(users.id, userId));
  // What a guest has sent from an address that was never shown to be the account's may be a stranger's.
  const isOwn = and(eq(projects.ownerId, userId), emailProven ? undefined : not(projects.sentAsGuest));
  const replies = tx
    .select({ id: submissions.id })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .where(isOwn);
  const { submissionId, clientEmail } = calendarEntries;
  // Appointments that artists have written down with a proven address are the account's, too.
  const isTyped = emailProven ? isNull(submissionId) : undefined;
  await tx
    .update(calendarEntries)
    .set({ clientEmail: newEmail })
    .where(and(or(inArray(submissionId, replies), isTyped), eq(clientEmail, email)));
  await tx
    .update(projects)
    .set({ contactEmail: newEmail })
    .where(and(isOwn, eq(projects.contactEmail, email)));
  if (emailProven) {
    const { target } = alertRules;
    const taken = tx.select({ target }).from(alertRules).where(eq(alertRules.email, newEmail));
    await tx
      .update(alertRules)
      .set({ email: newEmail })
      .where(and(eq(alertRules.email, email), notInArray(target, taken)));
  }
  for (const { table, place } of ONCE_EACH) {
    // What already waits there with the new address keeps its place.
    const taken = tx.select({ place }).from(table).where(eq(table.email, newEmail));
    await tx
      .update(table)
      .set({ email: newEmail })
      .where(and(eq(table.userId, userId), eq(table.email, email), notInArray(place, taken)));
  }
}
