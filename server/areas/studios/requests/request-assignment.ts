/** Lets a studio's desk assign, close and reopen its requests. */
import {
  and,
  eq,
  getTableColumns,
  inArray,
  isNotNull,
  isNull,
  ne,
  notInArray,
  or,
  sql,
  type SQL,
} from 'drizzle-orm';
import { UNDO_TIME } from '../../../../contract/limits.ts';
import type { ArchiveBody, AssignBody } from '../../../../contract/studio-requests.ts';
import { ARCHIVE_REASONS } from '../../../../src/app/domain/studios/studio-options.ts';
import type { Member } from '../../../auth/access.ts';
import { isoNow, isPast } from '../../../base/clock.ts';
import { HttpError } from '../../../base/errors.ts';
import type { Database } from '../../../database/connect.ts';
import { artists } from '../../../database/schema/artists.ts';
import { projects, studioRequests, submissions } from '../../../database/schema/projects.ts';
import { studioMembers, studios } from '../../../database/schema/studios.ts';
import { cancelQueued, enqueueMail } from '../../../outbox/enqueue.ts';
import { forDesk, wantsNotice } from '../../../outbox/studio-notices.ts';
import { readDeposit } from '../../../submissions/deposits.ts';
import { decline, reopen } from '../../../submissions/lifecycle/declining.ts';
import { announceRequest } from '../../../submissions/lifecycle/open.ts';
import { reassign, returnToStudio } from '../../../submissions/lifecycle/reassigning.ts';
import {
  hasNoArtist,
  isAgreedOutside,
  returnDeclined,
  statusAtStudios,
  WAITING_ANEW,
  WITH_NOBODY,
} from '../../../submissions/lifecycle/studio-requests.ts';
import {
  asToStranger,
  clientOf,
  isStillHere,
  lockSubmissions,
  refuseIfClientGone,
  type LockedSubmission,
} from '../../../submissions/locked-submission.ts';
import type { ProjectRow } from '../../../submissions/project-access.ts';
import { CLOSED_STATES, OPEN_STATES } from '../../../submissions/stages.ts';
import { closingCause, undoable, type Undoable } from '../../../submissions/undo.ts';
import { isActiveMember, isOpenStudio, memberName, takesRequests } from '../../../workplaces/members.ts';

export type StudioRequestRow = typeof studioRequests.$inferSelect;

const ARCHIVED = { state: 'ARCHIVED', archiveReason: ARCHIVE_REASONS.byStudio } as const;

/** Matches the requests that a member may see: all of the studio's, or only their own. */
export function seenBy({ id, studioId, permissions }: Member): SQL | undefined {
  const ofStudio = eq(studioRequests.studioId, studioId);
  return permissions.ownOnly ? and(ofStudio, eq(studioRequests.assigneeId, id)) : ofStudio;
}

interface Held {
  /** The member who is making the change. */
  readonly member: Member;
  readonly row: StudioRequestRow;
  readonly project: ProjectRow;
  readonly studio: { readonly id: string; readonly name: string };
  /** The requests of every artist who has had this project. */
  readonly requests: readonly LockedSubmission[];
  /** The request of the artist who has the project now. */
  readonly current: LockedSubmission | null;
}

/**
 * Locks the studio first, so that nobody can leave or close it meanwhile. Then locks the project, its requests and the
 * desk's record, in the same order as the actions of clients and artists do.
 */
async function lockRequest(tx: Database, member: Member, id: string): Promise<Held> {
  const here = and(eq(studios.id, member.studioId), isOpenStudio);
  const [studio] = await tx.select().from(studios).where(here).for('share');
  if (!studio) throw new HttpError('NOT_FOUND');
  const own = and(eq(studioRequests.id, id), seenBy(member));
  const [project] = await tx
    .select(getTableColumns(projects))
    .from(projects)
    .innerJoin(studioRequests, eq(studioRequests.projectId, projects.id))
    .where(own)
    .for('no key update', { of: projects });
  if (!project) throw new HttpError('NOT_FOUND');
  const requests = await lockSubmissions(tx, and(eq(submissions.projectId, project.id), isStillHere));
  const [row] = await tx.select().from(studioRequests).where(own).for('update');
  if (!row) throw new HttpError('NOT_FOUND');
  const current = requests.find(({ submission }) => submission.id === row.submissionId) ?? null;
  return { member, row, project, studio, requests, current };
}

/**
 * Assigns the request to a member. If they have an artist page, it appears among their own requests. Notifies
 * the previous assignee.
 */
