/** Positions everything on the day grid in percentages, so that the browser can resize it. */
import type { OpeningHours } from '../../../domain/bookings/booking-options.ts';
import type { DateKey } from '../../../domain/dates/day-keys.ts';
import { formatClock, formatClockRange } from '../../../domain/dates/times.ts';
import { type HoursSource, dayHours, hasHoursInfo } from './hours.ts';
import { type CalendarItem, itemAria } from './items.ts';

const HOUR_HEIGHT_PX = 43;
const MIN_GRID_HEIGHT_PX = 360;
const COLUMN_GAP_PX = 2;
/** Minimum length of a block that shows its time. Shorter ones have no room for it. */
const TIMED_FROM_MIN = 90;

const spanOf = ({ openMin, closeMin }: OpeningHours) => closeMin - openMin;

export function gridHeight(hours: OpeningHours): number {
  return Math.max(MIN_GRID_HEIGHT_PX, (spanOf(hours) / 60) * HOUR_HEIGHT_PX);
}

export interface HourLabel {
  readonly text: string;
  /** True if the label of the current time covers this one. */
  readonly covered: boolean;
}

const LABEL_HEIGHT_PX = 14;

export function hourLabels(hours: OpeningHours, now: NowLine | null): HourLabel[] {
  const perMinute = gridHeight(hours) / spanOf(hours);
  return Array.from({ length: spanOf(hours) / 60 + 1 }, (_, hour) => {
    const minute = hours.openMin + hour * 60;
    return {
      text: formatClock(minute),
      covered: now !== null && Math.abs(now.minute - minute) * perMinute < LABEL_HEIGHT_PX,
    };
  });
}

export interface NowLine {
  readonly minute: number;
  readonly text: string;
  readonly topPct: number;
}

export function nowLine(minute: number, hours: OpeningHours): NowLine | null {
  if (minute < hours.openMin || minute > hours.closeMin) return null;
  return { minute, text: formatClock(minute), topPct: shareOf(minute, hours) };
}

/** Distance from the top of the grid, in percent of its height. */
const shareOf = (minute: number, hours: OpeningHours) => ((minute - hours.openMin) / spanOf(hours)) * 100;

export interface OffHoursBand {
  readonly topPct: number;
  readonly heightPct: number;
}

/** The parts of a day's column that are outside the artist's working hours. */
export function offHoursShading(day: DateKey, grid: OpeningHours, source: HoursSource): OffHoursBand[] {
  if (!hasHoursInfo(source)) return [];
  const hours = dayHours(day, source);
  if (!hours) return [{ topPct: 0, heightPct: 100 }];
  const open = Math.min(Math.max(shareOf(hours.openMin, grid), 0), 100);
  const close = Math.min(Math.max(shareOf(hours.closeMin, grid), open), 100);
  return [
    { topPct: 0, heightPct: open },
    { topPct: close, heightPct: 100 - close },
  ].filter(({ heightPct }) => heightPct > 0);
}

/** Position and size of a block, relative to the grid. */
export interface EventBlock {
  readonly item: CalendarItem;
  readonly translate: string;
  readonly width: string;
  readonly height: string;
  readonly time: string;
  readonly showTime: boolean;
  readonly aria: string;
}

const meet = (one: CalendarItem, other: CalendarItem) =>
  one.day === other.day &&
  one.startMin < other.startMin + other.durationMin &&
  other.startMin < one.startMin + one.durationMin;

/**
 * Keeps the blocks in the order of `items`, even while one is being moved. Moving its element within the DOM
 * would remove the focus or end the drag.
 */
export function eventBlocks(
  shown: readonly DateKey[],
  items: readonly CalendarItem[],
  hours: OpeningHours,
): EventBlock[] {
  const column = `(100cqw - ${COLUMN_GAP_PX * (shown.length - 1)}px) / ${shown.length}`;
  const appointments = items.filter(({ source, day }) => source === 'appointment' && shown.includes(day));
  return items.flatMap((item) => {
    const place = shown.indexOf(item.day);
    const endMin = item.startMin + item.durationMin;
    if (place < 0 || item.startMin >= hours.closeMin || endMin <= hours.openMin) return [];
    const top = Math.max(shareOf(item.startMin, hours), 0);
    const bottom = Math.min(shareOf(endMin, hours), 100);
    // Overlapping appointments share the width of the column, so that both are visible.
    const atOnce = appointments.includes(item) ? appointments.filter((other) => meet(item, other)) : [item];
    // Leave one pixel free on each side of the column.
    const width = `(${column} - 2px) / ${atOnce.length}`;
    return [
      {
        item,
        translate: `calc(${column} * ${place} + ${COLUMN_GAP_PX * place + 1}px + ${width} * ${atOnce.indexOf(item)}) ${top}cqh`,
        width: `calc(${width})`,
        height: `${bottom - top}cqh`,
        time: formatClockRange(item.startMin, endMin),
        showTime: item.durationMin >= TIMED_FROM_MIN,
        aria: itemAria(item),
      },
    ];
  });
}
