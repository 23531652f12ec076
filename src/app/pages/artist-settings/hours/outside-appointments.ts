import type { ScheduleCheck } from '../../../../../contract/calendar.ts';
import { monthShortName, weekdayShortName } from '../../../domain/dates/calendar-names.ts';
import {
  minutesOfDay,
  toDateKey,
  zonedParts,
  type DateKey,
  type Instant,
} from '../../../domain/dates/day-keys.ts';
import { formatClock } from '../../../domain/dates/times.ts';
import { upperCase } from '../../../domain/intl-formats.ts';
import { formatShortName, joinParts } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';
import type { HoursWindow } from './week.ts';

/** An appointment that would fall outside the new working hours. */
export interface OutsideAppointmentRow {
  readonly id: string;
  readonly day: DateKey;
  readonly who: string;
  readonly when: string;
}

export function outsideRows(
  outside: ScheduleCheck['outside'],
  tz: string,
  now: Instant = Date.now(),
): OutsideAppointmentRow[] {
  const today = zonedParts(tz, now);
  return outside.map(({ appointmentId, startsAt, endsAt, projectWord, client }) => {
    const { year, month, day, weekday } = zonedParts(tz, startsAt);
    const isThisMonth = year === today.year && month === today.month;
    const date = [upperCase(weekdayShortName(weekday)), day, ...(isThisMonth ? [] : [monthShortName(month)])];
    const [from, to] = [startsAt, endsAt].map((time) => formatClock(minutesOfDay(tz, time)));

    const word = projectWord?.trim().toLocaleLowerCase('it') ?? '';
    const firstName = client?.firstName.trim().toLocaleLowerCase('it');
    const isName = firstName ? word.startsWith(firstName) : false;
    return {
      id: appointmentId,
      day: toDateKey(tz, startsAt),
      who: joinParts(formatShortName(client), isName ? null : word) || translate('Appuntamento'),
      when: `${date.join(' ')} · ${from} – ${to}`,
    };
  });
}

export function outsideLead(n: number, window: HoursWindow | null): string {
  if (!window) {
    return n === 1
      ? translate('Con i nuovi orari, un appuntamento resta fuori.')
      : translate('Con i nuovi orari, {n} appuntamenti restano fuori.', { n });
  }
  const [start, end] = [window.startMin, window.endMin].map(formatClock);
  return n === 1
    ? translate('Con la giornata {start} – {end}, un appuntamento resta fuori.', { start, end })
    : translate('Con la giornata {start} – {end}, {n} appuntamenti restano fuori.', { start, end, n });
}
