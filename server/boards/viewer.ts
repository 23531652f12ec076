import { inArray, type Column, type SQL } from 'drizzle-orm';
import { and, desc, eq } from 'drizzle-orm';
import type { Caller } from '../auth/sessions.ts';
import type { Database } from '../database/connect.ts';
import { projects } from '../database/schema/projects.ts';
import { ownProjects } from '../projects/mine.ts';

/** Who looks at a board: an account, or a guest whose device remembers some projects. */
export interface Viewer {
  readonly caller: Pick<Caller, 'id'> | null;
  readonly tokens: readonly string[];
}

export const NOBODY: Viewer = { caller: null, tokens: [] };

/** The viewer's newest sent project for each of these designs or posts, by its token. */
export async function answersOf(
  db: Database,
  { caller, tokens }: Viewer,
  source: typeof projects.sourceFlashId | typeof projects.sourceWantedId,
  ids: readonly string[],
  which?: SQL,
): Promise<Map<string | null, string>> {
  if (!ids.length || !(caller || tokens.length)) return new Map();
  const rows = await db
    .select({ id: source as Column, token: projects.publicToken })
    .from(projects)
    .where(and(ownProjects(caller, tokens), eq(projects.status, 'SENT'), inArray(source, [...ids]), which))
    .orderBy(projects.sentAt);
  return new Map(rows.map(({ id, token }) => [id as string, token]));
}
