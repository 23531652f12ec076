import { eq } from 'drizzle-orm';
import { countNewRequest } from '../artists/closing-books.ts';
import { fromNow } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { artists } from '../database/schema/artists.ts';
import { submissions } from '../database/schema/projects.ts';
import { Refusal } from '../errors.ts';
import { enqueueMail } from '../outbox/enqueue.ts';
import type { ProjectRow } from '../projects/access.ts';
import { shortClient } from './client-name.ts';
import { holdDesign } from './flash-holds.ts';
import { addToThread } from './thread-items.ts';
import type { Undoable } from './undo.ts';

export interface OpenOptions {
  /** The colleague's request that this one continues. */
  readonly passedFrom?: string;
  /** Makes the artist's mail wait for an undo. */
  readonly undoable?: Undoable;
  /** The artist hears of it in another way. */
  readonly isAnnounced?: boolean;
}

/**
 * Puts a project before an artist, who is told. Answers the id of the new request.
 *
 * The caller holds the project's lock. Whoever opens several requests in one transaction goes by the artists'
 * ids, so that two projects on their way to the same artists don't wait for each other.
 */
export async function openSubmission(
  tx: Database,
  project: ProjectRow,
  artistId: string,
  { passedFrom, undoable, isAnnounced }: OpenOptions = {},
): Promise<string> {
  const [artist] = await tx.select({ userId: artists.userId }).from(artists).where(eq(artists.id, artistId));
  const [opened] = await tx
    .insert(submissions)
    .values({ projectId: project.id, artistId, passedFrom, receivedAt: fromNow() })
    .onConflictDoNothing()
    .returning({ id: submissions.id });
  if (!opened) throw new Refusal('COLLEAGUE_HAS_IT');
  const { id } = opened;

  await addToThread(tx, id, { side: 'CLIENT', kind: 'BRIEF_RECEIVED', data: { sizeCm: project.sizeCm } });
  if (!(await holdDesign(tx, project, { id, artistId }))) throw new Refusal('FLASH_TAKEN');
  if (!isAnnounced) await announceRequest(tx, project, { id, userId: artist.userId }, undoable);
  await countNewRequest(tx, { id: artistId, userId: artist.userId });
  return id;
}

export async function announceRequest(
  tx: Database,
  project: ProjectRow,
  { id, userId }: { id: string; userId: string },
  undoable?: Undoable,
): Promise<void> {
  const { title, zoneSlugs, styleSlugs, sizeCm } = project;
  await enqueueMail(tx, {
    template: 'new-request',
    to: { userId },
    data: { id, client: shortClient(project.contactName), title, zoneSlugs, styleSlugs, sizeCm },
    ...undoable,
  });
}
