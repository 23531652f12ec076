/** The studio's overview of the day: who works, what needs attention, and which station is free. */
import { and, eq, inArray } from 'drizzle-orm';
import type {
  FreeChair,
  RosterEntry,
  StudioAttentionCard,
  StudioOverview,
} from '../../../../contract/studios.ts';
import { DAY_MIN, minutesOfDay } from '../../../../src/app/domain/dates/day-keys.ts';
import { daysBetweenInstants } from '../../../../src/app/domain/dates/days-ago.ts';
import { firstWord, formatShortName, shortClient } from '../../../../src/app/domain/short-texts.ts';
import type { Member } from '../../../auth/access.ts';
import { DAY, instantOf, isoNow, MINUTE } from '../../../base/clock.ts';
import { daysOf, type Day } from '../../../calendar/days.ts';
import { neededMinutes } from '../../../calendar/needed-time.ts';
import { intersect, spanOf, type Span } from '../../../calendar/spans.ts';
import {
  hasOtherPlans,
  readStudio,
  readStudioCalendar,
  timesThere,
  type StudioTimes,
} from '../../../calendar/studio-times.ts';
import { stylesOf, zonesOf } from '../../../catalog/values.ts';
import type { Database } from '../../../database/connect.ts';
import { artists } from '../../../database/schema/artists.ts';
import { projects, studioRequests, submissions } from '../../../database/schema/projects.ts';
import { studioGuests } from '../../../database/schema/studios.ts';
import { publicImageUrl } from '../../../media/images.ts';
import { wantsDate } from '../../../submissions/stages.ts';
import { readPeople } from '../agenda/agenda.ts';
import { hasExcellentFit, readAssignableMembers, type AssignableMember } from '../requests/candidates.ts';
import { readUnanswered, readUnassigned } from '../requests/waiting-requests.ts';
import { HAS_ACCEPTED, isAboutToCome } from '../team/guests.ts';
import { freeChairs } from './free-chairs.ts';
import { comingConflicts } from './studio-overlaps.ts';

type Card = StudioAttentionCard;

export async function readToday(db: Database, member: Member): Promise<StudioOverview> {
  const studio = await readStudio(db, member.studioId);
  const now = Date.now();
  const [today] = daysOf(studio.zone, { start: now, end: now + 1 });
  const answer = {
    studio: { name: studio.name },
    date: today.key,
    roster: await rosterOf(db, studio, today),
  };
  if (member.permissions.ownOnly) return { ...answer, attention: [], space: null };

  const unassigned = await readUnassigned(db, eq(studioRequests.studioId, studio.id));
  const queue = unassigned.filter(({ declinedAt }) => !declinedAt);
  const stale = staleCard(queue, studio.zone);
  return {
    ...answer,
    attention: [
      ...stale,
      ...unassigned.filter(({ declinedAt }) => declinedAt).map(declinedCard),
      ...(await unansweredCards(db, studio)),
      ...(await conflictCards(db, studio)),
      ...(queue.length > stale.length ? [queueCard(queue.length, studio.autoSuggestArtist)] : []),
      ...(member.permissions.guests && studio.guestManagement ? await guestCards(db, studio) : []),
    ],
    space: studio.stationsEnabled ? await spaceIn(db, studio, queue) : null,
  };
}

// Who works today

