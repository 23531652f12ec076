/** Parses and checks a date that the artist types into a proposal, instead of selecting a free one. */
import { MANUAL_HORIZON_DAYS, MANUAL_MAX_LENGTH, MANUAL_MIN_LENGTH } from '../../../../../contract/limits.ts';
import type { ProposalSlot } from '../../../../../contract/requests.ts';
import { isDateKey } from '../../../domain/dates/calendar-days.ts';
import {
  DAY_MIN,
  DEFAULT_TIME_ZONE,
  type Instant,
  dateKeyToInstant,
  daysBetweenKeys,
  endOf,
  toDateKey,
} from '../../../domain/dates/day-keys.ts';
import { formatHours } from '../../../domain/measures.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { toggleCapped, windowLabel } from './proposal-rules.ts';

export const MANUAL_STEP_MIN = 30;
/** 23:30, the last half hour of the day. */
const LATEST_MANUAL_START = 1410;

export interface ManualDate {
  /** Text of the date field, which may not be a valid day. */
  readonly day: string;
  /** Minutes from midnight; null when the time is missing. */
  readonly startMin: number | null;
  readonly durationMin: number;
}

export type ManualDateProblem = 'DAY' | 'TIME' | 'LATE' | 'PAST' | 'FAR' | 'DUPLICATE';

export const MANUAL_DATE_TEXTS: Readonly<Record<ManualDateProblem, string>> = {
  DAY: msg('Scegli il giorno.'),
  TIME: msg('Scegli l’ora di inizio.'),
  PAST: msg('Quell’ora è già passata: scegline una più avanti.'),
  LATE: msg('Così la seduta finisce dopo mezzanotte: comincia prima o accorciala.'),
  FAR: msg('Proponi una data entro un anno.'),
  DUPLICATE: msg('Questa data c’è già tra quelle qui sopra.'),
};

export function readManualDate(day: string, time: string, durationMin: number): ManualDate {
  return { day, startMin: parseStartTime(time), durationMin };
}

/** Rounds to the nearest step; halves round up. */
function roundToStep(minutes: number, step = MANUAL_STEP_MIN): number {
  return Math.round(minutes / step) * step;
}

export function manualLengthFromHours(hours: number): number {
  return Math.min(Math.max(roundToStep(hours * 60), MANUAL_MIN_LENGTH), MANUAL_MAX_LENGTH);
}

/** Parses a time into minutes from midnight, rounded to the nearest half hour. Null if it is invalid. */
export function parseStartTime(text: string): number | null {
  const [, hours, minutes] = /^(\d{1,2}):(\d{2})/.exec(text.trim())?.map(Number) ?? [];
  if (hours === undefined || hours > 23 || minutes > 59) return null;
  return Math.min(roundToStep(hours * 60 + minutes), LATEST_MANUAL_START);
}

function manualStartInstant(
  { day, startMin }: ManualDate,
  zone = DEFAULT_TIME_ZONE,
): ProposalSlot['startsAt'] | null {
  return isDateKey(day) && startMin !== null ? dateKeyToInstant(zone, day, startMin).toISOString() : null;
}

/** Returns the first problem of a typed date, or null. `existingStarts` are the dates that are already listed. */
export function manualDateProblem(
  manual: ManualDate,
  existingStarts: readonly string[],
  now: Instant = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): ManualDateProblem | null {
  const { day, startMin, durationMin } = manual;
  if (!isDateKey(day)) return 'DAY';
  if (startMin === null) return 'TIME';
  if (startMin + durationMin > DAY_MIN) return 'LATE';
  const start = dateKeyToInstant(zone, day, startMin);
  if (start.getTime() <= new Date(now).getTime()) return 'PAST';
  if (daysBetweenKeys(toDateKey(zone, now), day) > MANUAL_HORIZON_DAYS) return 'FAR';
  return existingStarts.includes(start.toISOString()) ? 'DUPLICATE' : null;
}

export function manualSlot(manual: ManualDate, zone = DEFAULT_TIME_ZONE): ProposalSlot | null {
  const startsAt = manualStartInstant(manual, zone);
  return startsAt === null ? null : { startsAt, durationMin: manual.durationMin };
}

/** Adds a typed date to the list and selects it. */
export function addManualSlot(
  manualSlots: readonly ProposalSlot[],
  selected: readonly string[],
  slot: ProposalSlot,
): { manual: ProposalSlot[]; selected: string[] } {
  const { startsAt } = slot;
  const isKnown = manualSlots.some((other) => other.startsAt === startsAt);
  return {
    manual: isKnown ? [...manualSlots] : [...manualSlots, slot],
    selected: selected.includes(startsAt) ? [...selected] : toggleCapped(selected, startsAt),
  };
}

export function manualSlotLabel({ startsAt, durationMin }: ProposalSlot, zone = DEFAULT_TIME_ZONE): string {
  return windowLabel({ startsAt, endsAt: endOf(startsAt, durationMin) }, zone);
}

/** "30 min", "1,5 ore" */
export function minutesLabel(minutes: number): string {
  return minutes < 60 ? translate('{n} min', { n: minutes }) : formatHours(minutes / 60);
}
