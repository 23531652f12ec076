import { and, count, eq, gt, gte, inArray, isNull, ne, notExists, or, sql, type SQL } from 'drizzle-orm';
import type { LocaleCode } from '../../src/app/domain/locales.ts';
import { isOpenAccount } from '../auth/person.ts';
import { chunk } from '../base/chunk.ts';
import { DAY, isoNow } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { EMPTIED, outbox, users } from '../database/schema/accounts.ts';
import { artists, artistSettings } from '../database/schema/artists.ts';
import { projects } from '../database/schema/projects.ts';
import { TEMPLATES, type TemplateData, type TemplateName } from './templates.ts';
import { senderTo } from './throttle.ts';

/**
 * Who gets a message:
 * - With `userId`: an email and a push notification in the account's language, unless the user has switched
 *   them off. `email` replaces the account's address, for example by the one given for a project. `sentAsGuest`
 *   means that the account has claimed the project from a guest.
 * - Without `userId`: only an email. Sign-in links are sent this way, because they don't belong on a phone's
 *   screen.
 */
export type Recipient =
  | { readonly userId: string; readonly email?: string; readonly sentAsGuest?: boolean }
  | { readonly email: string; readonly locale: LocaleCode };

export interface Mail<Name extends TemplateName> {
  readonly template: Name;
  readonly to: Recipient;
  readonly data: TemplateData<Name>;
  readonly replyTo?: string;
  /** The event that causes the email. `cancelQueued` uses it to find the email. */
  readonly cause?: string;
  /** Of two emails with the same key, only the first is sent. */
  readonly dedupeKey?: string;
  /** Earliest time to send the message. */
  readonly sendAfter?: string;
  /** Delays only the email: a user who reads the message on the phone in time needs none. */
  readonly mailAfter?: string;
}

/**
 * Emails that users request for themselves. They have no sender to limit: the requests are limited already,
 * and the user is waiting for the email.
 */
const ASKED_FOR: readonly TemplateName[] = [
  'reset',
  'email-proof',
  'email-change',
  'email-change-asked',
  'project-sent',
];

/**
 * Stores an email in the transaction that causes it, so that both happen or neither. The outbox sends it
 * later.
 */
export function enqueueMail<Name extends TemplateName>(tx: Database, mail: Mail<Name>): Promise<void> {
  return enqueueMails(tx, [mail]);
}

/** Like `enqueueMail`, for news that may have thousands of recipients. */
export async function enqueueMails<Name extends TemplateName>(
  tx: Database,
  mails: readonly Mail<Name>[],
): Promise<void> {
  for (const some of chunk(mails)) {
    const accounts = await readAccounts(
      tx,
      some.flatMap(({ to }) => ('userId' in to ? to.userId : [])),
    );
    const rows = some.flatMap((mail) => rowsOf(mail, accounts));
    const letters = await withoutExcess(tx, rows, accounts);
    if (letters.length) await tx.insert(outbox).values(letters).onConflictDoNothing();
  }
}

/** Allows messages with these deduplication keys to be sent once more. */
export async function forgetNotified(tx: Database, keys: readonly string[]): Promise<void> {
  for (const some of chunk(keys.flatMap((key) => [key, pushKeyOf(key)]))) {
    await tx.update(outbox).set({ dedupeKey: null }).where(inArray(outbox.dedupeKey, some));
  }
}

/**
 * Matches rows for which there is no message with this key. Users who have switched such emails off match
 * every time, because they get no message. So don't limit the number of rows: these users could fill every
 * batch.
 */
export const isNotNotified = (db: Database, key: SQL) =>
  notExists(
    db
      .select({ id: outbox.id })
      .from(outbox)
      .where(sql`${outbox.dedupeKey} = ${key}`),
  );

const pushKeyOf = (dedupeKey: string) => `${dedupeKey}:push`;

type Accounts = Awaited<ReturnType<typeof readAccounts>>;
type Account = NonNullable<ReturnType<Accounts['get']>>;
type NewRow = typeof outbox.$inferInsert;

const hasVerified = (account: Account, email: NewRow['toEmail']) =>
  account.emailProvenAt !== null && account.email === email;

