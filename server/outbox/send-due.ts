import { setTimeout as wait } from 'node:timers/promises';
import { and, between, eq, gt, inArray, isNotNull, isNull, lt, lte, notInArray, sql } from 'drizzle-orm';
import type { FastifyBaseLogger } from 'fastify';
import type { Instant } from '../../contract/shared.ts';
import { truncate } from '../../src/app/domain/short-texts.ts';
import { inCatalogue } from '../../src/app/domain/translate.ts';
import { HOUR, isoNow, isPast, MINUTE, SECOND } from '../base/clock.ts';
import { catalogueOf } from '../base/translations.ts';
import type { Database } from '../database/connect.ts';
import { EMPTIED, outbox } from '../database/schema/accounts.ts';
import { alertsPath } from './alert-links.ts';
import { attachedFile } from './calendar-file.ts';
import { renderMail } from './layout.ts';
import { isOutdated } from './outdated.ts';
import { sendPush, type Providers, type Push } from './push.ts';
import type { MailContent } from './template.ts';
import { TEMPLATES, withoutLinks, type TemplateName } from './templates.ts';
import { releaseThrottled } from './throttle.ts';
import {
  AddressRefused,
  LetterRefused,
  MailServerDown,
  SMTP_TIMEOUT,
  type Letter,
  type SendLetter,
} from './transport.ts';

type Row = typeof outbox.$inferSelect;

export interface Outgoing {
  readonly db: Database;
  readonly webOrigin: string;
  /** Signs the links that open the alerts of an email address. */
  readonly secret: string;
  readonly sendLetter: SendLetter;
  readonly providers?: Providers;
  readonly log: FastifyBaseLogger;
  /** Whether to delay messages that are over their sender's limits. */
  readonly rateLimits?: boolean;
  /** Backoff while the mail server is down: consecutive failures, and when to try again. */
  away?: { readonly times: number; readonly until: number };
  /**
   * Recipients whose emails the server has refused since it last accepted one, and when that was last logged.
   */
  refused?: { readonly readers: Set<string>; toldAt: number };
}

/**
 * Minutes between retries. The last value repeats. Each pause is randomly extended to up to twice its length,
 * so that emails refused together aren't retried together: a server may accept only a certain number a
 * minute.
 */
const RETRY_MINUTES = { MAIL: [1, 4, 10, 15, 30], PUSH: [1, 5, 10] };
/**
 * Minutes between attempts while the mail server is down. They don't get any longer, because new emails wait
 * too.
 */
const BACKOFF_MINUTES = [1, 5, 15, 30];
/**
 * Number of consecutive failures that count as an incident, as for jobs. Fewer may be a restart of the mail
 * server.
 */
const INCIDENT = 3;
const MAX_PARALLEL = 10;
/**
 * Number of failed attempts during which later messages to the same recipient wait. Many servers accept an
 * unknown sender only at the second or third attempt.
 */
const HOLDS_UP = { MAIL: 2, PUSH: 0 };
/**
 * Number of attempts after which a refused email is given up. They take more than a day, because the reason
 * may be the server's daily limit, whatever its response says.
 */
const LAST_TRY_OF_REFUSED = 40;
/** How long a message is reserved for the server that is sending it. Sending never takes longer. */
const CLAIM = SMTP_TIMEOUT + 5 * MINUTE;

/** Maximum length of a notification's title and text. Phones show a few lines, and providers accept 4 KB. */
const PUSH_LENGTH = 200;

/**
 * Sends all messages that are due, or only emails or push notifications. Neither channel waits for the
 * other's servers.
 */
export async function sendDue(outgoing: Outgoing, ...channels: Row['channel'][]): Promise<void> {
  const all = channels.length ? channels : (['MAIL', 'PUSH'] as const);
  await Promise.all(all.map((channel) => sendAll(outgoing, channel)));
}

