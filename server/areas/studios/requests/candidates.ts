/** Rates which members of a studio suit a request, and says why. */
import { and, eq, sql } from 'drizzle-orm';
import type { ArtistRequestDetail } from '../../../../contract/requests.ts';
import type { AssignCandidate } from '../../../../contract/studio-requests.ts';
import { timingOf } from '../../../../src/app/domain/brief/brief-options.ts';
import { monthLongName } from '../../../../src/app/domain/dates/calendar-names.ts';
import { formatDayMonth } from '../../../../src/app/domain/dates/date-texts.ts';
import { toDateKey, zonedParts } from '../../../../src/app/domain/dates/day-keys.ts';
import {
  CANDIDATE_REASONS as REASONS,
  CANDIDATE_TIMES as TIMES,
  writeSentence,
} from '../../../../src/app/domain/requests/candidate-sentences.ts';
import { requestDeclineReasonLabel } from '../../../../src/app/domain/requests/request-answers.ts';
import { dateKeyRangeLabel } from '../../../../src/app/domain/studios/studio-texts.ts';
import type { MessageParams } from '../../../../src/app/domain/translate.ts';
import { BOOKS, booksStatus, type Books } from '../../../artists/books.ts';
import { DAY, instantOf, isoNow, MINUTE } from '../../../base/clock.ts';
import { workTime } from '../../../calendar/availability.ts';
import { neededMinutes } from '../../../calendar/needed-time.ts';
import type { Span } from '../../../calendar/spans.ts';
import type { Stay } from '../../../calendar/days.ts';
import { readStudio, type StudioTimes } from '../../../calendar/studio-times.ts';
import { zonesOf } from '../../../catalog/values.ts';
import type { Database } from '../../../database/connect.ts';
import { artists, artistSettings } from '../../../database/schema/artists.ts';
import { workingHours } from '../../../database/schema/calendar.ts';
import { submissions } from '../../../database/schema/projects.ts';
import { studioMembers } from '../../../database/schema/studios.ts';
import { readArtistWork } from '../../../matching/artist-work.ts';
import {
  prepareWish,
  refusedSize,
  sizesOf,
  type ArtistWork,
  type NextFree,
  type PreparedWish,
} from '../../../matching/score.ts';
import { isDeclinedByArtist } from '../../../submissions/lifecycle/studio-requests.ts';
import type { ProjectRow } from '../../../submissions/project-access.ts';
import { memberName, takesRequests } from '../../../workplaces/members.ts';

/** How far ahead the desk looks for a free date. */
const AHEAD = 62 * DAY;
/** The shortest session, in minutes. */
const MIN_MINUTES = 60;

export interface AssignableMember {
  readonly memberId: string;
  readonly userId: string;
  readonly name: string;
  /** `books` and `work` are null without an artist page. */
  readonly books: Books | null;
  readonly work: ArtistWork | null;
  readonly keepsHours: boolean;
  readonly free: readonly Span[];
  /** The person's longest working day in this studio, in minutes. */
  readonly longestDay: number;
  /** A guest's current or next stay. */
  readonly stay: Stay | undefined;
}

/** Returns the members who can take a studio's requests. Load them once, and then rate any number of requests. */
export async function readAssignableMembers(db: Database, studio: StudioTimes): Promise<AssignableMember[]> {
  const { id: studioId, zone } = studio;
  const members = await db
    .select({
      memberId: studioMembers.id,
      userId: studioMembers.userId,
      name: memberName,
      artistId: artists.id,
      books: BOOKS,
      keepsHours: sql<boolean>`EXISTS (
        SELECT FROM ${workingHours} WHERE ${workingHours.personId} = ${studioMembers.userId})`,
    })
    .from(studioMembers)
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .leftJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(and(eq(studioMembers.studioId, studioId), takesRequests))
    .orderBy(memberName, studioMembers.id);

  const now = Date.now();
  const today = toDateKey(zone, now);
  const work = await readArtistWork(
    db,
    members.flatMap(({ artistId }) => artistId ?? []),
  );
  const times = await workTime(
    db,
    members.flatMap(({ userId }) => userId ?? []),
    { start: now, end: now + AHEAD },
    MIN_MINUTES,
    studio,
  );
  return members.flatMap(({ userId, artistId, ...person }) => {
    const time = userId && times.get(userId);
    if (!time) return [];
    return {
      ...person,
      ...time,
      userId,
      work: (artistId && work.get(artistId)) || null,
      stay: studio.stays[userId]?.find(({ to }) => to >= today),
    };
  });
}

