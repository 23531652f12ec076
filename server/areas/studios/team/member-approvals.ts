/**
 * Changes that a member has to accept first: another guest stay, more days, or a role in which they tattoo
 * more. Each of these would send the member's clients to the studio, and show it the clients' contact
 * details. So nothing changes until the member follows the mailed link.
 */
import { and, eq, gt, isNull, sql, type SQL } from 'drizzle-orm';
import type { GuestBody } from '../../../../contract/studio-team.ts';
import type { StudioRole } from '../../../../contract/studios.ts';
import type { Person } from '../../../auth/person.ts';
import { linkHash, linkToken } from '../../../auth/tokens.ts';
import { DAY, isoNow } from '../../../base/clock.ts';
import { HttpError } from '../../../base/errors.ts';
import type { Database } from '../../../database/connect.ts';
import { users } from '../../../database/schema/accounts.ts';
import { studioApprovals, studioGuests, studioMembers, studios } from '../../../database/schema/studios.ts';
import { cancelQueued, enqueueMail } from '../../../outbox/enqueue.ts';
import type { TemplateData } from '../../../outbox/templates.ts';
import { relocateAfterReturning } from '../../../submissions/appointments/relocations.ts';
import { isActiveMember, isOpenStudio } from '../../../workplaces/members.ts';
import { joinNamedStudio } from '../../artist-work/own-profile.ts';

export const INVITATION_LIFE = 14 * DAY;

export type Days = Pick<GuestBody, 'startsAt' | 'endsAt'>;
type Wanted = ({ readonly guestId: string } & Days) | { readonly role: StudioRole };

const askCause = (id: string) => `ask ${id}`;

/** Matches changes that haven't been accepted yet and whose link hasn't expired. */
export const isApprovalPending = and(
  isNull(studioApprovals.acceptedAt),
  gt(studioApprovals.expiresAt, sql`now()`),
);

/**
 * Emails the member a link to accept the change. Any earlier link for the same stay, or for a previous role
 * change, stops working. The caller must hold the studio's lock.
 */
export async function requestApproval(
  tx: Database,
  memberId: string,
  inviter: Person,
  wanted: Wanted,
  replaces?: TemplateData<'invitation'>['replaces'],
): Promise<void> {
  await withdrawApprovals(
    tx,
    'role' in wanted ? whereRoleApproval(memberId) : eq(studioApprovals.guestId, wanted.guestId),
  );
  const { token, hash } = linkToken();
  const [ask] = await tx
    .insert(studioApprovals)
    .values({ ...wanted, memberId, tokenHash: hash, expiresAt: isoNow(INVITATION_LIFE) })
    .returning({ id: studioApprovals.id });
  const [{ email, locale, studio }] = await tx
    .select({ email: users.email, locale: users.locale, studio: studios })
    .from(studioMembers)
    .innerJoin(users, eq(users.id, studioMembers.userId))
    .innerJoin(studios, eq(studios.id, studioMembers.studioId))
    .where(eq(studioMembers.id, memberId));
  const asked =
    'role' in wanted
      ? { role: wanted.role, stay: [] }
      : { stay: [{ startsAt: wanted.startsAt, endsAt: wanted.endsAt, zone: studio.timezone }] };
  await enqueueMail(tx, {
    template: 'invitation',
    cause: askCause(ask.id),
    to: { email, locale: locale ?? 'it' },
    data: {
      token,
      studio: studio.name,
      inviter: inviter.name,
      isArtist: true,
      replaces,
      ...asked,
    },
  });
}

export const whereRoleApproval = (memberId: string) =>
  and(eq(studioApprovals.memberId, memberId), isNull(studioApprovals.guestId));

/**
 * Records that the member had accepted their former role. If the change was a mistake, the role can be
 * restored within a day without asking again.
 */
export async function recordApproval(tx: Database, memberId: string, role: StudioRole): Promise<void> {
  const now = isoNow();
  const past = { tokenHash: linkToken().hash, expiresAt: now, acceptedAt: now };
  await tx.insert(studioApprovals).values({ ...past, memberId, role });
}

export async function hasApproved(tx: Database, memberId: string, role: StudioRole): Promise<boolean> {
  const isLately = gt(studioApprovals.acceptedAt, isoNow(-DAY));
  return (
    (await tx.$count(
      studioApprovals,
      and(whereRoleApproval(memberId), eq(studioApprovals.role, role), isLately),
    )) > 0
  );
}

/** Withdraws changes that haven't been accepted yet, and their emails. */
export async function withdrawApprovals(tx: Database, where: SQL | undefined): Promise<void> {
  const forgotten = await tx
    .delete(studioApprovals)
    .where(and(where, isNull(studioApprovals.acceptedAt)))
    .returning({ id: studioApprovals.id });
  if (forgotten.length) await cancelQueued(tx, ...forgotten.map(({ id }) => askCause(id)));
}

/** Subquery for the member whom the link asks to accept a change. */
export const memberAskedBy = (db: Database, token: string) =>
  db
    .select({ id: studioApprovals.memberId })
    .from(studioApprovals)
    .where(eq(studioApprovals.tokenHash, linkHash(token)));

/**
 * Applies the change that the link stands for, and returns the studio's id. Returns null if the link has
 * expired or is of another kind. The caller must hold the studio's lock.
 */
export async function acceptApproval(tx: Database, user: Person, token: string): Promise<string | null> {
  const ofToken = eq(studioApprovals.tokenHash, linkHash(token));
  const [found] = await tx
    .select({ ask: studioApprovals, userId: studioMembers.userId, studio: studios })
    .from(studioApprovals)
    .innerJoin(studioMembers, eq(studioMembers.id, studioApprovals.memberId))
    .innerJoin(studios, eq(studios.id, studioMembers.studioId))
    .where(and(ofToken, isActiveMember, isOpenStudio));
  if (!found) return null;
  const { ask, userId, studio } = found;
  if (userId !== user.id) throw new HttpError('INVITATION_OTHER');
  if (ask.acceptedAt) return studio.id;
  const { memberId, guestId, startsAt, endsAt, role } = ask;
  const accepted = await tx
    .update(studioApprovals)
    .set({ acceptedAt: isoNow() })
    .where(and(ofToken, isApprovalPending))
    .returning({ id: studioApprovals.id });
  if (!accepted.length) return null;
  if (role) {
    await tx.update(studioMembers).set({ role }).where(eq(studioMembers.id, memberId));
    await joinNamedStudio(tx, user.id, { ...studio, role });
  }
  if (guestId && startsAt && endsAt) {
    await tx.update(studioGuests).set({ memberId, startsAt, endsAt }).where(eq(studioGuests.id, guestId));
  }
  await relocateAfterReturning(tx, user.id, studio.id);
  return studio.id;
}