function rowsOf<Name extends TemplateName>(mail: Mail<Name>, accounts: Accounts): NewRow[] {
  const { template, to, data, replyTo, cause, dedupeKey, sendAfter, mailAfter = sendAfter } = mail;
  const senderOf = (email: string) => (ASKED_FOR.includes(template) ? null : senderTo(email));
  const written = { template, data, cause };
  const letter = { replyTo, dedupeKey, sendAfter: mailAfter, channel: 'MAIL' } as const;
  if (!('userId' in to)) {
    return [{ ...written, ...letter, toEmail: to.email, locale: to.locale, sender: senderOf(to.email) }];
  }

  const account = accounts.get(to.userId);
  const { offBy } = TEMPLATES[template];
  if (!account) return [];
  const toEmail = to.email ?? account.email;
  const isOff = offBy !== undefined && account.off.includes(offBy);
  // Anybody with a forwarded link can claim a guest's project by signing up with the guest's email address. Only an
  // account that has verified this address can switch off the guest's emails.
  const mayBeStranger = to.sentAsGuest && !hasVerified(account, toEmail);
  if (isOff && !mayBeStranger) return [];
  const row = {
    ...written,
    userId: to.userId,
    locale: account.locale ?? 'it',
    sender: senderOf(toEmail),
  };
  const pushKey = dedupeKey && pushKeyOf(dedupeKey);
  const mailRow: NewRow = { ...row, ...letter, toEmail };
  return isOff ? [mailRow] : [mailRow, { ...row, dedupeKey: pushKey, sendAfter, channel: 'PUSH' }];
}

/**
 * Maximum number of emails a day to an account with an unverified email address. Anybody can sign up with
 * somebody else's address and have hundreds of people write to it. Beyond the limit, the user is notified
 * only in the app and on the phone.
 */
const MOST_TO_UNPROVEN = 100;

async function withoutExcess(tx: Database, rows: readonly NewRow[], accounts: Accounts): Promise<NewRow[]> {
  const { userId, toEmail, createdAt } = outbox;
  const isUnproven = (row: NewRow) => {
    const account = row.userId && row.toEmail ? accounts.get(row.userId) : undefined;
    return account !== undefined && !hasVerified(account, row.toEmail);
  };
  const unproven = [...new Set(rows.filter(isUnproven).flatMap((row) => row.userId ?? []))];
  if (!unproven.length) return [...rows];
  const keyOf = (row: Pick<NewRow, 'userId' | 'toEmail'>) => `${row.userId} ${row.toEmail}`;
  const today = await tx
    .select({ userId, toEmail, mails: count() })
    .from(outbox)
    .where(and(inArray(userId, unproven), gt(createdAt, isoNow(-DAY)), isNull(outbox.droppedAt)))
    .groupBy(userId, toEmail);
  const mailsTo = new Map(today.map((counted) => [keyOf(counted), counted.mails]));
  return rows.filter((row) => {
    if (!isUnproven(row)) return true;
    const before = mailsTo.get(keyOf(row)) ?? 0;
    mailsTo.set(keyOf(row), before + 1);
    return before < MOST_TO_UNPROVEN;
  });
}

/** An email that was dropped before it was sent. */
export type Untold = {
  readonly [Name in TemplateName]: {
    readonly template: Name;
    readonly data: TemplateData<Name>;
    readonly cause: string;
  };
}[TemplateName];

const isWaiting = and(isNull(outbox.sentAt), isNull(outbox.droppedAt));

/**
 * Drops unsent messages with these causes, and returns the emails among them. Their deduplication keys are
 * free again, so that a later event can send the current state.
 */
export function cancelQueued(tx: Database, ...causes: string[]): Promise<Untold[]> {
  return cancelWaiting(tx, inArray(outbox.cause, causes));
}

/**
 * Like `cancelQueued`, but keeps messages that are being sent right now. They count an attempt, and have no error yet.
 */
export function cancelUnlessInFlight(tx: Database, cause: string): Promise<Untold[]> {
  const { attempts, lastError, sendAfter } = outbox;
  const isInFlight = and(gt(attempts, 0), isNull(lastError), gt(sendAfter, sql`now()`));
  return cancelWaiting(tx, and(eq(outbox.cause, cause), sql`NOT (${isInFlight})`));
}

