import { eq } from 'drizzle-orm';
import type { Database } from '../database/connect.ts';
import { studios } from '../database/schema/studios.ts';

/**
 * Locks the studio until the transaction ends. Anything that counts rows or replaces a whole list in the
 * studio needs this lock.
 */
export async function lockStudio(tx: Database, studioId: string): Promise<typeof studios.$inferSelect> {
  const [studio] = await tx.select().from(studios).where(eq(studios.id, studioId)).for('no key update');
  return studio;
}
