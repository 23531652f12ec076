/**
 * A phone's app opens what it can't show itself in the phone's own browser, where nobody is signed in. Such an address
 * carries a key: it opens once, soon, and with what the session that asked for it may see by then.
 */
import { and, eq, gt, sql } from 'drizzle-orm';
import { fromNow, MINUTE } from '../base/clock.ts';
import type { Services } from '../base/services.ts';
import type { Database } from '../database/connect.ts';
import { addressKeys } from '../database/schema/accounts.ts';
import { linkHash, linkToken } from './tokens.ts';

const LIFETIME = 5 * MINUTE;

/** The whole address of a call, given without the `/api` in front. Its route must be open to keys (`allow.…InTab`). */
export async function addressWithKey(
  { db, settings }: Services,
  { sessionId }: { readonly sessionId: string },
  call: string,
): Promise<string> {
  const address = new URL(`/api${call}`, settings.apiOrigin);
  const { token, hash } = linkToken();
  const { pathname: path } = address;
  await db.insert(addressKeys).values({ keyHash: hash, sessionId, path, expiresAt: fromNow(LIFETIME) });
  address.searchParams.set('key', token);
  return address.href;
}

/** Uses a key up. Answers the session that it stands for, or null when it doesn't open this path, or no longer. */
export async function useAddressKey(db: Database, key: string, path: string): Promise<string | null> {
  const { keyHash, expiresAt, sessionId } = addressKeys;
  const isGood = and(eq(keyHash, linkHash(key)), eq(addressKeys.path, path), gt(expiresAt, sql`now()`));
  const [used] = await db.delete(addressKeys).where(isGood).returning({ sessionId });
  return used?.sessionId ?? null;
}