/** Sends up to `MAX_PARALLEL` messages at a time. Slow ones don't hold up those to other recipients. */
async function sendAll(outgoing: Outgoing, channel: Row['channel']): Promise<void> {
  const underWay = new Set<Promise<void>>();
  for (;;) {
    if (outgoing.rateLimits) await releaseThrottled(outgoing.db, channel);
    const rows = await claimDue(outgoing, channel, underWay.size);
    const byReader = Map.groupBy(rows, ({ toEmail, userId }) => toEmail ?? userId);
    for (const theirs of byReader.values()) {
      const sending = sendInOrder(outgoing, theirs).finally(() => underWay.delete(sending));
      underWay.add(sending);
    }
    if (!underWay.size) return;
    await Promise.race([...underWay, wait(5 * SECOND, undefined, { ref: false })]);
  }
}

/**
 * Sends messages to one recipient in order. Otherwise a client could read that a project was declined, and
 * then that its artist has a question.
 */
async function sendInOrder(outgoing: Outgoing, rows: readonly Row[]): Promise<void> {
  const inOrder = rows.toSorted((one, other) => Date.parse(one.createdAt) - Date.parse(other.createdAt));
  const claimedAt = isoNow();
  let isHeldUp = false;
  for (const row of inOrder) {
    if (!isHeldUp) await sendRefusedBefore(outgoing, row);
    if (isHeldUp || isPast(claimedAt, CLAIM - SMTP_TIMEOUT)) await putBack(outgoing.db, row);
    else isHeldUp = (await send(outgoing, row)) && row.attempts <= HOLDS_UP[row.channel];
  }
}

/**
 * Retries older emails to the same recipient that the server has refused, because it may accept them by now.
 * If the oldest one fails again, the others keep waiting.
 */
async function sendRefusedBefore(outgoing: Outgoing, { channel, toEmail, createdAt }: Row): Promise<void> {
  if (!toEmail) return;
  const { db } = outgoing;
  const oldest = db
    .select({ id: outbox.id })
    .from(outbox)
    .where(
      and(
        isWaiting(channel),
        eq(outbox.toEmail, toEmail),
        lt(outbox.createdAt, createdAt),
        isNotNull(outbox.lastError),
      ),
    )
    .orderBy(outbox.createdAt)
    .limit(1)
    .for('update', { skipLocked: true });
  for (;;) {
    const [refused] = await db.update(outbox).set(claimed()).where(inArray(outbox.id, oldest)).returning();
    if (!refused || (await send(outgoing, refused))) return;
  }
}

const isWaiting = (channel: Row['channel']) =>
  and(eq(outbox.channel, channel), isNull(outbox.sentAt), isNull(outbox.droppedAt));

/** Reserves a row for this server. An error is stored only while a row waits for a retry. */
const claimed = () => ({ sendAfter: isoNow(CLAIM), lastError: null });

/**
 * Releases a row without counting the attempt, so that all messages are sent in order as soon as possible.
 */
async function putBack(db: Database, { id, attempts, createdAt }: Row): Promise<void> {
  await db
    .update(outbox)
    .set({ attempts: attempts - 1, sendAfter: createdAt })
    .where(eq(outbox.id, id));
}

/**
 * Reserves the next due rows for this server, by counting the attempt and postponing the next one. So no
 * transaction stays open while emails are sent, and after a crash the rows are retried automatically.
 */
