import { and, asc, eq, gt, sql, type SQL } from 'drizzle-orm';
import { MESSAGE_MAX } from '../../../contract/limits.ts';
import type { Thread, ThreadItem, ThreadMessageBody, ThreadQuery } from '../../../contract/threads.ts';
import { shortClient, truncate } from '../../../src/app/domain/short-texts.ts';
import { instantOf, isoNow, MINUTE, SECOND } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { CLIENT_NAME } from '../../calendar/client-name.ts';
import { stylesOf, zonesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { artists } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import {
  keptReplies,
  projects,
  submissions,
  threadItems,
  type StoredItem,
} from '../../database/schema/projects.ts';
import { publicImageUrl } from '../../media/images.ts';
import { cancelQueued, cancelUnlessInFlight } from '../../outbox/enqueue.ts';
import { settleMoveRequest } from '../../submissions/appointments/appointments.ts';
import { leaveToArtist, readDeposit } from '../../submissions/deposits.ts';
import {
  clientOf,
  lockSubmission,
  tellArtist,
  tellClient,
  whereReply,
  type LockedSubmission,
  type SubmissionRow,
} from '../../submissions/locked-submission.ts';
import type { ProjectRow } from '../../submissions/project-access.ts';
import { completeAnswer, takeAnswer } from '../../submissions/proposals/questions.ts';
import { canMove, CLOSED_STATES } from '../../submissions/stages.ts';
import { changeCause } from '../../submissions/undo.ts';
import { ENDED_AT_FORMER_STUDIO } from '../../submissions/views/former-studios.ts';

export type Side = 'CLIENT' | 'ARTIST';

const PAGE = 50;

/** Column with the last item that each side has read. */
const READ = { CLIENT: 'clientRead', ARTIST: 'artistRead' } as const;

/**
 * Returns the newest page of a conversation, or the page before an item. Both sides poll every few seconds, so this is
 * a single query that only writes when there is something new to mark as read.
 */
export async function readThread(
  db: Database,
  where: SQL | undefined,
  side: Side,
  query: ThreadQuery = {},
): Promise<Thread> {
  const thread = await openThread(db, where, side, query);
  if (!thread) throw new HttpError('NOT_FOUND');
  return thread;
}

/**
 * Returns the client's side of a conversation. If the artist's account or the request was deleted, returns the stored
 * copy as a single page.
 */
export async function readClientThread(
  db: Database,
  project: ProjectRow,
  artistSlug: string,
  query: ThreadQuery,
): Promise<Thread> {
  const thread = await openThread(db, whereReply(project.id, artistSlug), 'CLIENT', query);
  if (thread) return thread;
  const { projectId } = keptReplies;
  const [kept] = await db
    .select()
    .from(keptReplies)
    .where(and(eq(projectId, project.id), eq(keptReplies.artistSlug, artistSlug)));
  if (!kept) throw new HttpError('NOT_FOUND');
  return {
    items: kept.messages.map((item) => toItem(item, 'CLIENT')),
    hasMore: false,
    closed: true,
    readerGone: kept.reply.state === 'GONE',
    project: headOf(project),
    artist: { displayName: kept.reply.artist.displayName },
  };
}

/** Loads a conversation and marks it as read, unless the page is unattended. */
async function openThread(
  db: Database,
  where: SQL | undefined,
  side: Side,
  { before, unattended }: ThreadQuery,
): Promise<Thread | null> {
  const { id, seq, kind, text, attachments, data, createdAt, clientMessageId, submissionId } = threadItems;
  const older = before
    ? sql`AND ${seq} < (SELECT seq FROM ${threadItems} WHERE id = ${before} AND submission_id = ${submissions.id})`
    : sql``;
  const hasEnded = side === 'ARTIST' ? ENDED_AT_FORMER_STUDIO : sql<boolean>`false`;
  const [thread] = await db
    .select({
      id: submissions.id,
      state: submissions.state,
      hasEnded,
      lastRead: submissions[READ[side]],
      title: projects.title,
      zoneSlugs: projects.zoneSlugs,
      styleSlugs: projects.styleSlugs,
      ownerId: projects.ownerId,
      contactEmail: projects.contactEmail,
      contactLocale: projects.contactLocale,
      sentAsGuest: projects.sentAsGuest,
      clientName: CLIENT_NAME,
      displayName: artists.displayName,
      newestFirst: sql<StoredItem[]>`(
        SELECT coalesce(json_agg(item), '[]') FROM (
          SELECT ${id}, ${seq}, ${kind}, ${threadItems.side}, ${text}, ${attachments}, ${data}, ${createdAt} AS "createdAt",
            ${clientMessageId} AS "clientMessageId"
          FROM ${threadItems} WHERE ${submissionId} = ${submissions.id} ${older}
            AND (${createdAt} >= ${submissions.closedAt} OR NOT ${hasEnded})
          ORDER BY ${seq} DESC LIMIT ${PAGE + 1}
        ) AS item)`,
    })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .leftJoin(users, eq(users.id, projects.ownerId))
    .where(where);
  if (!thread) return null;

  const { state, newestFirst } = thread;
  const isOver = await isClosed(db, thread);
  if (thread.hasEnded && isOver) return null;
  const newest = newestFirst[0]?.seq ?? 0;
  if (!before && !unattended && newest > thread.lastRead) await markRead(db, thread.id, side, newest);
  const readerGone = side === 'ARTIST' && clientOf(thread) === null;
  return {
    items: newestFirst
      .slice(0, PAGE)
      .reverse()
      .map((item) => toItem(item, side)),
    hasMore: newestFirst.length > PAGE,
    closed: readerGone || isOver,
    readerGone,
    project: headOf(thread),
    ...(side === 'CLIENT'
      ? { artist: { displayName: thread.displayName } }
      : { client: shortClient(thread.clientName), state }),
  };
}

async function markRead(db: Database, submissionId: string, side: Side, newest: number): Promise<void> {
  const lastRead = submissions[READ[side]];
  await db
    .update(submissions)
    .set({ [READ[side]]: sql`greatest(${lastRead}, ${newest})` })
    .where(eq(submissions.id, submissionId));
  await cancelQueued(db, messageCause(submissionId, side));
}

/** A conversation stays open while the artist may have the client's deposit, however the request ended. */
async function isClosed(db: Database, { id, state }: Pick<SubmissionRow, 'id' | 'state'>): Promise<boolean> {
  return CLOSED_STATES.includes(state) && !(await readDeposit(db, id)).openCents;
}

const headOf = ({
  title,
  zoneSlugs,
  styleSlugs,
}: Pick<ProjectRow, 'title' | 'zoneSlugs' | 'styleSlugs'>) => ({
  title,
  zones: zonesOf(zoneSlugs).map(({ name }) => name),
  styles: stylesOf(styleSlugs),
});

function toItem(
  { id, kind, side, text, attachments, createdAt, data, clientMessageId }: StoredItem,
  reader: Side,
): ThreadItem {
  return {
    id,
    kind,
    data,
    text: textFor(reader, { kind, text }),
    mine: side === reader,
    attachments: attachments.map((path) => publicImageUrl(path)),
    createdAt: instantOf(createdAt),
    ...(side === reader && clientMessageId && { clientMessageId }),
  };
}

/** Hides from the client the note with which an artist passes the request to a colleague. */
export function textFor(reader: Side, { kind, text }: Pick<StoredItem, 'kind' | 'text'>): string | null {
  return kind === 'PASSED' && reader === 'CLIENT' ? null : text;
}

interface Message extends Pick<ThreadMessageBody, 'text' | 'clientMessageId'> {
  /** Storage paths, not URLs. */
  readonly attachments: string[];
}

/** Stores a message and notifies the other side. Retries with the same `clientMessageId` change nothing. */
export function postMessage(
  db: Database,
  where: SQL | undefined,
  side: Side,
  message: Message,
): Promise<ThreadItem> {
  return db.transaction(async (tx) => {
    const locked = await lockSubmission(tx, where);
    const submissionId = locked.submission.id;
    const [known] = await tx
      .select()
      .from(threadItems)
      .where(
        and(
          eq(threadItems.submissionId, submissionId),
          eq(threadItems.side, side),
          eq(threadItems.clientMessageId, message.clientMessageId),
        ),
      );
    if (known) return toItem(known, side);
    const hasReader = side === 'CLIENT' || clientOf(locked.project) !== null;
    if (!hasReader || (await isClosed(tx, locked.submission))) {
      throw new HttpError('CONVERSATION_CLOSED');
    }
    const [item] = await tx
      .insert(threadItems)
      .values({ ...message, submissionId, side, kind: 'TEXT', createdAt: isoNow() })
      .returning();
    // A message that follows the artist's question counts as the answer.
    if (side === 'CLIENT' && canMove('answer', locked.submission.state)) {
      await takeAnswer(tx, locked, message);
      return toItem(item, side);
    }
    if (side === 'CLIENT') {
      await completeAnswer(tx, locked, message);
      // Replaces the unsent email that the client wants another proposal: this message says why.
      await cancelQueued(tx, changeCause(submissionId));
      // Puts the request back on the artist's list if it was removed. The artist wouldn't find the message otherwise.
      await tx.update(submissions).set({ removedAt: null }).where(eq(submissions.id, submissionId));
      await leaveToArtist(tx, eq(calendarEntries.submissionId, submissionId));
    } else await settleMoveRequest(tx, submissionId);
    await announce(tx, locked, side, message.text);
    return toItem(item, side);
  });
}

/** Minimum time between two emails about unread messages in the same conversation. */
const QUIET = 10 * MINUTE;

/** Cause of mails about new messages. They are dropped once `reader` has read the conversation. */
const messageCause = (submissionId: string, reader: Side) => `messages ${submissionId} ${reader}`;

const readerOf = (writer: Side): Side => (writer === 'CLIENT' ? 'ARTIST' : 'CLIENT');

/**
 * Longer than the polling interval of an open conversation (15 seconds), so that nobody gets a mail about a message on
 * their screen.
 */
const READ_BY_THEN = 20 * SECOND;

/** Longest text of an email about new messages. */
const MAIL_TEXT_MAX = 5 * MESSAGE_MAX;

/**
 * Notifies the other side of a new message. The first one goes to the phone immediately, and by email after
 * `READ_BY_THEN`. Later ones are added to the email if it is still unsent. Otherwise they are collected, and go to the
 * phone and by email `QUIET` after the last email.
 */
async function announce(tx: Database, locked: LockedSubmission, side: Side, newest: string): Promise<void> {
  const cause = messageCause(locked.submission.id, readerOf(side));
  const times = await unreadTimes(tx, locked, side);
  const unsent = await cancelUnlessInFlight(tx, cause);
  // An unsent email keeps its time when a message is added to it.
  const due = mailTime(unsent.length && times.length > 1 ? times.slice(0, -1) : times);
  const mailAfter = instantOf(due + READ_BY_THEN);
  const notice = { cause, mailAfter, ...(times.length > 1 && { sendAfter: mailAfter }) };
  const waiting = unsent.flatMap(({ data }) => ('text' in data && data.text) || []);
  const text = truncate([...waiting, newest].join('\n\n'), MAIL_TEXT_MAX);
  if (side === 'CLIENT') {
    await tellArtist(tx, locked, { template: 'client-message', ...notice, data: { text } });
  } else {
    const data = { slug: locked.artist.slug, text };
    await tellClient(tx, locked, { template: 'message', ...notice, data });
  }
}

/** When each message was sent that the other side has neither read nor responded to. */
async function unreadTimes(tx: Database, { submission }: LockedSubmission, side: Side): Promise<number[]> {
  const lastRead = submission[READ[readerOf(side)]];
  const items = await tx
    .select({ side: threadItems.side, kind: threadItems.kind, createdAt: threadItems.createdAt })
    .from(threadItems)
    .where(and(eq(threadItems.submissionId, submission.id), gt(threadItems.seq, lastRead)))
    .orderBy(asc(threadItems.seq));
  const unanswered = items.slice(items.findLastIndex((item) => item.side !== side) + 1);
  return unanswered.flatMap(({ kind, createdAt }) => (kind === 'TEXT' ? Date.parse(createdAt) : []));
}

/** Returns the time of the email with the last of these messages, without the delay of `READ_BY_THEN`. */
export function mailTime(times: readonly number[]): number {
  let mail = -Infinity;
  for (const time of times) {
    // Until an email is sent, further messages are added to it.
    if (time > mail + READ_BY_THEN) mail = Math.max(time, mail + QUIET);
  }
  return mail;
}
