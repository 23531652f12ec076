import { and, eq, gt, inArray, ne, or, sql } from 'drizzle-orm';
import { DAY, isoNow, isPast, MINUTE, SECOND } from '../base/clock.ts';
import { HttpError } from '../base/errors.ts';
import type { Settings } from '../base/settings.ts';
import type { Database } from '../database/connect.ts';
import { sessions, users } from '../database/schema/accounts.ts';
import { artists } from '../database/schema/artists.ts';
import { batched } from './batched-reads.ts';
import { consumeUrlKey } from './one-time-urls.ts';
import { ARTIST, lockOpenAccount, PERSON, type Person } from './person.ts';
import { linkHash, readToken, writeToken, type SessionToken, type TokenKind } from './tokens.ts';

/** How long a session lasts after its last refresh. */
const lifetimeOf = ({ native }: Pick<Device, 'native'>) => (native ? 180 * DAY : 60 * DAY);

/**
 * How long the previous refresh token stays valid, since two tabs may refresh at the same moment. It stays valid longer
 * while the new tokens are unused, because the response with them may have been lost.
 */
const SECOND_TRY = MINUTE;

/** How long an app has to exchange its code for the session. */
const UNTAKEN = 2 * MINUTE;

/** `lastUsedAt` is updated at most once in this time. */
const LAST_USE_STEP = MINUTE;

/** The browser or native app that signs in. */
export interface Device {
  readonly native: boolean;
  readonly userAgent: string | null;
  readonly ip: string;
  /** Refresh token of the browser's previous session, which the new one replaces. */
  readonly formerToken?: string;
}

export interface Tokens {
  readonly userId: string;
  readonly access: string;
  readonly refresh: string;
  /** Seconds until the session expires. */
  readonly lifetime: number;
}

/** The signed-in user and their session. */
export interface Caller extends Person {
  readonly sessionId: string;
}

type Session = typeof sessions.$inferSelect;

/** Whether the tokens from the last refresh are still unused. */
const isUnused = ({ rotatedAt, lastUsedAt }: Pick<Session, 'rotatedAt' | 'lastUsedAt'>) =>
  lastUsedAt === rotatedAt;

/**
 * The sessions of signed-in devices. Tokens are signed, not stored, but every use reads the session's row, so that
 * ending a session takes effect immediately.
 */
export class Sessions {
  readonly #db: Database;
  readonly #settings: Pick<Settings, 'sessionSecret' | 'accessTokenSeconds'>;
  readonly #lookUp;

  constructor(db: Database, settings: Pick<Settings, 'sessionSecret' | 'accessTokenSeconds'>) {
    this.#db = db;
    this.#settings = settings;
    const { id, expiresAt, rotatedAt, lastUsedAt } = sessions;
    const query = db
      .select({ id, expiresAt, rotatedAt, lastUsedAt, person: PERSON, artist: ARTIST })
      .from(sessions)
      .innerJoin(users, eq(users.id, sessions.userId))
      .leftJoin(artists, eq(artists.userId, users.id))
      .where(sql`${id} = ANY(${sql.placeholder('ids')})`)
      .prepare('sessions');
    this.#lookUp = batched((ids) => query.execute({ ids }));
  }

