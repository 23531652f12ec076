import { and, eq, gt } from 'drizzle-orm';
import type { RegisterRequest } from '../../../contract/auth.ts';
import { MAX_NAME_LENGTH, MIN_NAME_LENGTH, MIN_PASSWORD_LENGTH } from '../../../contract/limits.ts';
import type { LocaleCode } from '../../../src/app/domain/locales.ts';
import { PERSON, type Person } from '../../auth/person.ts';
import { endSessions, type Device, type Sessions, type Tokens } from '../../auth/sessions.ts';
import { DAY, isoNow, isPast, MINUTE } from '../../base/clock.ts';
import { emailAddress } from '../../base/email-address.ts';
import { HttpError, violatedConstraint } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { enqueueMail } from '../../outbox/enqueue.ts';
import { createArtist } from '../artist-work/new-artist.ts';
import {
  emailLink,
  findLink,
  issueLink,
  killLinks,
  linkCause,
  linkStatus,
  PASSWORD_LINKS,
  useLink,
} from './links.ts';
import { moveToNewEmail } from './moved-address.ts';
import { hashPassword, isPassword } from './passwords.ts';
import { revokeUnverifiedAccess } from './pre-hijacking.ts';

export function personName(typed: string): string {
  const name = typed.trim().replace(/\s+/g, ' ');
  if (name.length < MIN_NAME_LENGTH || name.length > MAX_NAME_LENGTH) throw new HttpError('NAME_INVALID');
  return name;
}

export function hashNewPassword(password: string): Promise<string> {
  if (password.length < MIN_PASSWORD_LENGTH) throw new HttpError('PASSWORD_WEAK');
  return hashPassword(password);
}

/**
 * Mails use the language chosen at sign-up. Italian is stored as null: it's the default, so it may never have been
 * chosen.
 */
export const chosenLocale = (locale?: LocaleCode) => (locale === 'it' ? null : locale);

/** Creates an account and signs it in. Returns null if the email address is taken. */
export async function signUp(
  db: Database,
  sessions: Sessions,
  { name: typedName, email: typedEmail, password, intent, studioName, city }: RegisterRequest,
  device: Device,
  locale: LocaleCode,
): Promise<Tokens | null> {
  const name = personName(typedName);
  const email = emailAddress(typedEmail);
  const passwordHash = await hashNewPassword(password);
  return db.transaction(async (tx) => {
    const [user] = await tx
      .insert(users)
      .values({ email, name, passwordHash, locale: chosenLocale(locale) })
      .onConflictDoNothing({ target: users.email })
      .returning({ id: users.id });
    if (!user) return null;
    if (intent === 'ARTIST') await createArtist(tx, user.id, { displayName: name, studioName, city });
    await mailProofLink(tx, { id: user.id, email, emailProven: false }, locale);
    return sessions.start(tx, user.id, device);
  });
}

/** Whether the account was created in the last 15 minutes. */
export async function isJustMade(db: Database, email: string): Promise<boolean> {
  const isNew = and(eq(users.email, email), gt(users.createdAt, isoNow(-15 * MINUTE)));
  return (await db.$count(users, isNew)) > 0;
}

export async function signIn(
  db: Database,
  sessions: Sessions,
  { email, password }: { email: string; password: string },
  device: Device,
  locale: LocaleCode,
): Promise<Tokens> {
  const [user] = await db
    .select({
      id: users.id,
      email: users.email,
      emailProven: PERSON.emailProven,
      locale: users.locale,
      passwordHash: users.passwordHash,
    })
    .from(users)
    .where(eq(users.email, email.toLowerCase()));
  const isRight = await isPassword(password, user?.passwordHash ?? null);
  if (!isRight) throw new HttpError('LOGIN_FAILED');
  return db.transaction(async (tx) => {
    // Comparing passwords takes time, in which the owner may have set a new one.
    const isUnchanged = and(eq(users.id, user.id), eq(users.passwordHash, user.passwordHash ?? ''));
    const found = await tx.select({ id: users.id }).from(users).where(isUnchanged).for('no key update');
    if (!found.length) throw new HttpError('LOGIN_FAILED');
    await mailProofLink(tx, user, user.locale ?? locale);
    return sessions.start(tx, user.id, device);
  });
}

