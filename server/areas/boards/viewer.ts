import { and, eq, inArray, type SQL } from 'drizzle-orm';
import type { Caller } from '../../auth/sessions.ts';
import type { Database } from '../../database/connect.ts';
import { projects } from '../../database/schema/projects.ts';
import { ownProjects } from '../projects/mine.ts';

/** Who looks at a board: an account, or a guest whose device remembers some projects. */
export interface Viewer {
  readonly caller: Pick<Caller, 'id'> | null;
  readonly tokens: readonly string[];
}

export const NOBODY: Viewer = { caller: null, tokens: [] };

/** The viewer's sent projects that answer these designs or posts: their tokens, by what they answer. */
export async function answersOf(
  db: Database,
  { caller, tokens }: Viewer,
  source: 'sourceFlashId' | 'sourceWantedId',
  ids: readonly string[],
  which?: SQL,
): Promise<Map<string | null, string>> {
  if (!ids.length || !(caller || tokens.length)) return new Map();
  const sourceId = projects[source];
  const rows = await db
    .select({ sourceId, token: projects.publicToken })
    .from(projects)
    .where(and(ownProjects(caller, tokens), eq(projects.status, 'SENT'), inArray(sourceId, [...ids]), which))
    // Of several the newest one stays.
    .orderBy(projects.sentAt);
  return new Map(rows.map((row) => [row.sourceId, row.token]));
}