async function claimDue(outgoing: Outgoing, channel: Row['channel'], underWay: number): Promise<Row[]> {
  const { db, away, rateLimits } = outgoing;
  if (channel === 'MAIL' && isLeftAlone(outgoing)) return [];
  // One email is enough to see whether the server is back.
  const free = (channel === 'MAIL' && away ? 1 : MAX_PARALLEL) - underWay;
  if (free <= 0) return [];
  const mayLeave = and(isWaiting(channel), rateLimits ? isNull(outbox.sender) : undefined);
  const heldUp = db
    .select({ toEmail: outbox.toEmail })
    .from(outbox)
    .where(and(mayLeave, gt(outbox.sendAfter, sql`now()`), between(outbox.attempts, 1, HOLDS_UP[channel])));
  const due = db
    .select({ id: outbox.id })
    .from(outbox)
    .where(and(mayLeave, lte(outbox.sendAfter, sql`now()`), notInArray(outbox.toEmail, heldUp)))
    .orderBy(outbox.createdAt)
    .limit(free)
    .for('update', { skipLocked: true });
  return db
    .update(outbox)
    .set({ attempts: sql`${outbox.attempts} + 1`, ...claimed() })
    .where(inArray(outbox.id, due))
    .returning();
}

/** Sends a message. Returns whether it has to wait for a retry. */
async function send(outgoing: Outgoing, row: Row): Promise<boolean> {
  const { db, sendLetter, log } = outgoing;
  const { id, template, toEmail, userId, attempts } = row;
  const note = (values: Partial<Row>) => db.update(outbox).set(values).where(eq(outbox.id, id));

  if (isOutdated(row)) {
    log.warn(`${template} ${id} dropped: it is out of date`);
    await note({ droppedAt: isoNow(), ...EMPTIED });
    return false;
  }
  try {
    const content = write(row);
    if (toEmail) {
      if (isLeftAlone(outgoing)) {
        await putBack(db, row);
        return false;
      }
      await sendLetter(letterOf(row, toEmail, content, outgoing));
      if (outgoing.away) log.info('The mail server accepts mails again');
      outgoing.away = undefined;
      outgoing.refused?.readers.clear();
    } else if (userId) await sendPush(outgoing, pushOf(row, userId, content));
    const sentAt = isoNow();
    // Repeat the update until it succeeds. If a restarting database made it fail, the message would be sent
    // twice.
    const noteSent = (): Promise<unknown> =>
      note({ sentAt, ...EMPTIED, lastError: null }).catch(() => wait(SECOND).then(noteSent));
    await noteSent();
  } catch (error) {
    const lastError = error instanceof Error ? error.message : String(error);
    if (error instanceof MailServerDown) {
      leaveAlone(outgoing, lastError);
      await putBack(db, row);
    } else if (
      error instanceof AddressRefused ||
      (error instanceof LetterRefused && attempts >= LAST_TRY_OF_REFUSED && (await takesOthers(db, row)))
    ) {
      log.error(`${template} ${id} given up: ${withoutAddresses(lastError)}`);
      await note({ lastError, droppedAt: isoNow() });
    } else {
      log.warn(`${template} ${id} not sent, attempt ${attempts}: ${withoutAddresses(lastError)}`);
      if (toEmail && !(await takesOthers(db, row)))
        countRefused(outgoing, toEmail, withoutAddresses(lastError));
      await note({ lastError, sendAfter: nextTry(row) });
      return true;
    }
  }
  return false;
}

/** Whether the server has accepted any newer email. If not, this email isn't the reason for the refusal. */
async function takesOthers(db: Database, { createdAt }: Row): Promise<boolean> {
  const taken = and(eq(outbox.channel, 'MAIL'), gt(outbox.createdAt, createdAt), isNotNull(outbox.sentAt));
  // Without the order, PostgreSQL might read all emails of the last months first.
  const first = db.select({ id: outbox.id }).from(outbox).where(taken).orderBy(outbox.createdAt).limit(1);
  return (await first).length > 0;
}

/** Removes email addresses: the log must not show who an email was for. */
const withoutAddresses = (text: string) => text.replace(/[^\s<]+@[^\s>]+/g, '…');

function nextTry({ channel, attempts }: Row): Instant {
  const pauses = RETRY_MINUTES[channel];
  const pause = pauses[Math.min(attempts, pauses.length) - 1];
  return isoNow(pause * MINUTE * (1 + Math.random()));
}

