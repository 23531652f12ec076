import type { Instant, Named } from '../../../../contract/shared.ts';
import { isDateKey } from '../../domain/calendar-days.ts';
import { dateKeyToInstant } from '../../domain/day-keys.ts';

/** Whole centimetres, as people write them: "12", "12 cm". */
export function parseSizeCm(text: string): number | null {
  return parseWhole(text.replace(/cm/i, ''), 300);
}

export function parseWhole(text: string, max: number): number | null {
  const digits = text.trim();
  const value = /^\d{1,3}$/.test(digits) ? Number(digits) : 0;
  return value >= 1 && value <= max ? value : null;
}

/** The styles that the artist can note, each once. */
export function mergeStyleOptions(...lists: (readonly Named[])[]): Named[] {
  return [...new Map(lists.flat().map((style) => [style.slug, style])).values()];
}

/** A second tap on what is chosen takes it back. */
export function toggleSlug(current: string | null, tapped: string): string | null {
  return current === tapped ? null : tapped;
}

/** 23:59 of the day in a date field. Null when it is empty, or when the browser left something else in it. */
export function endOfDay(zone: string, day: string): Instant | null {
  return isDateKey(day) ? dateKeyToInstant(zone, day, 1439).toISOString() : null;
}