export function assignRequest(
  db: Database,
  member: Member,
  id: string,
  { memberId, from }: AssignBody,
): Promise<void> {
  return db.transaction(async (tx) => {
    const held = await lockRequest(tx, member, id);
    const { row, project, studio, requests, current } = held;
    if (row.state === 'ARCHIVED') throw new HttpError('STATE_CHANGED');
    const [assignee, by] = [await memberAt(tx, member, memberId), await memberAt(tx, member, member.id)];
    const isTheirs = row.assigneeId === memberId;
    // If the assignee has an artist page, the request must also be in their own list.
    const isInHand = current ? !CLOSED_STATES.includes(current.submission.state) : !assignee?.artistId;
    if (isTheirs && isInHand) return;
    refuseOfOthers(row, from);
    if (!isTheirs && current?.submission.state === 'ACCEPTED') {
      throw new HttpError(row.assigneeId ? 'SESSION_LIVE' : 'FORMER_HAS_IT');
    }

    if (!assignee?.takesRequests) throw new HttpError('STATE_CHANGED');
    const submissionId = await reassign(tx, project, requests, current, {
      ...assignee,
      studioName: studio.name,
    });
    await tx
      .update(studioRequests)
      .set({
        state: 'ASSIGNED',
        assigneeId: memberId,
        assignedAt: isoNow(),
        assignedByName: by?.name,
        declinedAt: null,
        submissionId,
      })
      .where(eq(studioRequests.id, id));
    // Drops the email about a reopened request if it is still unsent. Its artist then doesn't know that it
    // was reopened.
    const isUnaware = (await cancelQueued(tx, closingCause(id))).length > 0;
    const hadIt =
      !isUnaware && !row.declinedAt && (!current || OPEN_STATES.includes(current.submission.state));
    if (hadIt && !isTheirs) await tellFormer(tx, held, assignee.name);
    await tellAssignee(tx, held, assignee, submissionId);
  });
}

/**
 * Notifies a member of a request that the desk has assigned to them, unless they did so themselves. If the studio has
 * switched that off, artists get the same email as for requests that clients send them.
 */
async function tellAssignee(
  tx: Database,
  { member, project, studio }: Held,
  { id, userId }: Pick<typeof studioMembers.$inferSelect, 'id' | 'userId'>,
  requestId: string | null,
  undo: Partial<Undoable> = {},
): Promise<void> {
  if (!userId || id === member.id) return;
  if (await wantsNotice(tx, studio.id, 'ARTIST_ASSIGNED')) {
    const data = { ...forDesk(studio, project), requestId };
    await enqueueMail(tx, { template: 'artist-assigned', to: { userId }, data, ...undo });
  } else if (requestId) {
    await announceRequest(tx, project, { id: requestId, userId }, { undo });
  }
}

/** Notifies the member who had the request. `colleague` is null if the desk has closed it. */
async function tellFormer(
  tx: Database,
  { member, row, project, studio, current }: Held,
  colleague: string | null,
  undo: Partial<Undoable> = {},
): Promise<void> {
  if (!row.assigneeId || row.assigneeId === member.id) return;
  const { userId } = (await memberAt(tx, member, row.assigneeId)) ?? {};
  if (!userId) return;
  const requestId = current?.submission.id ?? null;
  const heldCents = requestId ? (await readDeposit(tx, requestId)).openCents : 0;
  const data = { ...forDesk(studio, project), colleague, requestId, heldCents };
  await enqueueMail(tx, { template: 'request-moved', to: { userId }, data, ...undo });
}

/** Throws if the request has been reassigned since the caller's page loaded it. */
function refuseOfOthers({ assigneeId }: StudioRequestRow, from: AssignBody['from']): void {
  if (from !== undefined && from !== assigneeId) throw new HttpError('STATE_CHANGED');
}

async function memberAt(tx: Database, { studioId }: Member, id: string) {
  const [found] = await tx
    .select({
      id: studioMembers.id,
      userId: studioMembers.userId,
      artistId: artists.id,
      name: memberName,
      takesRequests: sql<boolean>`${takesRequests}`,
    })
    .from(studioMembers)
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(and(eq(studioMembers.id, id), eq(studioMembers.studioId, studioId), isActiveMember));
  return found;
}

/**
 * Returns a leaving member's open requests to the desk, and those for which it is looking for another artist. Requests
 * with a date stay with the member. If the member cancels the date later, `returnIfArtistLeft` decides. Resolves to true
 * if the desk has to assign any again. The caller must hold the studio's lock.
 */