const RANK = { EXCELLENT: 0, GOOD: 1, LOW: 2 } as const;
const GRADES: Readonly<Record<ArtistRequestDetail['fitLabel'], AssignCandidate['fit']>> = {
  OTTIMO: 'EXCELLENT',
  BUONO: 'GOOD',
  POSSIBILE: 'LOW',
  BASSO: 'LOW',
};

/**
 * Rates everybody who could take the request. If the studio wants suggestions, the best come first, and those who have
 * declined it last.
 */
export async function readCandidates(
  db: Database,
  studioId: string,
  project: ProjectRow,
): Promise<AssignCandidate[]> {
  const studio = await readStudio(db, studioId);
  const members = await readAssignableMembers(db, studio);
  const wish = prepareWish(project);
  const refusals = await readRefusals(db, project.id);
  const rated = members.map((person) => {
    const refusal = refusals.get(person.userId);
    const rating = rate(project, wish, person, studio.zone);
    return refusal ? { ...rating, score: -1, fit: 'LOW' as const, checks: [refusal] } : rating;
  });
  if (studio.autoSuggestArtist) {
    rated.sort((one, other) => RANK[one.fit] - RANK[other.fit] || other.score - one.score);
  }
  return rated.map(({ score, ...candidate }) => candidate);
}

/** Why artists have declined the project, by user id. */
async function readRefusals(
  db: Database,
  projectId: string,
): Promise<Map<string, AssignCandidate['checks'][number]>> {
  const { declineReason, declineNote } = submissions;
  const rows = await db
    .select({ userId: artists.userId, declineReason, declineNote })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .where(and(eq(submissions.projectId, projectId), isDeclinedByArtist));
  return new Map(
    rows.map(({ userId, declineReason, declineNote }) => {
      const reason = requestDeclineReasonLabel(declineReason) ?? declineNote?.replace(/\s+/g, ' ');
      const text = reason ? writeSentence(REASONS.DECLINED_FOR, { reason }) : writeSentence(REASONS.DECLINED);
      return [userId, { ok: false, text }];
    }),
  );
}

function rate(
  project: ProjectRow,
  wish: PreparedWish,
  person: AssignableMember,
  zone: string,
): AssignCandidate & { score: number } {
  const { memberId, name, work, stay } = person;
  const known = { memberId, name, ...(stay && { guestDatesLabel: dateKeyRangeLabel(stay.from, stay.to) }) };
  const graded = gradeOf(project, wish, person);
  if (!graded || !work) {
    const unknown = { booksStatus: null, availabilityLabel: writeSentence(TIMES.NO_PAGE) };
    return { ...known, ...unknown, score: 0, fit: 'LOW', checks: [] };
  }
  const { fit, grade, status, slots } = graded;
  return {
    ...known,
    score: fit.fit,
    fit: grade,
    checks: reasonsFor(project, work, fit),
    booksStatus: status,
    availabilityLabel: availabilityLabel(person, status, slots, zone),
  };
}

/** Rates how well a person suits the request. Returns null without an artist page. */
function gradeOf(project: ProjectRow, wish: PreparedWish, person: AssignableMember) {
  const { books, work, free, longestDay } = person;
  if (!books || !work) return null;
  const status = booksStatus(books);
  const length = neededMinutes(project, longestDay) * MINUTE;
  const slots = free.filter(({ start, end }) => end - start >= length);
  const fit = wish.requestFit(work, nextTime(person, books, slots));
  const takesIt = status !== 'CLOSED' && !wish.isRefused(work);
  return { fit, status, slots, grade: takesIt ? GRADES[fit.fitLabel] : ('LOW' as const) };
}

