/** What those who lead a studio do with its people, and how somebody leaves it. */
import { and, eq } from 'drizzle-orm';
import type { MemberPatch, RemoveMemberQuery } from '../../../contract/studio-team.ts';
import { canEditMember, isInCharge, isToAccept, roleChoices } from '../../../src/app/domain/team-rules.ts';
import { WORK_SPLIT_KINDS } from '../../../src/app/domain/work-splits.ts';
import type { Member } from '../../auth/access.ts';
import type { Person } from '../../auth/person.ts';
import { Refusal } from '../../base/errors.ts';
import { changeJourneys } from '../../calendar/open-slots.ts';
import { seatWaiting } from '../../calendar/seating.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';
import { studioRequests } from '../../database/schema/projects.ts';
import { studioAsks, studioGuests, studioMembers } from '../../database/schema/studios.ts';
import { bringBack, placesOf, takeAlong } from '../../exchange/changed-places.ts';
import { dropNewsOfStudio } from '../../exchange/former-studios.ts';
import { dropWaiting, enqueueMail } from '../../outbox/enqueue.ts';
import { isInTeam } from '../../workplaces/members.ts';
import { joinNamedStudio, renameStudioOnPages } from '../artist-work/own-profile.ts';
import { askMember, forgetAsked, hasAgreed, noteAgreed, roleOf } from './asking.ts';
import { closeStudio, keepRequests, returnRequests } from './desk.ts';
import { tellOfStay } from './guests.ts';
import { invitationCause, invite } from './invitations.ts';
import { lockStudio } from './lock.ts';
import { isAlone, lastOwnerOf } from './team.ts';

/** A role that gives the studio more of somebody's clients counts once they have accepted it. */
export function changeMember(
  db: Database,
  member: Member,
  inviter: Pick<Person, 'name' | 'locale'>,
  memberId: string,
  { role, splitKind, splitValue }: MemberPatch,
): Promise<void> {
  refuseOddSplit({ splitKind, splitValue });
  return changeJourneys(db, isInTeam(member.studioId), async (tx) => {
    const { studio, viewer, target } = await lockTeam(tx, member, memberId);
    if (!target) throw new Refusal('NOT_FOUND');
    if (!canEditMember(viewer, target)) throw new Refusal('FORBIDDEN');
    if (role && role !== target.role) {
      if (target.lastOwner) throw new Refusal('LAST_OWNER');
      if (!roleChoices(viewer, target).includes(role)) throw new Refusal('FORBIDDEN');
    }
    const isMore = role && isToAccept(target.role, role);
    const isAsked = isMore && target.userId !== null && !(await hasAgreed(tx, memberId, role));
    await tx
      .update(studioMembers)
      .set({ role: isAsked ? target.role : (role ?? target.role), splitKind, splitValue })
      .where(eq(studioMembers.id, memberId));
    if (isAsked) await askMember(tx, memberId, inviter, { role });
    else if (role) await forgetAsked(tx, roleOf(memberId));
    if (role && !isAsked && target.userId) {
      if (isToAccept(role, target.role)) await noteAgreed(tx, memberId, target.role);
      await joinNamedStudio(tx, target.userId, { ...studio, role });
      await bringBack(tx, target.userId, member.studioId);
    }
    // The link that they have been sent speaks of less.
    if (isMore && !target.userId) {
      await invite(tx, member, inviter, { name: target.name, email: target.email, role });
    }
  });
}

function refuseOddSplit({ splitKind, splitValue }: Pick<MemberPatch, 'splitKind' | 'splitValue'>): void {
  if (splitKind === undefined && splitValue === undefined) return;
  if (!splitKind || !WORK_SPLIT_KINDS[splitKind].steps.some((step) => step === splitValue)) {
    throw new Refusal('INVALID');
  }
}

/**
 * Ends a membership, or takes an invitation back. What the person was still to answer waits at the desk again; their
 * appointments go along. Who leaves last closes the studio, and has to know it.
 */
export async function removeMember(
  db: Database,
  member: Member,
  memberId: string,
  { closes = false }: RemoveMemberQuery,
): Promise<void> {
  await changeJourneys(db, isInTeam(member.studioId), async (tx) => {
    const { studio, viewer, target } = await lockTeam(tx, member, memberId);
    // Gone already, which is what was asked for.
    if (!target) return;
    const { userId, isSelf, isLast, lastOwner } = target;
    if (!isSelf && !isInCharge(viewer, target)) throw new Refusal('FORBIDDEN');
    if (lastOwner && !isLast) throw new Refusal('LAST_OWNER');
    if (isLast !== closes) throw new Refusal('STATE_CHANGED');
    if (isLast) {
      await keepRequests(tx, eq(studioRequests.assigneeId, memberId));
      await closeStudio(tx, studio);
    } else await returnRequests(tx, memberId, studio.name);
    await forgetAsked(tx, eq(studioAsks.memberId, memberId));
    if (!isSelf) {
      const stays = await tx.select().from(studioGuests).where(eq(studioGuests.memberId, memberId));
      for (const stay of stays) await tellOfStay(tx, stay, null);
    }
    await tx
      .update(studioGuests)
      .set({ expected: false, stationId: null })
      .where(eq(studioGuests.memberId, memberId));
    await tx.delete(studioMembers).where(eq(studioMembers.id, memberId));
    if (!userId) {
      await dropWaiting(tx, invitationCause(memberId));
      return;
    }
    await renameStudioOnPages(tx, and(eq(artists.userId, userId), eq(artists.studioId, studio.id)), null);
    const coming = await takeAlong(tx, userId, studio.id);
    await dropNewsOfStudio(tx, userId, studio.id);
    if (isSelf) return;
    const data = { studio: studio.name, appointments: coming.length, places: await placesOf(tx, coming) };
    await enqueueMail(tx, { template: 'team-left', to: { userId }, data });
  });
  // A guest had a chair for days.
  await seatWaiting(db, member.studioId);
}

/** From now on nobody else changes who is in the studio, and as what. */
async function lockTeam(tx: Database, { id, studioId }: Member, memberId: string) {
  const studio = await lockStudio(tx, studioId);
  const team = await tx.select().from(studioMembers).where(eq(studioMembers.studioId, studioId));
  // The caller may have been changed, too, while this waited.
  const viewer = team.find((each) => each.id === id);
  if (!viewer) throw new Refusal('NOT_FOUND');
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