export async function returnRequests(tx: Database, memberId: string, studioName: string): Promise<boolean> {
  const { id, projectId, submissionId, assigneeId, state } = studioRequests;
  const isTheirs = and(eq(assigneeId, memberId), eq(state, 'ASSIGNED'));
  await tx
    .select({ id: projects.id })
    .from(projects)
    .innerJoin(studioRequests, eq(projectId, projects.id))
    .where(isTheirs)
    .orderBy(projects.id)
    .for('no key update', { of: projects });
  const held = tx.select({ id: submissionId }).from(studioRequests).where(isTheirs);
  const requests = await lockSubmissions(tx, inArray(submissions.id, held));
  for (const locked of requests) {
    if (OPEN_STATES.includes(locked.submission.state)) await returnToStudio(tx, locked, studioName);
  }

  const booked = requests.flatMap(({ submission }) => (submission.state === 'ACCEPTED' ? submission.id : []));
  const returned = await tx
    .update(studioRequests)
    .set(WITH_NOBODY)
    .where(and(isTheirs, or(isNull(submissionId), notInArray(submissionId, booked))))
    .returning({ id });
  return returned.length > 0;
}

/** Response to the client if the request is closed on the studio's pages, which don't ask for a reason. */
const NO_REASON = { reason: 'OTHER', suggestAlternatives: false } as const;

/**
 * Closes the request for the whole studio. If the caller is an artist, declines it only for them. Emails are
 * delayed, so that closing and declining can be undone.
 */
export function archiveRequest(
  db: Database,
  member: Member,
  id: string,
  { from }: ArchiveBody = {},
): Promise<void> {
  return db.transaction(async (tx) => {
    const held = await lockRequest(tx, member, id);
    if (held.row.state === 'ARCHIVED') return;
    refuseOfOthers(held.row, from);
    await (member.permissions.ownOnly ? declineOwn(tx, held) : closeForAll(tx, held));
  });
}

async function archive(tx: Database, { id }: StudioRequestRow): Promise<void> {
  await tx
    .update(studioRequests)
    .set({ ...ARCHIVED, archivedAt: isoNow() })
    .where(eq(studioRequests.id, id));
}

/** Declines an artist's own request. It stays at the desk if a colleague can take it, and is closed otherwise. */
async function declineOwn(tx: Database, held: Held): Promise<void> {
  const { member, row, project, studio, current } = held;
  if (row.declinedAt) return;
  if (current) {
    if (OPEN_STATES.includes(current.submission.state)) await decline(tx, current, NO_REASON);
    else await archive(tx, row);
    return;
  }
  const { name, userId } = (await memberAt(tx, member, member.id)) ?? {};
  if (name && userId && !(await isAgreedOutside(tx, row.id))) {
    const ofDesk = eq(studioRequests.id, row.id);
    const answer = { reason: null, note: null };
    const undo = undoable(row.id);
    const searching = await returnDeclined(tx, ofDesk, { userId, name }, answer, undo);
    if (searching) {
      const to = clientOf(project);
      const data = asToStranger({ token: project.publicToken, artist: name, studio: searching });
      if (to) await enqueueMail(tx, { template: 'returned', to, data, ...undo });
      return;
    }
  }
  await archive(tx, row);
  await tellDeclined(tx, project, studio.name, undoable(row.id));
}

/** Closes a request on behalf of the studio's desk, and notifies the client and the member who had it. */
async function closeForAll(tx: Database, held: Held): Promise<void> {
  const { row, project, studio, current } = held;
  const open = current && OPEN_STATES.includes(current.submission.state) ? current : null;
  await archive(tx, row);
  // Drops outdated emails: that the request was reopened, or that the desk is looking for another artist.
  const isUnaware = (await cancelQueued(tx, closingCause(row.id))).length > 0;
  if (current && row.declinedAt) await cancelQueued(tx, closingCause(current.submission.id));
  if (open) await decline(tx, open, NO_REASON, studio.name);
  else if (!current || row.declinedAt) await tellDeclined(tx, project, studio.name, undoable(row.id));
  const hadIt = !row.declinedAt && (open || !current);
  if (hadIt && !isUnaware) await tellFormer(tx, held, null, undoable(row.id));
}

/** Permanently closes a studio that has no members left. Former members keep the requests that they still have. */
export async function closeStudio(tx: Database, { id, name }: { id: string; name: string }): Promise<void> {
  const contacts = { publicEmail: null, phone: null, instagram: null, website: null };
  await tx
    .update(studios)
    .set({ ...contacts, closedAt: isoNow(), published: false })
    .where(eq(studios.id, id));
  await detachRequests(tx, and(eq(studioRequests.studioId, id), isNull(studioRequests.assigneeId)));
  await closeDesk(tx, id, name);
}

/**
 * Detaches requests from the studio. They continue as if the client had sent them to the artist's own page. Skips those
 * that the artist has declined, and for which the desk is looking for somebody else.
 */
