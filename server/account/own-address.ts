import { eq, sql, type Column, type SQL } from 'drizzle-orm';
import type { Person } from '../auth/person.ts';

/**
 * The rows that name the person only by an e-mail address. None before the address has shown to be theirs:
 * anybody can sign up with somebody else's.
 */
export function ownAddress(
  { email, emailProven }: Pick<Person, 'email' | 'emailProven'>,
  column: Column,
): SQL {
  return emailProven ? eq(column, email) : sql`false`;
}
