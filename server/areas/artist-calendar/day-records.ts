/** An artist's calendar day by day, with everything in it. */
import { and, eq, gt, gte, isNull, lt, lte, sql } from 'drizzle-orm';
import type { CalendarDay, CalendarQuery, CalendarRange } from '../../../contract/calendar.ts';
import { daysInMonth } from '../../../src/app/domain/dates/calendar-days.ts';
import { toDateKey } from '../../../src/app/domain/dates/day-keys.ts';
import type { ArtistRef } from '../../auth/person.ts';
import { instantOf, MINUTE, minutesBetween } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { freeTime } from '../../calendar/availability.ts';
import { bookedClient } from '../../calendar/client-name.ts';
import { daysOf, hoursOn, spanOfDays, widestHours, type Day } from '../../calendar/days.ts';
import { beginsWithin } from '../../calendar/entries.ts';
import { publishedSlots } from '../../calendar/open-slots.ts';
import { readCalendars } from '../../calendar/person-calendar.ts';
import { overlap, spanOf, type Span } from '../../calendar/spans.ts';
import { zonesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { busyTimes, calendarEntries, unavailablePeriods } from '../../database/schema/calendar.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { journeyOrder, journeys } from '../../workplaces/workplace.ts';

/** The shortest free time to show, in minutes. */
const SHORTEST_FREE = 30;

export async function readRange(
  db: Database,
  artist: ArtistRef,
  { view, from }: CalendarQuery,
): Promise<CalendarRange> {
  const { id, userId, timezone } = artist;
  const span = spanOfDays(timezone, from, view === 'week' ? 7 : daysInMonth(from));
  const days = daysOf(timezone, span);
  const [calendar, entries, busy, away, stays, slots, free] = await Promise.all([
    readCalendars(db, [userId], { start: span.start, end: span.start }).then((found) => found.get(userId)),
    readEntries(db, userId, span),
    readBusy(db, userId, span),
    readUnavailable(db, userId, days),
    readStays(db, id, span),
    publishedSlots(db, id, span),
    freeTime(db, userId, span, SHORTEST_FREE),
  ]);
  if (!calendar) throw new HttpError('NOT_FOUND');

  const startsOn = (instant: string | number) => toDateKey(timezone, instant);
  const entriesOn = Map.groupBy(entries, ({ startsAt }) => startsOn(startsAt));
  const slotsOn = Map.groupBy(slots, ({ startsAt }) => startsOn(startsAt));
  const freeOn = Map.groupBy(free, ({ start }) => startsOn(start));

  return {
    days: days.map((day): CalendarDay => {
      const ofDay = entriesOn.get(day.key) ?? [];
      const bookings = ofDay.filter(({ kind }) => kind === 'BOOKING');
      return {
        day: day.key,
        hours: hoursOn(calendar, day),
        appointments: bookings.filter(({ status }) => status !== 'CANCELLED').map(toAppointment),
        cancelled: bookings.filter(({ status }) => status === 'CANCELLED').map(toAppointment),
        blocked: ofDay
          .filter(({ kind }) => kind === 'BLOCK')
          .map(({ notes: note, ...entry }) => ({ ...lasting(entry), note, labelText: 'Bloccato' as const })),
        busy: busy
          .filter((event) => overlap(spanOf(event), day))
          .map(({ allDay, title, ...event }) => ({ ...lasting(event), allDay, title })),
        unavailable: away.find(({ startsOn, endsOn }) => startsOn <= day.key && day.key <= endsOn) ?? null,
        free: [
          ...(slotsOn.get(day.key) ?? []).map(({ id: openSlotId, ...slot }) => ({
            startsAt: slot.startsAt,
            durationMin: minutesBetween(slot.startsAt, slot.endsAt),
            offered: true,
            openSlotId,
          })),
          ...(freeOn.get(day.key) ?? []).map(({ start, end }) => ({
            startsAt: instantOf(start),
            durationMin: Math.floor((end - start) / MINUTE),
            offered: false,
            openSlotId: null,
          })),
        ],
        context: stays.find((stay) => overlap(stay, day))?.context ?? null,
      };
    }),
    hours: widestHours(calendar.hours),
    rules: calendar.hours.toSorted((one, other) => one.weekday - other.weekday),
    bufferMin: calendar.pause / MINUTE,
  };
}

const lasting = ({ id, startsAt, endsAt }: { id: string; startsAt: string; endsAt: string }) => ({
  id,
  startsAt,
  durationMin: minutesBetween(startsAt, endsAt),
});

type EntryOfDay = Awaited<ReturnType<typeof readEntries>>[number];

function toAppointment({ status, clientName, submissionId, zoneSlugs, placeLost, ...entry }: EntryOfDay) {
  return {
    ...lasting(entry),
    status,
    client: bookedClient({ clientName, submissionId }),
    clientName: clientName ?? '',
    submissionId,
    projectWord: zonesOf(zoneSlugs?.slice(0, 1) ?? [])[0]?.name ?? null,
    placeLost: placeLost || undefined,
  };
}

/** Appointments and blocks are listed under the day on which they start. */
function readEntries(db: Database, userId: string, span: Span) {
  const { id, kind, status, startsAt, endsAt, notes, clientName, submissionId, placeLost } = calendarEntries;
  const { zoneSlugs } = projects;
  return db
    .select({ id, kind, status, startsAt, endsAt, notes, clientName, submissionId, placeLost, zoneSlugs })
    .from(calendarEntries)
    .leftJoin(submissions, eq(submissions.id, submissionId))
    .leftJoin(projects, eq(projects.id, submissions.projectId))
    .where(and(eq(calendarEntries.personId, userId), beginsWithin(span), isNull(calendarEntries.removedAt)))
    .orderBy(startsAt);
}

function readBusy(db: Database, userId: string, { start, end }: Span) {
  const { id, startsAt, endsAt, allDay, title } = busyTimes;
  return db
    .select({ id, startsAt, endsAt, allDay, title })
    .from(busyTimes)
    .where(and(eq(busyTimes.personId, userId), lt(startsAt, instantOf(end)), gt(endsAt, instantOf(start))))
    .orderBy(startsAt);
}

function readUnavailable(db: Database, userId: string, days: readonly Day[]) {
  const { id, note, startsOn, endsOn } = unavailablePeriods;
  return db
    .select({ id, note, startsOn, endsOn })
    .from(unavailablePeriods)
    .where(
      and(
        eq(unavailablePeriods.personId, userId),
        lte(startsOn, days[days.length - 1].key),
        gte(endsOn, days[0].key),
      ),
    )
    .orderBy(startsOn);
}

/**
 * Conventions and guest spots that have dates. If several overlap, the first one in the order of
 * `journeyOrder` counts.
 */
export async function readStays(db: Database, artistId: string, { start, end }: Span) {
  const all = journeys(db);
  const { kind, city, startsAt, endsAt, studioId } = all;
  const until = sql<string>`coalesce(${endsAt}, ${startsAt} + interval '1 minute')`.mapWith(endsAt);
  const stays = await db
    .select({ kind, city, startsAt, endsAt: until, studioId })
    .from(all)
    .where(and(eq(all.artistId, artistId), lt(startsAt, instantOf(end)), gt(until, instantOf(start))))
    .orderBy(journeyOrder(all));
  return stays.flatMap(({ kind, city, startsAt, endsAt, studioId }) =>
    startsAt ? [{ ...spanOf({ startsAt, endsAt }), studioId, context: { kind, city: city ?? '' } }] : [],
  );
}