/** Long, because nothing depends on this link and it is often opened late. */
const PROOF_LIFETIME = 7 * DAY;

/**
 * Mails a link that verifies the account's email address, unless a valid one was sent within the given time. Returns
 * whether such a link is pending.
 */
export async function mailProofLink(
  tx: Database,
  { id, email, emailProven }: Pick<Person, 'id' | 'email' | 'emailProven'>,
  locale: LocaleCode,
  within = PROOF_LIFETIME,
): Promise<boolean> {
  if (emailProven) return false;
  // Two calls at once would kill each other's link.
  await tx.select({ id: users.id }).from(users).where(eq(users.id, id)).for('no key update');
  const waiting = await emailLink(tx, id);
  // A change to a new email address is pending. Its link must stay valid, and verifies that address.
  if (waiting && waiting.newEmail !== email) return false;
  if (waiting && !isPast(waiting.createdAt, within)) return true;
  const token = await issueLink(tx, { kind: 'EMAIL', userId: id, newEmail: email }, PROOF_LIFETIME);
  const cause = linkCause('EMAIL', id);
  await enqueueMail(tx, { template: 'email-proof', to: { email, locale }, cause, data: { token } });
  return true;
}

/** Mails a link for a new password. Does nothing if no account has this email address. */
export async function sendPasswordLink(db: Database, email: string, locale: LocaleCode): Promise<void> {
  const [user] = await db.select({ id: users.id }).from(users).where(eq(users.email, email));
  if (!user) return;
  await db.transaction(async (tx) => {
    const token = await issueLink(tx, { kind: 'RESET', userId: user.id });
    const cause = linkCause('RESET', user.id);
    await enqueueMail(tx, { template: 'reset', to: { email, locale }, cause, data: { token } });
  });
}

/** Sets a new password with a mailed link, which also verifies the email address. Signs out all other devices. */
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
    await revokeUnverifiedAccess(tx, link.userId);
    await tx.update(users).set({ passwordHash }).where(eq(users.id, link.userId));
    // Closes every other way into the account, including a pending change of the email address.
    await endSessions(tx, link.userId);
    await killLinks(tx, link.userId);
    return sessions.start(tx, link.userId, device);
  });
  if (tokens) return tokens;
  await refuseDeadLink(db, token);
  throw new HttpError('RESET_INVALID');
}

async function refuseDeadLink(db: Database, token: string): Promise<void> {
  const status = await linkStatus(db, token);
  if (status !== 'VALID') throw new HttpError(`RESET_${status}`);
}

/**
 * Verifies the email address that the link was sent to, and moves the account there if it is a new one. If another
 * account is signed in, the link stays valid, because its mail may have gone to a stranger.
 */
export async function confirmEmail(db: Database, caller: Person, token: string): Promise<void> {
  try {
    await db.transaction(async (tx) => {
      const { userId, newEmail } = (await findLink(tx, token, ['EMAIL'])) ?? {};
      if (userId && userId !== caller.id) throw new HttpError('LINK_OTHER');
      // The link was opened again, or a Google sign-in has verified the address meanwhile.
      if (caller.emailProven && newEmail === caller.email) return;
      if (!newEmail || !(await useLink(tx, token, ['EMAIL']))) throw new HttpError('LINK_INVALID');
      await moveToNewEmail(tx, caller.id, newEmail);
      await tx.update(users).set({ email: newEmail, emailProvenAt: isoNow() }).where(eq(users.id, caller.id));
      // A password link that is still in the old mailbox must not open the account.
      if (newEmail !== caller.email) await killLinks(tx, caller.id, PASSWORD_LINKS);
    });
  } catch (error) {
    throw violatedConstraint(error) === 'users_email_key' ? new HttpError('EMAIL_TAKEN') : error;
  }
}
