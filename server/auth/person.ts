import { and, eq, isNull, sql, type SQL, type SQLWrapper } from 'drizzle-orm';
import type { User } from '../../contract/auth.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { artists } from '../database/schema/artists.ts';
import { membershipsOf, studioMembership, type MembershipRow } from '../workplaces/memberships.ts';

/** An account with all that decides what it may do. */
export interface Person {
  readonly id: string;
  readonly email: string;
  /** Records that name only an address belong to the person no sooner than this is true. */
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
  /** The account, whose calendar it is. */
  readonly userId: string;
  readonly slug: string;
  readonly onboarded: boolean;
  readonly timezone: string;
}

/** For queries that join `users` and, from the left, `artists`. */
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

/** An account that was closed is gone for everybody, though it may take a while until all of it is. */
export const isOpenAccount = isNull(users.closedEmail);

/** Whoever closes the account waits until this transaction is through. False when it is closed already. */
export async function holdOpen(
  tx: Database,
  userId: string,
  lock: 'key share' | 'no key update' = 'key share',
): Promise<boolean> {
  const isOpen = and(eq(users.id, userId), isOpenAccount);
  const open = await tx.select({ id: users.id }).from(users).where(isOpen).for(lock);
  return open.length > 0;
}

/** How the person reads their own account. */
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
 * The rows that name the person only by an e-mail address. None before the address has shown to be theirs:
 * anybody can sign up with somebody else's.
 */
export function ownAddress(
  { email, emailProven }: Pick<Person, 'email' | 'emailProven'>,
  column: SQLWrapper,
): SQL {
  return emailProven ? sql`${column} = ${email}` : sql`false`;
}

/**
 * The rows at an address that the caller may change: those that their account has left, and all once the address has
 * shown to be theirs.
 */
export function isLeftBy(caller: Person | null, address: string, userId: SQLWrapper): SQL {
  const isOwner = caller?.emailProven && caller.email === address;
  return isOwner ? sql`true` : sql`${userId} = ${caller?.id ?? null}::uuid`;
}