async function rosterOf(db: Database, studio: StudioTimes, today: Day): Promise<RosterEntry[]> {
  const people = (await readPeople(db, studio.id)).filter(({ bookable }) => bookable);
  const userIds = people.map(({ userId }) => userId);
  const { occupancies, stationNames, ...calendar } = await readStudioCalendar(db, studio, userIds, today);
  // Use local time, because the day may be 23 or 25 hours long when the clocks change.
  const minuteOf = (time: number) =>
    time >= today.end ? DAY_MIN : minutesOfDay(studio.zone, Math.max(time, today.start));

  const entries = people.flatMap(({ userId, photoUrl, styleSlugs, ...known }): RosterEntry[] => {
    const person = calendar.people.get(userId);
    const there = person ? timesThere(studio, userId, person, [today]) : [];
    if (!person || !there.length) return [];
    const keepsHours = person.hours.length > 0 || studio.hours.length > 0;
    const seat = occupancies.find(({ personId, stationId }) => personId === userId && stationId);
    const station = stationNames.get(seat?.stationId ?? null);
    return [
      {
        ...known,
        styles: stylesOf(styleSlugs),
        photoUrl: publicImageUrl(photoUrl),
        station: station ? { name: station } : null,
        startMin: keepsHours ? minuteOf(Math.min(...there.map(({ start }) => start))) : null,
        endMin: keepsHours ? minuteOf(Math.max(...there.map(({ end }) => end))) : null,
      },
    ];
  });
  return entries.sort(
    (one, other) => (one.startMin ?? 0) - (other.startMin ?? 0) || one.name.localeCompare(other.name, 'it'),
  );
}

// Cards that need attention

const card = (kind: Card['kind'], id: string, look: Pick<Card, 'tone' | 'target' | 'data'>): Card => ({
  id: `${kind}:${id}`,
  kind,
  accent: false,
  ...look,
});

type Waiting = Awaited<ReturnType<typeof readUnassigned>>[number];

/**
 * A card for the request that has waited longest, if that is more than 24 hours. If there are others, the queue
 * card counts them all, including this one.
 */
function staleCard([oldest]: readonly Waiting[], zone: string): Card[] {
  if (!oldest || oldest.unassignedSince > isoNow(-DAY)) return [];
  const data = {
    requestId: oldest.id,
    days: daysBetweenInstants(oldest.unassignedSince, Date.now(), zone),
    returned: oldest.returned,
    ...workOf(oldest.project),
  };
  return [{ ...card('STALE_REQUEST', oldest.id, { tone: 'amber', target: 'REQUESTS', data }), accent: true }];
}

const workOf = ({
  zoneSlugs,
  styleSlugs,
  sizeCm,
}: Pick<Waiting['project'], 'zoneSlugs' | 'styleSlugs' | 'sizeCm'>) => ({
  zones: zonesOf(zoneSlugs).map(({ name }) => name),
  style: stylesOf(styleSlugs)[0]?.name,
  sizeCm: sizeCm ?? undefined,
});

/** A card for a request that its artist has declined, until the desk assigns it again or closes it. */
function declinedCard({ id, project, artistName }: Waiting): Card {
  const data = { requestId: id, artistName, ...workOf(project) };
  return card('DECLINED', id, { tone: 'amber', target: 'REQUESTS', data });
}

/** A card for each artist who hasn't responded for days, about the request that has waited longest. */
async function unansweredCards(db: Database, { id: studioId, zone }: StudioTimes): Promise<Card[]> {
  const unanswered = await readUnanswered(db, eq(studioRequests.studioId, studioId));
  const ofArtists = Map.groupBy(unanswered, ({ artist }) => artist.id);
  return [...ofArtists.values()].map(([{ id, since, project, artist }]) => {
    const days = daysBetweenInstants(since, Date.now(), zone);
    const data = { requestId: id, artistName: artist.name, days, ...workOf(project) };
    return card('UNANSWERED', id, { tone: 'amber', target: 'REQUESTS', data });
  });
}

function queueCard(count: number, suggested: boolean): Card {
  return card('UNASSIGNED', 'queue', { tone: 'lime', target: 'REQUESTS', data: { count, suggested } });
}

