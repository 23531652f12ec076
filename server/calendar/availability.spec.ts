import { eq } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import { DAY, HOUR, instantOf } from '../base/clock.ts';
import { artistSettings } from '../database/schema/artists.ts';
import { busyTimes, calendarEntries, unavailablePeriods, workingHours } from '../database/schema/calendar.ts';
import { stations, studioGuests, studioHours, studioMembers, studios } from '../database/schema/studios.ts';
import { openTestDatabase } from '../testing.ts';
import { inDays, newArtist } from '../testing/submissions.ts';
import { clashes, firstFree, freeTime, isCalendarFull, workTime } from './availability.ts';
import { readStudio, studioClashes } from './studio-times.ts';

const { db } = await openTestDatabase();

const entry = (personId: string, startsAt: string, endsAt: string) => ({
  personId,
  kind: 'BOOKING' as const,
  clientName: 'Marta',
  startsAt,
  endsAt,
});
const dayOf = (instant: string) => instantOf(Date.parse(instant) + 12 * HOUR).slice(0, 10);

describe('a person’s calendar', () => {
  it('includes everything that takes time, and nothing else', async () => {
    const { userId, id } = await newArtist(db, { bufferMin: 30 });
    const stranger = await newArtist(db);
    await db.insert(calendarEntries).values([
      entry(userId, inDays(2, 10), inDays(2, 12)),
      { ...entry(userId, inDays(2, 13), inDays(2, 14)), status: 'CANCELLED' },
      { ...entry(userId, inDays(2, 13), inDays(2, 14)), removedAt: inDays(0, 1) },
      {
        personId: userId,
        kind: 'BLOCK',
        startsAt: inDays(2, 15),
        endsAt: inDays(2, 16),
        notes: 'Dentista',
      },
      entry(stranger.userId, inDays(2, 13), inDays(2, 14)),
    ]);
    const busy = { personId: userId, externalId: 'a', title: 'Yoga' };
    await db.insert(busyTimes).values({ ...busy, startsAt: inDays(2, 17), endsAt: inDays(2, 18) });
    const day = dayOf(inDays(3, 0));
    await db
      .insert(unavailablePeriods)
      .values({ personId: userId, startsOn: day, endsOn: day, note: 'Mare' });

    const found = async (startsAt: string, endsAt: string) =>
      (await clashes(db, { personId: userId, startsAt, endsAt })).map(({ kind, who }) => `${kind} ${who}`);
    expect(await found(inDays(2, 9), inDays(2, 20))).toEqual([
      'APPOINTMENT Marta',
      'BLOCKED Dentista',
      'BUSY Yoga',
    ]);
    expect(await found(inDays(2, 12), inDays(2, 13))).toEqual(['APPOINTMENT Marta']);
    expect(await found(inDays(2, 13), inDays(2, 15))).toEqual([]);
    // This span ends after midnight, on a day off. Days off are whole days in the person's time zone.
    expect(await found(inDays(2, 22), inDays(3, 1))).toEqual(['UNAVAILABLE Mare']);
    expect(await clashes(db, { personId: userId, startsAt: inDays(3, 23), endsAt: inDays(4, 0) })).toEqual([
      { kind: 'UNAVAILABLE', startsAt: inDays(3, 0), endsAt: inDays(4, 0), who: 'Mare' },
    ]);

    await db.update(artistSettings).set({ maxPerDay: 1 }).where(eq(artistSettings.artistId, id));
    const span = { start: Date.parse(inDays(2, 0)), end: Date.parse(inDays(5, 0)) };
    const free = await freeTime(db, userId, span, 60);
    expect(free.map(({ start }) => instantOf(start))).toEqual([inDays(4, 10)]);
  });
});

