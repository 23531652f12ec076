import { eq, sql } from 'drizzle-orm';
import type { Person } from '../auth/person.ts';
import type { Caller } from '../auth/sessions.ts';
import { HttpError } from '../base/errors.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { projects } from '../database/schema/projects.ts';

export type ProjectRow = typeof projects.$inferSelect;

type ContactColumn = Exclude<Extract<keyof ProjectRow, `contact${string}`>, 'contactLocale'>;

/** Column values of a project without contact details. The type ensures that no contact column is forgotten. */
export const NO_CONTACT: Readonly<Record<ContactColumn, null>> = {
  contactName: null,
  contactEmail: null,
  contactPhone: null,
};

/** A new random token for each updated project. Links with the old token stop working. */
export const ANOTHER_KEY = sql<string>`replace(gen_random_uuid() || '-' || gen_random_uuid(), '-', '')`;

/**
 * Returns the project with this token, if the caller may use it. Emails contain the token, so it opens a sent project
 * for anybody, on any device. Signed-in users can't open another account's draft.
 */
export async function openProject(
  db: Database,
  token: string,
  caller: Pick<Caller, 'id'> | null,
): Promise<ProjectRow> {
  const [project] = await db.select().from(projects).where(eq(projects.publicToken, token));
  return allowed(project, caller);
}

/** Like `openProject`, but also locks the project against changes and sending. */
export async function lockProject(
  tx: Database,
  token: string,
  caller: Pick<Caller, 'id'> | null,
): Promise<ProjectRow> {
  const [project] = await tx.select().from(projects).where(eq(projects.publicToken, token)).for('update');
  return allowed(project, caller);
}

function allowed(project: ProjectRow | undefined, caller: Pick<Caller, 'id'> | null): ProjectRow {
  if (!project) throw new HttpError('NOT_FOUND');
  const isForeign = caller && project.ownerId && project.ownerId !== caller.id;
  if (isForeign && project.status === 'DRAFT') throw new HttpError('FORBIDDEN');
  return project;
}

/**
 * Whether the caller may see and use the contact details in a draft. When a session ends, the device keeps the
 * current draft. Its next user can continue it, but not in the owner's name.
 */
export const knowsContacts = (caller: Pick<Caller, 'id'> | null, { ownerId }: ProjectRow): boolean =>
  ownerId === null || ownerId === caller?.id;

/**
 * Whether the contact details in a project are the person's own. Anybody with a forwarded link can take over a
 * guest's project by signing up with the guest's email address.
 */
export const isSender = (
  { email, emailProven }: Pick<Person, 'email' | 'emailProven'>,
  { sentAsGuest, contactEmail }: Pick<ProjectRow, 'sentAsGuest' | 'contactEmail'>,
): boolean => emailProven && (!sentAsGuest || contactEmail === email);

/**
 * The account that verifiably sent the project: signed in, with its own email address, which was already verified. In
 * all other cases, a stranger may have sent it and still have its token. For queries that join `projects` and
 * left-join their owners.
 */
export const PROVEN_SENDER = sql<string | null>`CASE
  WHEN NOT ${projects.sentAsGuest} AND ${projects.contactEmail} = ${users.email}
    AND ${projects.sentAt} >= ${users.emailProvenAt} THEN ${projects.ownerId} END`;
