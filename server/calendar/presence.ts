/** Whom somebody who walks into a studio could turn to, and in which chair. */
import type { CounterBusy } from '../../contract/studio-agenda.ts';
import { DAY, instantOf } from '../clock.ts';
import { daysOf, openHours, type Day } from './days.ts';
import type { PersonCalendar } from './person-calendar.ts';
import { common, join, overlap, without, type Span } from './spans.ts';
import type { StudioTimes } from './studio-times.ts';

/** So far ahead it is known when somebody is back. */
const DAYS_AHEAD = 14;

export interface OpeningNow {
  /** Today and the next ones. */
  readonly days: readonly Day[];
  /** From now until the studio closes, or from when it opens today. */
  readonly rest: Span | undefined;
  readonly isOpen: boolean;
}

/** A studio without hours never closes. */
export function openingNow({ zone, hours }: StudioTimes, now: number): OpeningNow {
  const days = daysOf(zone, { start: now, end: now + DAYS_AHEAD * DAY });
  const today = days.slice(0, 1);
  const opening = hours.length ? openHours(zone, today, hours) : today;
  const [rest] = without(opening, [{ start: -Infinity, end: now }]);
  return { days, rest, isOpen: rest?.start === now };
}

type Absence = Pick<CounterBusy, 'reason' | 'until' | 'arrivesOn'>;

/** How long somebody is free from now on, or else until when they are busy, or when they are back. */
export function presenceOf(
  { taken }: Pick<PersonCalendar, 'taken'>,
  working: readonly Span[],
  rest: Span,
  [today, ...later]: readonly Day[],
): Span | Absence {
  const now = rest.start;
  const away = taken.filter(({ kind }) => kind === 'UNAVAILABLE');
  const there = without(working, away);
  const [free] = without(common(there, [rest]), taken);
  if (free?.start === now) return free;

  const current = taken.filter(({ start, end }) => start <= now && now < end);
  const taking = join(taken).find(({ end }) => end > now);
  const until = free?.start ?? (current.length && taking && taking.end < today.end ? taking.end : null);
  if (until) {
    const isBooked = current.some(({ kind }) => kind === 'APPOINTMENT');
    return { reason: isBooked ? 'BOOKING' : 'BLOCKED', until: instantOf(until), arrivesOn: null };
  }
  const back = later.find((day) => there.some((time) => overlap(time, day)));
  const reason = back && back === later[0] ? 'ARRIVES_TOMORROW' : 'ARRIVES_LATER';
  return { reason, until: null, arrivesOn: back?.key ?? null };
}

interface Standing {
  readonly free: Span;
  /** The station where they mostly work. */
  readonly usual: string | undefined;
}

interface Chair {
  readonly id: string;
  readonly free: Span;
}

/** A chair for each: the usual one if it stays free as long as they do, else the one that is free the longest. */
export function seat<P extends Standing, C extends Chair>(people: readonly P[], chairs: readonly C[]) {
  const seats = new Map<P, C>();
  const left = chairs.toSorted((one, other) => other.free.end - one.free.end);
  const take = (person: P, place: number) => {
    const [chair] = place < 0 ? [] : left.splice(place, 1);
    if (chair) seats.set(person, chair);
  };
  for (const person of people) {
    const isTheirs = ({ id, free }: C) => id === person.usual && free.end >= person.free.end;
    take(person, left.findIndex(isTheirs));
  }
  for (const person of people) if (!seats.has(person)) take(person, 0);
  return seats;
}
