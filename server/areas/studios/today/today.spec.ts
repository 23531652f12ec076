import { eq } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { StudioOverview } from '../../../../contract/studios.ts';
import { isoNow, MINUTE } from '../../../base/clock.ts';
import { calendarEntries } from '../../../database/schema/calendar.ts';
import { stations, studioGuests } from '../../../database/schema/studios.ts';
import { openTestApp } from '../../../testing.ts';
import { joinStudio, newStudio } from '../../../testing/studios.ts';
import { inDays } from '../../../testing/submissions.ts';

const { app, db } = await openTestApp();

it('shows conflicting appointments and arriving guests in the studio’s overview', async () => {
  const studio = await newStudio(db, { stationsEnabled: true, preventConflicts: false });
  const { id: studioId } = studio;
  const [window, mirror] = await db
    .insert(stations)
    .values(['Vetrina', 'Specchio'].map((name, position) => ({ studioId, name, position })))
    .returning();
  const join = (name: string, role: Parameters<typeof joinStudio>[3]) =>
    joinStudio(app, db, studioId, role, { name, intent: 'ARTIST' });
  const manager = await join('Paola Remondini', 'MANAGER');
  const nina = await join('Nina Ferri', 'ARTIST');
  const bruno = await join('Bruno Sala', 'ARTIST');
  const luka = await join('Luka Horvat', 'GUEST');
  await db.insert(studioGuests).values({
    studioId,
    memberId: luka.id,
    name: 'Luka Horvat',
    startsAt: inDays(1, 0),
    endsAt: inDays(9, 23),
  });
  const book = async (
    member: { id: string },
    station: { id: string },
    clientName: string,
    hour: number,
    day = 2,
  ) => {
    const answer = await manager.browser.post(`/studios/${studioId}/calendar/bookings`, {
      memberId: member.id,
      stationId: station.id,
      clientName,
      startsAt: inDays(day, hour),
      durationMin: 180,
      status: 'CONFIRMED',
    });
    expect(answer.statusCode).toBe(200);
  };
  await book(nina, window, 'Marta Rossi', 10);
  await book(luka, window, 'Ada Verdi', 14);
  // Overlaps with both appointments at the window.
  await book(bruno, window, 'Leo Bianchi', 12);
  await book(nina, mirror, 'Ugo Neri', 9);
  await book(luka, mirror, 'Eva Galli', 10, 9);
  // The guest leaves earlier than planned.
  await db.update(studioGuests).set({ endsAt: inDays(4, 23) });

  const answer = await manager.browser.get(`/studios/${studioId}/overview`);
  const { attention } = answer.json<StudioOverview>();
  expect(attention.map(({ kind, data }) => [kind, data])).toEqual([
    [
      'ARTIST_CONFLICT',
      {
        artistName: 'Nina Ferri',
        names: ['Ugo N.', 'Marta R.'],
        startsAt: inDays(2, 10),
        endsAt: inDays(2, 12),
      },
    ],
    [
      'STATION_CONFLICT',
      { stationName: 'Vetrina', names: ['Bruno', 'Nina'], startsAt: inDays(2, 12), endsAt: inDays(2, 13) },
    ],
    [
      'STATION_CONFLICT',
      { stationName: 'Vetrina', names: ['Bruno', 'Luka'], startsAt: inDays(2, 14), endsAt: inDays(2, 15) },
    ],
    [
      'ARTIST_CONFLICT',
      {
        guestName: 'Luka Horvat',
        names: ['Luka Horvat', 'Eva G.'],
        startsAt: inDays(9, 10),
        endsAt: inDays(9, 13),
      },
    ],
    ['GUEST_ARRIVING', { guestName: 'Luka Horvat', days: 1, startsAt: inDays(1, 0), accepted: true }],
  ]);
  expect(new Set(attention.map(({ id }) => id)).size).toBe(attention.length);
});

it('no longer expects a guest for an appointment that has to be moved', async () => {
  const { id: studioId } = await newStudio(db);
  const desk = await joinStudio(app, db, studioId, 'RECEPTION');
  const { user } = await joinStudio(app, db, studioId, 'GUEST', { name: 'Luka Horvat', intent: 'ARTIST' });
  const time = { startsAt: isoNow(-MINUTE), endsAt: isoNow(MINUTE) };
  const session = { ...time, studioId, personId: user.id, kind: 'BOOKING' } as const;
  await db.insert(calendarEntries).values(session);
  const expected = async () =>
    (await desk.browser.get(`/studios/${studioId}/overview`)).json<StudioOverview>().roster.length;
  expect(await expected()).toBe(1);
  await db.update(calendarEntries).set({ placeLost: true }).where(eq(calendarEntries.personId, user.id));
  expect(await expected()).toBe(0);
});

it('doesn’t expect members on their days off, and warns the desk of appointments on those days', async () => {
  const { id } = await newStudio(db);
  const desk = await joinStudio(app, db, id, 'RECEPTION');
  const nina = await joinStudio(app, db, id, 'ARTIST', { name: 'Nina Ferri', intent: 'ARTIST' });
  const book = async (startsAt: string, endsAt: string) => {
    const session = { clientName: 'Marta Rossi', personId: nina.user.id, studioId: id, startsAt, endsAt };
    await db.insert(calendarEntries).values({ ...session, kind: 'BOOKING' });
  };
  // An appointment that is under way, whenever the test runs.
  await book(isoNow(-MINUTE), isoNow(MINUTE));
  await book(inDays(2, 10), inDays(2, 12));
  const read = async () => {
    const answer = await desk.browser.get(`/studios/${id}/overview`);
    const { roster, attention } = answer.json<StudioOverview>();
    return [
      roster.map(({ name }) => name),
      attention.map(({ kind, data }) => [kind, data.startsAt, data.away]),
    ];
  };
  expect(await read()).toEqual([['Nina Ferri'], []]);
  const [startsOn, endsOn] = [inDays(-1, 10), inDays(4, 10)].map((time) => time.slice(0, 10));
  await nina.browser.post('/studio/unavailable', { startsOn, endsOn });
  expect(await read()).toEqual([[], [['ARTIST_CONFLICT', inDays(2, 10), true]]]);
});
