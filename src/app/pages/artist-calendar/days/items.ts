/** Turns the records of the calendar into the blocks that it displays. */
import type { CalendarAppointment, CalendarDay, OpenSlot } from '../../../../../contract/calendar.ts';
import type { BookingStatus, CalendarConflict } from '../../../../../contract/shared.ts';
import type { BusyInterval } from '../../../domain/bookings/booking-clashes.ts';
import type { OpeningHours } from '../../../domain/bookings/booking-options.ts';
import { midSentenceLabel, zoneLabel } from '../../../domain/brief/stored-names.ts';
import { dayAriaLabel } from '../../../domain/dates/calendar-days.ts';
import { type CalendarSlot, SNAP_MIN, isLiveStatus } from '../../../domain/dates/calendar-slots.ts';
import {
  DAY_MIN,
  type DateKey,
  type Instant,
  endOf,
  minutesOfDay,
  toDateKey,
} from '../../../domain/dates/day-keys.ts';
import { formatClockRange } from '../../../domain/dates/times.ts';
import { groupBy } from '../../../domain/group-by.ts';
import { formatShortName, joinParts } from '../../../domain/short-texts.ts';
import { isItalianLocale, msg, translate } from '../../../domain/translate.ts';

export type CalendarItemSource =
  'appointment' | 'cancelled' | 'blocked' | 'busy' | 'unavailable' | 'open' | 'context';
/** Determines the colour of a block. */
export type CalendarItemKind = 'confermato' | 'attesa' | 'disdetta' | 'bloccato';

export interface CalendarItem extends CalendarSlot {
  readonly key: string;
  /** Id of the underlying record. */
  readonly id: string;
  readonly source: CalendarItemSource;
  readonly kind: CalendarItemKind;
  readonly label: string;
  /** The client's name, or the label of a block without a client. */
  readonly who: string;
  readonly status: BookingStatus | null;
  readonly submissionId: string | null;
  /** True for appointments that are pending or confirmed. */
  readonly movable: boolean;
  /** True if the artist won't be at the agreed place. The appointment can then be moved to the same time. */
  readonly placeLost?: boolean;
}

/** Minutes from midnight on `day`. Earlier instants return 0, later ones the end of the day. */
export function minuteInDay(zone: string, instant: Instant, day: DateKey): number {
  const key = toDateKey(zone, instant);
  if (key === day) return minutesOfDay(zone, instant);
  return key < day ? 0 : DAY_MIN;
}

const NO_APPOINTMENT = { kind: 'bloccato', status: null, submissionId: null, movable: false } as const;

/** Creates the blocks of a day. All-day entries cover the artist's working hours. */
export function itemsOfDay(record: CalendarDay, zone: string, hours: OpeningHours): CalendarItem[] {
  const { day } = record;
  const wholeDay = { day, startMin: hours.openMin, durationMin: hours.closeMin - hours.openMin };
  const placed = ({ startsAt, durationMin }: { startsAt: string; durationMin: number }) => ({
    day,
    startMin: minuteInDay(zone, startsAt, day),
    durationMin,
  });
  const named = (label: string) => ({ ...NO_APPOINTMENT, label, who: label });

  const items: CalendarItem[] = [
    ...record.appointments.map((appointment) => ({
      ...appointmentItem('appointment', appointment),
      ...placed(appointment),
    })),
    ...record.cancelled.map((appointment) => ({
      ...appointmentItem('cancelled', appointment),
      ...placed(appointment),
    })),
    ...record.blocked.map((block) => ({
      ...named(block.note?.trim() || translate(block.labelText)),
      ...placed(block),
      key: `blocked:${block.id}`,
      id: block.id,
      source: 'blocked' as const,
    })),
    ...record.busy.flatMap(({ id, startsAt, durationMin, allDay, title }) => {
      const startMin = minuteInDay(zone, startsAt, day);
      const endMin = minuteInDay(zone, endOf(startsAt, durationMin), day);
      const place = allDay ? wholeDay : { day, startMin, durationMin: endMin - startMin };
      if (place.durationMin <= 0) return [];
      return [{ ...named(title), ...place, key: `busy:${id}:${day}`, id, source: 'busy' as const }];
    }),
    ...record.free.flatMap((free) => {
      const { openSlotId: id, offered } = free;
      return offered && id ? [{ ...openItem(id), ...placed(free) }] : [];
    }),
  ];
  if (record.unavailable) {
    const { id, note } = record.unavailable;
    const label = note?.trim() || translate('Non disponibile');
    items.push({ ...named(label), ...wholeDay, key: `unavailable:${id}:${day}`, id, source: 'unavailable' });
  }
  if (record.context) {
    const { kind, city } = record.context;
    const label =
      kind === 'CONVENTION' ? translate('Convention {city}', { city }) : translate('Guest {city}', { city });
    items.push({ ...named(label.trim()), ...wholeDay, key: `context:${day}`, id: day, source: 'context' });
  }
  return items.sort(byStart);
}

