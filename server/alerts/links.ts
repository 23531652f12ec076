import { createHmac, timingSafeEqual } from 'node:crypto';
import { eq } from 'drizzle-orm';
import type { AlertLinkQuery } from '../../contract/discovery.ts';
import { provenNow } from '../auth/accounts.ts';
import type { Caller } from '../auth/sessions.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';

/** Only the mailbox of an address gets it. It opens the alerts of that address without an account. */
export function alertKey(secret: string, email: string): string {
  return createHmac('sha256', secret).update(`alerts.${email}`).digest('base64url');
}

export function isAlertKey(secret: string, email: string, key: string): boolean {
  const expected = Buffer.from(alertKey(secret, email));
  const given = Buffer.from(key);
  return given.length === expected.length && timingSafeEqual(given, expected);
}

/** Where people pause or end what they are told of, without signing in. */
export function alertsPath(secret: string, email: string): string {
  return `/api/alerts/open?${new URLSearchParams({ email, t: alertKey(secret, email) })}`;
}

/** Where somebody finds an appointment that an artist wrote down with this address. */
export function agendaPath(secret: string, email: string): string {
  return `/app/appuntamenti?${new URLSearchParams({ email, t: alertKey(secret, email) })}`;
}

/** Whoever is signed in and opens a mail to the account's own address has shown that it is theirs. */
export async function proveAddress(
  db: Database,
  secret: string,
  caller: Caller | null,
  { email = '', t = '' }: AlertLinkQuery,
): Promise<Caller | null> {
  if (caller?.email !== email || !isAlertKey(secret, email, t)) return caller;
  await db.update(users).set(provenNow).where(eq(users.id, caller.id));
  return { ...caller, emailProven: true };
}
