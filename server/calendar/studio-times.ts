/** When people can work in a studio, given its opening hours, their own hours and a guest's stay. */
import { eq, getTableColumns, sql } from 'drizzle-orm';
import type { BookingConflict, HoursRule } from '../../contract/shared.ts';
import { toDateKey } from '../../src/app/domain/dates/day-keys.ts';
import { formatMinutes } from '../../src/app/domain/dates/times.ts';
import { instantOf } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { artists } from '../database/schema/artists.ts';
import { unavailablePeriods } from '../database/schema/calendar.ts';
import { studioGuests, studioHours, studioMembers, studios } from '../database/schema/studios.ts';
import { isActiveMember } from '../workplaces/members.ts';
import { bringsArtistHere, isBasedElsewhere, journeyOrder, journeys } from '../workplaces/workplace.ts';
import { keepsOut, readOccupancy, spareChairs, stationsOf, type Occupancy } from './chair-occupancy.ts';
import { daysOf, hoursOn, isIn, openHoursOrAllDay, type Day, type OpeningHours, type Stay } from './days.ts';
import { obstaclesOf, readCalendars, type PersonCalendar } from './person-calendar.ts';
import { contains, intersect, mergeSpans, overlap, spanOf, type Span } from './spans.ts';

interface Plan extends Stay {
  /** False on a day off, or when the member works elsewhere. Null if they only come for appointments. */
  readonly isHere: boolean | null;
}

export interface StudioTimes extends Omit<typeof studios.$inferSelect, 'timezone'> {
  readonly zone: string;
  readonly hours: readonly HoursRule[];
  /** Days on which guests are in the studio, keyed by user id. Other members have no entry. */
  readonly stays: Readonly<Record<string, readonly Stay[]>>;
  /** What each member plans, keyed by user id. If several plans include a day, the first one counts. */
  readonly plans: Readonly<Record<string, readonly Plan[]>>;
}

export async function readStudio(db: Database, studioId: string): Promise<StudioTimes> {
  const { timezone, ...columns } = getTableColumns(studios);
  const { weekday, startMin, endMin } = studioHours;
  const hours = sql`(
    SELECT coalesce(json_agg(json_build_object('weekday', ${weekday}, 'startMin', ${startMin}, 'endMin', ${endMin})), '[]')
    FROM ${studioHours} WHERE ${studioHours.studioId} = ${studios.id})`;
  const day = (moment: unknown) => sql`to_char(${moment} AT TIME ZONE ${studios.timezone}, 'YYYY-MM-DD')`;
  const ofGuest = sql`(
    SELECT coalesce(json_agg(json_build_object(
      'from', ${day(studioGuests.startsAt)}, 'to', ${day(studioGuests.endsAt)}) ORDER BY ${studioGuests.startsAt}), '[]')
    FROM ${studioGuests} WHERE ${studioGuests.memberId} = ${studioMembers.id})`;
  const stays = sql`(
    SELECT coalesce(json_object_agg(${studioMembers.userId}, ${ofGuest}), '{}') FROM ${studioMembers}
    WHERE ${studioMembers.studioId} = ${studios.id} AND ${studioMembers.role} = 'GUEST' AND ${isActiveMember})`;
  const all = journeys(db);
  const { personId, startsOn, endsOn } = unavailablePeriods;
  // Days off, then journeys in the same order as in `journeyOn`, and last the default of members who are based
  // elsewhere. Ignores the stays of guests, because `stays` already limits guests to their days in this studio.
  const ofMember = sql`(
    SELECT coalesce(json_agg(json_build_object('from', first, 'to', last, 'isHere', here) ORDER BY place), '[]') FROM (
      SELECT ${startsOn}::text AS first, ${endsOn}::text AS last, false AS here, 0 AS place
      FROM ${unavailablePeriods} WHERE ${personId} = ${studioMembers.userId}
      UNION ALL
      SELECT ${day(all.startsAt)}, ${day(sql`coalesce(${all.endsAt}, ${all.startsAt})`)}, ${bringsArtistHere(all)},
        row_number() OVER (ORDER BY ${journeyOrder(all)})
      FROM ${all} WHERE ${all.artistId} = ${artists.id} AND ${all.startsAt} IS NOT NULL
        AND (${all.studioId} IS NULL OR ${studioMembers.role} <> 'GUEST')
      UNION ALL
      SELECT '0000-01-01', '9999-12-31', NULL, NULL WHERE ${studioMembers.role} <> 'GUEST' AND ${isBasedElsewhere}
    ) AS days)`;
  const plans = sql`(
    SELECT coalesce(json_object_agg(${studioMembers.userId}, ${ofMember}), '{}')
    FROM ${studioMembers} LEFT JOIN ${artists} ON ${artists.userId} = ${studioMembers.userId}
    WHERE ${studioMembers.studioId} = ${studios.id} AND ${isActiveMember})`;
  const [studio] = await db
    .select({
      ...columns,
      zone: timezone,
      hours: sql<HoursRule[]>`${hours}`,
      stays: sql<Record<string, Stay[]>>`${stays}`,
      plans: sql<Record<string, Plan[]>>`${plans}`,
    })
    .from(studios)
    .where(eq(studios.id, studioId));
  return studio;
}

