/** Default time, choices and labels for a new appointment in the agenda. */
import type { HoursRule } from '../../../../../contract/shared.ts';
import type { CalendarNow } from '../../../domain/bookings/booking-clashes.ts';
import { newBookingDraft } from '../../../domain/bookings/booking-draft.ts';
import {
  type BookingFormOptions,
  CALENDAR_FORM_OPTIONS,
  type OpeningHours,
  USUAL_HOURS,
  bookingFormOptions,
} from '../../../domain/bookings/booking-options.ts';
import { noonOfKey } from '../../../domain/dates/calendar-days.ts';
import { weekdayShortName } from '../../../domain/dates/calendar-names.ts';
import { type CalendarSlot, isPastSlot } from '../../../domain/dates/calendar-slots.ts';
import { formatShortWeekdayDate } from '../../../domain/dates/date-texts.ts';
import {
  DAY_MIN,
  type DateKey,
  addDaysToKey,
  daysBetweenKeys,
  parseDateKey,
  weekdayOfKey,
} from '../../../domain/dates/day-keys.ts';
import { formatMinutes } from '../../../domain/dates/times.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { isItalianLocale, translate } from '../../../domain/translate.ts';
import { openingHoursOf } from './days.ts';

/**
 * Hours in which appointments can be booked. For a closed day, returns the usual hours: the server decides
 * whether the studio allows the booking.
 */
export function bookingWindow(rules: readonly HoursRule[] | null, day: DateKey): OpeningHours {
  return openingHoursOf(rules, weekdayOfKey(day)) ?? USUAL_HOURS;
}

/** The start times and lengths to choose from, always including those of `slot`. */
export function slotChoices(
  slot: CalendarSlot,
  { today, nowMin }: CalendarNow,
  rules: readonly HoursRule[] | null,
): Pick<BookingFormOptions, 'hours' | 'durations'> {
  const window = bookingWindow(rules, slot.day);
  return bookingFormOptions(today, slot, { ...CALENDAR_FORM_OPTIONS, ...window, nowMin });
}

/**
 * Returns the default time of a new appointment on `day`. If that time is in the past, returns one later today
 * or tomorrow.
 */
export function initialSlot(
  day: DateKey,
  now: CalendarNow,
  rules: readonly HoursRule[] | null,
): CalendarSlot {
  const { today, nowMin } = now;
  const usualSlot = (on: DateKey): CalendarSlot => {
    const { startMin, durationMin } = newBookingDraft(on, bookingWindow(rules, on));
    return { day: on, startMin, durationMin };
  };
  if (day > today) return usualSlot(day);
  const slot = usualSlot(today);
  if (!isPastSlot(slot, today, nowMin)) return slot;
  const next = slotChoices(slot, now, rules).hours.find(({ disabled }) => !disabled);
  return next ? { ...slot, startMin: next.value } : usualSlot(addDaysToKey(today, 1));
}

/** "Domani", "Ven 12", "Ven 26 mar" */
export function slotDayLabel(day: DateKey, today: DateKey): string {
  const away = daysBetweenKeys(today, day);
  if (away === 0) return translate('Oggi');
  if (away === 1) return translate('Domani');
  if (away > 0 && away < 7 && isItalianLocale()) {
    return `${weekdayShortName(weekdayOfKey(day))} ${parseDateKey(day).day}`;
  }
  return formatShortWeekdayDate(noonOfKey(day), 'UTC');
}

/** "Domani · Postazione 1 · 14:00 – 17:00" */
export function slotText(
  station: string | null,
  { startMin, durationMin }: CalendarSlot,
  dayLabel: string | null,
): string {
  const end = (startMin + durationMin) % DAY_MIN;
  return joinParts(dayLabel, station, `${formatMinutes(startMin)} – ${formatMinutes(end)}`);
}
