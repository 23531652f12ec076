import { and, asc, eq, sql } from 'drizzle-orm';
import type { AgendaEntry, StudioCalendar, StudioCalendarQuery } from '../../contract/studio-agenda.ts';
import type { Member } from '../auth/access.ts';
import { spanOfDays } from '../calendar/days.ts';
import { readStudioEntries } from '../calendar/studio-entries.ts';
import type { Database } from '../database/connect.ts';
import { artists } from '../database/schema/artists.ts';
import { stations, studioMembers, studios } from '../database/schema/studios.ts';
import { Refusal } from '../errors.ts';
import { isActiveMember, memberName, tattoosHere } from './members.ts';

/** The studio's days as this member may see them. */
export async function readAgenda(
  db: Database,
  member: Member,
  { view, from, groupBy, memberId }: StudioCalendarQuery,
): Promise<StudioCalendar> {
  const { studioId, permissions } = member;
  const [studio] = await db.select().from(studios).where(eq(studios.id, studioId));
  if (!studio) throw new Refusal('NOT_FOUND');
  const { stationsEnabled, sharedCalendar, timezone } = studio;
  const seesColleagues = !permissions.ownOnly || (permissions.banco && sharedCalendar);
  const people = (await readPeople(db, studioId)).filter(
    (person) =>
      (seesColleagues || person.memberId === member.id) && (!memberId || person.memberId === memberId),
  );
  const chairs = await stationsOf(db, studioId);

  const span = spanOfDays(timezone, from, view === 'week' ? 7 : 1);
  const personIds = people.map(({ userId }) => userId);
  const entries = (await readStudioEntries(db, studioId, personIds, span)).flatMap((entry) => {
    const person = people.find(({ userId }) => userId === entry.personId);
    // The desk also has to know of the appointments of somebody who has left the team.
    if (!person && (permissions.ownOnly || memberId)) return [];
    const isOpen = !permissions.ownOnly || person?.memberId === member.id;
    const chair = stationsEnabled ? chairs.find(({ id }) => id === entry.stationId) : null;
    return {
      ...entry,
      ...(!isOpen && { clientName: null, title: null }),
      stationId: chair?.id ?? null,
      stationName: chair?.name ?? null,
      artistName: person?.name ?? entry.artistName ?? '',
    };
  });
  const gone = Map.groupBy(
    entries.filter(({ personId }) => !personIds.includes(personId)),
    ({ personId }) => personId,
  );

  const isGrouped = stationsEnabled && groupBy === 'station';
  const at = (station: string | null): AgendaEntry[] =>
    entries.filter(({ kind, stationId }) => kind === 'BOOKING' && stationId === station);
  return {
    stationsEnabled,
    stations: chairs,
    columns: [
      ...people.map(({ userId, ...person }) => ({
        ...person,
        entries: entries.filter(({ personId }) => personId === userId),
      })),
      ...[...gone].map(([personId, theirs]) => ({
        memberId: personId,
        name: theirs[0].artistName,
        bookable: false,
        entries: theirs,
      })),
    ],
    stationColumns: isGrouped
      ? chairs
          .filter(({ active }) => active)
          .map(({ id, name }) => ({ station: { id, name }, entries: at(id) }))
      : [],
    noStation: stationsEnabled ? at(null) : [],
  };
}

/** Everybody in the team, in the order in which they came. */
export async function readPeople(db: Database, studioId: string) {
  const rows = await db
    .select({
      memberId: studioMembers.id,
      userId: studioMembers.userId,
      name: memberName,
      bookable: sql<boolean>`${tattoosHere}`,
    })
    .from(studioMembers)
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(and(eq(studioMembers.studioId, studioId), isActiveMember))
    .orderBy(asc(studioMembers.joinedAt), asc(studioMembers.name));
  return rows.flatMap(({ userId, ...person }) => (userId ? { ...person, userId } : []));
}

export function stationsOf(db: Database, studioId: string) {
  const { id, name, active, position } = stations;
  return db
    .select({ id, name, active, position })
    .from(stations)
    .where(eq(stations.studioId, studioId))
    .orderBy(position, name);
}
