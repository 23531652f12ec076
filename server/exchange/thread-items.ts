import type { ThreadItemData, ThreadItemKind } from '../../contract/threads.ts';
import { fromNow } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { threadItems } from '../database/schema/projects.ts';

interface NewThreadItem {
  readonly side: 'CLIENT' | 'ARTIST';
  readonly kind: ThreadItemKind;
  readonly text?: string | null;
  readonly attachments?: string[];
  readonly data?: ThreadItemData;
}

/**
 * Writes what happened into the conversation, in this order. The time is read here, not at the start of the
 * transaction, which may have waited for another one: items stand in the order of their times.
 */
export async function addToThread(
  tx: Database,
  submissionId: string,
  ...items: readonly NewThreadItem[]
): Promise<void> {
  const createdAt = fromNow();
  await tx.insert(threadItems).values(items.map((item) => ({ ...item, submissionId, createdAt })));
}
