/** When somebody can work in a studio: its opening hours, their own hours, and a guest's stay. */
import { and, eq, sql } from 'drizzle-orm';
import type { BookingConflict, HoursRule } from '../../contract/shared.ts';
import { toDateKey, weekdayOf, type DateKey } from '../../src/app/domain/day-keys.ts';
import { formatMinutes } from '../../src/app/domain/times.ts';
import { instantOf } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { stations, studioGuests, studioHours, studioMembers, studios } from '../database/schema/studios.ts';
import { daysOf, openHours, type Day } from './days.ts';
import { obstaclesOf, readCalendars, readStation, type PersonCalendar } from './person-calendar.ts';
import { common, holds, spanOf, type Span } from './spans.ts';

interface Stay {
  readonly from: DateKey;
  readonly to: DateKey;
}

interface StudioTimes {
  readonly zone: string;
  readonly hours: readonly HoursRule[];
  /** The days on which a guest is there. Null for everybody else. */
  readonly stays: readonly Stay[] | null;
}

export async function readStudio(
  db: Database,
  studioId: string,
  personId: string,
): Promise<StudioTimes | null> {
  const { weekday, startMin, endMin } = studioHours;
  const day = (moment: unknown) => sql`to_char(${moment} AT TIME ZONE ${studios.timezone}, 'YYYY-MM-DD')`;
  const [studio] = await db
    .select({
      zone: studios.timezone,
      hours: sql<HoursRule[]>`(
        SELECT coalesce(json_agg(json_build_object('weekday', ${weekday}, 'startMin', ${startMin}, 'endMin', ${endMin})), '[]')
        FROM ${studioHours} WHERE ${studioHours.studioId} = ${studios.id})`,
      isGuest: sql<boolean>`coalesce(${studioMembers.role} = 'GUEST', false)`,
      stays: sql<Stay[]>`(
        SELECT coalesce(json_agg(json_build_object(
          'from', ${day(studioGuests.startsAt)}, 'to', ${day(studioGuests.endsAt)}) ORDER BY ${studioGuests.startsAt}), '[]')
        FROM ${studioGuests} WHERE ${studioGuests.memberId} = ${studioMembers.id})`,
    })
    .from(studios)
    .leftJoin(studioMembers, and(eq(studioMembers.studioId, studios.id), eq(studioMembers.userId, personId)))
    .where(eq(studios.id, studioId));
  return studio ? { ...studio, stays: studio.isGuest ? studio.stays : null } : null;
}

/** The time in which the person can be booked there. Who keeps no hours is there whenever the studio is open. */
export function openingOf(
  { zone, hours, stays }: StudioTimes,
  person: PersonCalendar,
  days: readonly Day[],
): Span[] {
  const isThere = ({ key }: Day) => !stays || stays.some(({ from, to }) => from <= key && key <= to);
  return [
    person.hours.length ? openHours(person.zone, days, person.hours) : days,
    hours.length ? openHours(zone, days, hours) : days,
    days.filter(isThere),
  ].reduce<Span[]>(common, [...days]);
}

interface StudioSession {
  readonly studioId: string;
  /** The account of whoever tattoos. */
  readonly personId: string;
  readonly stationId: string | null;
  readonly startsAt: string;
  readonly endsAt: string;
  readonly ignoreEntryId?: string;
}

/** Every rule of a studio that a planned appointment would break. Without one the list is empty. */
export async function studioClashes(tx: Database, planned: StudioSession): Promise<BookingConflict[]> {
  const { personId, stationId, startsAt, endsAt, ignoreEntryId } = planned;
  const span = spanOf(planned);
  const person = (await readCalendars(tx, [personId], span)).get(personId);
  const studio = await readStudio(tx, planned.studioId, personId);
  if (!person || !studio) return [];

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
  /** Outside hours that somebody keeps, told with those of the day on which the appointment begins. */
  const outside = (rule: BookingConflict['rule'], { zone, hours }: Pick<StudioTimes, 'zone' | 'hours'>) => {
    if (!hours.length || holds(openHours(zone, daysOf(zone, span), hours), span)) return [];
    const today = hours.find(({ weekday }) => weekday === weekdayOf(zone, span.start));
    const work = today && { workFrom: formatMinutes(today.startMin), workTo: formatMinutes(today.endMin) };
    return [conflict(rule, work)];
  };

  const stationName = stationId && (await nameOfStation(tx, stationId));
  const seated = stationId ? await readStation(tx, stationId, span, ignoreEntryId) : [];
  const obstacles = obstaclesOf({ ...person, pause: 0 }, span, ignoreEntryId);
  const isAway = obstacles.some(({ kind }) => kind === 'UNAVAILABLE');
  return [
    ...seated.map((other) => conflict('STATION_DOUBLE', { stationName, ...takenBy(other) })),
    ...outside('OUTSIDE_STUDIO_HOURS', studio),
    ...obstacles
      .filter(({ kind }) => kind !== 'UNAVAILABLE')
      .map((other) => conflict('ARTIST_DOUBLE', takenBy(other))),
    ...guestOutside(studio, span).map((stay) => conflict('GUEST_OUTSIDE', stay)),
    ...(isAway ? [conflict('OUTSIDE_AVAILABILITY')] : outside('OUTSIDE_AVAILABILITY', person)),
  ];
}

/** Says when a guest is there who isn't at that time: the next stay, else the last one. */
function guestOutside(
  { stays, zone }: StudioTimes,
  span: Span,
): Pick<BookingConflict, 'guestFrom' | 'guestTo'>[] {
  if (!stays) return [];
  const [first, last] = [toDateKey(zone, span.start), toDateKey(zone, span.end - 1)];
  if (stays.some(({ from, to }) => from <= first && last <= to)) return [];
  const nearest = stays.find(({ to }) => to >= first) ?? stays.at(-1);
  return [{ guestFrom: nearest?.from ?? null, guestTo: nearest?.to ?? null }];
}

async function nameOfStation(tx: Database, stationId: string): Promise<string | null> {
  const [station] = await tx.select({ name: stations.name }).from(stations).where(eq(stations.id, stationId));
  return station?.name ?? null;
}
