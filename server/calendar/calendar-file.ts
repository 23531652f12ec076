import { ICalCalendar, ICalCalendarMethod } from 'ical-generator';
import type { Instant } from '../../contract/shared.ts';
import { fromNow, SECOND } from '../clock.ts';

/** An appointment as other calendars take it. */
export interface CalendarEvent {
  /** The same whenever the appointment is told again, so that it replaces its earlier self. */
  readonly id: string;
  readonly startsAt: Instant;
  readonly endsAt: Instant;
  readonly title: string;
  readonly place: string | null;
}

export const CALENDAR_TYPE = 'text/calendar; charset=utf-8; method=PUBLISH';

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
    method: ICalCalendarMethod.PUBLISH,
    events: events.map(({ id, startsAt, endsAt, title, place }) => ({
      id: `${id}@vellora`,
      stamp: now,
      // Calendars keep the version with the highest number.
      sequence: Math.floor(Date.parse(now) / SECOND) % 2 ** 31,
      start: startsAt,
      end: endsAt,
      summary: oneLine(title),
      location: place && oneLine(place),
    })),
  });
  return `${calendar}\r\n`;
}

const oneLine = (text: string) => text.replace(/\p{Cc}+/gu, ' ');
