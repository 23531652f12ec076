import { and, desc, eq, gt, isNull, or, sql } from 'drizzle-orm';
import type { FastifyRequest } from 'fastify';
import type { InviteBody } from '../../../../contract/studio-team.ts';
import type { StudioRole } from '../../../../contract/studios.ts';
import { isInCharge, isToAccept } from '../../../../src/app/domain/studios/team-rules.ts';
import type { Member } from '../../../auth/access.ts';
import type { Person } from '../../../auth/person.ts';
import { linkHash, linkToken } from '../../../auth/tokens.ts';
import { isoNow } from '../../../base/clock.ts';
import { emailAddress } from '../../../base/email-address.ts';
import { HttpError } from '../../../base/errors.ts';
import type { RateLimit } from '../../../base/rate-limits.ts';
import type { Database } from '../../../database/connect.ts';
import { isAnyOf } from '../../../database/is-any-of.ts';
import { outbox, users } from '../../../database/schema/accounts.ts';
import { studioGuests, studioMembers, studios } from '../../../database/schema/studios.ts';
import { cancelQueued, enqueueMail, type Recipient } from '../../../outbox/enqueue.ts';
import { relocateAfterReturning } from '../../../submissions/appointments/relocations.ts';
import { changeWorkplaces } from '../../../submissions/appointments/workplace-changes.ts';
import { lockStudio } from '../../../workplaces/lock.ts';
import { isOpenStudio } from '../../../workplaces/members.ts';
import { joinNamedStudio } from '../../artist-work/own-profile.ts';
import { acceptApproval, INVITATION_LIFE, memberAskedBy } from './member-approvals.ts';

export const invitationCause = (memberId: string) => `invitation ${memberId}`;

/** Rate limits invitations, because anybody can create an account and send them to any email address. */
export async function rateLimitInvitation(
  rateLimit: RateLimit,
  request: FastifyRequest,
  email: string,
): Promise<void> {
  await rateLimit('mailToStranger', request, email);
  await rateLimit('invitation', request);
  if (!request.user.emailProven) await rateLimit('unprovenInvitation', request);
}

/**
 * Rate limits a change that sends a new invitation to a person who hasn't joined yet. A change to a lesser
 * role sends none, so it isn't limited.
 */
export async function rateLimitReinvite(
  db: Database,
  rateLimit: RateLimit,
  request: FastifyRequest,
  memberId: string,
  newRole?: StudioRole,
): Promise<void> {
  const { id, studioId, status, email, role } = studioMembers;
  const isInvited = and(eq(studioId, request.member.studioId), eq(id, memberId), eq(status, 'INVITED'));
  const [invited] = await db.select({ email, role }).from(studioMembers).where(isInvited);
  if (!invited || (newRole && !isToAccept(invited.role, newRole))) return;
  await rateLimitInvitation(rateLimit, request, invited.email);
}

/**
 * Invites a person by email and returns the member's id. If they were invited before, only the new link
 * works. The email lists all stays planned for this guest.
 */
export function invite(
  db: Database,
  { studioId, role: rank }: Member,
  inviter: Person,
  { name, role, email: typed }: Omit<InviteBody, 'role'> & { role: StudioRole },
): Promise<string> {
  const email = emailAddress(typed);
  return db.transaction(async (tx) => {
    const studio = await lockStudio(tx, studioId);
    const known = await tx
      .select({ status: studioMembers.status, role: studioMembers.role })
      .from(studioMembers)
      .leftJoin(users, eq(users.id, studioMembers.userId))
      .where(
        and(eq(studioMembers.studioId, studioId), or(eq(studioMembers.email, email), eq(users.email, email))),
      );
    if (known.some(({ status }) => status === 'ACTIVE')) throw new HttpError('ALREADY_MEMBER');
    if (!known.every((pending) => isInCharge(rank, pending))) throw new HttpError('FORBIDDEN');

    const { token, hash } = linkToken();
    const invitation = {
      name,
      role,
      inviteHash: hash,
      invitedAt: isoNow(),
      inviteExpiresAt: isoNow(INVITATION_LIFE),
    };
    const [invited] = await tx
      .insert(studioMembers)
      .values({ ...invitation, studioId, email, status: 'INVITED' })
      .onConflictDoUpdate({
        target: [studioMembers.studioId, studioMembers.email],
        set: invitation,
        // The person may just have joined.
        setWhere: eq(studioMembers.status, 'INVITED'),
      })
      .returning({ id: studioMembers.id });
    if (!invited) throw new HttpError('ALREADY_MEMBER');
    const stays = await comeBackToStays(tx, { studioId, email, memberId: invited.id });
    const cause = invitationCause(invited.id);
    await cancelQueued(tx, cause);
    await enqueueMail(tx, {
      template: 'invitation',
      cause,
      to: { email, locale: await languageOf(tx, email, inviter) },
      data: {
        token,
        studio: studio.name,
        inviter: inviter.name,
        isArtist: role === 'ARTIST' || role === 'GUEST',
        mayTattoo: role !== 'RECEPTION' || stays.length > 0,
        replaces: known.length ? 'INVITATION' : undefined,
        // Name the role next to the dates. Otherwise the email would read as if they were invited only as a
        // guest.
        role: stays.length && role !== 'GUEST' ? role : undefined,
        stay: stays.map((stay) => ({ ...stay, zone: studio.timezone })),
      },
    });
    return invited.id;
  });
}

