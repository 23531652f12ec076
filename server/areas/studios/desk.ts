/** What a studio's desk does with the requests that reach it: give them to somebody, close them, take them up again. */
import { and, eq, inArray, isNotNull, isNull, ne, or, sql, type SQL } from 'drizzle-orm';
import type { ArchiveBody, AssignBody } from '../../../contract/studio-requests.ts';
import { ARCHIVE_REASONS } from '../../../src/app/domain/studio-options.ts';
import type { Member } from '../../auth/access.ts';
import { fromNow } from '../../base/clock.ts';
import { Refusal } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';
import { projects, studioRequests, submissions } from '../../database/schema/projects.ts';
import { studioMembers, studios } from '../../database/schema/studios.ts';
import { decline, reopen } from '../../exchange/closing.ts';
import { readDeposit } from '../../exchange/deposits.ts';
import { declinedByStudios, isAgreedOutside } from '../../exchange/desk-requests.ts';
import {
  asToStranger,
  clientOf,
  isStillHere,
  lockExchanges,
  refuseUnread,
  type Exchange,
} from '../../exchange/exchange.ts';
import type { ProjectRow } from '../../exchange/project-access.ts';
import { reassign, returnToStudio } from '../../exchange/reassigning.ts';
import { hasDate, isOpenStage, OPEN_STATES, READINGS } from '../../exchange/stages.ts';
import { undoable, type Undoable } from '../../exchange/undo.ts';
import { dropWaiting, enqueueMail } from '../../outbox/enqueue.ts';
import { wantsNotice } from '../../outbox/studio-notices.ts';
import { isActiveMember, isOpenStudio, memberName, tattoosHere } from '../../workplaces/members.ts';

export type DeskRow = typeof studioRequests.$inferSelect;

/** A request that nobody has waits at the desk. */
export const WITH_NOBODY = {
  state: 'UNASSIGNED',
  assigneeId: null,
  assignedAt: null,
  assignedByName: null,
  submissionId: null,
  unassignedSince: sql`now()`,
  remindedAt: null,
} as const;

/** It has come back to the desk, from an artist who may be gone altogether. */
export const IS_BACK = sql<boolean>`${studioRequests.unassignedSince} > ${studioRequests.receivedAt}`;

const ARCHIVED = { state: 'ARCHIVED', archiveReason: ARCHIVE_REASONS.byStudio } as const;

/** The requests that a member may see: of the whole studio, or only the own ones. */
export function seenBy({ id, studioId, permissions }: Member): SQL | undefined {
  const ofStudio = eq(studioRequests.studioId, studioId);
  return permissions.ownOnly ? and(ofStudio, eq(studioRequests.assigneeId, id)) : ofStudio;
}

interface Held {
  readonly row: DeskRow;
  readonly project: ProjectRow;
  readonly studioName: string;
  /** The project at every artist who has had it. */
  readonly requests: readonly Exchange[];
  /** At the one who has it now. */
  readonly current: Exchange | null;
}

/**
 * Locks in the order in which the two sides of the exchange do: project, requests, and last the desk's record.
 * Before them the studio, so that nobody leaves or closes it meanwhile.
 */
async function lockRequest(tx: Database, member: Member, id: string): Promise<Held> {
  const here = and(eq(studios.id, member.studioId), isOpenStudio);
  const [open] = await tx.select({ id: studios.id }).from(studios).where(here).for('share');
  if (!open) throw new Refusal('NOT_FOUND');
  const own = and(eq(studioRequests.id, id), seenBy(member));
  const [found] = await tx
    .select({ project: projects, studioName: studios.name })
    .from(studioRequests)
    .innerJoin(projects, eq(projects.id, studioRequests.projectId))
    .innerJoin(studios, eq(studios.id, studioRequests.studioId))
    .where(own)
    .for('no key update', { of: projects });
  if (!found) throw new Refusal('NOT_FOUND');
  const requests = await lockExchanges(tx, and(eq(submissions.projectId, found.project.id), isStillHere));
  const [row] = await tx.select().from(studioRequests).where(own).for('update');
  if (!row) throw new Refusal('NOT_FOUND');
  const current = requests.find(({ submission }) => submission.id === row.submissionId) ?? null;
  return { ...found, row, requests, current };
}

