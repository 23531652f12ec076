/** Changes roles in a studio's team, and removes members or lets them leave. */
import { and, eq } from 'drizzle-orm';
import type { MemberPatch, RemoveMemberQuery } from '../../../../contract/studio-team.ts';
import type { StudioRole } from '../../../../contract/studios.ts';
import {
  canEditMember,
  isInCharge,
  isToAccept,
  roleChoices,
} from '../../../../src/app/domain/studios/team-rules.ts';
import { WORK_SPLIT_KINDS } from '../../../../src/app/domain/studios/work-splits.ts';
import type { Member } from '../../../auth/access.ts';
import type { Person } from '../../../auth/person.ts';
import { isoNow, MINUTE } from '../../../base/clock.ts';
import { HttpError } from '../../../base/errors.ts';
import { lockCalendar } from '../../../calendar/calendar-writes.ts';
import { seatWaiting } from '../../../calendar/seating.ts';
import type { Database } from '../../../database/connect.ts';
import { artists } from '../../../database/schema/artists.ts';
import { studioRequests } from '../../../database/schema/projects.ts';
import { studioApprovals, studioMembers, studios } from '../../../database/schema/studios.ts';
import { cancelQueued, enqueueMail } from '../../../outbox/enqueue.ts';
import { tellMembers } from '../../../outbox/studio-notices.ts';
import {
  relocateAfterLeaving,
  relocateAfterReturning,
} from '../../../submissions/appointments/relocations.ts';
import { changeWorkplaces } from '../../../submissions/appointments/workplace-changes.ts';
import { dropNewsOfStudio } from '../../../submissions/views/former-studios.ts';
import { lockStudio } from '../../../workplaces/lock.ts';
import { memberName } from '../../../workplaces/members.ts';
import { joinNamedStudio, renameStudioOnPages } from '../../artist-work/own-profile.ts';
import { closeStudio, detachRequests, returnRequests } from '../requests/request-assignment.ts';
import { endStays, tellInvited, tellOfStay } from './guests.ts';
import { invitationCause, invite } from './invitations.ts';
import {
  hasApproved,
  recordApproval,
  requestApproval,
  whereRoleApproval,
  withdrawApprovals,
} from './member-approvals.ts';
import { isAlone, lastOwnerOf } from './team.ts';

/**
 * Changes a member's role and financial terms. A role that gives the studio more access to the member's
 * clients takes effect only once the member accepts it.
 */
export function changeMember(
  db: Database,
  member: Member,
  inviter: Person,
  memberId: string,
  { role, splitKind, splitValue }: MemberPatch,
): Promise<void> {
  refuseOddSplit({ splitKind, splitValue });
  return changeWorkplaces(db, { studioId: member.studioId }, async (tx) => {
    const { studio, viewer, target } = await lockTeam(tx, member, memberId);
    if (!target) throw new HttpError('NOT_FOUND');
    if (!canEditMember(viewer, target)) throw new HttpError('FORBIDDEN');
    if (role && role !== target.role) {
      if (target.lastOwner) throw new HttpError('LAST_OWNER');
      if (!roleChoices(viewer, target).includes(role)) throw new HttpError('FORBIDDEN');
    }
    const isMore = role && isToAccept(target.role, role);
    const isAsked = isMore && target.userId !== null && !(await hasApproved(tx, memberId, role));
    await tx
      .update(studioMembers)
      .set({ role: isAsked ? target.role : (role ?? target.role), splitKind, splitValue })
      .where(eq(studioMembers.id, memberId));
    if (isAsked) await requestApproval(tx, memberId, inviter, { role });
    else if (role) await withdrawApprovals(tx, whereRoleApproval(memberId));
    if (role && !isAsked && target.userId) {
      if (isToAccept(role, target.role)) await recordApproval(tx, memberId, target.role);
      await lockCalendar(tx, target.userId);
      await joinNamedStudio(tx, target.userId, { ...studio, role });
      await relocateAfterReturning(tx, target.userId, member.studioId);
      if (!target.isSelf)
        await tellOfRole(tx, studio, { ...target, id: memberId, userId: target.userId }, role);
    }
    // The invitation that was already sent names a lesser role, so send a new one.
    if (isMore && !target.userId) {
      await invite(tx, member, inviter, { name: target.name, email: target.email, role });
    }
  });
}

/** Delay of the email about a new role. A role changes with one tap, so a mistake can be corrected before. */
const ROLE_PAUSE = 5 * MINUTE;

async function tellOfRole(
  tx: Database,
  studio: { id: string; name: string },
  { id, userId, role: former }: { id: string; userId: string; role: StudioRole },
  role: StudioRole,
): Promise<void> {
  const cause = `role ${id}`;
  const [unsent] = await cancelQueued(tx, cause);
  const before = unsent?.template === 'role-changed' ? unsent.data.before : former;
  if (role === before) return;
  const data = { studioId: studio.id, studio: studio.name, role, before };
  const sendAfter = isoNow(ROLE_PAUSE);
  await enqueueMail(tx, { template: 'role-changed', to: { userId }, data, cause, sendAfter });
}

