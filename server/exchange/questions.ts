/** The artist asks the client for a detail; the client answers. */
import { and, eq, lt, sql, type SQL } from 'drizzle-orm';
import type { AskBody } from '../../contract/requests.ts';
import { fromNow, isPast, MINUTE } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { submissions, threadItems } from '../database/schema/projects.ts';
import { dropWaiting } from '../outbox/enqueue.ts';
import {
  forArtist,
  forClient,
  lockExchange,
  requestOf,
  tellArtist,
  tellClient,
  type Exchange,
  type Owner,
} from './exchange.ts';
import { askingCause } from './offered-dates.ts';
import { checkMove } from './stages.ts';
import { addToThread } from './thread-items.ts';

export function ask(db: Database, artist: Owner, id: string, { question, preset }: AskBody): Promise<void> {
  return db.transaction(async (tx) => {
    const exchange = await lockExchange(tx, requestOf(artist.id, id));
    checkMove('ask', exchange.stage);
    const { question: lastQuestion, askedAt } = exchange.submission;
    // Sent again after a lost answer, it would reach the client twice.
    const isRepeated = exchange.stage === 'asked' && question === lastQuestion;
    if (isRepeated && askedAt && !isPast(askedAt, MINUTE)) return;
    const now = fromNow();
    await tx
      .update(submissions)
      .set({
        state: 'INFO_REQUESTED',
        question,
        questionPreset: preset,
        askedAt: now,
        respondedAt: now,
        // The last answer belongs to another question.
        answerText: null,
        answerAttachments: [],
        answeredAt: null,
      })
      .where(eq(submissions.id, id));
    await addToThread(tx, id, { side: 'ARTIST', kind: 'INFO_REQUESTED', text: question, data: { preset } });
    const data = { ...forClient(exchange), question };
    await tellClient(tx, exchange, { template: 'question', data, cause: askingCause(id) });
  });
}

export interface Answer {
  readonly text: string;
  /** Pictures as they are stored. */
  readonly attachments: string[];
}

/** The same answer again changes nothing. Answers the request's id. */
export function answerQuestion(db: Database, which: SQL | undefined, answer: Answer): Promise<string> {
  return db.transaction(async (tx) => {
    const exchange = await lockExchange(tx, which);
    const { id, answerText } = exchange.submission;
    if (answerText === answer.text) return id;
    checkMove('answer', exchange.stage);
    await addToThread(tx, id, { side: 'CLIENT', kind: 'TEXT', ...answer });
    await takeAnswer(tx, exchange, answer);
    return id;
  });
}

/**
 * Many greet first and then say what they were asked, in one message after the other. What comes before the artist has
 * read the conversation belongs to the answer.
 */
export async function completeAnswer(
  tx: Database,
  { submission, stage }: Exchange,
  { text, attachments }: Answer,
): Promise<void> {
  if (stage !== 'new' || submission.answerText === null) return;
  const answered = sql`(
    SELECT max(${threadItems.seq}) FROM ${threadItems}
    WHERE ${threadItems.submissionId} = ${submission.id} AND ${threadItems.kind} = 'INFO_ANSWERED')`;
  await tx
    .update(submissions)
    .set({
      answerText: `${submission.answerText}\n${text}`,
      answerAttachments: [...submission.answerAttachments, ...attachments],
    })
    .where(and(eq(submissions.id, submission.id), lt(submissions.artistRead, answered)));
}

/** Gives the request back to the artist. The conversation has the answer already. */
export async function takeAnswer(
  tx: Database,
  exchange: Exchange,
  { text, attachments }: Answer,
): Promise<void> {
  const { id } = exchange.submission;
  await tx
    .update(submissions)
    .set({ state: 'NEW', answerText: text, answerAttachments: attachments, answeredAt: fromNow() })
    .where(eq(submissions.id, id));
  await dropWaiting(tx, askingCause(id));
  await addToThread(tx, id, { side: 'CLIENT', kind: 'INFO_ANSWERED' });
  const data = { ...forArtist(exchange), what: 'ANSWER' as const, text };
  await tellArtist(tx, exchange, { template: 'client-reply', data });
}
