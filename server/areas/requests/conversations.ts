import { and, eq, gt, isNull, or } from 'drizzle-orm';
import type { UnreadConversation } from '../../../contract/requests.ts';
import { shortClient } from '../../calendar/client-name.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { submissions, threadItems } from '../../database/schema/projects.ts';
import { readExchanges } from '../../exchange/readings.ts';
import { countUnread } from '../../exchange/unread.ts';
import { briefOf } from '../projects/records.ts';
import type { Tabs } from './tabs.ts';

/** Whoever reads some of them sees the next ones. */
const SHOWN = 20;

/**
 * In which clients have written what the artist hasn't read. Wishes have cards of their own, and what was said before a
 * request ended needs no answer any more.
 */
export async function unreadConversations(
  db: Database,
  artistId: string,
  tabs: Tabs,
): Promise<UnreadConversation[]> {
  const { closedAt } = submissions;
  const waits = and(eq(threadItems.kind, 'TEXT'), or(isNull(closedAt), gt(threadItems.createdAt, closedAt)));
  const unread = await countUnread(db, 'ARTIST', and(eq(submissions.artistId, artistId), waits));
  const listed = new Set(Object.values(tabs).flat());
  const newest = [...unread.keys()].filter((id) => listed.has(id)).slice(0, SHOWN);
  const readings = await readExchanges(db, isAnyOf(submissions.id, newest));
  return readings
    .map(({ submission: { id }, project, contact }): UnreadConversation => {
      const { title, zones, styles } = briefOf(project, []);
      return {
        submissionId: id,
        client: shortClient(contact.name),
        title,
        zones: zones.map(({ name }) => name),
        styles,
        unread: unread.get(id) ?? 0,
      };
    })
    .sort((one, other) => newest.indexOf(one.submissionId) - newest.indexOf(other.submissionId));
}
