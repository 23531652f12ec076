import { ICalCalendar, ICalCalendarMethod, ICalEventStatus } from 'ical-generator';
import type { Instant } from '../../contract/shared.ts';
import { findCity } from '../../src/app/domain/catalog/cities.ts';
import {
  dateKeyToInstant,
  DEFAULT_TIME_ZONE,
  minutesOfDay,
  toDateKey,
  zoneOffsetMinutes,
} from '../../src/app/domain/dates/day-keys.ts';
import { instantOf, isoNow, SECOND } from '../base/clock.ts';

/** An appointment to export to other calendars. */
export interface CalendarEvent {
  /** Stays the same in later files, so that they replace the event. */
  readonly id: string;
  readonly startsAt: Instant;
  readonly endsAt: Instant;
  readonly title: string;
  readonly place: string | null;
  /** Removes the event from the calendar. */
  readonly isCancelled?: boolean;
}

const { PUBLISH, CANCEL } = ICalCalendarMethod;
const typeOf = (method: string) => `text/calendar; charset=utf-8; method=${method}`;
export const CALENDAR_TYPE = typeOf(PUBLISH);

/** Time zones that differ from Italy's, by country. */
const ZONES = new Map([
  ['GB', 'Europe/London'],
  ['JP', 'Asia/Tokyo'],
  ['NZ', 'Pacific/Auckland'],
]);

const foreignZone = (city: string | null | undefined) => ZONES.get(findCity(city)?.country ?? '');

/** How many minutes the city's clocks are ahead of Italy's. Negative if they are behind. */
export function minutesAhead(city: string | null | undefined, time: Instant): number {
  const zone = foreignZone(city);
  return zone ? zoneOffsetMinutes(zone, time) - zoneOffsetMinutes(DEFAULT_TIME_ZONE, time) : 0;
}

/**
 * Converts an event abroad to the time zone of its city, which is the last part of `place`. Pages and emails
 * always show local time: "14:00" is what the clock says where the artist is. Other calendars know time
 * zones, so they need the exact moment.
 */
export function toCityTimeZone(event: CalendarEvent): CalendarEvent {
  const zone = foreignZone(event.place?.split(', ').at(-1));
  if (!zone) return event;
  const there = (time: Instant) => {
    const day = toDateKey(DEFAULT_TIME_ZONE, time);
    return instantOf(dateKeyToInstant(zone, day, minutesOfDay(DEFAULT_TIME_ZONE, time)).getTime());
  };
  return { ...event, startsAt: there(event.startsAt), endsAt: there(event.endsAt) };
}

interface FileOptions {
  /** Title that calendar apps show when they subscribe to the file. */
  readonly name?: string;
  readonly now?: Instant;
}

/** Creates an iCalendar file. Its times are in UTC: every calendar shows them in its own time zone. */
export function calendarFile(
  events: readonly CalendarEvent[],
  { name, now = isoNow() }: FileOptions = {},
): string {
  const calendar = new ICalCalendar({
    name,
    prodId: '//Vellora//Vellora//IT',
    method: events.some(({ isCancelled }) => isCancelled) ? CANCEL : PUBLISH,
    events: events.map(toCityTimeZone).map(({ id, startsAt, endsAt, title, place, isCancelled }) => ({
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

/** File to attach to an email about an appointment. Files of later emails replace it in the calendar. */
export const attachedFile = (event: CalendarEvent, writtenAt: Instant) => ({
  filename: 'vellora.ics',
  content: calendarFile([event], { now: writtenAt }),
  contentType: typeOf(event.isCancelled ? CANCEL : PUBLISH),
});

const oneLine = (text: string) => text.replace(/\p{Cc}+/gu, ' ');