function refuseOddSplit({ splitKind, splitValue }: Pick<MemberPatch, 'splitKind' | 'splitValue'>): void {
  if (splitKind === undefined && splitValue === undefined) return;
  if (!splitKind || !WORK_SPLIT_KINDS[splitKind].steps.some((step) => step === splitValue)) {
    throw new HttpError('INVALID');
  }
}

/**
 * Removes a member, or withdraws an invitation. The member's open requests return to the desk, and their appointments
 * stay with them, if they have an artist page. When the last member leaves, the studio closes, and the caller must
 * confirm that with `closes`.
 */
export async function removeMember(
  db: Database,
  member: Member,
  memberId: string,
  { closes = false }: RemoveMemberQuery,
): Promise<void> {
  await changeWorkplaces(db, { studioId: member.studioId }, async (tx) => {
    const { studio, viewer, target } = await lockTeam(tx, member, memberId);
    // Already removed.
    if (!target) return;
    const { userId, isSelf, isLast, lastOwner } = target;
    if (!isSelf && !isInCharge(viewer, target)) throw new HttpError('FORBIDDEN');
    if (lastOwner && !isLast) throw new HttpError('LAST_OWNER');
    if (isLast !== closes) throw new HttpError('STATE_CHANGED');
    // Drop an unsent invitation first, so that `tellOfStay` doesn't email a guest who never got it.
    if (!userId) await cancelQueued(tx, invitationCause(memberId));
    if (isLast) {
      await detachRequests(tx, eq(studioRequests.assigneeId, memberId));
      await closeStudio(tx, studio);
      await tellInvited(tx, studio.id);
    } else if (isSelf) {
      await leaveTeam(tx, memberId);
    } else {
      await returnRequests(tx, memberId, studio.name);
      for (const stay of await endStays(tx, memberId)) await tellOfStay(tx, stay, null);
    }
    await withdrawApprovals(tx, eq(studioApprovals.memberId, memberId));
    await tx.delete(studioMembers).where(eq(studioMembers.id, memberId));
    if (!userId) return;
    await lockCalendar(tx, userId);
    await renameStudioOnPages(tx, and(eq(artists.userId, userId), eq(artists.studioId, studio.id)), null);
    const left = await relocateAfterLeaving(tx, userId, studio.id);
    await dropNewsOfStudio(tx, userId, studio.id);
    if (isSelf) return;
    await enqueueMail(tx, { template: 'team-left', to: { userId }, data: { studio: studio.name, ...left } });
  });
  // This may have freed stations, such as one reserved for the member's guest stay.
  await seatWaiting(db, member.studioId);
}

/**
 * Returns a member's open requests to the desk, ends their guest stays, and notifies everybody who works at the desk.
 * For members who leave by themselves.
 */
export async function leaveTeam(tx: Database, memberId: string): Promise<void> {
  const [leaver] = await tx
    .select({
      userId: studioMembers.userId,
      member: memberName,
      studioId: studios.id,
      studio: studios.name,
      zone: studios.timezone,
    })
    .from(studioMembers)
    .innerJoin(studios, eq(studios.id, studioMembers.studioId))
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(eq(studioMembers.id, memberId));
  // The studio may just have removed the member.
  if (!leaver) return;
  const { userId, member, studioId, studio, zone } = leaver;
  const hasRequests = await returnRequests(tx, memberId, studio);
  const stays = (await endStays(tx, memberId)).map(({ startsAt, endsAt }) => ({ startsAt, endsAt, zone }));
  const data = { studioId, studio, member, stays, hasRequests };
  await tellMembers(tx, studioId, 'requests', { template: 'member-left', data }, userId ?? undefined);
}

/** Locks the studio's team until the transaction ends, so that nobody else can change it. */
async function lockTeam(tx: Database, { id, studioId }: Member, memberId: string) {
  const studio = await lockStudio(tx, studioId);
  const team = await tx.select().from(studioMembers).where(eq(studioMembers.studioId, studioId));
  // Read the caller's role again, because it may have changed while waiting for the lock.
  const viewer = team.find((each) => each.id === id);
  if (!viewer) throw new HttpError('NOT_FOUND');
  const target = team.find((each) => each.id === memberId);
  return {
    studio,
    viewer: viewer.role,
    target: target && {
      role: target.role,
      name: target.name,
      email: target.email,
      userId: target.userId,
      isSelf: target === viewer,
      isLast: isAlone(target, team),
      lastOwner: target === lastOwnerOf(team),
    },
  };
}
