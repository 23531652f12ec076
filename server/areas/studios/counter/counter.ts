/** Finds out who is available for a walk-in client right now, for how long, and at which station. */
import type { CounterBusy, CounterFree, CounterSnapshot } from '../../../../contract/studio-agenda.ts';
import { shortClient } from '../../../../src/app/domain/short-texts.ts';
import type { Member } from '../../../auth/access.ts';
import { instantOf, NEVER } from '../../../base/clock.ts';
import { keepsOut, type Occupancy, readOccupancy, stationsOf } from '../../../calendar/chair-occupancy.ts';
import type { Day } from '../../../calendar/days.ts';
import { readCalendars, type Taken } from '../../../calendar/person-calendar.ts';
import { overlap, subtract, type Span } from '../../../calendar/spans.ts';
import { readStudio, timesThere, type StudioTimes } from '../../../calendar/studio-times.ts';
import { usualStations } from '../../../calendar/usual-stations.ts';
import type { Database } from '../../../database/connect.ts';
import { readPeople, seesClientsOf } from '../agenda/agenda.ts';
import { openingNow, presenceOf, seat } from './presence.ts';

export async function readCounter(db: Database, member: Member): Promise<CounterSnapshot> {
  const studio = await readStudio(db, member.studioId);
  const now = Date.now();
  const { rest, days, isOpen } = openingNow(studio, now);
  const answer = {
    now: instantOf(now),
    timezone: studio.zone,
    open: isOpen,
    closesAt: studio.hours.length && rest ? instantOf(rest.end) : null,
  };
  if (!rest || !isOpen) return { ...answer, stations: null, free: [], busy: [] };

  const [{ available, busy }, chairs] = await Promise.all([
    readTeam(db, studio, rest, days),
    studio.stationsEnabled ? readChairs(db, studio.id, rest) : [],
  ]);
  const freeFor = ({ userId }: Available) =>
    chairs.flatMap((chair) => {
      const free = freeTimeOf(chair, rest, userId);
      return free?.start === now ? { ...chair, free } : [];
    });
  const seats = seat(available, freeFor);
  const isLeftStanding = (person: Available) => chairs.length > 0 && !seats.has(person);
  return {
    ...answer,
    stations: countChairs(chairs, rest, new Set([...seats.values()].map(({ id }) => id))),
    free: available
      .filter((person) => !isLeftStanding(person))
      .map((person) => freeRow(person, seats.get(person), rest, member)),
    busy: [...available.filter(isLeftStanding).map(withoutChair), ...busy],
  };
}

interface Available {
  readonly userId: string;
  readonly memberId: string;
  readonly name: string;
  readonly free: Span;
  readonly usual: string | undefined;
  readonly taken: readonly Taken[];
}

/**
 * Returns the members who tattoo in the studio. Available ones are sorted by how long they are free, longest
 * first, and busy ones by when they are back.
 */
async function readTeam(db: Database, studio: StudioTimes, rest: Span, days: readonly Day[]) {
  const people = (await readPeople(db, studio.id)).filter(({ bookable }) => bookable);
  const [calendars, usual] = await Promise.all([
    readCalendars(
      db,
      people.map(({ userId }) => userId),
      { start: rest.start, end: days[days.length - 1].end },
    ),
    usualStations(db, studio.id),
  ]);
  const available: Available[] = [];
  const busy: CounterBusy[] = [];
  for (const { userId, memberId, name } of people) {
    const calendar = calendars.get(userId);
    const stays = studio.stays[userId];
    // Leave out guests whose stays have all ended.
    if (!calendar || (stays && !stays.some(({ to }) => to >= days[0].key))) continue;
    const there = timesThere(studio, userId, calendar, days);
    const presence = presenceOf(calendar, there, rest, days);
    if ('reason' in presence) busy.push({ memberId, name, ...presence });
    else {
      const { taken } = calendar;
      available.push({ userId, memberId, name, free: presence, usual: usual.get(userId), taken });
    }
  }
  const backAt = ({ until, arrivesOn }: CounterBusy) => until ?? arrivesOn ?? NEVER;
  return {
    available: available.sort((one, other) => other.free.end - one.free.end),
    busy: busy.sort((one, other) => backAt(one).localeCompare(backAt(other))),
  };
}

interface Chair {
  readonly id: string;
  readonly name: string;
  readonly occupancies: readonly Occupancy[];
}

/** The first period today in which the station is free, for one person or for anybody. */
function freeTimeOf({ occupancies }: Chair, rest: Span, userId = ''): Span | undefined {
  return subtract(
    [rest],
    occupancies.filter((occupancy) => keepsOut(occupancy, userId)),
  ).at(0);
}

async function readChairs(db: Database, studioId: string, rest: Span): Promise<Chair[]> {
  const places = (await stationsOf(db, studioId)).filter(({ active }) => active);
  const occupancies = await readOccupancy(db, studioId, rest);
  const chairs = places.map(({ id, name }) => ({
    id,
    name,
    occupancies: occupancies.filter(({ stationId }) => stationId === id),
  }));
  // Reserve a free station for each appointment that has none yet.
  for (const standing of occupancies.filter(({ stationId }) => stationId === null)) {
    chairs
      .findLast((chair) => !chair.occupancies.some((other) => overlap(other, standing)))
      ?.occupancies.push(standing);
  }
  return chairs;
}

/**
 * Returns null if the studio has no stations. A station reserved for a guest counts as free while the guest
 * is available for walk-in clients.
 */
function countChairs(
  chairs: readonly Chair[],
  rest: Span,
  offered: ReadonlySet<string>,
): CounterSnapshot['stations'] {
  if (!chairs.length) return null;
  const starts = chairs.flatMap((chair) =>
    offered.has(chair.id) ? rest.start : (freeTimeOf(chair, rest)?.start ?? []),
  );
  const later = starts.filter((start) => start > rest.start);
  return {
    total: chairs.length,
    freeNow: starts.length - later.length,
    nextFreeAt: later.length ? instantOf(Math.min(...later)) : null,
  };
}

function freeRow(
  { memberId, name, free, taken }: Available,
  chair: (Pick<Chair, 'id' | 'name'> & { free: Span }) | undefined,
  closing: Span,
  member: Member,
): CounterFree {
  // The station may be taken before the person's next appointment starts.
  const until = Math.min(free.end, chair?.free.end ?? closing.end);
  const next = taken.find((other) => other.start === until && other.studioId === member.studioId);
  return {
    memberId,
    name,
    freeUntil: instantOf(until),
    until: until < closing.end ? 'NEXT_BOOKING' : 'CLOSING',
    nextClient: next && seesClientsOf(member, memberId) ? shortClient(next.who) : null,
    station: chair ? { id: chair.id, name: chair.name } : null,
  };
}

const withoutChair = ({ memberId, name }: Available): CounterBusy => ({
  memberId,
  name,
  reason: 'NO_STATION',
  until: null,
  arrivesOn: null,
});
