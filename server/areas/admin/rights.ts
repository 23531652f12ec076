import { and, eq, isNotNull } from 'drizzle-orm';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';

/**
 * Lets an account do what only the staff may, or no longer. False without such an account, and also while nobody
 * has shown that its address is theirs: anybody may have signed up with it.
 */
export async function setAdmin(db: Database, email: string, isAdmin: boolean): Promise<boolean> {
  const known = and(eq(users.email, email.trim().toLowerCase()), isNotNull(users.emailProvenAt));
  const changed = await db.update(users).set({ isAdmin }).where(known).returning({ id: users.id });
  return changed.length > 0;
}
