import { and, eq, gt, inArray, isNull, sql } from 'drizzle-orm';
import type { ResetLinkStatus } from '../../../contract/auth.ts';
import type { Person } from '../../auth/person.ts';
import { linkHash, linkToken } from '../../auth/tokens.ts';
import { DAY, fromNow, HOUR, isPast } from '../../base/clock.ts';
import type { Database } from '../../database/connect.ts';
import { mailLinks } from '../../database/schema/accounts.ts';
import { dropWaiting } from '../../outbox/enqueue.ts';

type Link = typeof mailLinks.$inferSelect;
type LinkKind = Link['kind'];

const LIFETIME: Readonly<Record<LinkKind, number>> = { RESET: HOUR, EMAIL: DAY, CLAIM: 7 * DAY };

/** Both lead to a new password: a password link, and the one that hands over a claimed page. */
export const PASSWORD_LINKS: readonly LinkKind[] = ['RESET', 'CLAIM'];
const ALL_LINKS: readonly LinkKind[] = [...PASSWORD_LINKS, 'EMAIL'];

/** Makes a one-time link for a mail and kills the earlier ones to the same end. Answers its token. */
export async function issueLink(
  tx: Database,
  { kind, userId, newEmail }: Pick<Link, 'kind' | 'userId'> & { newEmail?: string },
  lifetime = LIFETIME[kind],
): Promise<string> {
  await killLinks(tx, userId, kind === 'EMAIL' ? ['EMAIL'] : PASSWORD_LINKS);
  const { token, hash } = linkToken();
  await tx
    .insert(mailLinks)
    .values({ tokenHash: hash, kind, userId, newEmail, expiresAt: fromNow(lifetime) });
  return token;
}

/** Of a mail that is only good with its link. */
export const linkCause = (kind: LinkKind, userId: string) => `${kind} link ${userId}`;

export async function killLinks(tx: Database, userId: string, kinds = ALL_LINKS): Promise<void> {
  await dropWaiting(tx, ...kinds.map((kind) => linkCause(kind, userId)));
  await tx
    .update(mailLinks)
    .set({ replacedAt: fromNow() })
    .where(and(eq(mailLinks.userId, userId), inArray(mailLinks.kind, [...kinds]), isUnused));
}

/** The address that the account will move to once its link is opened. */
export async function pendingEmail(
  db: Database,
  { id, email }: Pick<Person, 'id' | 'email'>,
): Promise<string | null> {
  const link = await emailLink(db, id);
  return link && link.newEmail !== email ? link.newEmail : null;
}

/** The good link that waits in a mailbox: in a new one, or in the account's own to show whose that is. */
export async function emailLink(db: Database, userId: string): Promise<Link | undefined> {
  const [link] = await db
    .select()
    .from(mailLinks)
    .where(and(eq(mailLinks.userId, userId), eq(mailLinks.kind, 'EMAIL'), isGood));
  return link;
}

export async function linkStatus(
  db: Database,
  token: string,
  kinds: readonly LinkKind[],
): Promise<ResetLinkStatus['status']> {
  const link = await findLink(db, token, kinds);
  if (!link) return 'INVALID';
  if (link.usedAt) return 'USED';
  if (link.replacedAt) return 'REPLACED';
  return isPast(link.expiresAt) ? 'EXPIRED' : 'VALID';
}

/** The link of a token, good or not. */
export async function findLink(
  db: Database,
  token: string,
  kinds: readonly LinkKind[],
): Promise<Link | undefined> {
  const [link] = await db.select().from(mailLinks).where(ofKind(token, kinds));
  return link;
}

/** Uses the link up. Null when it no longer was good: of two uses at once only one succeeds. */
export async function useLink(tx: Database, token: string, kinds: readonly LinkKind[]): Promise<Link | null> {
  const [link] = await tx
    .update(mailLinks)
    .set({ usedAt: fromNow() })
    .where(and(ofKind(token, kinds), isGood))
    .returning();
  return link ?? null;
}

const isUnused = and(isNull(mailLinks.usedAt), isNull(mailLinks.replacedAt));
const isGood = and(isUnused, gt(mailLinks.expiresAt, sql`now()`));

const ofKind = (token: string, kinds: readonly LinkKind[]) =>
  and(eq(mailLinks.tokenHash, linkHash(token)), inArray(mailLinks.kind, [...kinds]));