/** Whether at least one member suits the request so well that the choice is obvious. */
export function hasExcellentFit(project: ProjectRow, members: readonly AssignableMember[]): boolean {
  const wish = prepareWish(project);
  return members.some((person) => gradeOf(project, wish, person)?.grade === 'EXCELLENT');
}

/** When the person next has time in this studio. */
function nextTime({ keepsHours, stay }: AssignableMember, books: Books, [slot]: readonly Span[]): NextFree {
  const status = booksStatus(books);
  if (status !== 'OPEN') return { from: status === 'SOON' ? books.nextOpeningAt : null, isFree: false };
  if (!keepsHours && !stay) return { from: isoNow(), isFree: false };
  if (slot) return { from: instantOf(slot.start), isFree: true };
  return { from: stay ? null : isoNow(AHEAD), isFree: false };
}

function availabilityLabel(
  { books, keepsHours, stay }: AssignableMember,
  status: AssignCandidate['booksStatus'],
  slots: readonly Span[],
  zone: string,
): string {
  if (status === 'SOON' && books?.nextOpeningAt && !stay) {
    return writeSentence(TIMES.REOPENS, { date: formatDayMonth(books.nextOpeningAt, zone) });
  }
  if (status !== 'OPEN') return '';
  if (!keepsHours && !stay) return writeSentence(TIMES.ON_REQUEST);
  if (!slots.length) return writeSentence(TIMES.NONE);
  const [month, ...others] = slots.map(({ start }) => zonedParts(zone, start).month);
  const n = 1 + others.filter((other) => other === month).length;
  return writeSentence(n === 1 ? TIMES.ONE_SLOT : TIMES.SLOTS, { n, month: monthLongName(month) });
}

/**
 * Lists the reasons for and against this artist. The texts address the artist ("your portfolio"). The desk's page
 * replaces them with texts about the artist.
 */
function reasonsFor(
  project: ProjectRow,
  work: ArtistWork,
  {
    checks,
    strongSignal,
    notAcceptingMatch,
  }: Pick<ArtistRequestDetail, 'checks' | 'strongSignal' | 'notAcceptingMatch'>,
): AssignCandidate['checks'] {
  const { styleSlugs, zoneSlugs, timeWindow } = project;
  type Reason = (typeof REASONS)[keyof typeof REASONS];
  const isMet = (code: string) => checks.find((check) => check.code === code)?.ok;
  const say = (ok: boolean, reason: Reason, values?: MessageParams) => [
    { ok, text: writeSentence(reason, values) },
  ];
  const reason = (code: string, good: Reason, bad: Reason, values?: MessageParams) => {
    const ok = isMet(code);
    return ok === undefined ? [] : say(ok, ok ? good : bad, values);
  };
  const isFlexible = !timeWindow || timeWindow === 'FLEXIBLE';
  const refusedCm = refusedSize(sizesOf(project), work) ?? 0;
  const zones = zonesOf(zoneSlugs).map(({ name }) => name.toLowerCase());
  return [
    ...(strongSignal ? say(true, REASONS.WISHED, { what: strongSignal }) : []),
    ...(notAcceptingMatch ? say(false, REASONS.EXCLUDED, { what: notAcceptingMatch }) : []),
    ...(styleSlugs.length
      ? reason('STYLE', REASONS.STYLE, REASONS.OTHER_STYLE)
      : say(true, REASONS.ANY_STYLE)),
    ...reason('BUDGET', REASONS.BUDGET, REASONS.LOW_BUDGET),
    ...reason('SIZE', REASONS.SIZE, refusedCm > work.maxSizeCm ? REASONS.TOO_LARGE : REASONS.TOO_SMALL, {
      n: refusedCm,
    }),
    ...(zones.length
      ? reason('ZONE', REASONS.ZONE, REASONS.NEW_ZONE, { zones: zones.join(', ') })
      : say(true, REASONS.ANY_ZONE)),
    ...(isFlexible
      ? isMet('TIMING')
        ? say(true, REASONS.ANY_DATE)
        : []
      : reason('TIMING', REASONS.DATES, REASONS.OTHER_DATES, {
          timing: timingOf(timeWindow).label.toLowerCase(),
        })),
    ...(isMet('COVERUP') === false ? say(false, REASONS.COVER_UP) : []),
  ];
}
