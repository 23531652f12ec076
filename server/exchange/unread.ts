import { and, count, desc, eq, gt, inArray, max, type SQL } from 'drizzle-orm';
import type { ThreadItemKind } from '../../contract/threads.ts';
import type { Database } from '../database/connect.ts';
import { submissions, threadItems } from '../database/schema/projects.ts';

const { submissionId, side, kind, seq } = threadItems;

/** What waits for its reader in the conversation alone: the rest of it also stands in the request or the reply. */
const SAID = {
  ARTIST: { by: 'CLIENT', kinds: ['TEXT', 'CHANGE_REQUESTED', 'RESCHEDULE_REQUESTED'], read: 'artistRead' },
  CLIENT: { by: 'ARTIST', kinds: ['TEXT'], read: 'clientRead' },
} as const satisfies Record<string, { by: string; kinds: readonly ThreadItemKind[]; read: string }>;

/** How much each of these conversations holds that its reader hasn't seen. Those with the newest words come first. */
export async function countUnread(
  db: Database,
  reader: keyof typeof SAID,
  which: SQL | undefined,
): Promise<Map<string, number>> {
  const { by, kinds, read } = SAID[reader];
  const counted = await db
    .select({ submissionId, unread: count() })
    .from(threadItems)
    .innerJoin(submissions, eq(submissions.id, submissionId))
    .where(and(which, gt(seq, submissions[read]), eq(side, by), inArray(kind, [...kinds])))
    .groupBy(submissionId)
    .orderBy(desc(max(seq)));
  return new Map(counted.map(({ submissionId, unread }) => [submissionId, unread]));
}
