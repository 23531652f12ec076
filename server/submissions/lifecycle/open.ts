import { and, eq, gt, lte, ne } from 'drizzle-orm';
import type { Instant } from '../../../contract/shared.ts';
import { shortClient } from '../../../src/app/domain/short-texts.ts';
import { isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';
import { keptReplies, submissions, threadItems } from '../../database/schema/projects.ts';
import { cancelQueued, enqueueMail } from '../../outbox/enqueue.ts';
import { holdDesign } from '../flash-holds.ts';
import { isStillHere, type SubmissionRow } from '../locked-submission.ts';
import type { ProjectRow } from '../project-access.ts';
import { addToThread } from '../thread-items.ts';
import { closingCause, type Undoable } from '../undo.ts';
import { countNewRequest } from './books-limit.ts';

export interface OpenOptions {
  /** Id of the colleague's request that this one continues. */
  readonly passedFrom?: string;
  readonly originId?: string;
  /** The colleague who passed the request on, and their note to the artist. */
  readonly giver?: { readonly name: string; readonly note: string | null };
  /** Delays the artist's email for as long as the action can be undone. */
  readonly undo?: Partial<Undoable>;
  /** The artist is notified in another way, so no email is queued. */
  readonly isAnnounced?: boolean;
}

/**
 * Sends a project to an artist and notifies them. Returns the id of the new request.
 *
 * The caller must hold the project's lock. To avoid deadlocks, open several requests in one transaction in the order
 * of the artists' ids.
 */
export async function openSubmission(
  tx: Database,
  project: ProjectRow,
  artistId: string,
  { passedFrom, originId, isAnnounced, ...notice }: OpenOptions = {},
): Promise<string> {
  const [opened] = await tx
    .insert(submissions)
    .values({ projectId: project.id, artistId, passedFrom, originId, receivedAt: isoNow() })
    .onConflictDoNothing()
    .returning({ id: submissions.id });
  if (!opened) throw new HttpError('COLLEAGUE_HAS_IT');
  const { id } = opened;
  // Read after the insert, which waits if the artist's account is just being closed.
  const [artist] = await tx
    .select({ userId: artists.userId, slug: artists.slug })
    .from(artists)
    .where(and(eq(artists.id, artistId), isStillHere));
  if (!artist) throw new HttpError('TARGET_CLOSED');

  await dropRefusal(tx, project.id, artist.slug);
  // If a colleague passes the request on, they write a note instead.
  if (!passedFrom) await copyMessages(tx, { id, projectId: project.id });
  await addToThread(tx, id, { side: 'CLIENT', kind: 'BRIEF_RECEIVED', data: { sizeCm: project.sizeCm } });
  if (!(await holdDesign(tx, project, { id, artistId }))) throw new HttpError('FLASH_TAKEN');
  if (!isAnnounced) await announceRequest(tx, project, { id, userId: artist.userId }, notice);
  await countNewRequest(tx, { id: artistId, userId: artist.userId });
  return id;
}

/**
 * Copies the client's messages to the project's former artists into this request, with their original times. If `since`
 * is set, copies only later messages.
 */
export async function copyMessages(
  tx: Database,
  { id, projectId }: Pick<SubmissionRow, 'id' | 'projectId'>,
  since?: Instant | null,
): Promise<void> {
  const { submissionId, side, kind, text, attachments, createdAt } = threadItems;
  const messages = await tx
    // Several former artists may have copies of the same message.
    .selectDistinctOn([createdAt, text], { side, kind, text, attachments, createdAt })
    .from(threadItems)
    .innerJoin(submissions, eq(submissions.id, submissionId))
    .where(
      and(
        eq(submissions.projectId, projectId),
        ne(submissions.id, id),
        eq(side, 'CLIENT'),
        eq(kind, 'TEXT'),
        // Messages after the end of a request are about its deposit.
        lte(createdAt, submissions.closedAt),
        since ? gt(createdAt, since) : undefined,
      ),
    )
    .orderBy(createdAt, text);
  if (!messages.length) return;
  await tx.insert(threadItems).values(messages.map((message) => ({ ...message, submissionId: id })));
}

/** Drops the unsent email about an earlier refusal, as the artist has the project again. */
async function dropRefusal(tx: Database, project: string, artist: string): Promise<void> {
  const { id, projectId, artistSlug } = keptReplies;
  const deleted = await tx
    .select({ id })
    .from(keptReplies)
    .where(and(eq(projectId, project), eq(artistSlug, artist)));
  await cancelQueued(tx, ...deleted.map(({ id }) => closingCause(id)));
}

export async function announceRequest(
  tx: Database,
  project: ProjectRow,
  { id, userId }: { id: string; userId: string },
  { giver, undo }: Pick<OpenOptions, 'giver' | 'undo'>,
): Promise<void> {
  const { title, zoneSlugs, styleSlugs, sizeCm } = project;
  await enqueueMail(tx, {
    template: 'new-request',
    to: { userId },
    data: { id, client: shortClient(project.contactName), title, zoneSlugs, styleSlugs, sizeCm, giver },
    ...undo,
  });
}
