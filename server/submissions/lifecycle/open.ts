import { and, eq } from 'drizzle-orm';
import { shortClient } from '../../../src/app/domain/short-texts.ts';
import { isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';
import { keptReplies, submissions, threadItems } from '../../database/schema/projects.ts';
import { cancelQueued, enqueueMail } from '../../outbox/enqueue.ts';
import { holdDesign } from '../flash-holds.ts';
import { isStillHere } from '../locked-submission.ts';
import type { ProjectRow } from '../project-access.ts';
import { addToThread } from '../thread-items.ts';
import { closingCause, type Undoable } from '../undo.ts';
import { countNewRequest } from './books-limit.ts';

export interface OpenOptions {
  /** Id of the colleague's request that this one continues. */
  readonly passedFrom?: string;
  readonly originId?: string;
  /** Id of the request from which the studio took the project. The next artist gets the client's messages from there. */
  readonly takenFrom?: string;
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
  { passedFrom, originId, takenFrom, isAnnounced, ...notice }: OpenOptions = {},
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
  if (takenFrom) await copyMessages(tx, takenFrom, id);
  await addToThread(tx, id, { side: 'CLIENT', kind: 'BRIEF_RECEIVED', data: { sizeCm: project.sizeCm } });
  if (!(await holdDesign(tx, project, { id, artistId }))) throw new HttpError('FLASH_TAKEN');
  if (!isAnnounced) await announceRequest(tx, project, { id, userId: artist.userId }, notice);
  await countNewRequest(tx, { id: artistId, userId: artist.userId });
  return id;
}

/** Copies what the client has written, with its time. */
async function copyMessages(tx: Database, from: string, to: string): Promise<void> {
  const { submissionId, seq, side, kind, text, attachments, createdAt } = threadItems;
  const messages = await tx
    .select({ side, kind, text, attachments, createdAt })
    .from(threadItems)
    .where(and(eq(submissionId, from), eq(side, 'CLIENT'), eq(kind, 'TEXT')))
    .orderBy(seq);
  if (!messages.length) return;
  await tx.insert(threadItems).values(messages.map((message) => ({ ...message, submissionId: to })));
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
