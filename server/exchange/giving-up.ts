import { eq } from 'drizzle-orm';
import { fromNow } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { submissions } from '../database/schema/projects.ts';
import { dropWaiting } from '../outbox/enqueue.ts';
import { heldDeposit, readDeposit } from './deposits.ts';
import { closeOfFormer } from './desk-requests.ts';
import { forArtist, tellArtist, type Exchange } from './exchange.ts';
import { releaseDesigns } from './flash-holds.ts';
import { gaveTo } from './hand-overs.ts';
import { withdrawDates } from './offered-dates.ts';
import { checkMove } from './stages.ts';
import { addToThread } from './thread-items.ts';
import { closingCause } from './undo.ts';

/** Of the one mail in which an artist is told how to give money back to a client whose account is gone. */
export const clientGoneKey = (submissionId: string) => `client-gone:${submissionId}`;

/** Ends the request for its client. Needs its lock. `replyTo` reaches a client whose account is gone. */
export async function giveUp(tx: Database, exchange: Exchange, replyTo?: string): Promise<void> {
  checkMove('withdraw', exchange.stage);
  const { id, client } = forArtist(exchange);
  await tx
    .update(submissions)
    .set({ state: 'WITHDRAWN', closedAt: fromNow(), changeRequestedAt: null })
    .where(eq(submissions.id, id));
  await withdrawDates(tx, [id]);
  await releaseDesigns(tx, id);
  await closeOfFormer(tx, id);
  // Handed on a moment ago, it would be announced after this.
  const givers = await tx.select({ id: submissions.id }).from(submissions).where(gaveTo(exchange));
  await dropWaiting(tx, ...givers.map(({ id }) => closingCause(id)));
  await addToThread(tx, id, { side: 'CLIENT', kind: 'WITHDRAWN', data: { reason: null } });
  const money = heldDeposit(await readDeposit(tx, id));
  const held = money && { amountCents: money.amountCents, id, byMail: replyTo !== undefined };
  await tellArtist(tx, exchange, {
    template: 'withdrawn',
    data: { client, held },
    replyTo: held && replyTo,
    dedupeKey: held && replyTo && clientGoneKey(id),
  });
}
