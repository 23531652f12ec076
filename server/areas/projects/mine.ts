import { and, desc, eq, inArray, isNull, not, or, type SQL } from 'drizzle-orm';
import { MAX_KNOWN_TOKENS } from '../../../contract/limits.ts';
import type { ClaimedProjects, Project } from '../../../contract/projects.ts';
import type { ProjectTokensQuery } from '../../../contract/shared.ts';
import { matchesOwnEmail, type Person } from '../../auth/person.ts';
import type { Caller } from '../../auth/sessions.ts';
import type { Database } from '../../database/connect.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { repliesOf } from '../../submissions/views/replies.ts';
import { ownerOf } from './drafts.ts';
import { projectRecords } from './records.ts';

type Client = Pick<Person, 'id' | 'email' | 'emailProven'>;

/** A signed-in user, or a guest with project tokens on their device. */
export interface Viewer {
  readonly caller: Client | null;
  readonly tokens: readonly string[];
}

export const NOBODY: Viewer = { caller: null, tokens: [] };

/** Returns the viewer who makes this HTTP request. Ignores more tokens than a device can store. */
export function viewerOf(request: { caller: Client | null; query: ProjectTokensQuery }): Viewer {
  const { caller, query } = request;
  return { caller, tokens: (query.tokens ?? '').split(',').filter(Boolean).slice(0, MAX_KNOWN_TOKENS) };
}

/** Condition for projects without an account that were sent from the person's verified email address. */
const sentAsGuestBy = (person: Client) =>
  and(isNull(projects.ownerId), matchesOwnEmail(person, projects.contactEmail));

/**
 * Condition for the projects of the account and of the device, and those that the user sent as a guest. Signed-in users
 * don't see projects on the device that belong to another account.
 */
export function whereOwnProjects({ caller, tokens }: Viewer) {
  const held = inArray(projects.publicToken, [...tokens]);
  if (!caller) return held;
  return or(eq(projects.ownerId, caller.id), and(held, isNull(projects.ownerId)), sentAsGuestBy(caller));
}

/**
 * Condition for all projects of a person, including those sent as a guest from their verified email address. While the
 * address is unverified, guest projects may be a stranger's, even if the account has claimed them.
 */
export const whereProjectsOf = (person: Client) =>
  or(
    and(eq(projects.ownerId, person.id), person.emailProven ? undefined : not(projects.sentAsGuest)),
    sentAsGuestBy(person),
  );

/** Tokens of the viewer's sent projects for these designs or wanted posts, keyed by design or post id. */
export async function sentProjectTokens(
  db: Database,
  viewer: Viewer,
  source: 'sourceFlashId' | 'sourceWantedId',
  ids: readonly string[],
  where?: SQL,
): Promise<Map<string | null, string>> {
  if (!ids.length || !(viewer.caller || viewer.tokens.length)) return new Map();
  const sourceId = projects[source];
  const rows = await db
    .select({ sourceId, token: projects.publicToken })
    .from(projects)
    .where(and(whereOwnProjects(viewer), eq(projects.status, 'SENT'), inArray(sourceId, [...ids]), where))
    // Newest last, so that it overwrites earlier ones in the map.
    .orderBy(projects.sentAt);
  return new Map(rows.map((row) => [row.sourceId, row.token]));
}

export async function listProjects(db: Database, viewer: Viewer): Promise<Project[]> {
  if (!viewer.caller && !viewer.tokens.length) return [];
  const rows = await db
    .select()
    .from(projects)
    .where(whereOwnProjects(viewer))
    .orderBy(desc(projects.createdAt), projects.id);
  const records = await projectRecords(db, rows, viewer.caller);
  const replies = await repliesOf(
    db,
    rows.map(({ id }) => id),
  );
  return records.map((record, index) => ({ ...record, replies: replies.get(rows[index].id) ?? [] }));
}

/**
 * Moves projects from the device to the account: drafts, and those sent from the account's own email address. Projects
 * that other people have sent stay theirs, because a phone may be borrowed.
 */
export async function claimProjects(
  db: Database,
  caller: Caller,
  tokens: string[],
): Promise<ClaimedProjects> {
  const ownerId = ownerOf(caller);
  if (!ownerId || !tokens.length) return { claimed: 0, tokens: [] };
  const held = inArray(projects.publicToken, tokens);
  return db.transaction(async (tx) => {
    const claimed = await tx
      .update(projects)
      .set({ ownerId })
      .where(
        and(
          held,
          isNull(projects.ownerId),
          or(eq(projects.status, 'DRAFT'), eq(projects.contactEmail, caller.email)),
        ),
      )
      .returning({ id: projects.id });
    const replies = tx
      .select({ id: submissions.id })
      .from(submissions)
      .where(
        inArray(
          submissions.projectId,
          claimed.map(({ id }) => id),
        ),
      );
    await tx
      .update(calendarEntries)
      .set({ clientUserId: ownerId })
      .where(and(inArray(calendarEntries.submissionId, replies), isNull(calendarEntries.clientUserId)));
    const own = await tx
      .select({ token: projects.publicToken })
      .from(projects)
      .where(and(held, eq(projects.ownerId, ownerId)));
    return { claimed: claimed.length, tokens: own.map(({ token }) => token) };
  });
}
