import { and, eq, inArray, isNull, not, notInArray, or } from 'drizzle-orm';
import { PERSON } from '../../auth/person.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { alertRules } from '../../database/schema/alerts.ts';
import { profileClaims, waitlistEntries } from '../../database/schema/artists.ts';
import { calendarEntries, openSlotClaims } from '../../database/schema/calendar.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { studioMembers } from '../../database/schema/studios.ts';

/** Tables that allow each email address only once per `place`. */
const ONCE_EACH = [
  { table: waitlistEntries, place: waitlistEntries.artistId },
  { table: openSlotClaims, place: openSlotClaims.openSlotId },
  { table: profileClaims, place: profileClaims.unclaimedSlug },
  { table: studioMembers, place: studioMembers.studioId },
];

/**
 * Moves the account's records, such as appointments, projects and alerts, to its new email address. Records that merely
 * mention the old address stay, as it may belong to somebody else by now.
 */
export async function moveToNewEmail(tx: Database, userId: string, newEmail: string): Promise<void> {
  const [{ email, emailProven }] = await tx
    .select({ email: users.email, emailProven: PERSON.emailProven })
    .from(users)
    .where(eq(users.id, userId));
  // If the old address was never verified, projects that were sent from it as a guest may be a stranger's.
  const isOwn = and(eq(projects.ownerId, userId), emailProven ? undefined : not(projects.sentAsGuest));
  const replies = tx
    .select({ id: submissions.id })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .where(isOwn);
  const { submissionId, clientEmail } = calendarEntries;
  // Appointments that artists entered with a verified address also belong to the account.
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
    // Skip a `place` that already has an entry with the new address.
    const taken = tx.select({ place }).from(table).where(eq(table.email, newEmail));
    await tx
      .update(table)
      .set({ email: newEmail })
      .where(and(eq(table.userId, userId), eq(table.email, email), notInArray(place, taken)));
  }
}
