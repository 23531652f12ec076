import { and, desc, eq, isNull } from 'drizzle-orm';
import type { KnownClient } from '../../../../contract/calendar.ts';
import type { Member } from '../../../auth/access.ts';
import type { Database } from '../../../database/connect.ts';
import { users } from '../../../database/schema/accounts.ts';
import { artists } from '../../../database/schema/artists.ts';
import { calendarEntries } from '../../../database/schema/calendar.ts';
import { projects, studioRequests } from '../../../database/schema/projects.ts';
import { studioMembers } from '../../../database/schema/studios.ts';
import { contactOf } from '../../../submissions/locked-submission.ts';
import { PROVEN_SENDER } from '../../../submissions/project-access.ts';
import {
  beginsLike,
  clientsAmong,
  clientRecordsIn,
  type ClientRecord,
} from '../../artist-calendar/known-clients.ts';
import { seenBy } from '../requests/request-assignment.ts';

/** Minimum length of a search. A single letter would match too many clients. */
const MIN_QUERY_LENGTH = 2;

/**
 * Finds clients whose name starts with `typed`. The member must be allowed to see their contact details, because of an
 * appointment in the studio or an assigned request. Returns every match, because the page filters this list while the
 * user keeps typing, instead of searching again.
 */
export async function findStudioClients(
  db: Database,
  member: Member,
  userId: string,
  typed: string,
): Promise<KnownClient[]> {
  if (typed.length < MIN_QUERY_LENGTH) return [];
  const { studioId, personId } = calendarEntries;
  const own = member.permissions.ownOnly ? eq(personId, userId) : undefined;
  const appointments = await clientRecordsIn(db, and(eq(studioId, member.studioId), own, beginsLike(typed)));
  return clientsAmong([...appointments, ...(await requestsOf(db, member))], typed);
}

async function requestsOf(db: Database, member: Member): Promise<ClientRecord[]> {
  // Artists with a page see their clients' contact details only once there is an appointment.
  const known = member.permissions.ownOnly ? isNull(artists.id) : undefined;
  const requests = await db
    .select({
      project: projects,
      owner: users,
      sender: PROVEN_SENDER,
      submissionId: studioRequests.submissionId,
    })
    .from(studioRequests)
    .innerJoin(projects, eq(projects.id, studioRequests.projectId))
    .leftJoin(users, eq(users.id, projects.ownerId))
    .leftJoin(studioMembers, eq(studioMembers.id, studioRequests.assigneeId))
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(and(seenBy(member), eq(studioRequests.state, 'ASSIGNED'), known))
    .orderBy(desc(studioRequests.assignedAt));
  return requests.map(({ project, owner, ...request }) => ({
    ...contactOf(project, owner),
    ...request,
    project,
    startsAt: null,
    waits: false,
  }));
}
