import { and, asc, eq, sql } from 'drizzle-orm';
import type { AgendaEntry, StudioCalendar, StudioCalendarQuery } from '../../../../contract/studio-agenda.ts';
import type { Member } from '../../../auth/access.ts';
import { instantOf } from '../../../base/clock.ts';
import { readGuestStations, stationsOf } from '../../../calendar/chair-occupancy.ts';
import { spanOfDays } from '../../../calendar/days.ts';
import type { Span } from '../../../calendar/spans.ts';
import { readStudio } from '../../../calendar/studio-times.ts';
import type { Database } from '../../../database/connect.ts';
import { artists } from '../../../database/schema/artists.ts';
import { studioMembers } from '../../../database/schema/studios.ts';
import { isActiveMember, memberName, memberStyles, tattoosHere } from '../../../workplaces/members.ts';
import { readStudioEntries, type StudioEntry } from './studio-entries.ts';

const UNNAMED = { kind: 'BLOCK', clientName: null, title: null, conflict: false } as const;

/** Returns the studio's agenda for a day or a week, limited to what this member may see. */
export async function readAgenda(
  db: Database,
  member: Member,
  { view, from, groupBy, memberId }: StudioCalendarQuery,
): Promise<StudioCalendar> {
  const { studioId, permissions } = member;
  const studio = await readStudio(db, studioId);
  const { stationsEnabled, sharedCalendar } = studio;
  const seesColleagues = !permissions.ownOnly || (permissions.banco && sharedCalendar);
  const people = (await readPeople(db, studioId)).filter(
    (person) =>
      (seesColleagues || person.memberId === member.id) && (!memberId || person.memberId === memberId),
  );
  const chairs = await stationsOf(db, studioId);
  const chairOf = ({ stationId }: Pick<AgendaEntry, 'stationId'>) =>
    stationsEnabled ? chairs.find(({ id }) => id === stationId) : null;

  const span = spanOfDays(studio.zone, from, view === 'week' ? 7 : 1);
  const personIds = people.map(({ userId }) => userId);
  const { entries: taken, timeOff } = await readStudioEntries(db, studio, personIds, span);
  const isSeen = ({ personId }: StudioEntry) =>
    // The desk also sees the appointments of former members.
    personIds.includes(personId) || !(permissions.ownOnly || memberId);
  const entries = taken.filter(isSeen).map((entry) => {
    const person = people.find(({ userId }) => userId === entry.personId);
    const chair = chairOf(entry);
    return {
      ...(seesClientsOf(member, person?.memberId) ? entry : withoutClient(entry)),
      stationId: chair?.id ?? null,
      stationName: chair?.name ?? null,
      artistName: person?.name ?? entry.artistName ?? '',
    };
  });
  const isGrouped = stationsEnabled && groupBy === 'station';
  const stays = isGrouped ? await readGuestStations(db, studioId, span) : [];
  /** Times at which a station is reserved for a guest, or taken by an appointment that this member may not see. */
  const otherwiseTaken: AgendaEntry[] = [
    ...taken
      .filter((entry) => !isSeen(entry))
      .map(({ id, stationId, startsAt, endsAt }) => ({ id, stationId, startsAt, endsAt, artistName: '' })),
    ...stays.map(({ stationId, personId, who, start, end }) => ({
      id: `${stationId}:${start}`,
      stationId,
      startsAt: instantOf(start),
      endsAt: instantOf(end),
      artistName: (!permissions.ownOnly || personIds.includes(personId ?? '') ? who : null) ?? '',
    })),
  ].map((entry) => ({ ...entry, ...UNNAMED, stationName: chairOf(entry)?.name ?? null }));
  const bookings: AgendaEntry[] = entries.filter(({ kind }) => kind === 'BOOKING');
  const activeChairs = chairs.filter(({ active }) => active);
  return {
    stationsEnabled,
    stations: chairs,
    columns: columnsOf(people, entries, timeOff),
    stationColumns: isGrouped
      ? activeChairs.map(({ id, name }) => ({
          station: { id, name },
          entries: [...bookings, ...otherwiseTaken].filter(({ stationId }) => stationId === id),
        }))
      : [],
    // An inactive station has no column, so its appointments are listed here.
    noStation: stationsEnabled
      ? bookings.filter(({ stationId }) => !activeChairs.some(({ id }) => id === stationId))
      : [],
  };
}

/** Whether a member may see the clients of this colleague. Artists only see their own clients. */
export const seesClientsOf = ({ id, permissions }: Member, colleagueId: string | undefined): boolean =>
  !permissions.ownOnly || colleagueId === id;

/**
 * Returns what artists may read of a colleague's entry. Lists each field, so that fields added to entries later stay
 * hidden.
 */
function withoutClient({ id, personId, kind, startsAt, endsAt, conflict }: StudioEntry) {
  return { id, personId, kind, startsAt, endsAt, conflict, clientName: null, title: null };
}

type Person = Awaited<ReturnType<typeof readPeople>>[number];

/** One column for each person, and one for each former member who still has appointments. */
function columnsOf(
  people: readonly Person[],
  entries: readonly (AgendaEntry & Pick<StudioEntry, 'personId'>)[],
  timeOff: ReadonlyMap<string, readonly Span[]>,
): StudioCalendar['columns'] {
  const byPerson = Map.groupBy(entries, ({ personId }) => personId);
  const columns = people.map(({ userId, ...person }) => ({
    ...person,
    entries: byPerson.get(userId) ?? [],
    off: (timeOff.get(userId) ?? []).map(({ start, end }) => ({
      startsAt: instantOf(start),
      endsAt: instantOf(end),
    })),
  }));
  for (const { userId } of people) byPerson.delete(userId);
  const gone = [...byPerson].map(([memberId, theirs]) => ({
    memberId,
    name: theirs[0].artistName,
    bookable: false,
    entries: theirs,
    off: [],
  }));
  return [...columns, ...gone];
}

/** All active members, in the order in which they joined. */
export async function readPeople(db: Database, studioId: string) {
  const rows = await db
    .select({
      memberId: studioMembers.id,
      userId: studioMembers.userId,
      name: memberName,
      styleSlugs: memberStyles,
      photoUrl: artists.logoUrl,
      bookable: sql<boolean>`${tattoosHere}`,
    })
    .from(studioMembers)
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(and(eq(studioMembers.studioId, studioId), isActiveMember))
    .orderBy(asc(studioMembers.joinedAt), asc(studioMembers.name));
  return rows.flatMap(({ userId, ...person }) => (userId ? { ...person, userId } : []));
}
