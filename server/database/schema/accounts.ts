import { boolean, integer, jsonb, pgTable, primaryKey, text, uuid } from 'drizzle-orm/pg-core';
import { ClientNotificationKind } from '../../../contract/account.ts';
import { MediaKind } from '../../../contract/shared.ts';
import { id, instant, locale, oneOf, someOf, stamp, texts } from './columns.ts';

export const users = pgTable('users', {
  id: id(),
  email: text().notNull(),
  /** Null until the user has verified the email address. Until then, no records are matched by it. */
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
  /** Email address of a closed account that is being deleted. Another account may use it meanwhile. */
  closedEmail: text(),
});

/** One row per signed-in device. Deleting the row ends the session at once. */
export const sessions = pgTable('sessions', {
  id: id(),
  userId: uuid().notNull(),
  /** Incremented at each renewal. */
  generation: integer().notNull().default(1),
  rotatedAt: stamp(),
  native: boolean().notNull().default(false),
  userAgent: text(),
  ip: text(),
  createdAt: stamp(),
  /** Written at most once a minute, and on the first request after a renewal. */
  lastUsedAt: instant(),
  expiresAt: instant().notNull(),
});

export const pushDevices = pgTable('push_devices', {
  token: text().primaryKey(),
  platform: oneOf(['IOS', 'ANDROID']).notNull(),
  userId: uuid().notNull(),
  /** The device is deleted with its session, for example on signing out. */
  sessionId: uuid(),
  createdAt: stamp(),
});

/** One-time links, sent by email. */
export const mailLinks = pgTable('mail_links', {
  /** SHA-256 of the token in the link. */
  tokenHash: text().primaryKey(),
  kind: oneOf(['RESET', 'EMAIL', 'CLAIM']).notNull(),
  userId: uuid().notNull(),
  /** The email address to confirm. Only for kind EMAIL. */
  newEmail: text(),
  createdAt: stamp(),
  expiresAt: instant().notNull(),
  usedAt: instant(),
  replacedAt: instant(),
});

/** Keys for URLs that open once without a signed-in session. */
export const urlKeys = pgTable('address_keys', {
  /** SHA-256 of the key in the URL. */
  keyHash: text().primaryKey(),
  /** A request with the key is authenticated by this session. */
  sessionId: uuid().notNull(),
  /** The only path that the key opens. */
  path: text().notNull(),
  expiresAt: instant().notNull(),
});

/** Every email and push notification, stored in the transaction that causes it. */
export const outbox = pgTable('outbox', {
  id: id(),
  channel: oneOf(['MAIL', 'PUSH']).notNull(),
  template: text().notNull(),
  toEmail: text(),
  userId: uuid(),
  locale: locale().notNull().default('it'),
  replyTo: text(),
  /** Values for the template, including links. Emptied once sent. */
  data: jsonb().$type<Record<string, unknown>>().notNull().default({}),
  /**
   * Identifies the cause of the message, e.g. 'close:<submission id>'. If the cause no longer applies, unsent
   * messages are dropped.
   */
  cause: text(),
  /** Unique, e.g. 'appointment:<id>:<start>', so that nothing is sent twice. */
  dedupeKey: text(),
  createdAt: stamp(),
  sendAfter: stamp(),
  sentAt: instant(),
  droppedAt: instant(),
  attempts: integer().notNull().default(0),
  lastError: text(),
  /** The sender whose rate limits still hold the message back. Null once the message is released. */
  sender: jsonb().$type<{ network: string; userId?: string; writes: 'toClient' | 'toArtist' }>(),
  /** Push tokens of the phones that need no retry. */
  reached: texts(),
});

/** Clears the content of a message that has been sent, or never will be. */
export const EMPTIED = { data: {}, replyTo: null };

/** Rate-limit counters, one row per step of a time window. */
export const rateCounters = pgTable(
  'rate_counters',
  {
    key: text().notNull(),
    windowStart: instant().notNull(),
    hits: integer().notNull().default(1),
  },
  (table) => [primaryKey({ columns: [table.key, table.windowStart] })],
);

/** Responses to writes of the last hour, for retries: see `server/http/idempotency.ts`. */
export const idempotencyKeys = pgTable('answers', {
  key: text().primaryKey(),
  /** Null while the request is in flight. */
  status: integer(),
  body: text(),
  userId: uuid(),
  givenAt: stamp(),
});

/** Uploaded images. Their files are in the data folder. */
export const mediaFiles = pgTable('media_files', {
  /**
   * "/media/<folder>/media/<32 random hex digits>-<width>.webp", from which the paths of the smaller sizes
   * follow. Old images are in "/media" itself.
   */
  path: text().primaryKey(),
  kind: oneOf(MediaKind.enum).notNull(),
  userId: uuid(),
  contentType: text().notNull(),
  bytes: integer().notNull(),
  width: integer().notNull(),
  height: integer().notNull(),
  createdAt: stamp(),
  /** For a day after this, the image is kept even if no record refers to it. */
  checkedAt: stamp(),
  /**
   * Path of the image that is shown: this one, or a copy with a background. Null until that has been checked.
   */
  shownAs: text(),
});
