import { eq } from 'drizzle-orm';
import type { Database } from '../../database/connect.ts';
import { studios } from '../../database/schema/studios.ts';

/** From now on nobody else changes what is counted or replaced as a whole in this studio. */
export async function lockStudio(tx: Database, studioId: string): Promise<typeof studios.$inferSelect> {
  const [studio] = await tx.select().from(studios).where(eq(studios.id, studioId)).for('no key update');
  return studio;
}
