import { and, eq, inArray, type SQL } from 'drizzle-orm';
import type { Caller } from '../../auth/sessions.ts';
import type { Database } from '../../database/connect.ts';
import { projects } from '../../database/schema/projects.ts';
import { whereOwnProjects } from '../projects/mine.ts';

/** Who is looking at a board: a signed-in user, or a guest with project tokens on their device. */
export interface Viewer {
  readonly caller: Pick<Caller, 'id' | 'email' | 'emailProven'> | null;
  readonly tokens: readonly string[];
}

export const NOBODY: Viewer = { caller: null, tokens: [] };

/** Tokens of the viewer's sent projects for these designs or wanted posts, keyed by design or post id. */
export async function sentProjectTokens(
  db: Database,
  { caller, tokens }: Viewer,
  source: 'sourceFlashId' | 'sourceWantedId',
  ids: readonly string[],
  where?: SQL,
): Promise<Map<string | null, string>> {
  if (!ids.length || !(caller || tokens.length)) return new Map();
  const sourceId = projects[source];
  const rows = await db
    .select({ sourceId, token: projects.publicToken })
    .from(projects)
    .where(
      and(whereOwnProjects(caller, tokens), eq(projects.status, 'SENT'), inArray(sourceId, [...ids]), where),
    )
    // Newest last, so that it overwrites earlier ones in the map.
    .orderBy(projects.sentAt);
  return new Map(rows.map((row) => [row.sourceId, row.token]));
}
