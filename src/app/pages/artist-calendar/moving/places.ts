/** Calculates where an appointment can be moved to. */
import type { OpeningHours } from '../../../domain/bookings/booking-options.ts';
import { type CalendarNow, isSameSlot } from '../../../domain/bookings/booking-clashes.ts';
import { type CalendarSlot, SNAP_MIN, isPastSlot } from '../../../domain/dates/calendar-slots.ts';
import { addDaysToKey, type DateKey } from '../../../domain/dates/day-keys.ts';
import { type CalendarItem, isBlocking, pauseAround } from '../days/items.ts';

/** `move` changes the day or the start, `resize` the length. */
export type MoveKind = 'move' | 'resize';

export interface ObstacleHit {
  readonly item: CalendarItem;
  /** True if `item` doesn't overlap the slot, but the buffer between them is too short. */
  readonly isPause: boolean;
}

/**
 * Returns the item that blocks this slot, or null. Prefers overlapping items to those that only lack a
 * buffer, and earlier items to later ones.
 */
export function findObstacle(
  items: readonly CalendarItem[],
  ownKey: string,
  { day, startMin, durationMin }: CalendarSlot,
  bufferMin: number,
): ObstacleHit | null {
  const touches = (item: CalendarItem, pause: number) =>
    startMin < item.startMin + item.durationMin + pause && startMin + durationMin > item.startMin - pause;
  const [first] = items
    .filter((item) => item.day === day && item.key !== ownKey && isBlocking(item))
    .filter((item) => touches(item, pauseAround(item, bufferMin)))
    .map((item) => ({ item, isPause: !touches(item, 0) }))
    .sort(
      (one, other) => Number(one.isPause) - Number(other.isPause) || one.item.startMin - other.item.startMin,
    );
  return first ?? null;
}

interface Surroundings {
  readonly items: readonly CalendarItem[];
  readonly bufferMin: number;
  readonly now: CalendarNow;
}

/** Whether an appointment can be moved or resized to `to`. One in progress can still change its length. */
export function canLand(
  { key }: CalendarItem,
  from: CalendarSlot,
  to: CalendarSlot,
  { items, bufferMin, now }: Surroundings,
): 'ok' | 'past' | 'busy' {
  const isMoved = to.day !== from.day || to.startMin !== from.startMin;
  if (isMoved && isPastSlot(to, now.today, now.nowMin)) return 'past';
  return findObstacle(items, key, to, bufferMin) ? 'busy' : 'ok';
}

/** The grid as it is currently displayed, with its size in pixels. */
export interface Grid {
  readonly days: readonly DateKey[];
  readonly hours: OpeningHours;
  readonly width: number;
  readonly height: number;
}

const within = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most));

/** Rounds to the nearest half hour; halves round up. */
export const snapTo30 = (minutes: number): number => Math.round(minutes / SNAP_MIN) * SNAP_MIN;

const startWithin = (start: number, { openMin, closeMin }: OpeningHours, durationMin: number) =>
  within(start, openMin, Math.max(openMin, closeMin - durationMin));
const lengthWithin = (length: number, { closeMin }: OpeningHours, startMin: number) =>
  within(length, SNAP_MIN, Math.max(SNAP_MIN, closeMin - startMin));

const minutesOf = (pixels: number, { hours, height }: Grid) =>
  height > 0 ? (pixels / height) * (hours.closeMin - hours.openMin) : 0;

/** Returns the slot after a drag by `dx` and `dy` pixels. */
export function dragTarget(
  kind: MoveKind,
  from: CalendarSlot,
  { dx, dy }: { readonly dx: number; readonly dy: number },
  grid: Grid,
): CalendarSlot {
  const minutes = minutesOf(dy, grid);
  if (kind === 'resize') {
    const length = snapTo30(from.durationMin + minutes);
    return { ...from, durationMin: lengthWithin(length, grid.hours, from.startMin) };
  }
  const columnWidth = grid.width / grid.days.length;
  const columns = columnWidth > 0 ? Math.round(dx / columnWidth) : 0;
  const startMin = startWithin(snapTo30(from.startMin + minutes), grid.hours, from.durationMin);
  return { ...from, day: dayAside(from.day, columns, grid.days), startMin };
}

function dayAside(day: DateKey, columns: number, days: readonly DateKey[]): DateKey {
  const place = days.indexOf(day);
  return place < 0 ? day : days[within(place + columns, 0, days.length - 1)];
}

export type Direction = 'up' | 'down' | 'left' | 'right';

/**
 * Returns the slot after one press of an arrow key, which changes it by half an hour or a day. The new day
 * needn't be visible. Returns an equal slot if the key has no effect.
 */
export function keyStepTarget(
  kind: MoveKind,
  slot: CalendarSlot,
  direction: Direction,
  hoursOn: (day: DateKey) => OpeningHours,
): CalendarSlot {
  const step = { up: -1, down: 1, left: -1, right: 1 }[direction];
  if (direction === 'left' || direction === 'right') {
    const day = addDaysToKey(slot.day, step);
    return kind === 'resize' ? slot : tapMoveTarget(slot, day, slot.startMin, hoursOn(day));
  }
  const minutes = step * SNAP_MIN;
  const hours = hoursOn(slot.day);
  return kind === 'resize'
    ? { ...slot, durationMin: lengthWithin(snapTo30(slot.durationMin) + minutes, hours, slot.startMin) }
    : { ...slot, startMin: startWithin(snapTo30(slot.startMin) + minutes, hours, slot.durationMin) };
}

/** Start of the half hour that is `y` pixels below the top of the grid. */
export function minuteAtOffset(y: number, grid: Grid): number {
  const { openMin, closeMin } = grid.hours;
  const minute = Math.floor((openMin + minutesOf(y, grid)) / SNAP_MIN) * SNAP_MIN;
  return within(minute, openMin, closeMin - SNAP_MIN);
}

export function tapMoveTarget(
  from: CalendarSlot,
  day: DateKey,
  minute: number,
  hours: OpeningHours,
): CalendarSlot {
  return { ...from, day, startMin: startWithin(minute, hours, from.durationMin) };
}

/** Returns `resize` if only the length changes, otherwise `move`. */
export function pendingKind(from: CalendarSlot, to: CalendarSlot): MoveKind {
  return from.day === to.day && from.startMin === to.startMin && !isSameSlot(from, to) ? 'resize' : 'move';
}
