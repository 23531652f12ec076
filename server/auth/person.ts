import { and, eq, isNull, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm';
import type { User } from '../../contract/auth.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { artists } from '../database/schema/artists.ts';
import { membershipsOf, studioMembership, type MembershipRow } from '../workplaces/memberships.ts';

/** An account with everything that access checks need. */
export interface Person {
  readonly id: string;
  readonly email: string;
  /** Until this is true, records found only by the email address don't belong to the user. */
  readonly emailProven: boolean;
  readonly name: string;
  readonly locale: User['locale'];
  readonly hasPassword: boolean;
  readonly isAdmin: boolean;
  readonly artist: ArtistRef | null;
  readonly studios: readonly MembershipRow[];
}

export interface ArtistRef {
  readonly id: string;
  /** The artist's account. Calendar entries refer to this id. */
  readonly userId: string;
  readonly slug: string;
  readonly onboarded: boolean;
  readonly timezone: string;
}

/** Columns for queries that select from `users` and left-join `artists`. */
export const PERSON = {
  id: users.id,
  email: users.email,
  emailProven: sql<boolean>`${users.emailProvenAt} IS NOT NULL`,
  name: users.name,
  locale: users.locale,
  hasPassword: sql<boolean>`${users.passwordHash} IS NOT NULL`,
  isAdmin: users.isAdmin,
  studios: membershipsOf(users.id),
};
export const ARTIST = {
  id: artists.id,
  userId: artists.userId,
  slug: artists.slug,
  onboarded: artists.onboarded,
  timezone: artists.timezone,
};

export async function findPerson(db: Database, userId: string): Promise<Person | null> {
  const [row] = await db
    .select({ person: PERSON, artist: ARTIST })
    .from(users)
    .leftJoin(artists, eq(artists.userId, users.id))
    .where(eq(users.id, userId));
  return row ? { ...row.person, artist: row.artist } : null;
}

/** A closed account counts as deleted, even while its data is still being removed. */
export const isOpenAccount = isNull(users.closedEmail);

/**
 * Locks the account, so that it can't be closed before this transaction ends. Returns false if it is already closed.
 */
export async function lockOpenAccount(
  tx: Database,
  userId: string,
  lock: 'key share' | 'no key update' = 'key share',
): Promise<boolean> {
  const isOpen = and(eq(users.id, userId), isOpenAccount);
  const open = await tx.select({ id: users.id }).from(users).where(isOpen).for(lock);
  return open.length > 0;
}

/** The account as its own user sees it. */
export function userRecord(person: Person): User {
  const { id, email, emailProven, name, locale, hasPassword, artist } = person;
  return {
    id,
    email,
    emailProven,
    name,
    locale,
    hasPassword,
    role: artist ? 'ARTIST' : 'CLIENT',
    artistSlug: artist?.slug ?? null,
    artistOnboarded: artist?.onboarded ?? false,
    studios: person.studios.map(studioMembership),
  };
}

/**
 * Matches rows by the person's email address. Matches none until it is verified: anybody can sign up with someone
 * else's.
 */
export function matchesOwnEmail(
  { email, emailProven }: Pick<Person, 'email' | 'emailProven'>,
  column: SQLWrapper,
): SQL {
  return emailProven ? sql`${column} = ${email}` : sql`false`;
}

/** Matches rows that belong to the person's account, or to their verified email address. */
export const isOfPerson = (
  person: Pick<Person, 'id' | 'email' | 'emailProven'>,
  { userId, email }: Readonly<Record<'userId' | 'email', SQLWrapper>>,
) => or(eq(userId, person.id), matchesOwnEmail(person, email));

/**
 * Of the rows with this email address, matches those that the caller may change: all if they have verified the address,
 * otherwise only those of their own account.
 */
export function isOwnedBy(caller: Person | null, address: string, userId: SQLWrapper): SQL {
  const isOwner = caller?.emailProven && caller.email === address;
  return isOwner ? sql`true` : sql`${userId} = ${caller?.id ?? null}::uuid`;
}
