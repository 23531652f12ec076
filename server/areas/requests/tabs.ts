import { and, eq, sql } from 'drizzle-orm';
import type { RequestCounts, RequestTab, SubmissionState } from '../../../contract/requests.ts';
import type { BookingStatus } from '../../../contract/shared.ts';
import { isNotCancelled, STATUS_NOW } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { submissions } from '../../database/schema/projects.ts';
import { isListed, STAGE_VIEWS, stageOf } from '../../submissions/stages.ts';
import { lostRequests } from '../../submissions/views/former-studios.ts';

/** Ids of the artist's listed requests, by the tab in which they appear. */
export type IdsByTab = Readonly<Record<RequestTab, readonly string[]>>;

/**
 * Sorts an artist's requests into tabs. The query groups requests with the same state and bookings, so it
 * returns only a few rows, however many requests there are.
 */
export async function readTabs(db: Database, artistId: string): Promise<IdsByTab> {
  const { submissionId } = calendarEntries;
  // Only the tab of an accepted request depends on its bookings.
  const bookings = sql<BookingStatus[]>`CASE ${submissions.state} WHEN 'ACCEPTED' THEN ARRAY(
    SELECT DISTINCT ${STATUS_NOW} FROM ${calendarEntries}
    WHERE ${submissionId} = ${submissions.id} AND ${isNotCancelled} ORDER BY 1) ELSE '{}' END`;
  const requests = db
    .select({
      state: sql<SubmissionState>`${submissions.state}`,
      bookings: sql<BookingStatus[]>`${bookings}`,
      ids: sql<string[]>`json_agg(${submissions.id})`,
    })
    .from(submissions)
    .where(and(eq(submissions.artistId, artistId), isListed))
    .groupBy(sql`1, 2`);
  const tabs = { nuove: [], 'in-corso': [], prenotate: [], declinate: [] } as Record<RequestTab, string[]>;
  const [alike, lost] = await Promise.all([requests, lostRequests(db, eq(submissions.artistId, artistId))]);
  for (const { state, bookings, ids } of alike) {
    tabs[STAGE_VIEWS[stageOf(state, bookings)].tab].push(...ids.filter((id) => !lost.has(id)));
  }
  return tabs;
}

export function countsOf(tabs: IdsByTab): RequestCounts {
  return {
    nuove: tabs.nuove.length,
    inCorso: tabs['in-corso'].length,
    prenotate: tabs.prenotate.length,
    declinate: tabs.declinate.length,
  };
}
