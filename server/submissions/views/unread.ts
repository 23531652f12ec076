import { and, count, desc, eq, gt, inArray, max, type SQL } from 'drizzle-orm';
import type { ThreadItemKind } from '../../../contract/threads.ts';
import type { Database } from '../../database/connect.ts';
import { submissions, threadItems } from '../../database/schema/projects.ts';

const { submissionId, side, kind, seq } = threadItems;

/** The kinds of items that count as unread. Other kinds are also shown in the request or the reply itself. */
const SAID = {
  ARTIST: { by: 'CLIENT', kinds: ['TEXT', 'CHANGE_REQUESTED', 'RESCHEDULE_REQUESTED'], read: 'artistRead' },
  CLIENT: { by: 'ARTIST', kinds: ['TEXT'], read: 'clientRead' },
} as const satisfies Record<string, { by: string; kinds: readonly ThreadItemKind[]; read: string }>;

/** Counts the unread items of each conversation, by request id. Those with the newest items come first. */
export async function countUnread(
  db: Database,
  reader: keyof typeof SAID,
  where: SQL | undefined,
): Promise<Map<string, number>> {
  const { by, kinds, read } = SAID[reader];
  const counted = await db
    .select({ submissionId, unread: count() })
    .from(threadItems)
    .innerJoin(submissions, eq(submissions.id, submissionId))
    .where(and(where, gt(seq, submissions[read]), eq(side, by), inArray(kind, [...kinds])))
    .groupBy(submissionId)
    .orderBy(desc(max(seq)));
  return new Map(counted.map(({ submissionId, unread }) => [submissionId, unread]));
}
