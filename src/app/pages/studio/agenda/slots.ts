/** When the agenda can book somebody, and how it says that. */
import type { HoursRule } from '../../../../../contract/shared.ts';
import type { CalendarNow } from '../../../domain/booking-clashes.ts';
import { newBookingDraft } from '../../../domain/booking-draft.ts';
import {
  type BookingFormOptions,
  CALENDAR_FORM_OPTIONS,
  type OpeningHours,
  USUAL_HOURS,
  bookingFormOptions,
} from '../../../domain/booking-options.ts';
import { noonOfKey } from '../../../domain/calendar-days.ts';
import { weekdayShortName } from '../../../domain/calendar-names.ts';
import { type CalendarSlot, isPastSlot } from '../../../domain/calendar-slots.ts';
import { formatShortWeekdayDate } from '../../../domain/dates.ts';
import {
  DAY_MIN,
  type DateKey,
  addDaysToKey,
  daysBetweenKeys,
  parseDateKey,
  weekdayOfKey,
} from '../../../domain/day-keys.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { formatMinutes } from '../../../domain/times.ts';
import { isItalianLocale, translate } from '../../../domain/translate.ts';
import { openingHoursOf } from './days.ts';

/** On a closed day the usual hours are offered too: the server says whether the studio allows them. */
export function bookingWindow(rules: readonly HoursRule[] | null, day: DateKey): OpeningHours {
  return openingHoursOf(rules, weekdayOfKey(day)) ?? USUAL_HOURS;
}

/** The starts and lengths to choose from, with those of the slot. */
export function slotChoices(
  slot: CalendarSlot,
  { today, nowMin }: CalendarNow,
  rules: readonly HoursRule[] | null,
): Pick<BookingFormOptions, 'hours' | 'durations'> {
  const window = bookingWindow(rules, slot.day);
  return bookingFormOptions(today, slot, { ...CALENDAR_FORM_OPTIONS, ...window, nowMin });
}

/** Where the sheet begins: the agenda's day, but never a time that has passed. */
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
