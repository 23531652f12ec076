import { eq, inArray, type SQL } from 'drizzle-orm';
import type { Caller } from '../../auth/sessions.ts';
import { linkHash } from '../../auth/tokens.ts';
import { HttpError } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { projectReferences, projects } from '../../database/schema/projects.ts';
import { cancelQueuedLinksTo } from '../../outbox/enqueue.ts';
import { readDeposit } from '../../submissions/deposits.ts';
import { deletePhotos, giveUp } from '../../submissions/lifecycle/giving-up.ts';
import { endSearches } from '../../submissions/lifecycle/studio-requests.ts';
import { lockSubmissions } from '../../submissions/locked-submission.ts';
import { ANOTHER_KEY, lockProject, NO_CONTACT, type ProjectRow } from '../../submissions/project-access.ts';
import { CLOSED_STATES } from '../../submissions/stages.ts';
import { duplicateProject } from './drafts.ts';

/**
 * Withdraws a sent project from all recipients and returns a copy that can be sent again. Its mails may have gone to a
 * stranger, so their links stop working and no more mails follow.
 */
export function takeProjectBack(
  db: Database,
  token: string,
  caller: Caller | null,
  secret?: string,
): Promise<ProjectRow> {
  return db.transaction(async (tx) => {
    const { id, status } = await lockProject(tx, token, caller);
    if (status === 'DRAFT') throw new HttpError('STATE_CHANGED');
    const ofProject = eq(projects.id, id);
    for (const locked of await lockSubmissions(tx, ofProject)) {
      // The client must still be able to reach an artist who may have their deposit.
      if ((await readDeposit(tx, locked.submission.id)).held) throw new HttpError('STATE_CHANGED');
      if (!CLOSED_STATES.includes(locked.submission.state)) await giveUp(tx, locked);
    }
    await endSearches(tx, [id]);
    // Hashed, so that nobody can give a draft the token of an earlier project.
    const copy = await duplicateProject(tx, token, caller, secret ? linkHash(secret) : undefined);
    await anonymizeProjects(tx, ofProject);
    return copy;
  });
}

/**
 * Removes the sender's contact details from these projects, deletes photos that no artist needs, and replaces the
 * projects' tokens. Returns the projects' ids.
 */
export async function anonymizeProjects(tx: Database, where: SQL | undefined): Promise<string[]> {
  await cancelQueuedLinksTo(tx, where);
  const sent = await tx
    .update(projects)
    .set({ ...NO_CONTACT, publicToken: ANOTHER_KEY })
    .where(where)
    .returning({ id: projects.id });
  const ids = sent.map(({ id }) => id);
  await deletePhotos(tx, ids);
  // The file name of a photo may reveal who is in it.
  await tx.update(projectReferences).set({ name: '' }).where(inArray(projectReferences.projectId, ids));
  return ids;
}
