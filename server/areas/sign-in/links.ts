import { and, eq, gt, inArray, isNull, sql } from 'drizzle-orm';
import type { ResetLinkStatus } from '../../../contract/auth.ts';
import type { Person } from '../../auth/person.ts';
import { linkHash, linkToken } from '../../auth/tokens.ts';
import { DAY, HOUR, isoNow, isPast } from '../../base/clock.ts';
import type { Database } from '../../database/connect.ts';
import { mailLinks } from '../../database/schema/accounts.ts';
import { cancelQueued } from '../../outbox/enqueue.ts';

type Link = typeof mailLinks.$inferSelect;
type LinkKind = Link['kind'];

const LIFETIME: Readonly<Record<LinkKind, number>> = { RESET: HOUR, EMAIL: DAY, CLAIM: 7 * DAY };

/** Links that can set a new password: password resets and approved page claims. */
export const PASSWORD_LINKS: readonly LinkKind[] = ['RESET', 'CLAIM'];
const ALL_LINKS: readonly LinkKind[] = [...PASSWORD_LINKS, 'EMAIL'];

/** Creates a one-time link and invalidates earlier ones for the same purpose. Returns its token. */
export async function issueLink(
  tx: Database,
  { kind, userId, newEmail }: Pick<Link, 'kind' | 'userId'> & { newEmail?: string },
  lifetime = LIFETIME[kind],
): Promise<string> {
  await killLinks(tx, userId, kind === 'EMAIL' ? ['EMAIL'] : PASSWORD_LINKS);
  const { token, hash } = linkToken();
  await tx.insert(mailLinks).values({ tokenHash: hash, kind, userId, newEmail, expiresAt: isoNow(lifetime) });
  return token;
}

/** The `cause` of the email that contains the link. If the link is invalidated first, the email is never sent. */
export const linkCause = (kind: LinkKind, userId: string) => `${kind} link ${userId}`;

export async function killLinks(tx: Database, userId: string, kinds = ALL_LINKS): Promise<void> {
  await cancelQueued(tx, ...kinds.map((kind) => linkCause(kind, userId)));
  await tx
    .update(mailLinks)
    .set({ replacedAt: isoNow() })
    .where(and(eq(mailLinks.userId, userId), inArray(mailLinks.kind, [...kinds]), isUnused));
}

/** The new email address that is awaiting confirmation, if any. */
export async function pendingEmail(
  db: Database,
  { id, email }: Pick<Person, 'id' | 'email'>,
): Promise<string | null> {
  const link = await emailLink(db, id);
  return link && link.newEmail !== email ? link.newEmail : null;
}

/** The valid link that verifies an email address, either a new one or the account's current one. */
export async function emailLink(db: Database, userId: string): Promise<Link | undefined> {
  const [link] = await db
    .select()
    .from(mailLinks)
    .where(and(eq(mailLinks.userId, userId), eq(mailLinks.kind, 'EMAIL'), isGood));
  return link;
}

/** Status of a link that sets a new password. */
export async function linkStatus(db: Database, token: string): Promise<ResetLinkStatus['status']> {
  const link = await findLink(db, token, PASSWORD_LINKS);
  if (!link) return 'INVALID';
  if (link.usedAt) return 'USED';
  if (link.replacedAt) return 'REPLACED';
  return isPast(link.expiresAt) ? 'EXPIRED' : 'VALID';
}

/** Finds a link by its token, even if it is no longer valid. */
export async function findLink(
  db: Database,
  token: string,
  kinds: readonly LinkKind[],
): Promise<Link | undefined> {
  const [link] = await db.select().from(mailLinks).where(ofKind(token, kinds));
  return link;
}

/** Consumes the link. Returns null if it is no longer valid; of two concurrent uses, only one succeeds. */
export async function useLink(tx: Database, token: string, kinds: readonly LinkKind[]): Promise<Link | null> {
  const [link] = await tx
    .update(mailLinks)
    .set({ usedAt: isoNow() })
    .where(and(ofKind(token, kinds), isGood))
    .returning();
  return link ?? null;
}

const isUnused = and(isNull(mailLinks.usedAt), isNull(mailLinks.replacedAt));
const isGood = and(isUnused, gt(mailLinks.expiresAt, sql`now()`));

const ofKind = (token: string, kinds: readonly LinkKind[]) =>
  and(eq(mailLinks.tokenHash, linkHash(token)), inArray(mailLinks.kind, [...kinds]));