/** Gives the request to a member. Its artist finds it among the own ones; whoever had it hears of it. */
export function assignRequest(
  db: Database,
  member: Member,
  id: string,
  { memberId, from }: AssignBody,
): Promise<void> {
  return db.transaction(async (tx) => {
    const held = await lockRequest(tx, member, id);
    const { row, project, studioName, requests, current } = held;
    if (row.state === 'ARCHIVED') throw new Refusal('STATE_CHANGED');
    const [assignee, by] = [await memberAt(tx, member, memberId), await memberAt(tx, member, member.id)];
    const isTheirs = row.assigneeId === memberId;
    // Who has a page wants it in the own list of requests.
    const isInHand = current ? !READINGS[current.stage].closed : !assignee?.artistId;
    if (isTheirs && isInHand) return;
    refuseOfOthers(row, from);
    if (!isTheirs && current && hasDate(current.stage)) {
      throw new Refusal(row.assigneeId ? 'SESSION_LIVE' : 'FORMER_HAS_IT');
    }

    if (!assignee?.tattoos) throw new Refusal('STATE_CHANGED');
    const isAnnounced = await wantsNotice(tx, member.studioId, 'ARTIST_ASSIGNED');
    const hands = { ...assignee, studioName, isAnnounced };
    const submissionId = await reassign(tx, project, requests, current, hands);
    await tx
      .update(studioRequests)
      .set({
        state: 'ASSIGNED',
        assigneeId: memberId,
        assignedAt: fromNow(),
        assignedByName: by?.name,
        submissionId,
      })
      .where(eq(studioRequests.id, id));
    const { zoneSlugs, styleSlugs, sizeCm } = project;
    const data = { zoneSlugs, styleSlugs, sizeCm, studioId: member.studioId, studio: studioName };
    const loser = isTheirs || (current && !isOpenStage(current.stage)) ? null : row.assigneeId;
    const { userId: loserId } = (loser && loser !== member.id && (await memberAt(tx, member, loser))) || {};
    if (loserId) {
      await enqueueMail(tx, {
        template: 'request-moved',
        to: { userId: loserId },
        data: {
          ...data,
          colleague: assignee.name,
          requestId: current?.submission.id ?? null,
          heldCents: current ? (await readDeposit(tx, current.submission.id)).openCents : 0,
        },
      });
    }
    if (!isAnnounced || !assignee.userId || memberId === member.id) return;
    await enqueueMail(tx, {
      template: 'artist-assigned',
      to: { userId: assignee.userId },
      data: { ...data, requestId: submissionId },
    });
  });
}

/** Somebody else has it by now than when this was decided. */
function refuseOfOthers({ assigneeId }: DeskRow, from: AssignBody['from']): void {
  if (from !== undefined && from !== assigneeId) throw new Refusal('STATE_CHANGED');
}

async function memberAt(tx: Database, { studioId }: Member, id: string) {
  const [found] = await tx
    .select({
      userId: studioMembers.userId,
      artistId: artists.id,
      name: memberName,
      tattoos: sql<boolean>`${tattoosHere}`,
    })
    .from(studioMembers)
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(and(eq(studioMembers.id, id), eq(studioMembers.studioId, studioId), isActiveMember));
  return found;
}

/**
 * Takes back what somebody who leaves the studio was still to answer, and closes what has ended. Where a date is
 * chosen, it stays with them. Needs the lock of the studio.
 */
export async function returnRequests(tx: Database, memberId: string, studioName: string): Promise<void> {
  const assigned = await tx
    .select({ id: studioRequests.id, submissionId: studioRequests.submissionId })
    .from(projects)
    .innerJoin(studioRequests, eq(studioRequests.projectId, projects.id))
    .where(and(eq(studioRequests.assigneeId, memberId), eq(studioRequests.state, 'ASSIGNED')))
    .orderBy(projects.id)
    .for('no key update', { of: projects });
  const held = assigned.flatMap(({ submissionId }) => submissionId ?? []);
  const exchanges = await lockExchanges(tx, inArray(submissions.id, held));
  for (const exchange of exchanges) {
    if (isOpenStage(exchange.stage)) await returnToStudio(tx, exchange, studioName);
  }

  const stages = new Map(exchanges.map(({ submission, stage }) => [submission.id, stage]));
  for (const { id, submissionId } of assigned) {
    const stage = stages.get(submissionId ?? '');
    if (stage && hasDate(stage)) continue;
    await tx
      .update(studioRequests)
      .set(stage && READINGS[stage].closed ? { state: 'ARCHIVED', archivedAt: fromNow() } : WITH_NOBODY)
      .where(eq(studioRequests.id, id));
  }
}

/** Nobody had them once they were taken up again after their artist had closed the account. */
export async function giveOutAgain(db: Database): Promise<void> {
  const { state, assigneeId, submissionId } = studioRequests;
  const hasNobody = and(eq(state, 'ASSIGNED'), isNull(assigneeId), isNull(submissionId));
  await db.update(studioRequests).set(WITH_NOBODY).where(hasNobody);
}

