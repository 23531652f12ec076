import { ICalCalendar, ICalCalendarMethod, ICalEventStatus } from 'ical-generator';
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
  /** Takes its earlier self out of the calendar. */
  readonly isCancelled?: boolean;
}

const { PUBLISH, CANCEL } = ICalCalendarMethod;
const typeOf = (method: string) => `text/calendar; charset=utf-8; method=${method}`;
export const CALENDAR_TYPE = typeOf(PUBLISH);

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
    events: events.map(({ id, startsAt, endsAt, title, place, isCancelled }) => ({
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
