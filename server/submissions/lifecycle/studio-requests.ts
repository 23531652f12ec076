import {
  and,
  eq,
  exists,
  gt,
  inArray,
  isNotNull,
  isNull,
  ne,
  not,
  notExists,
  or,
  sql,
  type SQL,
} from 'drizzle-orm';
import type { Project } from '../../../contract/projects.ts';
import { ARCHIVE_REASONS } from '../../../src/app/domain/studios/studio-options.ts';
import { instantOf, isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { isNotCancelled } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { projects, studioRequests, submissions } from '../../database/schema/projects.ts';
import { studioMembers, studios } from '../../database/schema/studios.ts';
import { cancelQueued } from '../../outbox/enqueue.ts';
import { forDesk, tellStudio } from '../../outbox/studio-notices.ts';
import type { TemplateData } from '../../outbox/templates.ts';
import { takesRequests, tattoosHere } from '../../workplaces/members.ts';
import type { LockedSubmission } from '../locked-submission.ts';
import { closingCause, type Undoable } from '../undo.ts';
import { openSubmission } from './open.ts';

/** SQL condition: the artist has declined the request, and not the studio's desk on their behalf. */
export const isDeclinedByArtist = and(eq(submissions.state, 'DECLINED'), isNull(submissions.declinedBy));

/** SQL condition: no artist has the request. Either none has received it, or the last one has declined it. */
export const hasNoArtist = or(isNull(studioRequests.submissionId), isNotNull(studioRequests.declinedAt));

/** Archives the desk's record of a request, if a studio has one. */
export async function archiveStudioRequest(
  tx: Database,
  submissionId: string,
  reason: string | null,
): Promise<void> {
  await tx
    .update(studioRequests)
    .set({ state: 'ARCHIVED', archivedAt: isoNow(), archiveReason: reason })
    .where(and(eq(studioRequests.submissionId, submissionId), ne(studioRequests.state, 'ARCHIVED')));
}

/**
 * SQL condition: the assignee has booked the client for this request. Artists without a page book outside the
 * request, so this matches by account, email address or name. Appointments made before the request arrived, or before
 * the assignee declined it, are for something else. For queries that join `projects`.
 */
function hasBooked(db: Database) {
  const { personId, kind, createdAt, clientUserId, clientEmail, clientName } = calendarEntries;
  // Appointments entered in the studio's agenda may only have the client's name.
  const hasTheirName = sql`(${clientEmail} IS NULL AND lower(${clientName}) = lower(${projects.contactName}))`;
  const isWithClient = or(
    eq(clientUserId, projects.ownerId),
    eq(clientEmail, projects.contactEmail),
    hasTheirName,
  );
  const agreed = db
    .select({ id: calendarEntries.id })
    .from(calendarEntries)
    .innerJoin(studioMembers, eq(studioMembers.userId, personId))
    .where(
      and(
        eq(studioMembers.id, studioRequests.assigneeId),
        eq(kind, 'BOOKING'),
        isNotCancelled,
        gt(createdAt, sql`greatest(${studioRequests.receivedAt}, ${studioRequests.declinedAt})`),
        isWithClient,
      ),
    );
  return exists(agreed);
}

/** Whether the assignee has booked the client outside the request. */
export async function isAgreedOutside(db: Database, requestId: string): Promise<boolean> {
  const agreed = await db
    .select({ id: studioRequests.id })
    .from(studioRequests)
    .innerJoin(projects, eq(projects.id, studioRequests.projectId))
    .where(and(eq(studioRequests.id, requestId), hasBooked(db)));
  return agreed.length > 0;
}

/**
 * Returns the status of projects at a studio, keyed by id. Leaves out those assigned to an artist with a page. A
 * project closed after a booking doesn't count as declined.
 */
export async function statusAtStudios(
  db: Database,
  projectIds: string[],
): Promise<Map<string, Pick<Project, 'declinedByStudio' | 'waitsAtStudio' | 'studioMember'>>> {
  const { projectId, state, archiveReason, unassignedSince, assignedAt, assigneeId, declinedAt } =
    studioRequests;
  const rows = await db
    .select({
      projectId,
      state,
      archiveReason,
      since: sql<string>`greatest(${unassignedSince}, ${assignedAt})`,
      name: studioMembers.name,
      hasBooked: sql<boolean>`${hasBooked(db)}`,
    })
    .from(studioRequests)
    .innerJoin(projects, eq(projects.id, projectId))
    .leftJoin(studioMembers, and(eq(studioMembers.id, assigneeId), isNull(declinedAt)))
    .where(and(inArray(projectId, projectIds), hasNoArtist));
  return new Map(
    rows.map(({ projectId, state, archiveReason, since, name, hasBooked }) => [
      projectId,
      state === 'ARCHIVED'
        ? { declinedByStudio: archiveReason === ARCHIVE_REASONS.byStudio && !hasBooked, waitsAtStudio: null }
        : {
            declinedByStudio: false,
            waitsAtStudio: instantOf(since),
            studioMember: name === null ? undefined : { name, hasBooked },
          },
    ]),
  );
}

/** Archives the desk's records of projects for which it is still looking for an artist. */
export async function endSearches(tx: Database, projectIds: string[]): Promise<void> {
  const { projectId, state } = studioRequests;
  await tx
    .update(studioRequests)
    .set({ state: 'ARCHIVED', archivedAt: isoNow() })
    .where(and(inArray(projectId, projectIds), ne(state, 'ARCHIVED'), hasNoArtist));
}

/** Sends a new artist the requests that a desk had assigned to them before they had an artist page. */
export async function openAssigned(tx: Database, userId: string, artistId: string): Promise<void> {
  const { id, state, submissionId, assigneeId, declinedAt } = studioRequests;
  const ofTheirs = tx
    .select({ id: studioMembers.id })
    .from(studioMembers)
    .where(eq(studioMembers.userId, userId));
  const waiting = await tx
    .select({ id, project: projects })
    .from(projects)
    .innerJoin(studioRequests, eq(studioRequests.projectId, projects.id))
    .where(
      and(
        eq(state, 'ASSIGNED'),
        isNull(submissionId),
        inArray(assigneeId, ofTheirs),
        isNull(declinedAt),
        not(hasBooked(tx)),
      ),
    )
    .orderBy(projects.id)
    .for('no key update', { of: projects });
  for (const { id: requestId, project } of waiting) {
    const opened = await openSubmission(tx, project, artistId);
    await tx.update(studioRequests).set({ submissionId: opened }).where(eq(id, requestId));
  }
}

/** Columns of a request for which the desk begins to look for an artist. */
export const WAITING_ANEW = { unassignedSince: sql`now()`, remindedAt: null } as const;

/** Columns of an unassigned request, which waits at the desk. */
export const WITH_NOBODY = {
  state: 'UNASSIGNED',
  assigneeId: null,
  assignedAt: null,
  assignedByName: null,
  declinedAt: null,
  submissionId: null,
  ...WAITING_ANEW,
} as const;

/**
 * Subquery for the members, except this user, who can take the studio's request and haven't declined it. For queries of
 * `studioRequests`.
 */
export function colleaguesFor(tx: Database, userId: string) {
  const { studioId, projectId } = studioRequests;
  const refusal = tx
    .select({ id: submissions.id })
    .from(submissions)
    .where(
      and(eq(submissions.projectId, projectId), eq(submissions.artistId, artists.id), isDeclinedByArtist),
    );
  return tx
    .select({ id: studioMembers.id })
    .from(studioMembers)
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(
      and(
        eq(studioMembers.studioId, studioId),
        takesRequests,
        ne(studioMembers.userId, userId),
        notExists(refusal),
      ),
    );
}

/**
 * Notifies the studio's desk that a member has declined a request that it had assigned. If a colleague can take the
 * request, makes the desk look for one, and returns the studio's name. Otherwise returns null, and doesn't notify the
 * desk either if the member has left the studio.
 */
export async function returnDeclined(
  tx: Database,
  request: SQL,
  { userId, name }: { userId: string; name: string },
  answer: Pick<TemplateData<'studio-declined'>, 'reason' | 'note'>,
  undo: Undoable,
): Promise<string | null> {
  const { id, studioId, projectId, state, assigneeId } = studioRequests;
  const [declined] = await tx
    .select({
      assigneeId,
      studio: { id: studios.id, name: studios.name },
      project: projects,
      deskRequestId: id,
      hasColleague: sql<boolean>`${exists(colleaguesFor(tx, userId))}`,
    })
    .from(studioRequests)
    .innerJoin(studios, eq(studios.id, studioId))
    .innerJoin(projects, eq(projects.id, projectId))
    .where(and(request, eq(state, 'ASSIGNED')));
  if (!declined) return null;
  const { studio, project, deskRequestId, hasColleague } = declined;
  const hasLeft = !declined.assigneeId;
  if (hasLeft && !hasColleague) return null;
  // The studio doesn't see the reason and note that a former member gives the client.
  const said = hasLeft ? { reason: null, note: null } : answer;
  const data = { ...forDesk(studio, project), ...said, deskRequestId, hasColleague, artist: name };
  await tellStudio(tx, studio.id, 'NEW_REQUEST', { template: 'studio-declined', data, ...undo }, userId);
  if (!hasColleague) return null;
  const anew = hasLeft ? WITH_NOBODY : { declinedAt: isoNow(), ...WAITING_ANEW };
  await tx.update(studioRequests).set(anew).where(eq(id, deskRequestId));
  return studio.name;
}

/** Assigns returning members the desk requests that they took with them when they left. */
export async function reclaimRequests(tx: Database, userId: string, studioId: string): Promise<void> {
  const own = tx
    .select({ id: submissions.id })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .where(eq(artists.userId, userId));
  await tx
    .update(studioRequests)
    .set({ assigneeId: sql`${studioMembers.id}` })
    .from(studioMembers)
    .where(
      and(
        eq(studioRequests.studioId, studioId),
        eq(studioRequests.state, 'ASSIGNED'),
        isNull(studioRequests.assigneeId),
        inArray(studioRequests.submissionId, own),
        eq(studioMembers.studioId, studioId),
        eq(studioMembers.userId, userId),
        tattoosHere,
      ),
    );
}

/** Reopens the desk's record of a request that its artist is working on again. */
export async function reopenStudioRequest(tx: Database, submissionId: string): Promise<void> {
  const isClosed = or(eq(studioRequests.state, 'ARCHIVED'), isNotNull(studioRequests.declinedAt));
  const reopened = await tx
    .update(studioRequests)
    .set({ state: 'ASSIGNED', declinedAt: null, archivedAt: null, archiveReason: null })
    .where(and(eq(studioRequests.submissionId, submissionId), isClosed))
    .returning({ id: studioRequests.id });
  // Drops the client's email about the desk's refusal.
  await cancelQueued(tx, ...reopened.map(({ id }) => closingCause(id)));
}

/** Updates the desk's record when a colleague takes over the request, so that it stays on the desk's list. */
export async function moveStudioRequest(
  tx: Database,
  fromSubmissionId: string,
  { submissionId, userId, by }: { submissionId: string; userId: string; by: string },
): Promise<void> {
  await tx
    .update(studioRequests)
    .set({ submissionId, assigneeId: sql`${studioMembers.id}`, assignedByName: by, assignedAt: isoNow() })
    .from(studioMembers)
    .where(
      and(
        eq(studioRequests.submissionId, fromSubmissionId),
        eq(studioMembers.studioId, studioRequests.studioId),
        eq(studioMembers.userId, userId),
      ),
    );
}

/**
 * Throws if the desk has given the project to another artist since. Only one at a time has a project that came
 * through a studio.
 */
export async function refuseIfReassigned(tx: Database, { submission }: LockedSubmission): Promise<void> {
  const elsewhere = and(
    eq(studioRequests.projectId, submission.projectId),
    sql`${studioRequests.submissionId} IS DISTINCT FROM ${submission.id}`,
  );
  const [request] = await tx
    .select({ state: studioRequests.state, answer: submissions.state })
    .from(studioRequests)
    .leftJoin(submissions, eq(submissions.id, studioRequests.submissionId))
    .where(elsewhere);
  if (!request) return;
  if (request.state !== 'ASSIGNED') throw new HttpError('STATE_CHANGED');
  throw new HttpError(request.answer === 'DECLINED' ? 'COLLEAGUE_DECLINED' : 'COLLEAGUE_HAS_IT');
}