/** Closes the request. The client hears of it a little later, so that it can be taken back. */
export function archiveRequest(
  db: Database,
  member: Member,
  id: string,
  { from }: ArchiveBody = {},
): Promise<void> {
  return db.transaction(async (tx) => {
    const { row, project, studioName, current } = await lockRequest(tx, member, id);
    if (row.state === 'ARCHIVED') return;
    refuseOfOthers(row, from);
    await tx
      .update(studioRequests)
      .set({ ...ARCHIVED, archivedAt: fromNow() })
      .where(eq(studioRequests.id, id));
    if (current) {
      if (isOpenStage(current.stage)) {
        await decline(tx, current, { reason: 'OTHER', suggestAlternatives: false }, studioName);
      }
      return;
    }
    await tellDeclined(tx, project, studioName, undoable(id));
  });
}

/** A studio that is left empty closes, for good. Whoever had left it before keeps what they have in hand, too. */
export async function closeStudio(tx: Database, { id, name }: { id: string; name: string }): Promise<void> {
  const contacts = { publicEmail: null, phone: null, instagram: null, website: null };
  await tx
    .update(studios)
    .set({ ...contacts, closedAt: fromNow(), published: false })
    .where(eq(studios.id, id));
  await keepRequests(tx, and(eq(studioRequests.studioId, id), isNull(studioRequests.assigneeId)));
  await closeDesk(tx, id, name);
}

/** What artists have in hand goes on without the studio, as if it had been sent to their own pages. */
export async function keepRequests(tx: Database, which: SQL | undefined): Promise<void> {
  const { projectId, submissionId } = studioRequests;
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
    .where(and(eq(projects.id, projectId), which));
  await tx.delete(studioRequests).where(and(which, isNotNull(submissionId)));
}

/** Closes all requests of a studio where nobody is left to answer, and tells the clients who still wait. */
async function closeDesk(tx: Database, studioId: string, studioName: string): Promise<void> {
  const atDesk = and(eq(studioRequests.studioId, studioId), ne(studioRequests.state, 'ARCHIVED'));
  const waiting = await tx
    .select({ id: studioRequests.id, project: projects })
    .from(studioRequests)
    .innerJoin(projects, eq(projects.id, studioRequests.projectId))
    .leftJoin(submissions, eq(submissions.id, studioRequests.submissionId))
    .where(and(atDesk, or(isNull(submissions.id), inArray(submissions.state, OPEN_STATES))));
  await tx
    .update(studioRequests)
    .set({ ...ARCHIVED, archivedAt: fromNow() })
    .where(atDesk);
  for (const { id, project } of waiting) {
    await tx.update(studioRequests).set({ submissionId: null }).where(eq(studioRequests.id, id));
    await tellDeclined(tx, project, studioName);
  }
}

/** Unless the client has agreed on a date with the studio's artist. */
async function tellDeclined(
  tx: Database,
  project: ProjectRow,
  studioName: string,
  undo: Partial<Undoable> = {},
): Promise<void> {
  const to = clientOf(project);
  if (!to || !(await declinedByStudios(tx, [project.id])).size) return;
  const data = { token: project.publicToken, artist: studioName, reason: 'OTHER', note: null } as const;
  await enqueueMail(tx, { template: 'declined', to, data: asToStranger(data), ...undo });
}

/**
 * Takes a closed request up again: with whoever had it, as long as they are still here or have a date for it. Artists with a
 * page may have deleted it meanwhile, or have made the page since.
 */
export function reopenRequest(db: Database, member: Member, id: string): Promise<void> {
  return db.transaction(async (tx) => {
    const { row, project, current } = await lockRequest(tx, member, id);
    if (row.state !== 'ARCHIVED' || !row.archivedAt) return;
    refuseUnread(project);
    await dropWaiting(tx, undoable(id).cause);
    const assignee = row.assigneeId ? await memberAt(tx, member, row.assigneeId) : null;
    const isHeld = current
      ? assignee || hasDate(current.stage)
      : assignee && (!assignee.artistId || (await isAgreedOutside(tx, id)));
    await tx
      .update(studioRequests)
      .set({
        archivedAt: null,
        archiveReason: null,
        ...(isHeld ? { state: 'ASSIGNED' } : WITH_NOBODY),
      })
      .where(eq(studioRequests.id, id));
    // What the artist had declined before stays declined.
    const closedAt = current?.stage === 'declined' ? current.submission.closedAt : null;
    if (assignee && current && closedAt && closedAt >= row.archivedAt) await reopen(tx, current);
  });
}
