import { and, eq, exists, isNull } from 'drizzle-orm';
import type { Database } from '../../database/connect.ts';
import { studioRequests, submissions } from '../../database/schema/projects.ts';
import { studios } from '../../database/schema/studios.ts';
import { cancelQueued } from '../../outbox/enqueue.ts';
import { forDesk, tellStudio } from '../../outbox/studio-notices.ts';
import { isOpenStudio } from '../../workplaces/members.ts';
import { heldDepositData } from '../deposits.ts';
import { clientOf, lockSubmission, tellClient, type LockedSubmission } from '../locked-submission.ts';
import type { ProjectRow } from '../project-access.ts';
import { CLOSED_STATES, OPEN_STATES } from '../stages.ts';
import { addToThread } from '../thread-items.ts';
import { closingCause, undoable } from '../undo.ts';
import { close, reopenForFormerArtist } from './declining.ts';
import { openSubmission } from './open.ts';
import { colleaguesFor, WITH_NOBODY } from './studio-requests.ts';

interface Assignment {
  /** Null for a member without an artist page. */
  readonly artistId: string | null;
  readonly name: string;
  readonly studioName: string;
}

/**
 * Gives a project to another member of the studio, who may have had it before. Returns the id of their request, if
 * they have an artist page. The caller notifies them. Needs the locks of the project and all its requests.
 */
export async function reassign(
  tx: Database,
  project: ProjectRow,
  requests: readonly LockedSubmission[],
  from: LockedSubmission | null,
  { artistId, name, studioName }: Assignment,
): Promise<string | null> {
  const before = requests.find(({ artist }) => artist.id === artistId);
  if (before && !CLOSED_STATES.includes(before.submission.state)) return before.submission.id;

  const left = from && OPEN_STATES.includes(from.submission.state) ? from : null;
  if (left) await takeBack(tx, left, studioName);
  let opened: string | null = null;
  if (before) opened = await reopenForFormerArtist(tx, before, { isAnnounced: true });
  else if (artistId) opened = await openSubmission(tx, project, artistId, { isAnnounced: true });
  // If the former artist has declined, the client has been told so, or is about to be.
  const former = left ?? (from?.submission.state === 'DECLINED' && from !== before ? from : null);
  if (former) {
    const { id } = former.submission;
    if (!left) await cancelQueued(tx, closingCause(id));
    const data = { ...(await heldDepositData(tx, former)), studio: studioName, colleague: name };
    await tellClient(tx, former, { template: 'reassigned', data, ...undoable(id) });
  }
  return opened;
}

/** Takes the request from its artist on behalf of the studio. The artist didn't pass it on, and so can't reopen it. */
async function takeBack(tx: Database, locked: LockedSubmission, studio: string): Promise<void> {
  await close(tx, locked, 'PASSED');
  const item = { side: 'ARTIST', kind: 'PASSED', text: null } as const;
  await addToThread(tx, locked.submission.id, { ...item, data: { toName: studio, returned: true } });
}

/** Takes a request back from an artist who is leaving the studio that assigned it. Needs its lock. */
export async function returnToStudio(tx: Database, locked: LockedSubmission, studio: string): Promise<void> {
  await takeBack(tx, locked, studio);
  const data = { ...(await heldDepositData(tx, locked)), studio };
  await tellClient(tx, locked, { template: 'returned', data });
}

/**
 * Returns an open request to the studio's desk if its artist has left the studio and another member can take it.
 * Notifies the desk. Resolves to the studio's name, or to null if the request stays with the artist. Needs its lock.
 */
export async function returnIfArtistLeft(
  tx: Database,
  { submission, project, artist }: LockedSubmission,
): Promise<string | null> {
  if (!clientOf(project)) return null;
  const { studioId, submissionId, assigneeId } = studioRequests;
  const ofFormer = and(
    eq(submissionId, submission.id),
    isNull(assigneeId),
    exists(colleaguesFor(tx, artist.userId)),
  );
  const [studio] = await tx
    .update(studioRequests)
    .set(WITH_NOBODY)
    .from(studios)
    .where(and(ofFormer, eq(studios.id, studioId), isOpenStudio))
    .returning({ id: studios.id, name: studios.name });
  if (!studio) return null;
  // Read the request again, because the cancellation of its date has changed its state.
  await takeBack(tx, await lockSubmission(tx, eq(submissions.id, submission.id)), studio.name);
  const data = forDesk(studio, project);
  await tellStudio(tx, studio.id, 'NEW_REQUEST', { template: 'studio-request', data });
  return studio.name;
}
