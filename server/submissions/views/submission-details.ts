import { asc, eq, sql, type SQL } from 'drizzle-orm';
import type { Contact } from '../../../contract/projects.ts';
import type { ProposalNeed } from '../../../contract/requests.ts';
import type { Instant } from '../../../contract/shared.ts';
import { statusNow, type EntryRow } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { users } from '../../database/schema/accounts.ts';
import { artists, artistSettings } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { depositOf, lastCancelled, type RequestDeposit } from '../deposits.ts';
import { ARTIST, contactOf, type SubmissionRow } from '../locked-submission.ts';
import { newestProposals, readDates, type OfferedDate, type ProposalRow } from '../offered-dates.ts';
import type { ProjectRow } from '../project-access.ts';
import { stageOf, type Stage } from '../stages.ts';
import { WHERE_TO_PAY, type WhereToPay } from '../terms.ts';
import { isLate, LATE_FROM, TODAY, WAITS_SINCE } from '../waiting-clients.ts';

/** The artist's columns that are loaded with each request. */
const PAGE = {
  ...ARTIST,
  logoUrl: artists.logoUrl,
  studioName: artists.studioName,
  city: artists.city,
  citySlug: artists.citySlug,
  published: artists.published,
};

/** A project at one artist, with everything that both sides see of it. */
export interface SubmissionDetails {
  readonly submission: SubmissionRow;
  readonly stage: Stage;
  readonly project: ProjectRow;
  /** If the client has deleted their account, the details are kept until the appointment is over or cancelled. */
  readonly contact: Contact;
  readonly artist: Pick<typeof artists.$inferSelect, keyof typeof PAGE>;
  readonly waitsSince: Instant;
  /** The client has been waiting longer than the artist promises. */
  readonly isLate: boolean;
  /**
   * The response time that the artist currently promises. Null if it is over, or if the artist has never responded to
   * any request.
   */
  readonly respondsInDays: number | null;
  readonly whereToPay: WhereToPay;
  /** The latest proposal. Its `dates` are sorted by start. */
  readonly proposal: ProposalRow | null;
  readonly dates: readonly OfferedDate[];
  /** The appointments that haven't been cancelled, sorted by start. */
  readonly bookings: readonly EntryRow[];
  /** The appointment that was cancelled last. */
  readonly cancelled: EntryRow | undefined;
  /** One deposit covers all appointments. */
  readonly deposit: RequestDeposit;
}

export function needsOf({ submission, dates }: SubmissionDetails): ProposalNeed | undefined {
  if (submission.state !== 'QUOTED') return undefined;
  if (submission.changeRequestedAt) return 'CHANGE';
  return dates.some(({ status }) => status === 'OFFERED') ? undefined : 'DATES';
}

/** Loads the requests in the given order, with a few queries for all of them. */
export async function readSubmissions(
  db: Database,
  where: SQL | undefined,
  order: SQL = asc(submissions.receivedAt),
): Promise<SubmissionDetails[]> {
  const rows = await db
    .select({
      submission: submissions,
      project: projects,
      artist: PAGE,
      waitsSince: WAITS_SINCE,
      isLate,
      respondsInDays: sql<number | null>`CASE WHEN ${LATE_FROM} > ${TODAY} AND EXISTS (
        SELECT FROM ${submissions} AS earlier
        WHERE earlier.artist_id = ${submissions.artistId} AND earlier.responded_at IS NOT NULL
          AND earlier.state <> 'PASSED' AND earlier.declined_by IS NULL
      ) THEN ${artistSettings.respondsInDays} END`,
      whereToPay: WHERE_TO_PAY,
      owner: { name: users.name, email: users.email },
    })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .leftJoin(users, eq(users.id, projects.ownerId))
    .where(where)
    .orderBy(order, submissions.id);
  if (!rows.length) return [];

  const ids = rows.map(({ submission }) => submission.id);
  const { submissionId, createdAt, startsAt } = calendarEntries;
  const [proposalOf, dates, entries] = await Promise.all([
    newestProposals(db, ids),
    readDates(db, ids),
    db.select().from(calendarEntries).where(isAnyOf(submissionId, ids)).orderBy(createdAt, startsAt),
  ]);
  const datesOf = Map.groupBy(dates, ({ proposalId }) => proposalId);
  const entriesOf = Map.groupBy(entries, ({ submissionId }) => submissionId);

  return rows.map(({ owner, ...row }) => {
    const { submission } = row;
    const proposal = proposalOf.get(submission.id) ?? null;
    const theirs = entriesOf.get(submission.id) ?? [];
    const bookings = theirs
      .filter(({ status }) => status !== 'CANCELLED')
      .sort((one, other) => one.startsAt.localeCompare(other.startsAt));
    return {
      ...row,
      stage: stageOf(submission.state, bookings.map(statusNow)),
      contact: contactOfGone(bookings) ?? contactOf(row.project, owner),
      proposal,
      dates: (proposal && datesOf.get(proposal.id)) ?? [],
      bookings,
      cancelled: lastCancelled(theirs),
      deposit: depositOf(theirs),
    };
  });
}

function contactOfGone(bookings: readonly EntryRow[]): Contact | undefined {
  const entry = bookings.find(({ clientGone }) => clientGone);
  return entry && { name: entry.clientName, email: entry.clientEmail, phone: entry.clientPhone };
}
