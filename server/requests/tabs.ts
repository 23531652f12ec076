import { and, eq, isNull, sql, type SQL } from 'drizzle-orm';
import type { RequestCounts, RequestTab } from '../../contract/requests.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { submissions } from '../database/schema/projects.ts';

const hasAppointment = (statuses: SQL) => sql`EXISTS (
  SELECT FROM ${calendarEntries}
  WHERE ${calendarEntries.submissionId} = ${submissions.id} AND ${calendarEntries.status} IN (${statuses}))`;

/** The client has chosen a date that the artist hasn't confirmed yet. */
const waitsForConfirmation = sql`(${hasAppointment(sql`'PENDING'`)}
  AND NOT ${hasAppointment(sql`'CONFIRMED', 'COMPLETED'`)})`;

/** The tab of a request, as the table of readings has it. */
const TAB = sql<RequestTab>`CASE ${submissions.state}
  WHEN 'NEW' THEN 'nuove'
  WHEN 'INFO_REQUESTED' THEN 'in-corso'
  WHEN 'QUOTED' THEN 'in-corso'
  WHEN 'ACCEPTED' THEN CASE WHEN ${waitsForConfirmation} THEN 'in-corso' ELSE 'prenotate' END
  ELSE 'declinate' END`;

const listed = (artistId: string) => and(eq(submissions.artistId, artistId), isNull(submissions.removedAt));

export const inTab = (artistId: string, tab: RequestTab) => and(listed(artistId), sql`${TAB} = ${tab}`);

export async function countTabs(db: Database, artistId: string): Promise<RequestCounts> {
  const rows = await db
    .select({ tab: TAB, count: sql<number>`count(*)::int` })
    .from(submissions)
    .where(listed(artistId))
    .groupBy(sql`1`);
  const countOf = (tab: RequestTab) => rows.find((row) => row.tab === tab)?.count ?? 0;
  return {
    nuove: countOf('nuove'),
    inCorso: countOf('in-corso'),
    prenotate: countOf('prenotate'),
    declinate: countOf('declinate'),
  };
}
