/**
 * One-time keys for URLs that the phone app opens in the system browser, where nobody is signed in. A key works once,
 * within minutes, on behalf of the session that requested it.
 */
import { and, eq, gt, sql } from 'drizzle-orm';
import { isoNow, MINUTE } from '../base/clock.ts';
import type { Services } from '../base/services.ts';
import type { Database } from '../database/connect.ts';
import { urlKeys } from '../database/schema/accounts.ts';
import { linkHash, linkToken } from './tokens.ts';

const LIFETIME = 5 * MINUTE;

/**
 * Returns the full URL for `call`, an API path without `/api`, with a one-time key. The route must accept keys
 * (`inTab` in `access.ts`).
 */
export async function oneTimeUrl(
  { db, settings }: Services,
  { sessionId }: { readonly sessionId: string },
  call: string,
): Promise<string> {
  const address = new URL(`/api${call}`, settings.apiOrigin);
  const { token, hash } = linkToken();
  const { pathname: path } = address;
  await db.insert(urlKeys).values({ keyHash: hash, sessionId, path, expiresAt: isoNow(LIFETIME) });
  address.searchParams.set('key', token);
  return address.href;
}

/** Consumes a one-time key. Returns its session id, or null if the key has expired or is for another path. */
export async function consumeUrlKey(db: Database, key: string, path: string): Promise<string | null> {
  const { keyHash, expiresAt, sessionId } = urlKeys;
  const isGood = and(eq(keyHash, linkHash(key)), eq(urlKeys.path, path), gt(expiresAt, sql`now()`));
  const [used] = await db.delete(urlKeys).where(isGood).returning({ sessionId });
  return used?.sessionId ?? null;
}
