import { eq, sql } from 'drizzle-orm';
import type { RegisterRequest } from '../../contract/auth.ts';
import { MAX_NAME_LENGTH, MIN_NAME_LENGTH, MIN_PASSWORD_LENGTH } from '../../contract/limits.ts';
import type { LocaleCode } from '../../src/app/domain/locales.ts';
import { createArtist } from '../artists/new-artist.ts';
import { fromNow } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { emailAddress } from '../email-address.ts';
import { brokenConstraint, Refusal } from '../errors.ts';
import { enqueueMail } from '../outbox/enqueue.ts';
import { issueLink, killLinks, linkStatus, PASSWORD_LINKS, useLink } from './links.ts';
import { hashPassword, isPassword } from './passwords.ts';
import { endSessions, type Device, type Sessions, type Tokens } from './sessions.ts';

export function personName(typed: string): string {
  const name = typed.trim().replace(/\s+/g, ' ');
  if (name.length < MIN_NAME_LENGTH || name.length > MAX_NAME_LENGTH) throw new Refusal('NAME_INVALID');
  return name;
}

export function hashNewPassword(password: string): Promise<string> {
  if (password.length < MIN_PASSWORD_LENGTH) throw new Refusal('PASSWORD_WEAK');
  return hashPassword(password);
}

export async function signUp(
  db: Database,
  sessions: Sessions,
  { name: typedName, email: typedEmail, password, intent, studioName, city }: RegisterRequest,
  device: Device,
): Promise<Tokens> {
  const name = personName(typedName);
  const email = emailAddress(typedEmail);
  const passwordHash = await hashNewPassword(password);
  return db.transaction(async (tx) => {
    const [user] = await tx
      .insert(users)
      .values({ email, name, passwordHash })
      .onConflictDoNothing({ target: users.email })
      .returning({ id: users.id });
    if (!user) throw new Refusal('EMAIL_TAKEN');
    if (intent === 'ARTIST') await createArtist(tx, user.id, { displayName: name, studioName, city });
    return sessions.start(tx, user.id, device);
  });
}

export async function signIn(
  db: Database,
  sessions: Sessions,
  { email, password }: { email: string; password: string },
  device: Device,
): Promise<Tokens> {
  const [user] = await db
    .select({ id: users.id, passwordHash: users.passwordHash })
    .from(users)
    .where(eq(users.email, email.toLowerCase()));
  const isRight = await isPassword(password, user?.passwordHash ?? null);
  if (!isRight) throw new Refusal('LOGIN_FAILED');
  return sessions.start(db, user.id, device);
}

/** Mails a link for a new password. An address without an account hears nothing. */
export async function sendPasswordLink(db: Database, email: string, locale: LocaleCode): Promise<void> {
  const [user] = await db.select({ id: users.id }).from(users).where(eq(users.email, email));
  if (!user) return;
  await db.transaction(async (tx) => {
    const token = await issueLink(tx, { kind: 'RESET', userId: user.id });
    await enqueueMail(tx, { template: 'reset', to: { email, locale }, data: { token } });
  });
}

/** Sets a new password with a mailed link, which shows whose address it is, and signs in on this device alone. */
export async function resetPassword(
  db: Database,
  sessions: Sessions,
  { token, password }: { token: string; password: string },
  device: Device,
): Promise<Tokens> {
  await refuseDeadLink(db, token);
  const passwordHash = await hashNewPassword(password);
  const tokens = await db.transaction(async (tx) => {
    const link = await useLink(tx, token, PASSWORD_LINKS);
    if (!link) return null;
    await tx
      .update(users)
      .set({ passwordHash, ...provenNow })
      .where(eq(users.id, link.userId));
    // Whoever else had a way into the account loses it, also over an address that they had asked for.
    await endSessions(tx, link.userId);
    await killLinks(tx, link.userId);
    return sessions.start(tx, link.userId, device);
  });
  if (tokens) return tokens;
  await refuseDeadLink(db, token);
  throw new Refusal('RESET_INVALID');
}

async function refuseDeadLink(db: Database, token: string): Promise<void> {
  const status = await linkStatus(db, token, PASSWORD_LINKS);
  if (status !== 'VALID') throw new Refusal(`RESET_${status}`);
}

/** Moves the account to the address that the link was mailed to. Answers whose it is. */
export async function confirmEmail(db: Database, token: string): Promise<string> {
  try {
    return await db.transaction(async (tx) => {
      const link = await useLink(tx, token, ['EMAIL']);
      if (!link?.newEmail) throw new Refusal('LINK_INVALID');
      await tx
        .update(users)
        .set({ email: link.newEmail, emailProvenAt: fromNow() })
        .where(eq(users.id, link.userId));
      // A password link that still lies in the old mailbox must not open the account.
      await killLinks(tx, link.userId, PASSWORD_LINKS);
      return link.userId;
    });
  } catch (error) {
    throw brokenConstraint(error) === 'users_email_key' ? new Refusal('EMAIL_TAKEN') : error;
  }
}

/** Anybody may have signed up with an address that was never proven. Whoever did keeps no way into the account. */
export async function shutOutStrangers(
  tx: Database,
  { id, emailProvenAt }: Pick<typeof users.$inferSelect, 'id' | 'emailProvenAt'>,
): Promise<void> {
  if (emailProvenAt) return;
  await endSessions(tx, id);
  await killLinks(tx, id);
  await tx.update(users).set({ passwordHash: null }).where(eq(users.id, id));
}

/** The address has shown to be the person's: what names only that address is theirs from now on. */
export const provenNow = { emailProvenAt: sql`coalesce(${users.emailProvenAt}, now())` };
