/**
 * Sorts an artist's requests before they are loaded, so that only the visible part of a long list is loaded
 * in full.
 */
import { desc, eq, inArray, sql } from 'drizzle-orm';
import type { RequestListQuery } from '../../../contract/requests.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { WISH } from '../../matching/score.ts';
import { CLOSED_STATES } from '../../submissions/stages.ts';
import { readFits } from './records.ts';
import type { IdsByTab } from './tabs.ts';

/** Returns the ids of the requests on one page of a tab, in no particular order. */
export async function pageOfTab(
  db: Database,
  artistId: string,
  tabs: IdsByTab,
  { tab, skip = 0, take = Infinity }: RequestListQuery,
): Promise<readonly string[]> {
  const ids = tabs[tab];
  if (!skip && ids.length <= take) return ids;
  const isOpen = tab === 'nuove' || tab === 'in-corso';
  const ordered = await (isOpen ? byFit(db, artistId, ids) : byNews(db, ids));
  return ordered.slice(skip, skip + take);
}

/** Sorts requests by match score, best first. If the scores are equal, newer requests come first. */
export async function byFit(db: Database, artistId: string, ids: readonly string[]): Promise<string[]> {
  if (!ids.length) return [];
  const { id, state, receivedAt } = submissions;
  const requests = await db
    .select({ submission: { id, state }, project: WISH })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .where(isAnyOf(id, ids))
    .orderBy(desc(receivedAt), id);
  const fits = await readFits(db, artistId, requests);
  return requests
    .map(({ submission }, index) => ({ id: submission.id, fit: fits[index].fit }))
    .sort((one, other) => other.fit - one.fit)
    .map((request) => request.id);
}

/** Sorts requests by when they were booked or closed, latest first. */
async function byNews(db: Database, ids: readonly string[]): Promise<string[]> {
  const { id, state, receivedAt, respondedAt, bookedAt, closedAt } = submissions;
  const settledAt = sql`CASE WHEN ${inArray(state, CLOSED_STATES)} THEN coalesce(${closedAt}, ${receivedAt})
    ELSE coalesce(${bookedAt}, ${respondedAt}, ${receivedAt}) END`;
  const requests = await db
    .select({ id })
    .from(submissions)
    .where(isAnyOf(id, ids))
    .orderBy(desc(settledAt), id);
  return requests.map((request) => request.id);
}
