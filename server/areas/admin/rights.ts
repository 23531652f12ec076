import { and, eq, isNotNull } from 'drizzle-orm';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';

/**
 * Grants or revokes admin rights. Returns false if no account has this email address, or if the address isn't verified:
 * anybody could have signed up with it.
 */
export async function setAdmin(db: Database, email: string, isAdmin: boolean): Promise<boolean> {
  const known = and(eq(users.email, email.trim().toLowerCase()), isNotNull(users.emailProvenAt));
  const changed = await db.update(users).set({ isAdmin }).where(known).returning({ id: users.id });
  return changed.length > 0;
}