it('finds the next free time of several people at once, from tomorrow on', async () => {
  const [free, tomorrow, later, never] = await Promise.all([1, 2, 3, 4].map(() => newArtist(db)));
  const block = (personId: string, startsAt: string, endsAt: string) => ({
    personId,
    kind: 'BLOCK' as const,
    startsAt,
    endsAt,
  });
  await db
    .insert(calendarEntries)
    .values([
      block(tomorrow.userId, inDays(0, 0), inDays(1, 12)),
      block(later.userId, inDays(0, 0), inDays(30, 20)),
      block(never.userId, inDays(0, 0), instantOf(Date.now() + 400 * DAY)),
    ]);
  const session = { minutes: 180 };
  const sessions = [free, tomorrow, later, never].map(({ userId }) => ({ ...session, personId: userId }));
  const found = await firstFree(db, sessions);
  expect(sessions.map((each) => found.get(each))).toEqual([
    inDays(1, 10),
    inDays(1, 12),
    inDays(31, 10),
    undefined,
  ]);

  // An artist without working hours agrees on every date in person, so the calendar is never full.
  await db.delete(workingHours).where(eq(workingHours.personId, free.userId));
  const people = [tomorrow, later, never, free];
  const full = await Promise.all(people.map(({ userId }) => isCalendarFull(db, userId, 29)));
  expect(full).toEqual([false, true, true, false]);
});

describe('a studio', () => {
  async function newGuest() {
    const [guest, colleague] = [await newArtist(db), await newArtist(db)];
    const slug = `studio-${guest.id}`;
    const [{ studioId }] = await db
      .insert(studios)
      .values({ slug, name: 'Bottega', stationsEnabled: true })
      .returning({ studioId: studios.id });
    const week = [1, 2, 3, 4, 5, 6, 7];
    await db
      .insert(studioHours)
      .values(week.map((weekday) => ({ studioId, weekday, startMin: 840, endMin: 1380 })));
    const member = {
      studioId,
      name: 'Nina',
      email: 'nina@example.org',
      role: 'GUEST',
      status: 'ACTIVE',
    } as const;
    const [{ memberId }] = await db
      .insert(studioMembers)
      .values({ ...member, userId: guest.userId })
      .returning({ memberId: studioMembers.id });
    const stay = { studioId, memberId, name: 'Nina', startsAt: inDays(5, 0), endsAt: inDays(6, 23) };
    await db.insert(studioGuests).values(stay);
    const [{ stationId }] = await db
      .insert(stations)
      .values({ studioId, name: 'Finestra', position: 1 })
      .returning({ stationId: stations.id });
    await db
      .insert(calendarEntries)
      .values([
        { ...entry(colleague.userId, inDays(5, 15), inDays(5, 17)), studioId, stationId, clientName: 'Leo' },
        entry(guest.userId, inDays(5, 16), inDays(5, 18)),
      ]);
    return { studioId, stationId, personId: guest.userId };
  }

  it('names every rule that an appointment would break', async () => {
    const session = await newGuest();
    const rules = async (startsAt: string, endsAt: string) =>
      (await studioClashes(db, session.studioId, { ...session, startsAt, endsAt })).map((conflict) => {
        const { rule, otherName, workFrom, guestFrom } = conflict;
        return [rule, otherName ?? workFrom ?? guestFrom].join(' ');
      });
    expect(await rules(inDays(5, 18), inDays(5, 20))).toEqual([]);
    expect(await rules(inDays(5, 16), inDays(5, 18))).toEqual([
      'STATION_DOUBLE Nina Ferri',
      // The studio doesn't see the names of a guest's clients elsewhere.
      'ARTIST_DOUBLE ',
    ]);
    expect(await rules(inDays(6, 12), inDays(6, 15))).toEqual(['OUTSIDE_STUDIO_HOURS 14:00']);
    expect(await rules(inDays(6, 19), inDays(6, 21))).toEqual(['OUTSIDE_AVAILABILITY 10:00']);
    expect(await rules(inDays(7, 15), inDays(7, 16))).toEqual([`GUEST_OUTSIDE ${dayOf(inDays(5, 0))}`]);
  });

  it('can book a guest only during their stay, within the studio’s hours and their own', async () => {
    const { studioId, personId } = await newGuest();
    const span = { start: Date.parse(inDays(4, 0)), end: Date.parse(inDays(9, 0)) };
    const studio = await readStudio(db, studioId);
    const times = await workTime(db, [personId], span, 60, studio);
    expect(times.get(personId)?.free.map(({ start, end }) => [instantOf(start), instantOf(end)])).toEqual([
      [inDays(5, 14), inDays(5, 16)],
      [inDays(5, 18), inDays(5, 20)],
      [inDays(6, 14), inDays(6, 20)],
    ]);
  });
});
