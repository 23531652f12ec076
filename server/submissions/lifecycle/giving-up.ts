import { and, eq, inArray, notInArray } from 'drizzle-orm';
import { ARCHIVE_REASONS } from '../../../src/app/domain/studios/studio-options.ts';
import { isoNow } from '../../base/clock.ts';
import type { Database } from '../../database/connect.ts';
import { projectReferences, submissions, threadItems } from '../../database/schema/projects.ts';
import { cancelQueued } from '../../outbox/enqueue.ts';
import { readDeposit } from '../deposits.ts';
import { releaseDesigns } from '../flash-holds.ts';
import { lockSubmissions, tellArtist, type LockedSubmission } from '../locked-submission.ts';
import { withdrawDates } from '../offered-dates.ts';
import { checkMove } from '../stages.ts';
import { addToThread } from '../thread-items.ts';
import { closingCause } from '../undo.ts';
import { wherePredecessors } from '../views/hand-overs.ts';
import { archiveStudioRequest } from './studio-requests.ts';

/**
 * Withdraws the request on behalf of its client. Needs its lock. `replyTo` is the email address of a client who has
 * deleted their account.
 */
export async function giveUp(tx: Database, locked: LockedSubmission, replyTo?: string): Promise<void> {
  checkMove('withdraw', locked.submission.state);
  const { id } = locked.submission;
  await tx
    .update(submissions)
    .set({ state: 'WITHDRAWN', closedAt: isoNow(), changeRequestedAt: null })
    .where(eq(submissions.id, id));
  await withdrawDates(tx, [id]);
  await releaseDesigns(tx, id);
  await archiveStudioRequest(tx, id, ARCHIVE_REASONS.withdrawn);
  // If the request was just passed on, drop the emails about that: they would arrive after this one.
  const givers = await tx.select({ id: submissions.id }).from(submissions).where(wherePredecessors(locked));
  await cancelQueued(tx, ...givers.map(({ id }) => closingCause(id)));
  await addToThread(tx, id, { side: 'CLIENT', kind: 'WITHDRAWN', data: { reason: null } });
  const { held: money } = await readDeposit(tx, id);
  if (money && replyTo) {
    await tellOfDeposit(tx, locked, money.amountCents, replyTo);
    return;
  }
  const held = money && { amountCents: money.amountCents, id };
  await tellArtist(tx, locked, { template: 'withdrawn', data: { held } });
}

/**
 * Notifies an artist who may hold a deposit that the client has deleted their account. The artist can only reply to
 * this email, as the conversation is closed.
 */
export async function tellOfDeposit(
  tx: Database,
  locked: LockedSubmission,
  amountCents: number,
  replyTo: string,
): Promise<void> {
  const dedupeKey = `client-gone:${locked.submission.id}`;
  await tellArtist(tx, locked, { template: 'client-gone', data: { amountCents }, replyTo, dedupeKey });
}

/**
 * Deletes the client's photos after the client has deleted their account or taken the projects back. Artists with an
 * appointment, upcoming or past, keep them for touch-ups. If a project has such an artist, its references stay stored,
 * and `requestDetail` hides them from the other artists and from studios.
 */
export async function deletePhotos(tx: Database, projectIds: string[]): Promise<void> {
  const requests = await lockSubmissions(tx, inArray(submissions.projectId, projectIds));
  const hasDate = ({ submission }: LockedSubmission) => submission.state === 'ACCEPTED';
  const booked = requests.filter(hasDate).map(({ project }) => project.id);
  const others = requests.filter((request) => !hasDate(request)).map(({ submission }) => submission.id);
  await tx.update(submissions).set({ answerAttachments: [] }).where(inArray(submissions.id, others));
  await tx
    .update(threadItems)
    .set({ attachments: [] })
    .where(and(inArray(threadItems.submissionId, others), eq(threadItems.side, 'CLIENT')));
  const { projectId } = projectReferences;
  await tx
    .delete(projectReferences)
    .where(and(inArray(projectId, projectIds), notInArray(projectId, booked)));
}