/**
 * Assigns the stays planned for this email address to the member, including those from before a guest was
 * removed from the team. Returns the stays that aren't over.
 */
async function comeBackToStays(
  tx: Database,
  { studioId, email, memberId }: Readonly<Record<'studioId' | 'email' | 'memberId', string>>,
) {
  const guest = studioGuests;
  await tx
    .update(guest)
    .set({ memberId, expected: true })
    .where(and(eq(guest.studioId, studioId), eq(guest.email, email), isNull(guest.memberId)));
  return tx
    .select({ startsAt: guest.startsAt, endsAt: guest.endsAt })
    .from(guest)
    .where(and(eq(guest.memberId, memberId), gt(guest.endsAt, sql`now()`)))
    .orderBy(guest.startsAt);
}

/** The language of the account with this email address, or else the inviter's. */
async function languageOf(tx: Database, email: string, inviter: Person) {
  const [account] = await tx.select({ locale: users.locale }).from(users).where(eq(users.email, email));
  return account?.locale ?? inviter.locale ?? 'it';
}

/** Recipient of the last invitation that was sent to a person, or is about to be. Null if there is none. */
export async function inviteeOf(tx: Database, memberId: string): Promise<Recipient | null> {
  const { toEmail: email, locale, cause, droppedAt, createdAt } = outbox;
  const [invitation] = await tx
    .select({ email, locale })
    .from(outbox)
    .where(and(eq(cause, invitationCause(memberId)), isNull(droppedAt)))
    .orderBy(desc(createdAt))
    .limit(1);
  return invitation?.email ? { email: invitation.email, locale: invitation.locale } : null;
}

/**
 * Accepts an invitation by its mailed link, which works once and only for the invited email address. For a
 * current member, accepts the change that the studio has asked for.
 */
export async function acceptInvitation(db: Database, user: Person, token: string): Promise<string> {
  const ofToken = eq(studioMembers.inviteHash, linkHash(token));
  const [found] = await db
    .select({ studioId: studioMembers.studioId })
    .from(studioMembers)
    .where(or(ofToken, isAnyOf(studioMembers.id, memberAskedBy(db, token))));
  if (!found) throw new HttpError('INVITATION_DEAD');
  // Locks the studio, so that the invitation can't be withdrawn while it is being accepted.
  return changeWorkplaces(db, { userId: user.id, joining: found.studioId }, async (tx) => {
    const asked = await acceptApproval(tx, user, token);
    if (asked) return asked;
    const [invitation] = await tx
      .select({
        member: studioMembers,
        studio: studios,
        isFresh: gt(studioMembers.inviteExpiresAt, sql`now()`),
      })
      .from(studioMembers)
      .innerJoin(studios, eq(studios.id, studioMembers.studioId))
      .where(and(ofToken, isOpenStudio))
      .for('update', { of: studioMembers });
    const { member, studio, isFresh } = invitation ?? {};
    if (member?.userId === user.id) return member.studioId;
    if (!member || member.userId || !isFresh) throw new HttpError('INVITATION_DEAD');
    if (member.email !== user.email) throw new HttpError('INVITATION_OTHER');

    const { studioId } = member;
    const inTeam = and(eq(studioMembers.studioId, studioId), eq(studioMembers.userId, user.id));
    if (await tx.$count(studioMembers, inTeam)) throw new HttpError('ALREADY_MEMBER');
    await tx
      .update(studioMembers)
      .set({ userId: user.id, name: user.name, status: 'ACTIVE', joinedAt: isoNow() })
      .where(eq(studioMembers.id, member.id));
    await joinNamedStudio(tx, user.id, { ...studio, role: member.role });
    await relocateAfterReturning(tx, user.id, studioId);
    return studioId;
  });
}
