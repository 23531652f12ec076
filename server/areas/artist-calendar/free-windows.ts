import { and, eq, gt, isNotNull, lt, ne, sql } from 'drizzle-orm';
import type { FreeTimesQuery, FreeWindow } from '../../../contract/calendar.ts';
import { MANUAL_HORIZON_DAYS } from '../../../contract/limits.ts';
import { freeWindowRank } from '../../../src/app/domain/bookings/free-window-rank.ts';
import { TIMING_DETAILS } from '../../../src/app/domain/brief/brief-options.ts';
import { citySlug, findCity } from '../../../src/app/domain/catalog/cities.ts';
import { dateKeyToInstant, toDateKey, weekdayOfKey } from '../../../src/app/domain/dates/day-keys.ts';
import type { ArtistRef } from '../../auth/person.ts';
import { DAY, instantOf, isoNow, MINUTE } from '../../base/clock.ts';
import { cityDistanceKm } from '../../base/distances.ts';
import { freeTime } from '../../calendar/availability.ts';
import { daysOf, openHoursOrAllDay } from '../../calendar/days.ts';
import { intersect, overlap, spanOf, type Span } from '../../calendar/spans.ts';
import { isAbsent, readStudio } from '../../calendar/studio-times.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';
import { offeredDates, projects, studioRequests, submissions } from '../../database/schema/projects.ts';
import { isOpenRequest } from '../../submissions/stages.ts';
import { wouldGoTo } from '../../submissions/travel-range.ts';
import { citiesOf, journeys } from '../../workplaces/workplace.ts';

const AHEAD = 28 * DAY;
const AFTERNOON = 13 * 60;

/** Clients who live farther from the artist are also offered times during a later visit to their city. */
const NEAR_KM = 100;

interface Preference {
  readonly prefDays: readonly number[];
  readonly prefTime: 'MORNING' | 'AFTERNOON' | null;
  readonly timeWindow: keyof typeof TIMING_DETAILS | null;
}

/** How long the client is willing to wait. Dates more than a year away can't be proposed. */
const patienceOf = (timeWindow: Preference['timeWindow']) =>
  Math.min(TIMING_DETAILS[timeWindow ?? 'FLEXIBLE'].days, MANUAL_HORIZON_DAYS) * DAY;

/**
 * Returns the artist's free times for a session of this length in the next four weeks. If the client lives
 * far away, the search includes the artist's next visit to their city. For a request, leaves out cities that
 * are too far for the client, unless all are.
 */
export async function freeWindows(
  db: Database,
  { id, userId, timezone }: ArtistRef,
  { durationMin, take = 5, submissionId }: FreeTimesQuery,
): Promise<FreeWindow[]> {
  const now = Date.now();
  const [client] = submissionId ? await readClient(db, id, submissionId) : [];
  const visitEnd = client ? await nextVisitEnd(db, id, client) : 0;
  const ahead = { start: now, end: Math.max(now + AHEAD, visitEnd) };
  const [free, offered] = await Promise.all([
    freeTime(db, userId, ahead, durationMin),
    submissionId ? readOtherOffers(db, id, submissionId) : [],
  ]);
  const studio = client?.studioId ? await readStudio(db, client.studioId) : null;
  const stretches = studio
    ? intersect(free, openHoursOrAllDay(studio, daysOf(studio.zone, ahead))).filter(
        (stretch) =>
          stretch.end - stretch.start >= durationMin * MINUTE && !isAbsent(studio, userId, stretch),
      )
    : free;
  const context = { durationMin, timezone, preference: client, now };
  const all = stretches.map((stretch): FreeWindow => {
    const window = toWindow(stretch, context);
    const isOffered = offered.some((date) => overlap(date, spanOf(window)));
    return { ...window, ...(isOffered && { isOffered }) };
  });
  const windows = client ? await withinReach(db, all, client, { personId: userId, submissionId }) : all;
  // Only `take` windows are returned. Start with up to two in each of the cities nearest to the client. Then add the
  // best of the others, however far ahead they are.
  const best = windows.toSorted((one, other) => freeWindowRank(one) - freeWindowRank(other));
  const near = best.filter(({ isFurther }) => !isFurther);
  const ofEach = [...Map.groupBy(near, ({ city }) => city).values()].flatMap((some) => some.slice(0, 2));
  return [...new Set([...ofEach, ...best])]
    .slice(0, take)
    .sort((one, other) => (one.startsAt < other.startsAt ? -1 : 1));
}

/**
 * Returns the end of the artist's next guest spot or convention in the client's city, or 0 if the artist
 * lives nearby or the client won't wait that long.
 */