  /**
   * Returns the caller for an access token, or null if the token has expired or the session has ended. An expired token
   * is accepted together with a valid refresh token of the same session.
   */
  async callerOf(accessToken: string, refreshToken = ''): Promise<Caller | null> {
    const token = this.#read('access', accessToken);
    if (!token) return null;
    const row = await this.#lookUp(token.sessionId);
    if (!row || isPast(row.expiresAt)) return null;
    if (token.stamp <= Date.now() && !(await this.#goesOn(token, refreshToken))) return null;
    // A request with older tokens doesn't prove that the latest ones have arrived.
    const isWorthNoting = isUnused(row)
      ? token.stamp >= Date.parse(row.rotatedAt) + this.#settings.accessTokenSeconds * SECOND
      : !row.lastUsedAt || isPast(row.lastUsedAt, LAST_USE_STEP);
    if (isWorthNoting) {
      // A refresh may have issued new tokens since `row` was read. Don't mark those as used: their response may still
      // get lost.
      const asRead = and(eq(sessions.id, token.sessionId), eq(sessions.rotatedAt, row.rotatedAt));
      await this.#db.update(sessions).set({ lastUsedAt: isoNow() }).where(asRead);
    }
    return { ...row.person, artist: row.artist, sessionId: token.sessionId };
  }

  /** Returns the session id in an access token, or null if this server didn't issue it. */
  idIn(accessToken: string): string | null {
    return this.#read('access', accessToken)?.sessionId ?? null;
  }

  /** Returns the user who requested the URL with this one-time key, unless their session has ended. */
  async callerWithKey(key: string, path: string): Promise<Caller | null> {
    const sessionId = await consumeUrlKey(this.#db, key, path);
    const row = sessionId && (await this.#lookUp(sessionId));
    if (!row || isPast(row.expiresAt)) return null;
    return { ...row.person, artist: row.artist, sessionId };
  }

  /** Signs a device in, as part of the caller's transaction. */
  async start(tx: Database, userId: string, device: Device): Promise<Tokens> {
    return this.#tokensOf(await this.#begin(tx, userId, device, lifetimeOf(device)));
  }

  /**
   * Like `start`, for an app that gets the result in a URL, which other apps may read. Returns a code for `take`,
   * which is useless without the secret behind `secretHash`.
   */
  async startFor(tx: Database, secretHash: string, userId: string, device: Device): Promise<string> {
    const { id, generation } = await this.#begin(tx, userId, device, UNTAKEN);
    return writeToken(this.#settings.sessionSecret, `code for ${secretHash}`, id, generation);
  }

  /** Returns new tokens, or null if the session has ended. */
  renew(refreshToken: string): Promise<Tokens | null> {
    return this.#renewWith(this.#read('refresh', refreshToken));
  }

  /** Exchanges a code from `startFor` for tokens. Like a refresh token, a code works once. */
  take(code: string, secret: string): Promise<Tokens | null> {
    return this.#renewWith(this.#read(`code for ${linkHash(secret)}`, code));
  }

  async #begin(
    tx: Database,
    userId: string,
    { formerToken, ...device }: Device,
    lifetime: number,
  ): Promise<Session> {
    // The new session replaces the former one, which would otherwise stay in the user's list of devices for weeks.
    if (formerToken) await this.end(formerToken, tx);
    // The account may have been closed while the user was signing in.
    if (!(await lockOpenAccount(tx, userId))) throw new HttpError('LOGIN_FAILED');
    const [session] = await tx
      .insert(sessions)
      .values({ ...device, userId, lastUsedAt: isoNow(), expiresAt: isoNow(lifetime) })
      .returning();
    return session;
  }

  async #renewWith(token: SessionToken | null): Promise<Tokens | null> {
    const session = token && (await this.#renewable(token));
    if (!token || !session) return null;

    const rotatedAt = isoNow();
    // This token has been exchanged before, but the response may have been lost. Send new tokens again, and restart the
    // grace period.
    const isUnheard = and(
      eq(sessions.generation, token.stamp + 1),
      eq(sessions.lastUsedAt, sessions.rotatedAt),
    );
    // Of two concurrent refreshes with the same token, only one increments the generation.
    const [renewed] = await this.#db
      .update(sessions)
      .set({
        generation: token.stamp + 1,
        rotatedAt,
        lastUsedAt: rotatedAt,
        expiresAt: isoNow(lifetimeOf(session)),
      })
      .where(and(eq(sessions.id, session.id), or(eq(sessions.generation, token.stamp), isUnheard)))
      .returning();
    const current = renewed ?? (await this.#renewable(token));
    return current && this.#tokensOf(current);
  }

  /** Whether `renew` would return new tokens. */
  async isRenewable(refreshToken: string): Promise<boolean> {
    const token = this.#read('refresh', refreshToken);
    return token !== null && (await this.#renewable(token)) !== null;
  }

  async #goesOn({ sessionId }: SessionToken, refreshToken: string): Promise<boolean> {
    return (
      this.#read('refresh', refreshToken)?.sessionId === sessionId && (await this.isRenewable(refreshToken))
    );
  }

  /**
   * Returns the session if this token can still refresh it. An outdated token was probably stolen, so it ends the
   * session.
   */
  async #renewable({ sessionId, stamp }: SessionToken): Promise<Session | null> {
    const [session] = await this.#db.select().from(sessions).where(eq(sessions.id, sessionId));
    if (!session || isPast(session.expiresAt)) return null;
    if (session.generation === stamp) return session;
    const isGood = isUnused(session) || !isPast(session.rotatedAt, SECOND_TRY);
    if (session.generation === stamp + 1 && isGood) return session;
    await this.#db.delete(sessions).where(eq(sessions.id, sessionId));
    return null;
  }

  /**
   * Ends the session that this refresh token belongs to, and with it push notifications to the device. Also accepts the
   * previous token.
   */
  async end(refreshToken: string, tx = this.#db): Promise<void> {
    const token = this.#read('refresh', refreshToken);
    if (!token) return;
    const generations = [token.stamp, token.stamp + 1];
    await tx
      .delete(sessions)
      .where(and(eq(sessions.id, token.sessionId), inArray(sessions.generation, generations)));
  }

  #read(kind: TokenKind, token: string): SessionToken | null {
    return readToken(this.#settings.sessionSecret, kind, token);
  }

  #tokensOf({ id, userId, generation, expiresAt }: Session): Tokens {
    const { sessionSecret, accessTokenSeconds } = this.#settings;
    const accessEnds = Date.now() + accessTokenSeconds * SECOND;
    return {
      userId,
      access: writeToken(sessionSecret, 'access', id, accessEnds),
      refresh: writeToken(sessionSecret, 'refresh', id, generation),
      lifetime: Math.floor((Date.parse(expiresAt) - Date.now()) / SECOND),
    };
  }
}

/** The account's sessions that haven't expired. */
export const liveSessions = (userId: string) =>
  and(eq(sessions.userId, userId), gt(sessions.expiresAt, sql`now()`));

/** Signs the account out everywhere, or everywhere except in one session. Returns the number of sessions ended. */
export async function endSessions(tx: Database, userId: string, except?: string): Promise<number> {
  const ended = await tx
    .delete(sessions)
    .where(and(liveSessions(userId), except ? ne(sessions.id, except) : undefined))
    .returning({ id: sessions.id });
  return ended.length;
}