/**
 * Whether the mail server must not be contacted yet. Ignores a pause that is longer than the maximum, because
 * the clock may have been set back.
 */
function isLeftAlone({ away }: Outgoing): boolean {
  const rest = (away?.until ?? 0) - Date.now();
  return rest > 0 && rest <= Math.max(...BACKOFF_MINUTES) * MINUTE;
}

function leaveAlone(outgoing: Outgoing, reason: string): void {
  // Several emails may find the server down at the same time.
  if (isLeftAlone(outgoing)) return;
  const times = outgoing.away?.times ?? 0;
  const minutes = BACKOFF_MINUTES[times] ?? Math.max(...BACKOFF_MINUTES);
  outgoing.away = { times: times + 1, until: Date.now() + minutes * MINUTE };
  const text = `The mail server is unavailable (${reason}). All mails wait; next attempt in ${minutes} min`;
  if (times + 1 < INCIDENT) outgoing.log.error(text);
  else outgoing.log.fatal(`INCIDENT: ${text}`);
}

/**
 * Number of recipients refused in a row that counts as an incident. The cause can't be the emails: the server
 * doesn't know our sender address, or we have hit a limit.
 */
const REFUSES_ALL = 5;

function countRefused(outgoing: Outgoing, reader: string, reason: string): void {
  const refused = (outgoing.refused ??= { readers: new Set(), toldAt: -Infinity });
  refused.readers.add(reader);
  if (refused.readers.size < REFUSES_ALL || Date.now() - refused.toldAt < HOUR) return;
  refused.toldAt = Date.now();
  outgoing.log.fatal(`INCIDENT: The mail server refuses all mails (${reason})`);
}

/**
 * Renders a message in the recipient's language. The cast is safe, because the data was stored for this
 * template.
 */
function write({ template, data, locale }: Row): MailContent {
  const { write } = TEMPLATES[template as TemplateName] as { write: (data: unknown) => MailContent };
  const content = inCatalogue(catalogueOf(locale), () => write(data));
  return data['isPlain'] ? plainly(content) : content;
}

/** Removes links from all texts, because names and places can look like links too. */
function plainly({ subject, lines, event, ...content }: MailContent): MailContent {
  return {
    ...content,
    subject: withoutLinks(subject),
    lines: lines.map(withoutLinks),
    event: event && {
      ...event,
      title: withoutLinks(event.title),
      place: event.place && withoutLinks(event.place),
    },
  };
}

function letterOf(
  { id, replyTo, locale, createdAt }: Row,
  to: string,
  content: MailContent,
  { webOrigin, secret }: Outgoing,
): Letter {
  const { endLabel, endPath, targets } = content;
  const end = endLabel ? { label: endLabel, path: endPath ?? alertsPath(secret, to) } : undefined;
  return {
    messageId: `<${id}@${new URL(webOrigin).hostname}>`,
    to,
    replyTo: replyTo ?? undefined,
    headers: {
      // Prevents automatic replies, such as holiday notices.
      'Auto-Submitted': 'auto-generated',
      // Without these headers, large email providers treat mass emails as spam.
      ...(targets && {
        'List-Unsubscribe': `<${new URL(alertsPath(secret, to, targets), webOrigin)}>`,
        'List-Unsubscribe-Post': 'List-Unsubscribe=One-Click',
      }),
    },
    subject: content.subject,
    ...renderMail(content, { webOrigin, locale, end }),
    attachments: content.event && [attachedFile(content.event, createdAt)],
  };
}

function pushOf(
  { id, reached }: Row,
  userId: string,
  { subject, lines: [line = ''], isPersonal, action }: MailContent,
): Push {
  const title = truncate(subject, PUSH_LENGTH);
  const text = isPersonal ? undefined : truncate(line, PUSH_LENGTH);
  return { id, userId, reached, title, text, data: { path: action.path } };
}