async function nextVisitEnd(
  db: Database,
  artistId: string,
  { originCitySlug, home, timeWindow }: Client,
): Promise<number> {
  if (!originCitySlug || (cityDistanceKm(originCitySlug, home) ?? Infinity) <= NEAR_KM) return 0;
  const all = journeys(db);
  const latest = isoNow(patienceOf(timeWindow));
  const isVisit = and(
    eq(all.artistId, artistId),
    eq(all.citySlug, originCitySlug),
    gt(all.endsAt, sql`now()`),
    lt(all.startsAt, latest),
  );
  const [next] = await db
    .select({ endsAt: all.endsAt })
    .from(all)
    .where(isVisit)
    .orderBy(all.startsAt)
    .limit(1);
  return next?.endsAt ? Math.min(Date.parse(next.endsAt), Date.parse(latest)) : 0;
}

/** Keeps the windows in cities to which the client would travel. Adds the city if it isn't the artist's own. */
async function withinReach(
  db: Database,
  windows: readonly FreeWindow[],
  client: Client,
  session: { personId: string; submissionId?: string },
): Promise<FreeWindow[]> {
  const { originCitySlug, home } = client;
  const sessions = windows.map(({ startsAt }) => ({ ...session, startsAt }));
  const places = (await citiesOf(db, sessions)).map((city, index) => ({
    window: windows[index],
    city,
    // The distance to a small town is unknown, so treat it as far away. The artist's own town counts as 1 km
    // away, because only the client's own city is nearer.
    km: cityDistanceKm(originCitySlug, city) ?? (city === home ? 1 : Infinity),
  }));
  const near = places.filter(({ city }) => wouldGoTo(client, city));
  // If every city is too far for the client, keep all windows, because the artist can still ask.
  const possible = near.length ? near : places;
  const shortest = Math.min(...possible.map(({ km }) => km));
  const isKnown = findCity(originCitySlug) !== null || originCitySlug === citySlug(home ?? '');
  return possible.map(({ window, city, km }) => ({
    ...window,
    ...(city && city !== home && { city }),
    // Don't mark windows as farther away if the client's city is unknown: the client may live nearby, or be coming
    // for the guest spot.
    ...(isKnown && km > shortest && { isFurther: true }),
  }));
}

/**
 * Loads the client's preferred times and travel distance. If a studio has assigned the request, also loads the studio's
 * id, because the session takes place there during opening hours.
 */
function readClient(db: Database, artistId: string, submissionId: string) {
  const { prefDays, prefTime, timeWindow, originCitySlug, radiusKm } = projects;
  const { studioId, assigneeId } = studioRequests;
  return db
    .select({ prefDays, prefTime, timeWindow, originCitySlug, radiusKm, home: artists.city, studioId })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .leftJoin(studioRequests, and(eq(studioRequests.submissionId, submissions.id), isNotNull(assigneeId)))
    .where(and(eq(submissions.id, submissionId), eq(submissions.artistId, artistId)));
}

type Client = Awaited<ReturnType<typeof readClient>>[number];

/** Returns the times that the artist's other clients can choose. */
async function readOtherOffers(db: Database, artistId: string, submissionId: string): Promise<Span[]> {
  const { startsAt, endsAt, status } = offeredDates;
  const dates = await db
    .select({ startsAt, endsAt })
    .from(offeredDates)
    .innerJoin(submissions, eq(submissions.id, offeredDates.submissionId))
    .where(
      and(
        eq(submissions.artistId, artistId),
        isOpenRequest,
        ne(submissions.id, submissionId),
        eq(status, 'OFFERED'),
        gt(startsAt, sql`now()`),
      ),
    );
  return dates.map(spanOf);
}

interface WindowContext {
  readonly durationMin: number;
  readonly timezone: string;
  readonly preference?: Preference;
  readonly now: number;
}

/**
 * Returns the session at the start of a free period. If the client prefers the afternoon, the session starts then,
 * provided that there is enough time left.
 */
export function toWindow(
  stretch: Span,
  { durationMin, timezone, preference, now }: WindowContext,
): FreeWindow {
  const { prefDays = [], prefTime = null, timeWindow = null } = preference ?? {};
  const day = toDateKey(timezone, stretch.start);
  const afternoon = dateKeyToInstant(timezone, day, AFTERNOON).getTime();
  const fitsDay = !prefDays.length || prefDays.includes(weekdayOfKey(day));
  const later = Math.max(stretch.start, afternoon);
  const waits = fitsDay && prefTime === 'AFTERNOON' && stretch.end - later >= durationMin * MINUTE;
  const start = waits ? later : stretch.start;

  const fitsTime = prefTime === null || (prefTime === 'MORNING') === start < afternoon;
  const isAsked = prefTime !== null || (prefDays.length > 0 && prefDays.length < 7);
  const matchesClientPreference = isAsked && fitsDay && fitsTime;
  const inTime = start <= now + patienceOf(timeWindow);
  return {
    startsAt: instantOf(start),
    endsAt: instantOf(start + durationMin * MINUTE),
    freeMinutes: Math.floor((stretch.end - start) / MINUTE),
    preferred: matchesClientPreference && inTime,
    matchesClientPreference,
  };
}