const byStart = (one: CalendarItem, other: CalendarItem) =>
  one.startMin - other.startMin || one.key.localeCompare(other.key);

function appointmentItem(source: 'appointment' | 'cancelled', appointment: CalendarAppointment) {
  const { id, status, submissionId, clientName, placeLost } = appointment;
  const who = formatShortName(appointment.client) || clientName.trim();
  return {
    key: `${source}:${id}`,
    id,
    source,
    kind: kindOf(status),
    label:
      source === 'cancelled'
        ? joinParts(translate('Disdetta'), who)
        : joinParts(who, projectWordOf(appointment)),
    who,
    status,
    submissionId,
    movable: isLiveStatus(status),
    placeLost,
  };
}

function kindOf(status: BookingStatus): CalendarItemKind {
  if (status === 'PENDING') return 'attesa';
  return status === 'CANCELLED' ? 'disdetta' : 'confermato';
}

/** The body part, or an empty string if it only repeats the client's name. */
function projectWordOf({ projectWord, clientName, client }: CalendarAppointment): string {
  const word = projectWord?.trim() ?? '';
  const lower = word.toLowerCase();
  const firstName = client?.firstName.trim().toLowerCase();
  if (!word || lower === clientName.trim().toLowerCase() || (firstName && lower.startsWith(firstName)))
    return '';
  return isItalianLocale() ? lower : midSentenceLabel(zoneLabel(word));
}

function openItem(id: string) {
  const label = translate('Disponibile');
  return { ...NO_APPOINTMENT, key: `open:${id}`, id, source: 'open' as const, label, who: label };
}

/** Creates the block of an open slot that may not be among the loaded days. */
export function openSlotItem({ id, startsAt, durationMin }: OpenSlot, zone: string): CalendarItem {
  return {
    ...openItem(id),
    day: toDateKey(zone, startsAt),
    startMin: minutesOfDay(zone, startsAt),
    durationMin,
  };
}

/** Splits guest and convention blocks, so that they only fill the gaps between the day's other blocks. */
export function splitContext(items: readonly CalendarItem[]): CalendarItem[] {
  const others = items.filter(({ source }) => source !== 'context');
  const stays = items.filter(({ source }) => source === 'context');
  return [
    ...others,
    ...stays.flatMap((stay) =>
      piecesOf(
        stay,
        others.filter(({ day }) => day === stay.day),
      ),
    ),
  ];
}

function piecesOf(stay: CalendarItem, others: readonly CalendarItem[]): CalendarItem[] {
  if (!others.length) return [stay];
  const end = stay.startMin + stay.durationMin;
  const pieces: CalendarItem[] = [];
  let free = stay.startMin;
  const add = (until: number) => {
    const durationMin = Math.min(until, end) - free;
    if (durationMin >= SNAP_MIN)
      pieces.push({ ...stay, key: `${stay.key}:${pieces.length}`, startMin: free, durationMin });
  };
  for (const other of others.toSorted(byStart)) {
    add(other.startMin);
    free = Math.max(free, other.startMin + other.durationMin);
  }
  add(end);
  return pieces;
}

export function itemsByDay(items: readonly CalendarItem[]): Map<DateKey, CalendarItem[]> {
  return groupBy(items.toSorted(byStart), ({ day }) => day);
}

// Occupancy

/**
 * Whether an item makes its time unavailable. Cancelled appointments, open slots, and guest or convention days
 * don't.
 */
export function isBlocking({ kind, source }: CalendarItem): boolean {
  return kind !== 'disdetta' && source !== 'context' && source !== 'open';
}

/** Minutes to keep free before and after an item. Only active appointments need a buffer. */
export const pauseAround = ({ movable }: CalendarItem, bufferMin: number): number =>
  movable ? bufferMin : 0;

export function conflictKindOf({ source }: CalendarItem): CalendarConflict['kind'] {
  switch (source) {
    case 'appointment':
    case 'cancelled':
      return 'APPOINTMENT';
    case 'busy':
      return 'BUSY';
    case 'unavailable':
      return 'UNAVAILABLE';
    default:
      return 'BLOCKED';
  }
}

export function busyIntervals(items: readonly CalendarItem[], bufferMin: number): BusyInterval[] {
  return items.filter(isBlocking).map((item) => ({
    day: item.day,
    startMin: item.startMin,
    endMin: item.startMin + item.durationMin,
    who: item.who,
    kind: conflictKindOf(item),
    padMin: pauseAround(item, bufferMin),
  }));
}

// Texts

const KIND_WORDS: Readonly<Record<CalendarItemKind, string>> = {
  confermato: msg('confermato'),
  attesa: msg('in attesa'),
  disdetta: msg('disdetta'),
  bloccato: msg('bloccato'),
};

/** Accessible label of a block. */
export function itemAria({ label, day, startMin, durationMin, source, kind }: CalendarItem): string {
  const state = source === 'open' ? translate('posto libero pubblicato') : translate(KIND_WORDS[kind]);
  return [label, dayAriaLabel(day), formatClockRange(startMin, startMin + durationMin), state].join(', ');
}
