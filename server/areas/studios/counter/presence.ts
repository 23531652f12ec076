/** Who is available for a client who walks into a studio, and at which station. */
import type { CounterBusy } from '../../../../contract/studio-agenda.ts';
import { DAY, instantOf } from '../../../base/clock.ts';
import { daysOf, openHoursOrAllDay, type Day } from '../../../calendar/days.ts';
import type { PersonCalendar } from '../../../calendar/person-calendar.ts';
import { intersect, mergeSpans, overlap, subtract, type Span } from '../../../calendar/spans.ts';
import type { StudioTimes } from '../../../calendar/studio-times.ts';

/** How many days ahead to look for a person's return. */
const DAYS_AHEAD = 14;

interface OpeningNow {
  /** Today and the following days. */
  readonly days: readonly Day[];
  /** From now until the studio closes, or from when it opens today. */
  readonly rest: Span | undefined;
  readonly isOpen: boolean;
}

export function openingNow(studio: StudioTimes, now: number): OpeningNow {
  const days = daysOf(studio.zone, { start: now, end: now + DAYS_AHEAD * DAY });
  const opening = openHoursOrAllDay(studio, days.slice(0, 1));
  const [rest] = subtract(opening, [{ start: -Infinity, end: now }]);
  return { days, rest, isOpen: rest?.start === now };
}

type Absence = Pick<CounterBusy, 'reason' | 'until' | 'arrivesOn'>;

/**
 * Returns how long a person is free from now on. If they are busy or absent, returns when they will be free
 * or back.
 */
export function presenceOf(
  { taken }: Pick<PersonCalendar, 'taken'>,
  there: readonly Span[],
  rest: Span,
  [today, ...later]: readonly Day[],
): Span | Absence {
  const now = rest.start;
  const expected = intersect(there, [rest]);
  const [free] = subtract(expected, taken);
  if (free?.start === now) return free;

  // A person without free time left today is busy until their last appointment ends, even if they haven't
  // arrived yet.
  const last = expected.at(-1);
  const done = last && mergeSpans(taken).find(({ end }) => end >= last.end)?.end;
  const until = free?.start ?? (done && done < today.end ? done : null);
  if (until) {
    const isBooked = taken.some(
      ({ kind, start, end }) => kind === 'APPOINTMENT' && start <= now && now < end,
    );
    return { reason: isBooked ? 'BOOKING' : 'BLOCKED', until: instantOf(until), arrivesOn: null };
  }
  const back = later.find((day) => there.some((time) => overlap(time, day)));
  const reason = back && back === later[0] ? 'ARRIVES_TOMORROW' : 'ARRIVES_LATER';
  return { reason, until: null, arrivesOn: back?.key ?? null };
}

interface Standing {
  readonly free: Span;
  /** The station where the person usually works. */
  readonly usual: string | undefined;
}

interface Chair {
  readonly id: string;
  readonly free: Span;
}

/**
 * Assigns a station to each artist: the usual one if it stays free as long as the artist does, or else the
 * one that is free longest. If there are too few stations, several artists get the same one, because a walk-in
 * client needs only one artist.
 */
export function seat<P extends Standing, C extends Chair>(
  people: readonly P[],
  chairsFor: (person: P) => readonly C[],
): Map<P, C> {
  const seats = new Map<P, C>();
  const dealt = new Set<string>();
  const deal = (person: P, chair: C | undefined) => {
    if (!chair) return;
    seats.set(person, chair);
    dealt.add(chair.id);
  };
  for (const person of people) {
    const isTheirs = ({ id, free }: C) => id === person.usual && free.end >= person.free.end;
    deal(
      person,
      chairsFor(person).find((chair) => isTheirs(chair) && !dealt.has(chair.id)),
    );
  }
  for (const person of people.filter((each) => !seats.has(each))) {
    const chairs = chairsFor(person).toSorted((one, other) => other.free.end - one.free.end);
    deal(person, chairs.find(({ id }) => !dealt.has(id)) ?? chairs[0]);
  }
  return seats;
}
