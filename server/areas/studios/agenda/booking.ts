import { and, eq } from 'drizzle-orm';
import type { BookingConflict } from '../../../../contract/shared.ts';
import type { AgendaEntry, BookingCheckBody, StudioBookingBody } from '../../../../contract/studio-agenda.ts';
import { toDateKey } from '../../../../src/app/domain/dates/day-keys.ts';
import type { Member } from '../../../auth/access.ts';
import { addMinutes, isoNow, minutesBetween } from '../../../base/clock.ts';
import { HttpError } from '../../../base/errors.ts';
import { hasBegun } from '../../../calendar/availability.ts';
import { addAppointment, lockCalendar } from '../../../calendar/calendar-writes.ts';
import { stationsOf } from '../../../calendar/chair-occupancy.ts';
import type { EntryRow } from '../../../calendar/entries.ts';
import { studioClashes } from '../../../calendar/studio-times.ts';
import type { Database } from '../../../database/connect.ts';
import { artists, artistSettings } from '../../../database/schema/artists.ts';
import { studioMembers, studios } from '../../../database/schema/studios.ts';
import { enqueueMail } from '../../../outbox/enqueue.ts';
import { tellStudio, wantsNotice } from '../../../outbox/studio-notices.ts';
import { announceAppointment } from '../../../submissions/appointments/appointment-mails.ts';
import { isActiveMember, memberName, tattoosHere } from '../../../workplaces/members.ts';
import { seesClientsOf } from './agenda.ts';

/** Returns the conflicts that an appointment would have. Doesn't reserve the time. */
export async function checkBooking(
  db: Database,
  member: Member,
  body: BookingCheckBody,
): Promise<BookingConflict[]> {
  return conflictsOf(db, member, await readSeat(db, member, body), body);
}

/** Books an appointment for a member of the studio. It appears in the member's own calendar too. */
export async function bookAppointment(
  db: Database,
  member: Member,
  body: Omit<StudioBookingBody, 'clientEmail'> & { clientEmail: string | null },
): Promise<AgendaEntry> {
  const { durationMin, memberId: _member, clientPhone, ...appointment } = body;
  const { startsAt } = appointment;
  return db.transaction(async (tx) => {
    const wanted = await readSeat(tx, member, body);
    if (hasBegun(startsAt)) throw new HttpError('IN_THE_PAST');
    await lockCalendar(tx, wanted.person.userId, wanted.station?.id);
    // Check again after getting the lock: the member may just have left the studio.
    const seat = await readSeat(tx, member, body);
    const { studio, person, station } = seat;
    const isByDesk = person.memberId !== member.id;
    const conflicts = await conflictsOf(tx, member, seat, body);
    // Guests have only agreed to the days of their stay, so no studio setting can allow others.
    const isBeyondStay = isByDesk && conflicts.some(({ rule }) => rule === 'GUEST_OUTSIDE');
    if (isBeyondStay || (conflicts.length && studio.preventConflicts)) {
      throw new HttpError('BOOKING_CONFLICT', { conflicts });
    }
    const entry = await addAppointment(tx, {
      ...appointment,
      endsAt: addMinutes(startsAt, durationMin),
      clientPhone: clientPhone || null,
      personId: person.userId,
      studioId: studio.id,
      deskStudioId: isByDesk ? studio.id : null,
      stationId: station?.id ?? null,
      cancellationHours: person.cancellationHours,
      forced: conflicts.length > 0,
    });
    if (conflicts.length) await tellOfClash(tx, seat, entry, conflicts);
    // Don't email clients who come today: they are standing at the counter.
    if (!isToday(studio.timezone, startsAt)) await announceAppointment(tx, entry);
    if (isByDesk) await tellArtist(tx, seat, entry);
    return {
      ...entry,
      conflict: entry.forced,
      stationName: station?.name ?? null,
      artistName: person.name,
    };
  });
}

const isToday = (zone: string, instant: string) => toDateKey(zone, instant) === toDateKey(zone, Date.now());

/** The member who tattoos, the studio and the station. */
type Seat = Awaited<ReturnType<typeof readSeat>>;

/**
 * Loads the member and the station for an appointment. Throws if either belongs to another studio, or if the
 * caller may only book for themselves and chose a colleague.
 */
