import { boolean, integer, jsonb, pgTable, primaryKey, text, uuid } from 'drizzle-orm/pg-core';
import { ClientNotificationKind } from '../../../contract/account.ts';
import { MediaKind } from '../../../contract/shared.ts';
import { id, instant, locale, oneOf, someOf, stamp, texts } from './columns.ts';

export const users = pgTable('users', {
  id: id(),
  email: text().notNull(),
  /** Null until the person has shown that the address is theirs: only then do records match by address. */
  emailProvenAt: instant(),
  /** Null for people who sign in with Google only, and after an approved page claim. */
  passwordHash: text(),
  googleSubject: text(),
  name: text().notNull(),
  locale: locale(),
  /** Changed only from the command line. */
  isAdmin: boolean().notNull().default(false),
  notificationsOff: someOf(ClientNotificationKind.enum).default(['NEWS']),
  createdAt: stamp(),
  /** The address of an account that is closed and being taken apart. Meanwhile another one may bear it. */
  closedEmail: text(),
});

/** One row per signed-in device. Deleting the row ends the session at once. */
export const sessions = pgTable('sessions', {
  id: id(),
  userId: uuid().notNull(),
  /** Raised at each renewal. */
  generation: integer().notNull().default(1),
  rotatedAt: stamp(),
  native: boolean().notNull().default(false),
  userAgent: text(),
  ip: text(),
  createdAt: stamp(),
  /** Written at most once a minute, and at the first call after a renewal. */
  lastUsedAt: instant(),
  expiresAt: instant().notNull(),
});

export const pushDevices = pgTable('push_devices', {
  token: text().primaryKey(),
  platform: oneOf(['IOS', 'ANDROID']).notNull(),
  userId: uuid().notNull(),
  /** Signing out takes the phone along. */
  sessionId: uuid(),
  createdAt: stamp(),
});

/** One-time links of an account. */
export const mailLinks = pgTable('mail_links', {
  /** SHA-256 of the token in the link. */
  tokenHash: text().primaryKey(),
  kind: oneOf(['RESET', 'EMAIL', 'CLAIM']).notNull(),
  userId: uuid().notNull(),
  /** Kind EMAIL only: the address to confirm. */
  newEmail: text(),
  createdAt: stamp(),
  expiresAt: instant().notNull(),
  usedAt: instant(),
  replacedAt: instant(),
});

/** Addresses that open once where nobody is signed in. */
export const addressKeys = pgTable('address_keys', {
  /** SHA-256 of the key in the address. */
  keyHash: text().primaryKey(),
  /** Whoever comes with the key is taken for its person. */
  sessionId: uuid().notNull(),
  /** The only address that the key opens, without its query. */
  path: text().notNull(),
  expiresAt: instant().notNull(),
});

/** Every mail and push, written in the transaction of its cause. */
export const outbox = pgTable('outbox', {
  id: id(),
  channel: oneOf(['MAIL', 'PUSH']).notNull(),
  template: text().notNull(),
  toEmail: text(),
  userId: uuid(),
  locale: locale().notNull().default('it'),
  replyTo: text(),
  /** The template's values, links included. Emptied once sent. */
  data: jsonb().$type<Record<string, unknown>>().notNull().default({}),
  /** What brought it about, e.g. 'close:<submission id>': an undo drops what still waits. */
  cause: text(),
  /** Two rows never share a key, e.g. 'appointment:<id>:<start>'. */
  dedupeKey: text(),
  createdAt: stamp(),
  sendAfter: stamp(),
  sentAt: instant(),
  droppedAt: instant(),
  attempts: integer().notNull().default(0),
  lastError: text(),
  /** Whose limits still have to let it go. */
  sender: jsonb().$type<{ network: string; userId?: string; writes: 'toClient' | 'toArtist' }>(),
  /** Push tokens of the phones that need no other try. */
  reached: texts(),
});

/** What is taken out of a mail or push that has left, or never will. */
export const EMPTIED = { data: {}, replyTo: null };

/** Counts of limited calls, one row per window of time. */
export const rateCounters = pgTable(
  'rate_counters',
  {
    key: text().notNull(),
    windowStart: instant().notNull(),
    hits: integer().notNull().default(1),
  },
  (table) => [primaryKey({ columns: [table.key, table.windowStart] })],
);

/** What writes were answered within the last hour: see `server/answers.ts`. */
export const answers = pgTable('answers', {
  key: text().primaryKey(),
  /** Null while the call is under way. */
  status: integer(),
  body: text(),
  userId: uuid(),
  givenAt: stamp(),
});

/** Uploaded pictures. The bytes lie in the data folder. */
export const mediaFiles = pgTable('media_files', {
  /**
   * "/media/<folder>/media/<32 random hex digits>-<width>.webp", which also leads to its smaller sizes. Old ones lie in
   * "/media" itself.
   */
  path: text().primaryKey(),
  kind: oneOf(MediaKind.enum).notNull(),
  userId: uuid(),
  contentType: text().notNull(),
  bytes: integer().notNull(),
  width: integer().notNull(),
  height: integer().notNull(),
  createdAt: stamp(),
  /** For a day from then on nothing has to name it. */
  checkedAt: stamp(),
  /** The picture that stands for it: itself, or the same with a ground. Null until somebody has looked. */
  shownAs: text(),
});
