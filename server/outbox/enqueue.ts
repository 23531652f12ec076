import { and, count, eq, gt, gte, inArray, isNull, ne, notExists, or, sql, type SQL } from 'drizzle-orm';
import type { LocaleCode } from '../../src/app/domain/locales.ts';
import { isOpenAccount } from '../auth/person.ts';
import { DAY, fromNow } from '../base/clock.ts';
import { piecesOf } from '../base/pieces.ts';
import type { Database } from '../database/connect.ts';
import { EMPTIED, outbox, users } from '../database/schema/accounts.ts';
import { artists, artistSettings } from '../database/schema/artists.ts';
import { projects } from '../database/schema/projects.ts';
import { senderTo } from './pace.ts';
import { TEMPLATES, type TemplateData, type TemplateName } from './templates.ts';

/**
 * An account is written to in its own language, on its phones too, and unless it has switched that off; at its own
 * address, or the one that it has given for a project.
 * Links that sign somebody in go to an address: they don't belong on the screen of a phone.
 */
export type Recipient =
  | { readonly userId: string; readonly email?: string }
  | { readonly email: string; readonly locale: LocaleCode };

export interface Mail<Name extends TemplateName> {
  readonly template: Name;
  readonly to: Recipient;
  readonly data: TemplateData<Name>;
  readonly replyTo?: string;
  /** Names what brought the mail about, so that `dropWaiting` can take it back. */
  readonly cause?: string;
  /** Of two mails with the same key only the first is sent. */
  readonly dedupeKey?: string;
  /** Not before this moment. */
  readonly sendAfter?: string;
  /** Phones show it at once. Whoever has read it there by this moment needs no mail. */
  readonly mailAfter?: string;
}

/** Their calls are counted, and whoever has made one waits for the mail. */
const ASKED_FOR: readonly TemplateName[] = [
  'reset',
  'email-proof',
  'email-change',
  'email-change-asked',
  'project-sent',
];

/** Writes a mail down in the transaction of its cause: both happen or neither. The outbox sends it. */
export function enqueueMail<Name extends TemplateName>(tx: Database, mail: Mail<Name>): Promise<void> {
  return enqueueMails(tx, [mail]);
}

/** The same of many, for what thousands may have to hear at once. */
export async function enqueueMails<Name extends TemplateName>(
  tx: Database,
  mails: readonly Mail<Name>[],
): Promise<void> {
  for (const some of piecesOf(mails)) {
    const accounts = await readAccounts(
      tx,
      some.flatMap(({ to }) => ('userId' in to ? to.userId : [])),
    );
    const rows = some.flatMap((mail) => rowsOf(mail, accounts));
    const letters = await withoutExcess(tx, rows, accounts);
    if (letters.length) await tx.insert(outbox).values(letters).onConflictDoNothing();
  }
}

/** What was told under these keys may be told once more. */
export async function forgetTold(tx: Database, keys: readonly string[]): Promise<void> {
  for (const some of piecesOf(keys.flatMap((key) => [key, pushKeyOf(key)]))) {
    await tx.update(outbox).set({ dedupeKey: null }).where(inArray(outbox.dedupeKey, some));
  }
}

/**
 * Rows of whom nobody has been told under this key. Who wants no such mail has no row and comes up each time, so
 * all are read: a limit would leave the others out for ever.
 */
export const isUntold = (db: Database, key: SQL) =>
  notExists(
    db
      .select({ id: outbox.id })
      .from(outbox)
      .where(sql`${outbox.dedupeKey} = ${key}`),
  );

const pushKeyOf = (dedupeKey: string) => `${dedupeKey}:push`;

type Accounts = Awaited<ReturnType<typeof readAccounts>>;
type NewRow = typeof outbox.$inferInsert;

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
  if (!account || (offBy && account.off.includes(offBy))) return [];
  const toEmail = to.email ?? account.email;
  const row = {
    ...written,
    userId: to.userId,
    locale: account.locale ?? 'it',
    sender: senderOf(toEmail),
  };
  const pushKey = dedupeKey && pushKeyOf(dedupeKey);
  return [
    { ...row, ...letter, toEmail },
    { ...row, dedupeKey: pushKey, sendAfter, channel: 'PUSH' },
  ];
}

/**
 * Anybody can open an account with somebody else's address, and let hundreds write to it. After so many mails a day the
 * rest stands in the app alone, until the address has shown to be the account's.
 */
const MOST_TO_UNPROVEN = 100;

