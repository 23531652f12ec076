import type { DayPart, Weekday } from '../../../../contract/shared.ts';
import { weekdayLabel } from '../../domain/brief/brief-labels.ts';
import { WEEKDAYS } from '../../domain/dates/day-keys.ts';
import { msg, translate } from '../../domain/translate.ts';

interface TimeChip {
  readonly label: string;
  readonly on: boolean;
}

export interface DayChip extends TimeChip {
  readonly day: Weekday;
}

export interface DayPartChip extends TimeChip {
  readonly id: DayPart | null;
}

/** Null if the client has no preference. */
const DAY_PARTS: readonly (readonly [DayPart | null, string])[] = [
  ['MORNING', msg('Mattina')],
  ['AFTERNOON', msg('Pomeriggio')],
  [null, msg('Indifferente')],
];

export function weekdayChips(chosen: readonly Weekday[]): DayChip[] {
  return WEEKDAYS.map((day) => ({ day, label: weekdayLabel(day), on: chosen.includes(day) }));
}

export function dayPartChips(chosen: DayPart | null): DayPartChip[] {
  return DAY_PARTS.map(([id, label]) => ({ id, label: translate(label), on: id === chosen }));
}
