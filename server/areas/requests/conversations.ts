import { and, eq, gt, isNull, or } from 'drizzle-orm';
import type { UnreadConversation } from '../../../contract/requests.ts';
import { shortClient } from '../../../src/app/domain/short-texts.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { submissions, threadItems } from '../../database/schema/projects.ts';
import { readSubmissions } from '../../submissions/views/submission-details.ts';
import { countUnread } from '../../submissions/views/unread.ts';
import { briefOf } from '../projects/records.ts';
import type { IdsByTab } from './tabs.ts';

/** Maximum number of conversations to show. Further ones appear as the artist reads these. */
const SHOWN = 20;

/**
 * Returns conversations with client messages that the artist hasn't read. Leaves out change requests, which
 * have their own cards, and messages from before the request closed.
 */
export async function unreadConversations(
  db: Database,
  artistId: string,
  tabs: IdsByTab,
): Promise<UnreadConversation[]> {
  const { closedAt } = submissions;
  const waits = and(eq(threadItems.kind, 'TEXT'), or(isNull(closedAt), gt(threadItems.createdAt, closedAt)));
  const unread = await countUnread(db, 'ARTIST', and(eq(submissions.artistId, artistId), waits));
  const listed = new Set(Object.values(tabs).flat());
  const newest = [...unread.keys()].filter((id) => listed.has(id)).slice(0, SHOWN);
  const allDetails = await readSubmissions(db, isAnyOf(submissions.id, newest));
  return allDetails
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