/**
 * When a person can be booked in the studio. A person without working hours is available whenever the studio
 * is open.
 */
export function bookableTimes(
  studio: StudioTimes,
  personId: string,
  person: OpeningHours,
  days: readonly Day[],
): Span[] {
  const own = studio.stays[personId];
  const isThere = (day: Day) =>
    (!own || own.some((stay) => isIn(stay, day))) && isHereOn(studio.plans[personId], day) !== false;
  const open = intersect(openHoursOrAllDay(person, days), openHoursOrAllDay(studio, days));
  return intersect(open, days.filter(isThere));
}

/**
 * When a person is in the studio: during their usual hours there, and for every appointment, unless they are
 * away.
 */
export function timesThere(
  studio: StudioTimes,
  personId: string,
  person: PersonCalendar,
  days: readonly Day[],
): Span[] {
  const booked = person.taken
    .filter((other) => other.kind === 'APPOINTMENT' && other.studioId === studio.id)
    .filter((appointment) => !hasOtherPlans(studio, personId, appointment));
  // Without a booking, members who are based elsewhere come only on days that they announce.
  const usual = days.filter((day) => isHereOn(studio.plans[personId], day) !== null);
  return mergeSpans([...bookableTimes(studio, personId, person, usual), ...booked]);
}

const isHereOn = (plans: readonly Plan[] | undefined, day: Day) =>
  plans?.find((plan) => isIn(plan, day))?.isHere;

/** Everything that decides whether appointments during a span fit into a studio. */
export interface StudioCalendar {
  readonly studio: StudioTimes;
  readonly people: ReadonlyMap<string, PersonCalendar>;
  readonly occupancies: readonly Occupancy[];
  /** Ids of the active stations. Empty if the studio doesn't use stations. */
  readonly chairs: readonly string[];
  readonly stationNames: ReadonlyMap<string | null, string>;
}

/** Loads what `studioConflicts` needs. A whole team's week takes as few queries as one appointment. */
export async function readStudioCalendar(
  db: Database,
  studio: StudioTimes,
  personIds: readonly string[],
  span: Span,
): Promise<StudioCalendar> {
  const places = await stationsOf(db, studio.id);
  return {
    studio,
    people: await readCalendars(db, personIds, span),
    occupancies: studio.stationsEnabled ? await readOccupancy(db, studio.id, span) : [],
    chairs: studio.stationsEnabled ? places.filter(({ active }) => active).map(({ id }) => id) : [],
    stationNames: new Map(places.map(({ id, name }) => [id, name])),
  };
}

interface StudioSession {
  /** The account of the person who tattoos. */
  readonly personId: string;
  readonly stationId: string | null;
  readonly startsAt: string;
  readonly endsAt: string;
  readonly ignoreEntryId?: string;
}

