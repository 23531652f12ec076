/** The artist's questions about a request, and the client's answers. */
import { and, eq, lt, sql, type SQL } from 'drizzle-orm';
import type { AskBody } from '../../../contract/requests.ts';
import { isoNow, isPast, MINUTE } from '../../base/clock.ts';
import type { Database } from '../../database/connect.ts';
import { submissions, threadItems } from '../../database/schema/projects.ts';
import { cancelQueued } from '../../outbox/enqueue.ts';
import {
  lockSubmission,
  tellArtist,
  tellClient,
  whereRequest,
  type LockedSubmission,
  type Owner,
} from '../locked-submission.ts';
import { askingCause } from '../offered-dates.ts';
import { checkMove } from '../stages.ts';
import { addToThread } from '../thread-items.ts';

export function ask(db: Database, artist: Owner, id: string, { question, preset }: AskBody): Promise<void> {
  return db.transaction(async (tx) => {
    const locked = await lockSubmission(tx, whereRequest(artist.id, id));
    const { state, question: lastQuestion, askedAt } = locked.submission;
    checkMove('ask', state);
    // A retry after a lost response must not send the question twice.
    const isRepeated = state === 'INFO_REQUESTED' && question === lastQuestion;
    if (isRepeated && askedAt && !isPast(askedAt, MINUTE)) return;
    const now = isoNow();
    await tx
      .update(submissions)
      .set({
        state: 'INFO_REQUESTED',
        question,
        questionPreset: preset,
        askedAt: now,
        respondedAt: now,
        // The stored answer belongs to the previous question.
        answerText: null,
        answerAttachments: [],
        answeredAt: null,
      })
      .where(eq(submissions.id, id));
    await addToThread(tx, id, { side: 'ARTIST', kind: 'INFO_REQUESTED', text: question, data: { preset } });
    await tellClient(tx, locked, { template: 'question', data: { question }, cause: askingCause(id) });
  });
}

interface Answer {
  readonly text: string;
  /** Storage paths, not URLs. */
  readonly attachments: string[];
}

/** Stores the client's answer and returns the request's id. Repeating the same answer has no effect. */
export function answerQuestion(db: Database, where: SQL | undefined, answer: Answer): Promise<string> {
  return db.transaction(async (tx) => {
    const locked = await lockSubmission(tx, where);
    const { id, state, answerText } = locked.submission;
    if (answerText === answer.text) return id;
    checkMove('answer', state);
    await addToThread(tx, id, { side: 'CLIENT', kind: 'TEXT', ...answer });
    await takeAnswer(tx, locked, answer);
    return id;
  });
}

/**
 * Adds a message to the client's answer. Many clients answer in several messages, so everything counts until the
 * artist reads the conversation.
 */
export async function completeAnswer(
  tx: Database,
  { submission }: LockedSubmission,
  { text, attachments }: Answer,
): Promise<void> {
  if (submission.state !== 'NEW' || submission.answerText === null) return;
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

/** Hands the request back to the artist with the client's answer, whose text is already in the conversation. */
export async function takeAnswer(
  tx: Database,
  locked: LockedSubmission,
  { text, attachments }: Answer,
): Promise<void> {
  const { id } = locked.submission;
  await tx
    .update(submissions)
    .set({ state: 'NEW', answerText: text, answerAttachments: attachments, answeredAt: isoNow() })
    .where(eq(submissions.id, id));
  await cancelQueued(tx, askingCause(id));
  await addToThread(tx, id, { side: 'CLIENT', kind: 'INFO_ANSWERED' });
  const data = { what: 'ANSWER' as const, text };
  await tellArtist(tx, locked, { template: 'client-reply', data });
}