export async function detachRequests(tx: Database, where: SQL | undefined): Promise<void> {
  const { projectId, submissionId, declinedAt } = studioRequests;
  const kept = and(where, isNull(declinedAt));
  await tx
    .update(projects)
    .set({
      entryMode: 'DIRECT',
      targetArtistId: sql`${submissions.artistId}`,
      targetStudioId: null,
      targetMemberId: null,
    })
    .from(studioRequests)
    .innerJoin(submissions, eq(submissions.id, submissionId))
    .where(and(eq(projects.id, projectId), kept));
  await tx.delete(studioRequests).where(and(kept, isNotNull(submissionId)));
}

/** Closes all remaining requests of a studio without members, and notifies clients who are still waiting. */
async function closeDesk(tx: Database, studioId: string, studioName: string): Promise<void> {
  const atDesk = and(eq(studioRequests.studioId, studioId), ne(studioRequests.state, 'ARCHIVED'));
  const waiting = await tx
    .select({ id: studioRequests.id, project: projects })
    .from(studioRequests)
    .innerJoin(projects, eq(projects.id, studioRequests.projectId))
    .leftJoin(submissions, eq(submissions.id, studioRequests.submissionId))
    .where(and(atDesk, or(hasNoArtist, inArray(submissions.state, OPEN_STATES))));
  await tx
    .update(studioRequests)
    .set({ ...ARCHIVED, archivedAt: isoNow() })
    .where(atDesk);
  for (const { id, project } of waiting) {
    await tx.update(studioRequests).set({ submissionId: null }).where(eq(studioRequests.id, id));
    await tellDeclined(tx, project, studioName);
  }
}

/** Emails the client that the studio has declined, unless they have a date with one of its artists. */
async function tellDeclined(
  tx: Database,
  project: ProjectRow,
  studioName: string,
  undo: Partial<Undoable> = {},
): Promise<void> {
  const to = clientOf(project);
  const status = (await statusAtStudios(tx, [project.id])).get(project.id);
  if (!to || !status?.declinedByStudio) return;
  const data = { token: project.publicToken, artist: studioName, reason: 'OTHER', note: null } as const;
  await enqueueMail(tx, { template: 'declined', to, data: asToStranger(data), ...undo });
}

/**
 * Reopens a closed request. It returns to its assignee if they are still in the studio or have a date for it,
 * or else to the desk. If `current` is null for an artist with a page, they have deleted the request, or
 * created the page after it was closed.
 */
export function reopenRequest(db: Database, member: Member, id: string): Promise<void> {
  return db.transaction(async (tx) => {
    const held = await lockRequest(tx, member, id);
    const { row, project, current } = held;
    const declined = current?.submission.state === 'DECLINED' ? current : null;
    // Artists undo their own refusal, unless the desk has closed the request since.
    const isClosedSince = row.state === 'ARCHIVED' && row.declinedAt !== null;
    if (declined && row.assigneeId === member.id && !isClosedSince) return reopen(tx, declined);
    if (row.state === 'ASSIGNED' && row.declinedAt && row.assigneeId === member.id) {
      await cancelQueued(tx, closingCause(id));
      await tx.update(studioRequests).set({ declinedAt: null }).where(eq(studioRequests.id, id));
    }
    if (row.state !== 'ARCHIVED' || !row.archivedAt) return;
    refuseIfClientGone(project);
    if (row.archiveReason === ARCHIVE_REASONS.withdrawn) throw new HttpError('CLIENT_GONE');
    await cancelQueued(tx, closingCause(id), ...(declined ? [closingCause(declined.submission.id)] : []));
    const assignee = row.assigneeId ? await memberAt(tx, member, row.assigneeId) : null;
    const isHeld = current
      ? assignee || current.submission.state === 'ACCEPTED'
      : assignee && (!assignee.artistId || (await isAgreedOutside(tx, id)));
    // If the artist has declined, and not the desk, the desk looks for somebody else.
    const declinedAt =
      declined?.submission.declinedBy === null ? declined.submission.closedAt : row.declinedAt;
    await tx
      .update(studioRequests)
      .set({
        archivedAt: null,
        archiveReason: null,
        ...(isHeld ? { state: 'ASSIGNED', declinedAt, ...WAITING_ANEW } : WITH_NOBODY),
      })
      .where(eq(studioRequests.id, id));
    if (!assignee || declinedAt || (assignee.artistId && !declined)) return;
    if (declined) await reopen(tx, declined);
    if (!isPast(row.archivedAt, UNDO_TIME)) return;
    // It's too late for an undo, so the artist is notified as if the request were new.
    await tellAssignee(tx, held, assignee, declined?.submission.id ?? null, undoable(id));
  });
}