async function conflictCards(db: Database, studio: StudioTimes): Promise<Card[]> {
  const clientOf = (name: string | null) => formatShortName(shortClient(name));
  const look = { tone: 'red', target: 'AGENDA' } as const;
  const { overlaps, absent } = await comingConflicts(db, studio);
  const cards = overlaps.map(({ id, what, station, artist, names, startsAt, endsAt }) => {
    if (what === 'STATION') {
      const data = {
        stationName: station ?? undefined,
        names: pairOf(names.map(firstWord)),
        startsAt,
        endsAt,
      };
      return card('STATION_CONFLICT', id, { ...look, data });
    }
    const data = { artistName: artist ?? undefined, names: pairOf(names.map(clientOf)), startsAt, endsAt };
    return card('ARTIST_CONFLICT', id, { ...look, data });
  });
  const outside = absent.map(({ id, personId, artistName, clientName, startsAt, endsAt }) => {
    const guestName = artistName ?? '';
    const isGuest = personId in studio.stays;
    const away = !isGuest || hasOtherPlans(studio, personId, spanOf({ startsAt, endsAt })) || undefined;
    const data = { guestName, away, names: pairOf([guestName, clientOf(clientName)]), startsAt, endsAt };
    return card('ARTIST_CONFLICT', id, { ...look, data });
  });
  return [...cards, ...outside].sort((one, other) =>
    (one.data.startsAt ?? '').localeCompare(other.data.startsAt ?? ''),
  );
}

/** Undefined unless all names are known. */
const pairOf = (names: string[]) => (names.every(Boolean) ? names : undefined);

async function guestCards(db: Database, { id: studioId, zone }: StudioTimes): Promise<Card[]> {
  const { id, startsAt } = studioGuests;
  const coming = await db
    .select({ id, startsAt, name: studioGuests.name, accepted: HAS_ACCEPTED })
    .from(studioGuests)
    .where(and(eq(studioGuests.studioId, studioId), isAboutToCome()))
    .orderBy(startsAt);
  return coming.map(({ id, startsAt, name: guestName, accepted }) => {
    const days = daysBetweenInstants(Date.now(), startsAt, zone);
    return card('GUEST_ARRIVING', id, {
      tone: 'grey',
      target: 'GUESTS',
      data: { guestName, days, startsAt, accepted },
    });
  });
}

// Free stations

/**
 * Returns the first free station this week for which an artist has a request that fits, or else the first
 * free one.
 */
async function spaceIn(
  db: Database,
  studio: StudioTimes,
  queue: readonly Waiting[],
): Promise<FreeChair | null> {
  const chairs = await freeChairs(db, studio);
  if (!chairs.length) return null;
  const members = await readAssignableMembers(db, studio);
  const shortest = await shortestSessions(db, members);
  const fillersOf = (chair: Span) =>
    members.filter(({ userId, free }) => {
      const length = shortest.get(userId);
      return length && intersect([chair], free).some(({ start, end }) => end - start >= length * MINUTE);
    });
  const chair = chairs.find((each) => fillersOf(each).length) ?? chairs[0];
  return {
    stationName: chair.station,
    startsAt: instantOf(chair.start),
    endsAt: instantOf(chair.end),
    candidates: fillersOf(chair).map(({ name }) => ({ name: firstWord(name) })),
    obviousRequests: queue.filter(({ project }) => hasExcellentFit(project, members)).length,
  };
}

/** The shortest session for which each artist's clients want a date, in minutes, keyed by user id. */
async function shortestSessions(
  db: Database,
  members: readonly AssignableMember[],
): Promise<Map<string, number>> {
  const longestDays = new Map(members.map(({ userId, longestDay }) => [userId, longestDay]));
  const rows = await db
    .select({ userId: artists.userId, sizeCm: projects.sizeCm })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .where(and(inArray(artists.userId, [...longestDays.keys()]), wantsDate));
  const shortest = new Map<string, number>();
  for (const { userId, sizeCm } of rows) {
    const length = neededMinutes({ sizeCm }, longestDays.get(userId));
    shortest.set(userId, Math.min(length, shortest.get(userId) ?? Infinity));
  }
  return shortest;
}
