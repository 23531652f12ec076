import { and, eq, gt, sql } from 'drizzle-orm';
import type { TeamMemberDetail } from '../../../../contract/studio-team.ts';
import type { Member } from '../../../auth/access.ts';
import { HttpError } from '../../../base/errors.ts';
import { stationsOf } from '../../../calendar/chair-occupancy.ts';
import { usualStations } from '../../../calendar/usual-stations.ts';
import { readWeek } from '../../../calendar/working-week.ts';
import type { Database } from '../../../database/connect.ts';
import { studioRequests } from '../../../database/schema/projects.ts';
import { studioApprovals, studioGuests, studioMembers } from '../../../database/schema/studios.ts';
import { countComing } from '../../artist-calendar/agenda.ts';
import { isApprovalPending, whereRoleApproval } from './member-approvals.ts';
import { isAlone, lastOwnerOf, readTeam } from './team.ts';

/** Returns a team member's details: their agreement with the studio, and their work there. */
export async function memberRecord(
  db: Database,
  { id: viewerId, studioId }: Member,
  memberId: string,
): Promise<TeamMemberDetail> {
  const [row] = await db.select().from(studioMembers).where(eq(studioMembers.id, memberId));
  const team = await readTeam(db, studioId);
  const person = team.find(({ id }) => id === memberId);
  if (!row || !person) throw new HttpError('NOT_FOUND');
  const { userId, splitKind: kind, splitValue: value } = row;
  const assigned = and(eq(studioRequests.assigneeId, memberId), eq(studioRequests.state, 'ASSIGNED'));
  return {
    ...person,
    split: kind && value !== null ? { kind, value } : null,
    isSelf: memberId === viewerId,
    lastOwner: person === lastOwnerOf(team),
    isAlone: isAlone(person, team),
    defaultStation: userId ? await usualStation(db, studioId, userId) : null,
    hours: userId ? await readWeek(db, userId) : [],
    assignedRequests: await db.$count(studioRequests, assigned),
    upcomingBookings: userId ? await countComing(db, userId, studioId) : 0,
    guest: person.role === 'GUEST' ? await nextStay(db, memberId) : null,
    askedRole: await askedRole(db, memberId),
  };
}

async function askedRole(db: Database, memberId: string): Promise<TeamMemberDetail['askedRole']> {
  const asked = and(whereRoleApproval(memberId), isApprovalPending);
  const [ask] = await db.select({ role: studioApprovals.role }).from(studioApprovals).where(asked);
  return ask?.role ?? null;
}

async function usualStation(db: Database, studioId: string, userId: string) {
  const stationId = (await usualStations(db, studioId)).get(userId);
  return (await stationsOf(db, studioId)).find(({ id }) => id === stationId) ?? null;
}

/** The current stay, or else the next one. */
async function nextStay(db: Database, memberId: string): Promise<TeamMemberDetail['guest']> {
  const { startsAt, endsAt } = studioGuests;
  const [stay] = await db
    .select({ startsAt, endsAt })
    .from(studioGuests)
    .where(and(eq(studioGuests.memberId, memberId), gt(endsAt, sql`now()`)))
    .orderBy(startsAt)
    .limit(1);
  return stay ?? null;
}
