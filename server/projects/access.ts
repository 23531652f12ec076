import { eq } from 'drizzle-orm';
import type { Caller } from '../auth/sessions.ts';
import type { Database } from '../database/connect.ts';
import { projects } from '../database/schema/projects.ts';
import { Refusal } from '../errors.ts';

export type ProjectRow = typeof projects.$inferSelect;

/**
 * The project of a token, for a caller who may use it: its owner, or anybody who isn't signed in, since the
 * token is the key that a guest's mails carry. Another account may not, unless nobody owns the project yet.
 */
export async function openProject(
  db: Database,
  token: string,
  caller: Pick<Caller, 'id'> | null,
): Promise<ProjectRow> {
  const [project] = await db.select().from(projects).where(eq(projects.publicToken, token));
  return allowed(project, caller);
}

/** The same inside a transaction, which then is the only one to change the project or to send it. */
export async function lockProject(
  tx: Database,
  token: string,
  caller: Pick<Caller, 'id'> | null,
): Promise<ProjectRow> {
  const [project] = await tx.select().from(projects).where(eq(projects.publicToken, token)).for('update');
  return allowed(project, caller);
}

function allowed(project: ProjectRow | undefined, caller: Pick<Caller, 'id'> | null): ProjectRow {
  if (!project) throw new Refusal('NOT_FOUND');
  if (caller && project.ownerId && project.ownerId !== caller.id) throw new Refusal('FORBIDDEN');
  return project;
}