/** Every rule of the studio that an appointment breaks, or would break. */
export function studioConflicts(
  { studio, people, occupancies, chairs, stationNames }: StudioCalendar,
  { personId, stationId, startsAt, endsAt, ignoreEntryId }: StudioSession,
): BookingConflict[] {
  const person = people.get(personId);
  if (!person) return [];
  const span = spanOf({ startsAt, endsAt });

  const conflict = (rule: BookingConflict['rule'], more: Partial<BookingConflict> = {}): BookingConflict => ({
    rule,
    stationName: null,
    otherName: null,
    startsAt,
    endsAt,
    workFrom: null,
    workTo: null,
    guestFrom: null,
    guestTo: null,
    ...more,
  });
  const takenBy = ({ who, ...time }: Span & { who: string | null }) => ({
    otherName: who,
    startsAt: instantOf(time.start),
    endsAt: instantOf(time.end),
  });
  /**
   * Conflict with opening or working hours. It names the hours of the day on which the appointment starts.
   */
  const outside = (rule: BookingConflict['rule'], opening: OpeningHours) => {
    const days = daysOf(opening.zone, span);
    if (contains(openHoursOrAllDay(opening, days), span)) return [];
    const today = hoursOn(opening, days[0]);
    if (!today) return [conflict(rule)];
    return [conflict(rule, { workFrom: formatMinutes(today.startMin), workTo: formatMinutes(today.endMin) })];
  };

  const others = occupancies
    .filter((other) => overlap(other, span))
    .filter((other) => other.entryId !== ignoreEntryId && keepsOut(other, personId));
  const { spare, standing } = spareChairs(chairs, others);
  const inTheChair = others
    .filter((other) => stationId && other.stationId === stationId)
    // A guest has the station for days, but only the time of this appointment matters.
    .map((other) => (other.entryId ? other : { ...other, ...span }));
  // Keep the last spare stations for people who are booked but have no station yet.
  const needIt =
    stationId && !inTheChair.length && spare.length <= standing.length ? standing.slice(0, 1) : [];
  const obstacles = obstaclesOf({ ...person, pause: 0 }, span, ignoreEntryId);
  return [
    ...[...inTheChair, ...needIt].map((other) =>
      conflict('STATION_DOUBLE', { stationName: stationNames.get(stationId) ?? null, ...takenBy(other) }),
    ),
    ...outside('OUTSIDE_STUDIO_HOURS', studio),
    ...obstacles
      .filter(({ kind }) => kind !== 'UNAVAILABLE')
      // Don't show the studio what a person does elsewhere.
      .map((other) => ({ ...other, who: other.studioId === studio.id ? other.who : null }))
      .map((other) => conflict('ARTIST_DOUBLE', takenBy(other))),
    ...guestOutside(studio, personId, span).map((stay) => conflict('GUEST_OUTSIDE', stay)),
    ...(hasOtherPlans(studio, personId, span)
      ? [conflict('OUTSIDE_AVAILABILITY')]
      : outside('OUTSIDE_AVAILABILITY', person)),
  ];
}

/** Like `studioConflicts`, for one planned appointment. */
export async function studioClashes(
  tx: Database,
  studioId: string,
  planned: StudioSession,
): Promise<BookingConflict[]> {
  const studio = await readStudio(tx, studioId);
  return studioConflicts(await readStudioCalendar(tx, studio, [planned.personId], spanOf(planned)), planned);
}

/**
 * Whether a person isn't in the studio: a guest outside their stay, or a member who works elsewhere or has
 * days off.
 */
export function isAbsent(studio: StudioTimes, personId: string, span: Span): boolean {
  return guestOutside(studio, personId, span).length > 0 || hasOtherPlans(studio, personId, span);
}

/** Like `isAbsent`, but a guest doesn't count as away just because the span is outside their stay. */
export function hasOtherPlans({ plans, zone }: StudioTimes, personId: string, span: Span): boolean {
  return daysOf(zone, span).some((day) => isHereOn(plans[personId], day) === false);
}

/** Whether the studio is open during the whole span and the person is there. */
export function isExpected(studio: StudioTimes, personId: string, span: Span): boolean {
  return (
    contains(openHoursOrAllDay(studio, daysOf(studio.zone, span)), span) && !isAbsent(studio, personId, span)
  );
}

/**
 * If a guest isn't in the studio during the span, returns the dates of their next stay, or else of the last
 * one.
 */
function guestOutside(
  { stays, zone }: StudioTimes,
  personId: string,
  span: Span,
): Pick<BookingConflict, 'guestFrom' | 'guestTo'>[] {
  const own = stays[personId];
  if (!own) return [];
  const [first, last] = [toDateKey(zone, span.start), toDateKey(zone, span.end - 1)];
  if (own.some(({ from, to }) => from <= first && last <= to)) return [];
  const nearest = own.find(({ to }) => to >= first) ?? own.at(-1);
  return [{ guestFrom: nearest?.from ?? null, guestTo: nearest?.to ?? null }];
}
