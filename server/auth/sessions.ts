import { and, eq, gt, inArray, ne, or, sql } from 'drizzle-orm';
import { DAY, fromNow, isPast, MINUTE, SECOND } from '../base/clock.ts';
import { Refusal } from '../base/errors.ts';
import type { Settings } from '../base/settings.ts';
import type { Database } from '../database/connect.ts';
import { sessions, users } from '../database/schema/accounts.ts';
import { artists } from '../database/schema/artists.ts';
import { useAddressKey } from './address-keys.ts';
import { batched } from './batch.ts';
import { ARTIST, holdOpen, PERSON, type Person } from './person.ts';
import { linkHash, readToken, writeToken, type SessionToken, type TokenKind } from './tokens.ts';

/** How long a session lasts after its last renewal. */
const lifetimeOf = ({ native }: Pick<Device, 'native'>) => (native ? 180 * DAY : 60 * DAY);

/**
 * How long the refresh token before the current one is good for another try: two tabs renew at the same moment. While
 * nobody has used the new one, its answer may have got lost, and the old one stays good.
 */
const SECOND_TRY = MINUTE;

/** How long a session waits for the app that takes it with a code. */
const UNTAKEN = 2 * MINUTE;

/** How exactly the last use of a session is known. */
const LAST_USE_STEP = MINUTE;

/** What signs in: a browser or the native shell on some device. */
export interface Device {
  readonly native: boolean;
  readonly userAgent: string | null;
  readonly ip: string;
  /** The refresh token that the browser holds until now and then loses. */
  readonly formerToken?: string;
}

export interface Tokens {
  readonly userId: string;
  readonly access: string;
  readonly refresh: string;
  /** Seconds until the session runs out. */
  readonly lifetime: number;
}

/** The person behind an access token and the session it belongs to. */
export interface Caller extends Person {
  readonly sessionId: string;
}

type Session = typeof sessions.$inferSelect;

/** Nobody has called with the tokens of the last renewal. */
const isUnused = ({ rotatedAt, lastUsedAt }: Pick<Session, 'rotatedAt' | 'lastUsedAt'>) =>
  lastUsedAt === rotatedAt;

