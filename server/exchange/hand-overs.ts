import { and, eq, inArray } from 'drizzle-orm';
import type { ThreadItemData } from '../../contract/threads.ts';
import type { Database } from '../database/connect.ts';
import { threadItems } from '../database/schema/projects.ts';

export type HandOver = Pick<ThreadItemData, 'fromName' | 'toName' | 'returned'>;

/** From whom requests came, and to whom they went. Their own conversations know it, also when the other one is gone. */
export async function readHandOvers(
  db: Database,
  submissionIds: readonly string[],
): Promise<Map<string, HandOver>> {
  if (!submissionIds.length) return new Map();
  const { submissionId, kind, data, seq } = threadItems;
  const items = await db
    .select({ submissionId, data })
    .from(threadItems)
    .where(and(inArray(submissionId, [...submissionIds]), eq(kind, 'PASSED')))
    .orderBy(seq);
  const known = new Map<string, HandOver>();
  for (const { submissionId, data } of items) {
    const before = known.get(submissionId);
    known.set(submissionId, { ...before, ...data, returned: data?.returned ?? false });
  }
  return known;
}
