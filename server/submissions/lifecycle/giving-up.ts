import { eq } from 'drizzle-orm';
import { isoNow } from '../../base/clock.ts';
import type { Database } from '../../database/connect.ts';
import { submissions } from '../../database/schema/projects.ts';
import { cancelQueued } from '../../outbox/enqueue.ts';
import { heldDeposit, readDeposit } from '../deposits.ts';
import { releaseDesigns } from '../flash-holds.ts';
import { forArtist, tellArtist, type LockedSubmission } from '../locked-submission.ts';
import { withdrawDates } from '../offered-dates.ts';
import { checkMove } from '../stages.ts';
import { addToThread } from '../thread-items.ts';
import { closingCause } from '../undo.ts';
import { gaveTo } from '../views/hand-overs.ts';
import { closeOfFormer } from './studio-requests.ts';

/**
 * Deduplication key of the email that tells an artist how to return a deposit after the client has deleted their
 * account.
 */
export const clientGoneKey = (submissionId: string) => `client-gone:${submissionId}`;

/**
 * Withdraws the request on behalf of its client. Needs its lock. `replyTo` is the email address of a client who has
 * deleted their account.
 */
export async function giveUp(tx: Database, locked: LockedSubmission, replyTo?: string): Promise<void> {
  checkMove('withdraw', locked.stage);
  const { id, client } = forArtist(locked);
  await tx
    .update(submissions)
    .set({ state: 'WITHDRAWN', closedAt: isoNow(), changeRequestedAt: null })
    .where(eq(submissions.id, id));
  await withdrawDates(tx, [id]);
  await releaseDesigns(tx, id);
  await closeOfFormer(tx, id);
  // If the request was just passed on, drop the emails about that: they would arrive after this one.
  const givers = await tx.select({ id: submissions.id }).from(submissions).where(gaveTo(locked));
  await cancelQueued(tx, ...givers.map(({ id }) => closingCause(id)));
  await addToThread(tx, id, { side: 'CLIENT', kind: 'WITHDRAWN', data: { reason: null } });
  const money = heldDeposit(await readDeposit(tx, id));
  const held = money && { amountCents: money.amountCents, id, byMail: replyTo !== undefined };
  await tellArtist(tx, locked, {
    template: 'withdrawn',
    data: { client, held },
    replyTo: held && replyTo,
    dedupeKey: held && replyTo && clientGoneKey(id),
  });
}
