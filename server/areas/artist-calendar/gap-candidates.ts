import { and, desc, eq, sql } from 'drizzle-orm';
import type { ShortClient } from '../../../contract/shared.ts';
import { shortClient } from '../../../src/app/domain/short-texts.ts';
import { MINUTE } from '../../base/clock.ts';
import { CLIENT_NAME } from '../../calendar/client-name.ts';
import { longestDay, neededMinutes } from '../../calendar/needed-time.ts';
import { spanOf, type Span } from '../../calendar/spans.ts';
import { isExpected, readStudio, type StudioTimes } from '../../calendar/studio-times.ts';
import { readWeek } from '../../calendar/working-week.ts';
import { stylesOf, zonesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { projects, studioRequests, submissions } from '../../database/schema/projects.ts';
import { WISH } from '../../matching/score.ts';
import type { Owner } from '../../submissions/locked-submission.ts';
import { choosableDates, newestProposals } from '../../submissions/offered-dates.ts';
import { wantsDate } from '../../submissions/stages.ts';
import { wouldGoTo } from '../../submissions/travel-range.ts';
import { readFits } from '../requests/records.ts';

/** A request that has no date yet, with everything needed to match it to free time. */
interface CandidateRequest {
  readonly submissionId: string;
  readonly client: ShortClient;
  /** From 0 to 100. */
  readonly fit: number;
  readonly title: string | null;
  /** `zones` and `style` are Italian names. */
  readonly zones: string[];
  readonly style: string | null;
  readonly neededMinutes: number;
  /**
   * Whether the session fits into this free time, and the client would travel to the city. If a studio has assigned the
   * request, the studio must also be open and the artist must be there.
   */
  readonly fits: (start: number, freeMinutes: number, city: string | null) => boolean;
  /** Dates that the client can already choose. */
  readonly offered: readonly Span[];
}

/**
 * Returns the artist's requests that have no date yet, best match first. Leaves out clients who have a date
 * with another artist, or didn't come to theirs.
 */
export async function readGapCandidates(
  db: Database,
  { id: artistId, userId }: Owner,
): Promise<CandidateRequest[]> {
  const { id, state, receivedAt } = submissions;
  const { studioId, submissionId, assigneeId } = studioRequests;
  const gaveIt = sql<string | null>`(
    SELECT ${studioId} FROM ${studioRequests} WHERE ${submissionId} = ${id} AND ${assigneeId} IS NOT NULL LIMIT 1)`;
  const requests = await db
    .select({ submission: { id, state }, project: WISH, name: CLIENT_NAME, studioId: gaveIt })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .leftJoin(users, eq(users.id, projects.ownerId))
    .where(and(eq(submissions.artistId, artistId), wantsDate))
    .orderBy(desc(receivedAt), id);
  if (!requests.length) return [];
  const ids = requests.map(({ submission }) => submission.id);
  const [fits, proposalOf, dates, week] = await Promise.all([
    readFits(db, artistId, requests),
    newestProposals(db, ids),
    choosableDates(db, ids),
    readWeek(db, userId),
  ]);
  const offeredOf = Map.groupBy(dates, ({ submissionId }) => submissionId);
  const longest = longestDay(week);
  const studioIds = new Set(requests.flatMap((request) => request.studioId ?? []));
  const studios = await Promise.all([...studioIds].map((each) => readStudio(db, each)));
  /** Caches `isExpected` by studio and time, because most requests need sessions of the same length. */
  const answers = new Map<string, boolean>();
  const isStudioThere = (studio: StudioTimes, span: Span) => {
    const key = `${studio.id} ${span.start} ${span.end}`;
    const answer = answers.get(key) ?? isExpected(studio, userId, span);
    answers.set(key, answer);
    return answer;
  };
  return requests
    .map(({ submission, project, name, studioId }, index): CandidateRequest => {
      const { title, zoneSlugs, styleSlugs, sizeCm } = project;
      const minutes = neededMinutes({ ...proposalOf.get(submission.id), sizeCm }, longest);
      const studio = studios.find((each) => each.id === studioId);
      return {
        submissionId: submission.id,
        client: shortClient(name),
        fit: fits[index].fit,
        title,
        zones: zonesOf(zoneSlugs).map(({ name }) => name),
        style: stylesOf(styleSlugs)[0]?.name ?? null,
        neededMinutes: minutes,
        fits: (start, freeMinutes, city) =>
          minutes <= freeMinutes &&
          wouldGoTo(project, city) &&
          (!studio || isStudioThere(studio, { start, end: start + minutes * MINUTE })),
        offered: (offeredOf.get(submission.id) ?? []).map(spanOf),
      };
    })
    .sort((one, other) => other.fit - one.fit);
}
