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

/** An iCalendar file. Times are in UTC: every calendar shows them in its own zone. */
export function calendarFile(events: readonly CalendarEvent[], now = fromNow()): string {
  const lines = [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Vellora//Vellora//IT',
    'CALSCALE:GREGORIAN',
    'METHOD:PUBLISH',
    ...events.flatMap(({ id, startsAt, endsAt, title, place }) => [
      'BEGIN:VEVENT',
      `UID:${id}@vellora`,
      `DTSTAMP:${compact(now)}`,
      // Calendars keep the version with the highest number.
      `SEQUENCE:${Math.floor(Date.parse(now) / SECOND) % 2 ** 31}`,
      `DTSTART:${compact(startsAt)}`,
      `DTEND:${compact(endsAt)}`,
      `SUMMARY:${escapeText(title)}`,
      ...(place ? [`LOCATION:${escapeText(place)}`] : []),
      'END:VEVENT',
    ]),
    'END:VCALENDAR',
  ];
  return lines.flatMap(fold).join('\r\n') + '\r\n';
}

/** "20260504T080000Z" */
function compact(instant: Instant): string {
  return instant.replace(/[-:]|\.\d+/g, '');
}

function escapeText(text: string): string {
  return text
    .replace(/[\\;,]/g, '\\$&')
    .replace(/\r?\n/g, '\\n')
    .replace(/\p{Cc}/gu, '');
}

/** A line holds at most 75 bytes; the rest follows on lines that begin with a blank. */
function fold(line: string): string[] {
  const folded: string[] = [];
  let current = '';
  for (const character of line) {
    if (Buffer.byteLength(current + character) > 75) {
      folded.push(current);
      current = ' ';
    }
    current += character;
  }
  return [...folded, current];
}
