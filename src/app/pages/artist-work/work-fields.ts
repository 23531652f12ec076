import type { Instant, Named } from '../../../../contract/shared.ts';
import { isDateKey } from '../../domain/dates/calendar-days.ts';
import { dateKeyToInstant } from '../../domain/dates/day-keys.ts';

/** Parses whole centimetres, such as "12" or "12 cm". */
export function parseSizeCm(text: string): number | null {
  return parseWhole(text.replace(/cm/i, ''), 300);
}

export function parseWhole(text: string, max: number): number | null {
  const digits = text.trim();
  const value = /^\d{1,3}$/.test(digits) ? Number(digits) : 0;
  return value >= 1 && value <= max ? value : null;
}

/** Merges lists of styles without duplicates. */
export function mergeStyleOptions(...lists: (readonly Named[])[]): Named[] {
  return [...new Map(lists.flat().map((style) => [style.slug, style])).values()];
}

/** Selects the tapped option, or clears it if it was selected. */
export function toggleSlug(current: string | null, tapped: string): string | null {
  return current === tapped ? null : tapped;
}

/** Returns 23:59 on the day in a date field. Null if the field is empty or invalid. */
export function endOfDay(zone: string, day: string): Instant | null {
  return isDateKey(day) ? dateKeyToInstant(zone, day, 1439).toISOString() : null;
}