async function readSeat(
  db: Database,
  { id, studioId, permissions }: Member,
  { memberId, stationId }: Pick<StudioBookingBody, 'memberId'> & { stationId?: string | null },
) {
  if (memberId !== id && permissions.ownOnly && !permissions.banco) throw new HttpError('FORBIDDEN');
  const [found] = await db
    .select({
      studio: studios,
      userId: studioMembers.userId,
      name: memberName,
      hasCalendar: artists.onboarded,
      cancellationHours: artistSettings.cancellationHours,
    })
    .from(studioMembers)
    .innerJoin(studios, eq(studios.id, studioMembers.studioId))
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .leftJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(
      and(eq(studioMembers.id, memberId), eq(studioMembers.studioId, studioId), isActiveMember, tattoosHere),
    );
  if (!found?.userId) throw new HttpError('NOT_FOUND');
  const { studio, userId, ...person } = found;
  const hasStation = studio.stationsEnabled && stationId;
  return {
    studio,
    person: { ...person, userId, memberId },
    station: hasStation ? await readStation(db, studioId, stationId) : null,
  };
}

async function readStation(db: Database, studioId: string, stationId: string) {
  const station = (await stationsOf(db, studioId)).find(({ id }) => id === stationId);
  if (!station?.active) throw new HttpError('NOT_FOUND');
  return station;
}

async function conflictsOf(
  db: Database,
  member: Member,
  { studio, person, station }: Seat,
  { startsAt, durationMin }: Pick<StudioBookingBody, 'startsAt' | 'durationMin'>,
): Promise<BookingConflict[]> {
  const conflicts = await studioClashes(db, studio.id, {
    personId: person.userId,
    stationId: station?.id ?? null,
    startsAt,
    endsAt: addMinutes(startsAt, durationMin),
  });
  return seesClientsOf(member, person.memberId) ? conflicts : conflicts.map(withoutClient);
}

/**
 * Returns what artists may read of a conflict in a colleague's day. They learn that the colleague is busy, but not with
 * whom. Lists each field, so that fields added to conflicts later stay hidden.
 */
function withoutClient(conflict: BookingConflict): BookingConflict {
  const { rule, stationName, startsAt, endsAt, workFrom, workTo, guestFrom, guestTo } = conflict;
  const otherName = rule === 'ARTIST_DOUBLE' ? null : conflict.otherName;
  return { rule, stationName, otherName, startsAt, endsAt, workFrom, workTo, guestFrom, guestTo };
}

/**
 * Artists aren't notified of appointments that start within this time. The counter books these for walk-in clients, and
 * the artist is already there.
 */
const WALK_IN_MINUTES = 30;

async function tellArtist(
  tx: Database,
  { studio, person, station }: Seat,
  { id, startsAt, clientName, status }: EntryRow,
): Promise<void> {
  if (minutesBetween(isoNow(), startsAt) <= WALK_IN_MINUTES) return;
  const data = {
    id,
    studioId: studio.id,
    studio: studio.name,
    startsAt,
    client: clientName ?? '',
    station: station?.name ?? null,
    isPending: status === 'PENDING',
    hasCalendar: person.hasCalendar ?? false,
  };
  await enqueueMail(tx, { template: 'desk-booking', to: { userId: person.userId }, data });
}

async function tellOfClash(
  tx: Database,
  { studio, person, station }: Seat,
  { startsAt }: EntryRow,
  conflicts: readonly BookingConflict[],
): Promise<void> {
  const { id: studioId, name, timezone } = studio;
  const data = { studioId, studio: name, artist: person.name, startsAt, day: toDateKey(timezone, startsAt) };
  const isOfChair = ({ rule }: BookingConflict) => rule === 'STATION_DOUBLE';
  // Send only one notification if there are both kinds of conflict.
  if (station && conflicts.some(isOfChair) && (await wantsNotice(tx, studioId, 'STATION_CONFLICT'))) {
    const notice = { template: 'station-conflict', data: { ...data, station: station.name } } as const;
    await tellStudio(tx, studioId, 'STATION_CONFLICT', notice);
  } else if (!conflicts.every(isOfChair)) {
    await tellStudio(tx, studioId, 'CALENDAR_CONFLICT', { template: 'studio-conflict', data });
  }
}