async function cancelWaiting(tx: Database, where: SQL | undefined): Promise<Untold[]> {
  const waiting = tx.select().from(outbox).where(and(where, isWaiting)).for('update').as('waiting');
  const mail = sql<Untold>`json_build_object(
    'template', ${waiting.template}, 'data', ${waiting.data}, 'cause', ${waiting.cause})`;
  const dropped = await tx
    .update(outbox)
    .set({ droppedAt: isoNow(), ...EMPTIED, dedupeKey: null })
    .from(waiting)
    .where(eq(outbox.id, waiting.id))
    .returning({ channel: outbox.channel, mail });
  return dropped.flatMap(({ channel, mail }) => (channel === 'MAIL' ? mail : []));
}

/** Drops unsent messages that link to these projects, because the links no longer work. */
export async function cancelQueuedLinksTo(tx: Database, where: SQL | undefined): Promise<void> {
  const { ownerId, contactEmail, publicToken } = projects;
  const named = await tx.select({ ownerId, contactEmail, publicToken }).from(projects).where(where);
  if (!named.length) return;
  // Only the clients of the projects get such links, and searching by recipient is fast.
  const accounts = named.flatMap((project) => project.ownerId ?? []);
  const addresses = named.flatMap((project) => project.contactEmail ?? []);
  const isClients = or(inArray(outbox.userId, accounts), inArray(outbox.toEmail, addresses));
  const leadsThere = named.map((project) => sql`strpos(${outbox.data}::text, ${project.publicToken}) > 0`);
  await tx
    .update(outbox)
    .set({ droppedAt: isoNow(), ...EMPTIED })
    .where(and(isWaiting, isClients, or(...leadsThere)));
}

/**
 * Holds back unsent messages with these causes while an undo can still make them true again. `releaseQueued`
 * releases them.
 */
export async function holdQueued(tx: Database, ...causes: string[]): Promise<void> {
  await tx
    .update(outbox)
    .set({ droppedAt: isoNow() })
    .where(and(inArray(outbox.cause, causes), isWaiting));
}

/** Releases messages that have been held back since the given time. */
export async function releaseQueued(tx: Database, since: string, ...causes: string[]): Promise<void> {
  const isAside = and(isNull(outbox.sentAt), gte(outbox.droppedAt, since), ne(outbox.data, {}));
  await tx
    .update(outbox)
    .set({ droppedAt: null })
    .where(and(inArray(outbox.cause, causes), isAside));
}

/** Ends the undo delay of unsent messages once an undo is no longer possible. */
export async function skipUndoDelay(tx: Database, ...causes: string[]): Promise<void> {
  await tx
    .update(outbox)
    .set({ sendAfter: isoNow() })
    .where(and(inArray(outbox.cause, causes), isWaiting, eq(outbox.attempts, 0)));
}

/** Drops a user's unsent messages for which `isOver` returns true. */
export async function cancelQueuedFor(
  tx: Database,
  userId: string,
  isOver: (data: Record<string, unknown>) => boolean,
): Promise<void> {
  const waiting = await tx
    .select({ id: outbox.id, data: outbox.data })
    .from(outbox)
    .where(and(eq(outbox.userId, userId), isWaiting));
  const over = waiting.flatMap(({ id, data }) => (isOver(data) ? id : []));
  if (over.length) await cancelWaiting(tx, inArray(outbox.id, over));
}

/**
 * Reads the accounts with everything that they have switched off. Clients and artists have separate settings,
 * whose names differ.
 */
async function readAccounts(tx: Database, ids: readonly string[]) {
  const accounts = ids.length
    ? await tx
        .select({
          id: users.id,
          email: users.email,
          emailProvenAt: users.emailProvenAt,
          locale: users.locale,
          asClient: users.notificationsOff,
          asArtist: artistSettings.notificationsOff,
        })
        .from(users)
        .leftJoin(artists, eq(artists.userId, users.id))
        .leftJoin(artistSettings, eq(artistSettings.artistId, artists.id))
        .where(and(inArray(users.id, [...new Set(ids)]), isOpenAccount))
    : [];
  return new Map(
    accounts.map((account) => [
      account.id,
      { ...account, off: [...account.asClient, ...(account.asArtist ?? [])] },
    ]),
  );
}
