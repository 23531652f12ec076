/** Options of the form for calendar entries, and the search for the first free time. */
import { isDateKey, noonOfKey } from '../dates/calendar-days.ts';
import { weekdayShortName } from '../dates/calendar-names.ts';
import { type CalendarSlot, SNAP_MIN, isPastSlot } from '../dates/calendar-slots.ts';
import { formatDayMonth } from '../dates/date-texts.ts';
import {
  type DateKey,
  addDaysToKey,
  daysBetweenKeys,
  parseDateKey,
  weekdayOfKey,
} from '../dates/day-keys.ts';
import { formatMinutes } from '../dates/times.ts';
import { msg, translate } from '../translate.ts';
import { type BusyInterval, type CalendarNow, durationText, overlapClash } from './booking-clashes.ts';
import {
  BOOKING_KINDS,
  type BookingDraft,
  type BookingKind,
  type Choice,
  DEFAULT_CLOSE_MIN,
  DEFAULT_OPEN_MIN,
} from './booking-draft.ts';

export interface OpeningHours {
  readonly openMin: number;
  readonly closeMin: number;
}

/** Default when no opening hours are set. */
export const USUAL_HOURS: OpeningHours = { openMin: DEFAULT_OPEN_MIN, closeMin: DEFAULT_CLOSE_MIN };

export interface BookingFormSettings extends Partial<OpeningHours> {
  /** Minutes between two start times. */
  readonly startStepMin?: number;
  /** Minutes between the last start time and closing time. */
  readonly lastStartGapMin?: number;
  readonly durations?: readonly number[];
  readonly kinds?: readonly BookingKind[];
  /** Number of days to list, starting today. */
  readonly days?: number;
  /** Current time in minutes. Earlier start times are disabled for today. */
  readonly nowMin?: number;
  /** Lets the user pick any other day too, up to `max`. */
  readonly pickDay?: { readonly max?: DateKey | null };
}

export interface DayPicker {
  readonly min: DateKey;
  readonly max: DateKey | null;
  /** The selected day, if it isn't one of the listed ones. */
  readonly value: DateKey | null;
  readonly label: string;
}

export interface BookingFormOptions {
  readonly days: readonly Choice<DateKey>[];
  readonly hours: readonly (Choice<number> & { readonly disabled?: true })[];
  readonly durations: readonly Choice<number>[];
  readonly kinds: readonly Choice<BookingKind>[];
  readonly picker?: DayPicker;
}

export const BOOKING_SAVE_ERROR = msg(
  'Non siamo riusciti a salvarla. Controlla la connessione e riprova: quello che hai scritto resta qui.',
);
export const BOOKING_DURATIONS: readonly number[] = [60, 120, 180, 240, 300];

/** Options for an artist's own calendar, which has a start time every half hour. */
export const CALENDAR_FORM_OPTIONS = {
  startStepMin: SNAP_MIN,
  lastStartGapMin: SNAP_MIN,
  durations: Array.from({ length: 24 }, (_, place) => (place + 1) * SNAP_MIN),
} as const satisfies BookingFormSettings;

export function bookingFormOptions(
  today: DateKey,
  draft: CalendarSlot | null,
  settings: BookingFormSettings = {},
): BookingFormOptions {
  const { durations = BOOKING_DURATIONS, kinds, days: dayCount = 7, nowMin, pickDay } = settings;
  const listed = Array.from({ length: dayCount }, (_, days) => addDaysToKey(today, days));
  const days = pickDay || !draft ? listed : merged(listed, draft.day);
  const isOver = (startMin: number) =>
    nowMin !== undefined && isPastSlot({ day: draft?.day ?? today, startMin }, today, nowMin);
  return {
    days: days.map((value) => ({ value, label: dayLabel(value, today) })),
    hours: merged(startsOf(settings), draft?.startMin).map((value) => ({
      value,
      label: formatMinutes(value),
      ...(isOver(value) && { disabled: true }),
    })),
    durations: merged(durations, draft?.durationMin).map((value) => ({ value, label: durationText(value) })),
    kinds: (kinds ?? BOOKING_KINDS.map(({ value }) => value)).flatMap((kind) =>
      BOOKING_KINDS.filter(({ value }) => value === kind).map(({ value, label }) => ({
        value,
        label: translate(label),
      })),
    ),
    ...(pickDay && {
      picker: dayPicker(today, pickDay.max ?? null, draft && !listed.includes(draft.day) ? draft.day : null),
    }),
  };
}

function merged<T extends string | number>(values: readonly T[], own: T | undefined): T[] {
  if (own === undefined || values.includes(own)) return [...values];
  return [...values, own].sort((one, other) => (one < other ? -1 : 1));
}

function startsOf({
  openMin = DEFAULT_OPEN_MIN,
  closeMin = DEFAULT_CLOSE_MIN,
  startStepMin = 60,
  lastStartGapMin = 120,
}: BookingFormSettings): number[] {
  const step = startStepMin > 0 ? startStepMin : 60;
  const last = Math.max(openMin, closeMin - lastStartGapMin);
  return Array.from(
    { length: Math.floor((last - openMin) / step) + 1 },
    (_, place) => openMin + place * step,
  );
}

function dayLabel(day: DateKey, today: DateKey): string {
  const away = daysBetweenKeys(today, day);
  if (away === 0) return translate('Oggi');
  if (away === 1) return translate('Domani');
  return `${weekdayShortName(weekdayOfKey(day))} ${parseDateKey(day).day}`;
}

function dayPicker(min: DateKey, max: DateKey | null, value: DateKey | null): DayPicker {
  const label = value
    ? `${weekdayShortName(weekdayOfKey(value))} ${formatDayMonth(noonOfKey(value), 'UTC')}`
    : translate('Altro giorno…');
  return { min, max, value, label };
}

/** Returns the day entered in a date field, or null if it isn't allowed. */
export function pickedDay(text: string, { min, max }: Pick<DayPicker, 'min' | 'max'>): DateKey | null {
  const day = text.trim();
  return isDateKey(day) && day >= min && (max === null || day <= max) ? day : null;
}

interface FreeStartSearch extends Omit<BookingFormSettings, 'nowMin'>, CalendarNow {
  /** Returns null for a day off. */
  readonly hoursOf?: (day: DateKey) => OpeningHours | null;
}

/**
 * Moves the draft to the first free start time, searching from its current one. Returns the same object if there is
 * none.
 */
export function placeDraftAtFirstFree(
  draft: BookingDraft,
  busy: readonly BusyInterval[],
  { today, nowMin, days = 7, hoursOf, ...settings }: FreeStartSearch,
): BookingDraft {
  for (let away = 0; away < days; away++) {
    const day = addDaysToKey(draft.day, away);
    const hours = hoursOf ? hoursOf(day) : settings;
    if (!hours) continue;
    const { closeMin = DEFAULT_CLOSE_MIN } = hours;
    const startMin = startsOf({ ...settings, ...hours }).find(
      (start) =>
        (away > 0 || start >= draft.startMin) &&
        start + draft.durationMin <= closeMin &&
        !isPastSlot({ day, startMin: start }, today, nowMin) &&
        !overlapClash({ day, startMin: start, durationMin: draft.durationMin }, busy),
    );
    if (startMin !== undefined) return { ...draft, day, startMin };
  }
  return draft;
}