async function withoutExcess(tx: Database, rows: readonly NewRow[], accounts: Accounts): Promise<NewRow[]> {
  const { userId, toEmail, createdAt } = outbox;
  const isUnproven = (row: NewRow) => {
    const account = row.userId && row.toEmail ? accounts.get(row.userId) : undefined;
    return account !== undefined && (account.emailProvenAt === null || row.toEmail !== account.email);
  };
  const unproven = [...new Set(rows.filter(isUnproven).flatMap((row) => row.userId ?? []))];
  if (!unproven.length) return [...rows];
  const keyOf = (row: Pick<NewRow, 'userId' | 'toEmail'>) => `${row.userId} ${row.toEmail}`;
  const today = await tx
    .select({ userId, toEmail, mails: count() })
    .from(outbox)
    .where(and(inArray(userId, unproven), gt(createdAt, fromNow(-DAY))))
    .groupBy(userId, toEmail);
  const mailsTo = new Map(today.map((counted) => [keyOf(counted), counted.mails]));
  return rows.filter((row) => {
    if (!isUnproven(row)) return true;
    const before = mailsTo.get(keyOf(row)) ?? 0;
    mailsTo.set(keyOf(row), before + 1);
    return before < MOST_TO_UNPROVEN;
  });
}

/** A mail that nobody got. */
export type Untold = {
  readonly [Name in TemplateName]: {
    readonly template: Name;
    readonly data: TemplateData<Name>;
    readonly cause: string;
  };
}[TemplateName];

const isWaiting = and(isNull(outbox.sentAt), isNull(outbox.droppedAt));

/**
 * Takes back what these causes brought about, as far as it still waits, and answers those mails. Their keys are
 * free again: what comes up once more is told as it stands then.
 */
export async function dropWaiting(tx: Database, ...causes: string[]): Promise<Untold[]> {
  const waiting = tx
    .select()
    .from(outbox)
    .where(and(inArray(outbox.cause, causes), isWaiting))
    .for('update')
    .as('waiting');
  const mail = sql<Untold>`json_build_object(
    'template', ${waiting.template}, 'data', ${waiting.data}, 'cause', ${waiting.cause})`;
  const dropped = await tx
    .update(outbox)
    .set({ droppedAt: fromNow(), ...EMPTIED, dedupeKey: null })
    .from(waiting)
    .where(eq(outbox.id, waiting.id))
    .returning({ channel: outbox.channel, mail });
  return dropped.flatMap(({ channel, mail }) => (channel === 'MAIL' ? mail : []));
}

/** Takes back what still waits and leads to these projects: from now on its links open nothing. */
export async function dropLinksTo(tx: Database, which: SQL | undefined): Promise<void> {
  const { ownerId, contactEmail, publicToken } = projects;
  const named = await tx.select({ ownerId, contactEmail, publicToken }).from(projects).where(which);
  if (!named.length) return;
  // Only their clients are sent such links, and by its reader a mail is found at once.
  const accounts = named.flatMap((project) => project.ownerId ?? []);
  const addresses = named.flatMap((project) => project.contactEmail ?? []);
  const isClients = or(inArray(outbox.userId, accounts), inArray(outbox.toEmail, addresses));
  const leadsThere = named.map((project) => sql`strpos(${outbox.data}::text, ${project.publicToken}) > 0`);
  await tx
    .update(outbox)
    .set({ droppedAt: fromNow(), ...EMPTIED })
    .where(and(isWaiting, isClients, or(...leadsThere)));
}

/** Holds back what these causes brought about, for as long as an undo may make it true again: `takeUp` lets it leave. */
export async function setAside(tx: Database, ...causes: string[]): Promise<void> {
  await tx
    .update(outbox)
    .set({ droppedAt: fromNow() })
    .where(and(inArray(outbox.cause, causes), isWaiting));
}

/** Lets leave what was set aside since then. */
export async function takeUp(tx: Database, since: string, ...causes: string[]): Promise<void> {
  const isAside = and(isNull(outbox.sentAt), gte(outbox.droppedAt, since), ne(outbox.data, {}));
  await tx
    .update(outbox)
    .set({ droppedAt: null })
    .where(and(inArray(outbox.cause, causes), isAside));
}

/** Lets leave at once what has only waited for an undo: nobody can take it back any more. */
export async function sendAtOnce(tx: Database, ...causes: string[]): Promise<void> {
  await tx
    .update(outbox)
    .set({ sendAfter: fromNow() })
    .where(and(inArray(outbox.cause, causes), isWaiting, eq(outbox.attempts, 0)));
}

/** Takes back what still waits for somebody and has stopped being their business. */
export async function dropWaitingFor(
  tx: Database,
  userId: string,
  isOver: (data: Record<string, unknown>) => boolean,
): Promise<void> {
  const waiting = await tx
    .select({ id: outbox.id, data: outbox.data })
    .from(outbox)
    .where(and(eq(outbox.userId, userId), isWaiting));
  const over = waiting.flatMap(({ id, data }) => (isOver(data) ? id : []));
  if (!over.length) return;
  await tx
    .update(outbox)
    .set({ droppedAt: fromNow(), ...EMPTIED, dedupeKey: null })
    .where(and(inArray(outbox.id, over), isWaiting));
}

/** Client and artist have switches of their own, with different names. */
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