/**
 * The signed-in devices. Their tokens are signed, not stored, but each use reads the session's row, so that
 * a session is refused as soon as it was ended.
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
   * Who calls with this access token. `expired`: the session goes on after a renewal; `over`: it doesn't. With a good
   * refresh token of the same session it does without one.
   */
  async callerOf(accessToken: string, refreshToken = ''): Promise<Caller | 'expired' | 'over'> {
    const token = this.#read('access', accessToken);
    if (!token) return 'over';
    const row = await this.#lookUp(token.sessionId);
    if (!row || isPast(row.expiresAt)) return 'over';
    if (token.stamp <= Date.now() && !(await this.#goesOn(token, refreshToken))) return 'expired';
    // A call with older tokens says nothing of whether the last ones have arrived.
    const isWorthNoting = isUnused(row)
      ? token.stamp >= Date.parse(row.rotatedAt) + this.#settings.accessTokenSeconds * SECOND
      : !row.lastUsedAt || isPast(row.lastUsedAt, LAST_USE_STEP);
    if (isWorthNoting) {
      // A renewal may have been quicker, and its answer get lost.
      const asRead = and(eq(sessions.id, token.sessionId), eq(sessions.rotatedAt, row.rotatedAt));
      await this.#db.update(sessions).set({ lastUsedAt: fromNow() }).where(asRead);
    }
    return { ...row.person, artist: row.artist, sessionId: token.sessionId };
  }

  /** The session whose token this is. Null: nobody has got it from us. */
  idIn(accessToken: string): string | null {
    return this.#read('access', accessToken)?.sessionId ?? null;
  }

  /** Who has asked for the address that this key opens, as long as that session goes on. */
  async callerWithKey(key: string, path: string): Promise<Caller | null> {
    const sessionId = await useAddressKey(this.#db, key, path);
    const row = sessionId && (await this.#lookUp(sessionId));
    if (!row || isPast(row.expiresAt)) return null;
    return { ...row.person, artist: row.artist, sessionId };
  }

  /** Signs a device in, within the transaction that makes or proves the account. */
  async start(tx: Database, userId: string, device: Device): Promise<Tokens> {
    return this.#tokensOf(await this.#begin(tx, userId, device, lifetimeOf(device)));
  }

  /**
   * The same for an app that can only be told by an address, which others may read. Answers the code for `take`: without
   * the secret behind the hash it opens nothing.
   */
  async startFor(tx: Database, secretHash: string, userId: string, device: Device): Promise<string> {
    const { id, generation } = await this.#begin(tx, userId, device, UNTAKEN);
    return writeToken(this.#settings.sessionSecret, `code for ${secretHash}`, id, generation);
  }

  /** A fresh pair for a good refresh token. Null: the session is over. */
  renew(refreshToken: string): Promise<Tokens | null> {
    return this.#renewWith(this.#read('refresh', refreshToken));
  }

  /** The session that waits for whoever has code and secret. Like a refresh token, a code works once. */
  take(code: string, secret: string): Promise<Tokens | null> {
    return this.#renewWith(this.#read(`code for ${linkHash(secret)}`, code));
  }

  async #begin(
    tx: Database,
    userId: string,
    { formerToken, ...device }: Device,
    lifetime: number,
  ): Promise<Session> {
    // Nobody can use that session any more, yet it would stand among the devices for weeks.
    if (formerToken) await this.end(formerToken, tx);
    // Whichever way led here, it was still open when the account closed.
    if (!(await holdOpen(tx, userId))) throw new Refusal('LOGIN_FAILED');
    const [session] = await tx
      .insert(sessions)
      .values({ ...device, userId, lastUsedAt: fromNow(), expiresAt: fromNow(lifetime) })
      .returning();
    return session;
  }

  async #renewWith(token: SessionToken | null): Promise<Tokens | null> {
    const session = token && (await this.#renewable(token));
    if (!token || !session) return null;

    const rotatedAt = fromNow();
    // Whose answer may have got lost: it is given anew, and its other tries are good for as long again.
    const isUnheard = and(
      eq(sessions.generation, token.stamp + 1),
      eq(sessions.lastUsedAt, sessions.rotatedAt),
    );
    // Compared while it is written: of two renewals with the same token only one raises the generation.
    const [renewed] = await this.#db
      .update(sessions)
      .set({
        generation: token.stamp + 1,
        rotatedAt,
        lastUsedAt: rotatedAt,
        expiresAt: fromNow(lifetimeOf(session)),
      })
      .where(and(eq(sessions.id, session.id), or(eq(sessions.generation, token.stamp), isUnheard)))
      .returning();
    const current = renewed ?? (await this.#renewable(token));
    return current && this.#tokensOf(current);
  }

  /** Whether `renew` would give a new pair. */
  async isRenewable(refreshToken: string): Promise<boolean> {
    const token = this.#read('refresh', refreshToken);
    return token !== null && (await this.#renewable(token)) !== null;
  }

  async #goesOn({ sessionId }: SessionToken, refreshToken: string): Promise<boolean> {
    return (
      this.#read('refresh', refreshToken)?.sessionId === sessionId && (await this.isRenewable(refreshToken))
    );
  }

  /** The session that the refresh token still opens. One that comes back late is a copy: it ends the session. */
  async #renewable({ sessionId, stamp }: SessionToken): Promise<Session | null> {
    const [session] = await this.#db.select().from(sessions).where(eq(sessions.id, sessionId));
    if (!session || isPast(session.expiresAt)) return null;
    if (session.generation === stamp) return session;
    const isGood = isUnused(session) || !isPast(session.rotatedAt, SECOND_TRY);
    if (session.generation === stamp + 1 && isGood) return session;
    await this.#db.delete(sessions).where(eq(sessions.id, sessionId));
    return null;
  }

  /** Ends the session of the current or the previous refresh token, and the pushes to its phone. */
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

/** The account's sessions that haven't run out. */
export const liveSessions = (userId: string) =>
  and(eq(sessions.userId, userId), gt(sessions.expiresAt, sql`now()`));

/** Signs the account out everywhere, or everywhere but in one session. Answers how many devices that were. */
export async function endSessions(tx: Database, userId: string, except?: string): Promise<number> {
  const ended = await tx
    .delete(sessions)
    .where(and(liveSessions(userId), except ? ne(sessions.id, except) : undefined))
    .returning({ id: sessions.id });
  return ended.length;
}
