import { ICalCalendar, ICalCalendarMethod, ICalEventStatus } from 'ical-generator';
import type { Instant } from '../../contract/shared.ts';
import { findCity } from '../../src/app/domain/cities.ts';
import {
  dateKeyToInstant,
  DEFAULT_TIME_ZONE,
  minutesOfDay,
  toDateKey,
  zoneOffsetMinutes,
} from '../../src/app/domain/day-keys.ts';
import { fromNow, instantOf, SECOND } from '../base/clock.ts';

/** An appointment as other calendars take it. */
export interface CalendarEvent {
  /** The same whenever the appointment is told again, so that it replaces its earlier self. */
  readonly id: string;
  readonly startsAt: Instant;
  readonly endsAt: Instant;
  readonly title: string;
  readonly place: string | null;
  /** Takes its earlier self out of the calendar. */
  readonly isCancelled?: boolean;
}

const { PUBLISH, CANCEL } = ICalCalendarMethod;
const typeOf = (method: string) => `text/calendar; charset=utf-8; method=${method}`;
export const CALENDAR_TYPE = typeOf(PUBLISH);

/** Where clocks don't go as in Italy, by country. */
const ZONES = new Map([
  ['GB', 'Europe/London'],
  ['JP', 'Asia/Tokyo'],
  ['NZ', 'Pacific/Auckland'],
]);

const foreignZone = (city: string | null | undefined) => ZONES.get(findCity(city)?.country ?? '');

/** How many minutes the clock of this city is ahead of ours, or behind it. */
export function minutesAhead(city: string | null | undefined, time: Instant): number {
  const zone = foreignZone(city);
  return zone ? zoneOffsetMinutes(zone, time) - zoneOffsetMinutes(DEFAULT_TIME_ZONE, time) : 0;
}

/**
 * Pages and mails say "14:00" wherever the artist is, and people come when the clock there says so. Other calendars know
 * zones, so for them it has to be that moment. A place ends with its city.
 */
export function onClockThere(event: CalendarEvent): CalendarEvent {
  const zone = foreignZone(event.place?.split(', ').at(-1));
  if (!zone) return event;
  const there = (time: Instant) => {
    const day = toDateKey(DEFAULT_TIME_ZONE, time);
    return instantOf(dateKeyToInstant(zone, day, minutesOfDay(DEFAULT_TIME_ZONE, time)).getTime());
  };
  return { ...event, startsAt: there(event.startsAt), endsAt: there(event.endsAt) };
}

interface FileOptions {
  /** What a calendar that follows the file is called. */
  readonly name?: string;
  readonly now?: Instant;
}

/** An iCalendar file. Times are in UTC: every calendar shows them in its own zone. */
export function calendarFile(
  events: readonly CalendarEvent[],
  { name, now = fromNow() }: FileOptions = {},
): string {
  const calendar = new ICalCalendar({
    name,
    prodId: '//Vellora//Vellora//IT',
    method: events.some(({ isCancelled }) => isCancelled) ? CANCEL : PUBLISH,
    events: events.map(onClockThere).map(({ id, startsAt, endsAt, title, place, isCancelled }) => ({
      id: `${id}@vellora`,
      stamp: now,
      // Calendars keep the version with the highest number.
      sequence: Math.floor(Date.parse(now) / SECOND) % 2 ** 31,
      start: startsAt,
      end: endsAt,
      summary: oneLine(title),
      location: place && oneLine(place),
      status: isCancelled ? ICalEventStatus.CANCELLED : null,
    })),
  });
  return `${calendar}\r\n`;
}

/** An appointment as a mail brings it. It gives way to the files of mails that were written later. */
export const attachedFile = (event: CalendarEvent, writtenAt: Instant) => ({
  filename: 'vellora.ics',
  content: calendarFile([event], { now: writtenAt }),
  contentType: typeOf(event.isCancelled ? CANCEL : PUBLISH),
});

const oneLine = (text: string) => text.replace(/\p{Cc}+/gu, ' ');
