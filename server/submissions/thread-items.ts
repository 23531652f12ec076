import type { ThreadItemData, ThreadItemKind } from '../../contract/threads.ts';
import { isoNow } from '../base/clock.ts';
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
 * Adds items to the conversation, in this order. Uses the current time, not the start of the transaction, which may
 * have waited for a lock: items must be in the order of their times.
 */
export async function addToThread(
  tx: Database,
  submissionId: string,
  ...items: readonly NewThreadItem[]
): Promise<void> {
  const createdAt = isoNow();
  await tx.insert(threadItems).values(items.map((item) => ({ ...item, submissionId, createdAt })));
}
