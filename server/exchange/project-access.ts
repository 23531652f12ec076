import { eq, sql } from 'drizzle-orm';
import type { Person } from '../auth/person.ts';
import type { Caller } from '../auth/sessions.ts';
import { Refusal } from '../base/errors.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { projects } from '../database/schema/projects.ts';

export type ProjectRow = typeof projects.$inferSelect;

type ContactColumn = Exclude<Extract<keyof ProjectRow, `contact${string}`>, 'contactLocale'>;

/** Clears who sent a project. The type requires every contact column, also those added later. */
export const NO_CONTACT: Readonly<Record<ContactColumn, null>> = {
  contactName: null,
  contactEmail: null,
  contactPhone: null,
};

/** Takes the place of a project's key, for every row anew: whoever has the former one finds nothing. */
export const ANOTHER_KEY = sql<string>`replace(gen_random_uuid() || '-' || gen_random_uuid(), '-', '')`;

/**
 * The project of a token, for a caller who may use it. The token is the key that mails carry: a sent project opens
 * to whoever holds it, on any device and in any session. A draft belongs to the account that makes it.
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
  const isForeign = caller && project.ownerId && project.ownerId !== caller.id;
  if (isForeign && project.status === 'DRAFT') throw new Refusal('FORBIDDEN');
  return project;
}

/**
 * Whether somebody may see and use the contacts in a draft. A phone keeps the one that was being written when its session
 * ended: whoever holds it now can go on writing, but not in the name of the account.
 */
export const knowsContacts = (caller: Pick<Caller, 'id'> | null, { ownerId }: ProjectRow): boolean =>
  ownerId === null || ownerId === caller?.id;

/**
 * Whether the contacts given with a project are the person's own. The link of a forwarded mail is enough to take over
 * what a guest has sent, with an account that bears the guest's address.
 */
export const isSender = (
  { email, emailProven }: Pick<Person, 'email' | 'emailProven'>,
  { sentAsGuest, contactEmail }: Pick<ProjectRow, 'sentAsGuest' | 'contactEmail'>,
): boolean => emailProven && (!sentAsGuest || contactEmail === email);

/**
 * For queries that join projects and, from the left, their owners: the account that has sent it, if it gave its own address,
 * and that had shown to be theirs by then. Of any other, whoever has sent it may still hold its key, whosever the account
 * is by now.
 */
export const PROVEN_SENDER = sql<string | null>`CASE
  WHEN NOT ${projects.sentAsGuest} AND ${projects.contactEmail} = ${users.email}
    AND ${projects.sentAt} >= ${users.emailProvenAt} THEN ${projects.ownerId} END`;
