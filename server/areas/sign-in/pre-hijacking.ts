/**
 * Anybody can sign up with an email address that isn't theirs. A person who later proves access to the mailbox is the
 * owner, so everything that could still give a stranger access or money is removed. The rest stays, because most of
 * these people created the account themselves.
 */
import { and, eq, isNotNull, or, sql } from 'drizzle-orm';
import { endSessions } from '../../auth/sessions.ts';
import { isoNow } from '../../base/clock.ts';
import { endCalendarLink, newCalendarKey } from '../../calendar/outside-calendars.ts';
import type { Database } from '../../database/connect.ts';
import { pushDevices, users } from '../../database/schema/accounts.ts';
import { artists, artistSettings } from '../../database/schema/artists.ts';
import { calendarLinks } from '../../database/schema/calendar.ts';
import { projects } from '../../database/schema/projects.ts';
import { studioMembers, studios } from '../../database/schema/studios.ts';
import { enqueueMail } from '../../outbox/enqueue.ts';
import type { Owner } from '../../submissions/locked-submission.ts';
import { ANOTHER_KEY } from '../../submissions/project-access.ts';
import { isOpenStudio } from '../../workplaces/members.ts';
import { killLinks } from './links.ts';

/**
 * Verifies the account's email address and closes every other way in. Does nothing if the address was already verified.
 */
export async function revokeUnverifiedAccess(tx: Database, userId: string): Promise<void> {
  const [account] = await tx.select().from(users).where(eq(users.id, userId)).for('update');
  if (account.emailProvenAt) return;
  await endSessions(tx, userId);
  await tx.delete(pushDevices).where(eq(pushDevices.userId, userId));
  await killLinks(tx, userId);
  await tx
    .update(users)
    .set({ passwordHash: null, googleSubject: null, emailProvenAt: isoNow() })
    .where(eq(users.id, userId));

  // A project's token opens it without the account, even once it is sent. Only drafts get a new token, so that links in
  // the owner's mails keep working.
  await tx
    .update(projects)
    .set({ publicToken: ANOTHER_KEY })
    .where(and(eq(projects.ownerId, userId), eq(projects.status, 'DRAFT')));

  const [artist] = await tx
    .select({ id: artists.id, userId: artists.userId, publicEmail: artists.publicEmail })
    .from(artists)
    .where(eq(artists.userId, userId));
  const team = await foundedTeam(tx, userId);
  const data = {
    calendars: artist !== undefined && (await closeCalendars(tx, artist)),
    payment: artist !== undefined && (await forgetPayment(tx, artist)),
    contact: artist?.publicEmail === account.email ? null : (artist?.publicEmail ?? null),
    team: team.map(({ email }) => email),
    studioId: team.at(0)?.studioId ?? null,
  };
  const isWorthAMail = data.calendars || data.payment || data.contact || team.length;
  if (isWorthAMail) await enqueueMail(tx, { template: 'strangers-out', to: { userId }, data });
}

/**
 * Unlinks external calendars and replaces the key of the calendar feed. Returns whether there was anything to close.
 */
async function closeCalendars(tx: Database, artist: Owner): Promise<boolean> {
  await endCalendarLink(tx, artist);
  const closed = await tx
    .update(calendarLinks)
    .set({ feedKey: newCalendarKey() })
    .where(eq(calendarLinks.artistId, artist.id))
    .returning({ artistId: calendarLinks.artistId });
  return closed.length > 0;
}

/** Deletes the payment details for deposits. Returns whether there were any. */
async function forgetPayment(tx: Database, artist: Owner): Promise<boolean> {
  const { artistId, paymentLink, paymentNote } = artistSettings;
  const forgotten = await tx
    .update(artistSettings)
    .set({ paymentLink: null, paymentNote: null })
    .where(and(eq(artistId, artist.id), or(isNotNull(paymentLink), isNotNull(paymentNote))))
    .returning({ artistId });
  return forgotten.length > 0;
}

/**
 * Members and invited people of the studios that the account has founded. They aren't removed, because it may be a real
 * team.
 */
function foundedTeam(tx: Database, userId: string) {
  return tx
    .select({ email: studioMembers.email, studioId: studios.id })
    .from(studios)
    .innerJoin(studioMembers, eq(studioMembers.studioId, studios.id))
    .where(
      and(
        eq(studios.createdBy, userId),
        isOpenStudio,
        sql`${studioMembers.userId} IS DISTINCT FROM ${userId}`,
      ),
    )
    .orderBy(studios.createdAt, studioMembers.invitedAt);
}
