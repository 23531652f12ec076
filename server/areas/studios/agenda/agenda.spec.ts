import { and, eq, inArray } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import type { Booking, CalendarRange, KnownClient } from '../../../../contract/calendar.ts';
import { CONTACT_NAME_MAX } from '../../../../contract/limits.ts';
import type { ApiError } from '../../../../contract/shared.ts';
import type {
  AgendaEntry,
  BookingCheck,
  StudioBookingBody,
  StudioCalendar,
} from '../../../../contract/studio-agenda.ts';
import type { StudioOverview } from '../../../../contract/studios.ts';
import { slotWhenText } from '../../../../src/app/domain/dates/date-texts.ts';
import { toDateKey, weekdayOf } from '../../../../src/app/domain/dates/day-keys.ts';
import { addMinutes, instantOf, MINUTE } from '../../../base/clock.ts';
import { addAppointment } from '../../../calendar/calendar-writes.ts';
import type { Database } from '../../../database/connect.ts';
import { outbox } from '../../../database/schema/accounts.ts';
import { artists } from '../../../database/schema/artists.ts';
import { calendarEntries, unavailablePeriods, workingHours } from '../../../database/schema/calendar.ts';
import { studioRequests } from '../../../database/schema/projects.ts';
import {
  stations,
  studioGuests,
  studioHours,
  studioMembers,
  studios,
} from '../../../database/schema/studios.ts';
import { TEMPLATES, type TemplateData } from '../../../outbox/templates.ts';
import { findLostPlaces } from '../../../submissions/appointments/workplace-changes.ts';
import { openTestApp } from '../../../testing.ts';
import { PASSWORD } from '../../../testing/people.ts';
import { joinStudio, newStudio, openEveryDay } from '../../../testing/studios.ts';
import { inDays, newProject } from '../../../testing/submissions.ts';
import { PERMISSIONS } from '../../../workplaces/permissions.ts';
import { changeProfile } from '../profile/profile.ts';
import { bookAppointment } from './booking.ts';

const { app, db } = await openTestApp();

/** A studio that is open every day from 10 to 20, with two stations and two artists. */
async function openStudio(preferences: Partial<typeof studios.$inferInsert> = {}) {
  const studio = await newStudio(db, { stationsEnabled: true, ...preferences });
  await openEveryDay(db, studio.id);
  const [window, mirror] = await db
    .insert(stations)
    .values(['Vetrina', 'Specchio'].map((name, position) => ({ studioId: studio.id, name, position })))
    .returning();
  const join = (name: string, role: Parameters<typeof joinStudio>[3]) =>
    joinStudio(app, db, studio.id, role, { name, intent: role === 'RECEPTION' ? 'CLIENT' : 'ARTIST' });
  const desk = await join('Paola Remondini', 'RECEPTION');
  const nina = await join('Nina Ferri', 'ARTIST');
  const bruno = await join('Bruno Sala', 'ARTIST');
  return { studio, window, mirror, desk, nina, bruno, join, at: `/studios/${studio.id}/calendar` };
}
type Place = Awaited<ReturnType<typeof openStudio>>;

const session = (
  { id: memberId }: { id: string },
  { id: stationId }: { id: string },
  more: Partial<StudioBookingBody> = {},
): StudioBookingBody => ({
  memberId,
  stationId,
  clientName: 'Marta Rossi',
  startsAt: inDays(2, 14),
  durationMin: 180,
  status: 'CONFIRMED',
  ...more,
});
const book = async ({ desk, at }: Place, body: StudioBookingBody, by = desk) => {
  const answer = await by.browser.post(`${at}/bookings`, body);
  return { ...answer.json<AgendaEntry & ApiError>(), statusCode: answer.statusCode };
};
const dayIn = (days: number) => toDateKey('Europe/Rome', inDays(days, 12));
const read = async ({ at, desk }: Place, more = '', { browser } = desk) =>
  (await browser.get(`${at}?view=day&from=${dayIn(2)}&groupBy=station${more}`)).json<StudioCalendar>();

it('shows an appointment booked by the desk in the studio’s agenda and in the artist’s calendar', async () => {
  const place = await openStudio();
  const { nina, bruno, window } = place;
  const entry = await book(place, session(nina, window));
  expect(entry).toMatchObject({
    kind: 'BOOKING',
    startsAt: inDays(2, 14),
    endsAt: inDays(2, 17),
    artistName: 'Nina Ferri',
    stationName: 'Vetrina',
    conflict: false,
  });
  const own = await nina.browser.get(`/studio/calendar?view=week&from=${dayIn(2)}`);
  expect(own.json<CalendarRange>().days[0].appointments).toMatchObject([
    { id: entry.id, clientName: 'Marta Rossi' },
  ]);

  await db.insert(calendarEntries).values({
    personId: bruno.user.id,
    kind: 'BLOCK',
    notes: 'Dentista',
    startsAt: inDays(2, 10),
    endsAt: inDays(2, 11),
  });
  const agenda = await read(place);
  expect(agenda.columns.map(({ name, bookable, entries }) => [name, bookable, entries.length])).toEqual([
    ['Bruno Sala', true, 1],
    ['Nina Ferri', true, 1],
    ['Paola Remondini', false, 0],
  ]);
  expect(
    agenda.stationColumns.map(({ station, entries }) => [station.name, entries.map(({ id }) => id)]),
  ).toEqual([
    ['Vetrina', [entry.id]],
    ['Specchio', []],
  ]);
  expect(JSON.stringify(agenda)).not.toContain('Dentista');
  expect((await read(place, `&memberId=${bruno.id}`)).columns).toMatchObject([{ memberId: bruno.id }]);
});

it('lists when artists can’t be booked because they don’t work, are on holiday or the studio is closed', async () => {
  const place = await openStudio();
  const { nina, bruno, desk } = place;
  const weekday = weekdayOf('Europe/Rome', inDays(2, 12));
  const hours = { personId: nina.user.id, weekday, startMin: 12 * 60, endMin: 18 * 60 };
  await db.insert(workingHours).values(hours);
  const holiday = { personId: bruno.user.id, startsOn: dayIn(2), endsOn: dayIn(3) };
  await db.insert(unavailablePeriods).values(holiday);
  const { columns } = await read(place);
  const off = (from: number, to: number) => ({ startsAt: inDays(2, from), endsAt: inDays(2, to) });
  expect(columns.map((column) => [column.memberId, column.off])).toEqual([
    [bruno.id, [off(0, 24)]],
    [nina.id, [off(0, 12), off(18, 24)]],
    [desk.id, [off(0, 10), off(20, 24)]],
  ]);
});

it('lists owners as artists only if they have finished their artist profile', async () => {
  const place = await openStudio();
  await place.join('Olga Capo', 'OWNER');
  const bookable = async () =>
    (await read(place)).columns.flatMap((column) => (column.bookable ? column.name : []));
  expect(await bookable()).toEqual(['Bruno Sala', 'Nina Ferri', 'Olga Capo']);
  await db.update(artists).set({ onboarded: false });
  expect(await bookable()).toEqual(['Bruno Sala', 'Nina Ferri']);
});

it('lists appointments at an inactive station among those without a station', async () => {
  const place = await openStudio();
  const { id } = await book(place, session(place.nina, place.window));
  await db.update(stations).set({ active: false }).where(eq(stations.id, place.window.id));
  const { stationColumns, noStation } = await read(place);
  expect(stationColumns.map(({ station }) => station.name)).toEqual(['Specchio']);
  expect(noStation).toMatchObject([{ id }]);
});

it('shows colleagues’ appointments without client names, and only if the studio shares its calendar', async () => {
  const place = await openStudio();
  const { nina, bruno, window, mirror, studio, join } = place;
  await book(place, session(nina, window));
  const { id } = await book(place, session(bruno, mirror, { clientName: 'Leo Bianchi' }));
  const seen = async (by: typeof nina) => {
    const { columns, stationColumns } = await read(place, '', by);
    const inChairs = stationColumns.flatMap(({ entries }) => entries);
    return [
      columns.flatMap(({ entries }) => entries.map(({ clientName }) => clientName)),
      inChairs.map(({ artistName }) => artistName),
    ];
  };
  expect(await seen(nina)).toEqual([
    [null, 'Marta Rossi'],
    ['Nina Ferri', 'Bruno Sala'],
  ]);
  // Compare whole entries, because a field added for the desk must not reach colleagues.
  const time = { startsAt: inDays(2, 14), endsAt: inDays(2, 17) };
  const chair = { stationId: mirror.id, stationName: 'Specchio' };
  const hidden = { id, ...time, ...chair, clientName: null, title: null, conflict: false };
  const { columns } = await read(place, '', nina);
  expect(columns[0].entries).toEqual([{ ...hidden, kind: 'BOOKING', artistName: 'Bruno Sala' }]);

  const check = { memberId: bruno.id, startsAt: inDays(2, 15), durationMin: 60 };
  const answer = await nina.browser.post(`${place.at}/bookings/check`, check);
  const nothingMore = { stationName: null, workFrom: null, workTo: null, guestFrom: null, guestTo: null };
  expect(answer.json<BookingCheck>().conflicts).toEqual([
    { rule: 'ARTIST_DOUBLE', ...time, otherName: null, ...nothingMore },
  ]);

  const guest = await join('Yuki Mori', 'GUEST');
  const { stationColumns } = await read(place, '', guest);
  expect(stationColumns[1].entries).toEqual([{ ...hidden, kind: 'BLOCK', artistName: '' }]);
  // Everybody sees that the stations are taken.
  expect(await seen(guest)).toEqual([[], ['', '']]);
  await db.update(studios).set({ sharedCalendar: false }).where(eq(studios.id, studio.id));
  expect(await seen(nina)).toEqual([['Marta Rossi'], ['Nina Ferri', '']]);
});

it('reserves a guest’s station for the whole stay', async () => {
  const place = await openStudio();
  const { nina, studio, mirror, window, join, at, desk } = place;
  const yuki = await join('Yuki Mori', 'GUEST');
  const stay = { studioId: studio.id, name: 'Yuki', startsAt: inDays(1, 0), endsAt: inDays(4, 23) };
  await db.insert(studioGuests).values({ ...stay, memberId: yuki.id, stationId: window.id });
  const { stationColumns } = await read(place);
  expect(stationColumns[0].entries).toMatchObject([{ kind: 'BLOCK', artistName: 'Yuki Mori' }]);

  const check = async ({ id: memberId }: typeof nina) => {
    const planned = { memberId, stationId: window.id, startsAt: inDays(2, 14), durationMin: 60 };
    return (await desk.browser.post(`${at}/bookings/check`, planned)).json<BookingCheck>().conflicts;
  };
  expect(await check(yuki)).toEqual([]);
  const time = { startsAt: inDays(2, 14), endsAt: inDays(2, 15) };
  expect(await check(nina)).toMatchObject([{ rule: 'STATION_DOUBLE', otherName: 'Yuki Mori', ...time }]);

  const enter = (clientName: string, { browser }: typeof nina) =>
    browser.post('/studio/calendar/bookings', {
      clientName,
      startsAt: inDays(2, 14),
      durationMin: 60,
      status: 'CONFIRMED',
    });
  await enter('Leo', nina);
  await enter('Ada', yuki);
  const entries = await db.select().from(calendarEntries).where(eq(calendarEntries.studioId, studio.id));
  expect(entries.map(({ clientName, stationId }) => [clientName, stationId])).toEqual([
    ['Leo', mirror.id],
    ['Ada', window.id],
  ]);
});

it('books a station and an artist only once when two desks book at the same time', async () => {
  const place = await openStudio();
  const { nina, bruno, window, mirror } = place;
  const race = async (...bodies: StudioBookingBody[]) => {
    const answers = await Promise.all(bodies.map((body) => book(place, body)));
    return answers.sort((one, other) => one.statusCode - other.statusCode);
  };
  const [booked, refused] = await race(session(nina, window), session(bruno, window));
  expect([booked.statusCode, refused.statusCode, refused.code]).toEqual([200, 409, 'BOOKING_CONFLICT']);
  expect(refused.conflicts).toMatchObject([
    { rule: 'STATION_DOUBLE', stationName: 'Vetrina', otherName: booked.artistName, startsAt: inDays(2, 14) },
  ]);
  const later = { startsAt: inDays(2, 17) };
  const [, twice] = await race(session(nina, window, later), session(nina, mirror, later));
  expect(twice.conflicts).toMatchObject([{ rule: 'ARTIST_DOUBLE', otherName: 'Marta Rossi' }]);
  expect(await db.$count(calendarEntries, eq(calendarEntries.studioId, place.studio.id))).toBe(2);
});

it('assigns a station to appointments that artists enter, and a different one if it is taken', async () => {
  const place = await openStudio();
  const { nina, bruno, join } = place;
  const carla = await join('Carla Neri', 'ARTIST');
  const enter = ({ browser }: typeof nina, hour: number) =>
    browser.post('/studio/calendar/bookings', {
      clientName: `Alle ${hour}`,
      startsAt: inDays(2, hour),
      durationMin: 120,
      status: 'CONFIRMED',
    });
  const chairs = async () => {
    const { columns } = await read(place);
    const entries = columns.flatMap((column) => column.entries);
    return entries.map(({ artistName, stationName }) => `${artistName.split(' ')[0]} ${stationName}`).sort();
  };
  await Promise.all([enter(nina, 14), enter(bruno, 14), enter(carla, 14)]);
  const seats = (await chairs()).map((seat) => seat.split(' ')[1]);
  expect(seats.sort()).toEqual(['Specchio', 'Vetrina', 'null']);

  const own = async ({ user }: typeof nina) =>
    (await db.select().from(calendarEntries).where(eq(calendarEntries.personId, user.id)))[0].id;
  const move = async (who: typeof nina, hour: number) => {
    const to = { startsAt: inDays(2, hour), durationMin: 120, notify: false };
    return (await who.browser.post(`/studio/calendar/bookings/${await own(who)}/reschedule`, to)).statusCode;
  };
  await db.delete(calendarEntries).where(eq(calendarEntries.studioId, place.studio.id));
  for (const [who, hour] of [
    [nina, 10],
    [bruno, 12],
    [carla, 14],
  ] as const)
    await enter(who, hour);
  expect(await chairs()).toEqual(['Bruno Vetrina', 'Carla Vetrina', 'Nina Vetrina']);
  expect([await move(nina, 12), await move(carla, 12)]).toEqual([204, 204]);
  expect(await chairs()).toEqual(['Bruno Vetrina', 'Carla null', 'Nina Specchio']);
});

it('still shows the appointments of a former member, who can’t be booked any more', async () => {
  const place = await openStudio({ stationsEnabled: false });
  const { nina, desk, bruno, studio } = place;
  const { id } = await book(place, session(nina, place.window));
  await db.update(calendarEntries).set({ status: 'COMPLETED' }).where(eq(calendarEntries.id, id));
  await nina.browser.call('DELETE', `/studios/${studio.id}/team/${nina.id}`);
  const { columns } = await read(place);
  expect(columns.map(({ name, bookable, entries }) => [name, bookable, entries.length])).toEqual([
    ['Bruno Sala', true, 0],
    ['Paola Remondini', false, 0],
    ['Nina Ferri', false, 1],
  ]);
  expect(columns[2].entries[0]).toMatchObject({ clientName: 'Marta Rossi', artistName: 'Nina Ferri' });
  expect((await read(place, '', bruno)).columns).toHaveLength(2);
  expect((await read(place, `&memberId=${desk.id}`)).columns).toHaveLength(1);
});

it('keeps the upcoming appointments of a former member without an artist page, but not their stations', async () => {
  const place = await openStudio();
  const ada = await joinStudio(app, db, place.studio.id, 'ARTIST', { name: 'Ada Blu' });
  const { id } = await book(place, session(ada, place.window));
  await ada.browser.call('DELETE', `/studios/${place.studio.id}/team/${ada.id}`);
  await findLostPlaces(db);
  expect(await book(place, session(place.bruno, place.window))).toMatchObject({ conflict: false });
  const { columns } = await read(place);
  expect(columns.at(-1)).toMatchObject({ name: 'Ada Blu', entries: [{ id, conflict: true }] });
});

it('refuses a booking if its station is deleted just before', async () => {
  const { nina, studio, window } = await openStudio();
  const late: Database = Object.create(db, {
    transaction: {
      value: async (...work: Parameters<Database['transaction']>) => {
        await db.delete(stations).where(eq(stations.id, window.id));
        return db.transaction(...work);
      },
    },
  });
  const member = {
    id: nina.id,
    studioId: studio.id,
    role: 'ARTIST',
    permissions: PERMISSIONS.ARTIST,
  } as const;
  const booking = bookAppointment(late, member, { ...session(nina, window), clientEmail: null });
  await expect(booking).rejects.toMatchObject({ code: 'NOT_FOUND' });
});

it.each([
  ['STATION_CONFLICT', ['studio-conflict']],
  ['CALENDAR_CONFLICT', ['station-conflict']],
] as const)(
  'notifies the desk once when both station and artist are double-booked, even if %s is off',
  async (off, told) => {
    const place = await openStudio({ preventConflicts: false, notificationsOff: [off] });
    const { nina, window, desk } = place;
    await book(place, session(nina, window));
    await book(place, session(nina, window));
    const mails = await db.select().from(outbox).where(eq(outbox.userId, desk.user.id));
    expect([...new Set(mails.map(({ template }) => template))]).toEqual(told);
  },
);

it('saves conflicting appointments if the studio allows them, marks both, and notifies the desk', async () => {
  const place = await openStudio({ preventConflicts: false });
  const { nina, bruno, window, mirror, desk, join, studio } = place;
  const [first, second] = [
    await book(place, session(nina, window)),
    await book(place, session(bruno, window, { startsAt: inDays(2, 16) })),
  ];
  expect([first.conflict, second.conflict]).toEqual([false, true]);
  const late = await book(place, session(nina, mirror, { startsAt: inDays(2, 20) }));
  const marked = async () =>
    (await read(place)).columns
      .flatMap(({ entries }) => entries)
      .filter(({ conflict }) => conflict)
      .map(({ id }) => id);
  expect(new Set(await marked())).toEqual(new Set([first.id, second.id, late.id]));
  const told = await db.select().from(outbox).where(eq(outbox.userId, desk.user.id));
  const mails = told.filter(({ channel }) => channel === 'MAIL').map(({ template }) => template);
  expect(mails).toEqual(['station-conflict', 'studio-conflict']);

  // Once the second appointment is moved away, the first has no conflict any more.
  await db
    .update(calendarEntries)
    .set({ startsAt: inDays(3, 10), endsAt: addMinutes(inDays(3, 10), 60) })
    .where(eq(calendarEntries.id, second.id));
  expect(await marked()).toEqual([late.id]);

  const guest = await join('Yuki Mori', 'GUEST');
  const stay = { studioId: studio.id, memberId: guest.id, name: 'Yuki Mori' };
  await db.insert(studioGuests).values({ ...stay, startsAt: inDays(2, 0), endsAt: inDays(3, 0) });
  await book(place, session(guest, window, { startsAt: inDays(2, 10) }));
  expect(await marked()).toEqual([late.id]);
  await db.delete(studioGuests);
  expect(await marked()).toHaveLength(2);
});

it('marks appointments without a station, or at a station that is reserved for a guest', async () => {
  const place = await openStudio();
  const { nina, bruno, join, studio, window, mirror, desk } = place;
  const carla = await join('Carla Neri', 'ARTIST');
  const [seated] = [await book(place, session(nina, window)), await book(place, session(bruno, mirror))];
  const appointment = { personId: carla.user.id, studioId: studio.id, clientName: 'Leo Bianchi' };
  const enter = (hour: number) =>
    db.transaction((tx) =>
      addAppointment(tx, { ...appointment, startsAt: inDays(2, hour), endsAt: inDays(2, hour + 2) }),
    );
  const [late, standing] = [await enter(18), await enter(15)];
  expect([late.stationId === null, standing.stationId]).toEqual([false, null]);
  const marked = async () =>
    (await read(place)).columns
      .flatMap(({ entries }) => entries.filter(({ conflict }) => conflict))
      .map(({ id }) => id);
  const cards = async () => {
    const { attention } = (await desk.browser.get(`/studios/${studio.id}/overview`)).json<StudioOverview>();
    return attention.map(({ kind, data }) => [kind, data.stationName, data.names]);
  };
  expect(await marked()).toEqual([standing.id]);
  expect(await cards()).toEqual([['STATION_CONFLICT', undefined, ['Carla', 'Nina']]]);

  await db.delete(calendarEntries).where(eq(calendarEntries.id, standing.id));
  expect([await marked(), await cards()]).toEqual([[], []]);
  const stay = { studioId: studio.id, name: 'Yuki Mori', stationId: window.id };
  await db.insert(studioGuests).values({ ...stay, startsAt: inDays(1, 0), endsAt: inDays(2, 17) });
  expect(await marked()).toEqual([seated.id]);
  expect(await cards()).toContainEqual(['STATION_CONFLICT', 'Vetrina', ['Nina', 'Yuki']]);
});

it('reserves the last free station for appointments without one, and assigns a freed station to the first of them', async () => {
  const place = await openStudio();
  const { nina, bruno, join, studio, window, mirror, desk } = place;
  await db.delete(stations).where(eq(stations.id, mirror.id));
  const carla = await join('Carla Neri', 'ARTIST');
  const seated = await book(place, session(nina, window));
  const time = { startsAt: inDays(2, 14), endsAt: inDays(2, 17) };
  const enter = ({ user }: typeof nina) =>
    db.transaction((tx) =>
      addAppointment(tx, { ...time, personId: user.id, studioId: studio.id, clientName: 'Leo Bianchi' }),
    );
  const [first, second] = [await enter(bruno), await enter(carla)];
  const chairOf = async ({ id }: typeof first) =>
    (await db.select().from(calendarEntries).where(eq(calendarEntries.id, id)))[0].stationId;
  const cancel = (who: typeof nina, { id }: { id: string }) =>
    who.browser.post(`/studio/calendar/bookings/${id}/status`, { status: 'CANCELLED' });
  const cards = async () => {
    const { attention } = (await desk.browser.get(`/studios/${studio.id}/overview`)).json<StudioOverview>();
    return attention.map(({ kind, data }) => [kind, data.names]);
  };
  await cancel(nina, seated);
  expect([await chairOf(first), await chairOf(second)]).toEqual([window.id, null]);
  expect(await cards()).toEqual([['STATION_CONFLICT', ['Carla', 'Bruno']]]);

  // The free station is reserved for Carla, whose appointment has none yet.
  await db.delete(calendarEntries).where(eq(calendarEntries.id, first.id));
  expect(await book(place, session(nina, window))).toMatchObject({
    code: 'BOOKING_CONFLICT',
    conflicts: [{ rule: 'STATION_DOUBLE', stationName: 'Vetrina', otherName: 'Carla Neri' }],
  });
});

it('assigns stations to waiting appointments when stations are turned on, or a guest or colleague leaves', async () => {
  const { studio, window, mirror, nina, join } = await openStudio({ stationsEnabled: false });
  const owner = await join('Olga Capo', 'OWNER');
  const yuki = await join('Yuki Sato', 'GUEST');
  const bruno = await join('Bruno Neri', 'ARTIST');
  const days = { startsAt: inDays(1, 0), endsAt: inDays(4, 23) };
  const stay = { ...days, studioId: studio.id, memberId: yuki.id, name: 'Yuki', stationId: mirror.id };
  await db.insert(studioGuests).values(stay);
  const time = { startsAt: inDays(2, 14), endsAt: inDays(2, 17), clientName: 'Leo Bianchi' };
  const ids: string[] = [];
  for (const { user } of [bruno, nina, await join('Carla Rosa', 'ARTIST')]) {
    const entry = { ...time, personId: user.id, studioId: studio.id };
    ids.push((await db.transaction((tx) => addAppointment(tx, entry))).id);
  }
  const chairs = async () => {
    const entries = await db.select().from(calendarEntries).where(eq(calendarEntries.studioId, studio.id));
    return ids.map((id) => entries.find((entry) => entry.id === id)?.stationId);
  };
  const at = `/studios/${studio.id}`;
  expect(await chairs()).toEqual([null, null, null]);
  await owner.browser.call('PUT', `${at}/preferences`, { stationsEnabled: true });
  expect(await chairs()).toEqual([window.id, null, null]);
  await owner.browser.call('DELETE', `${at}/team/${yuki.id}`);
  expect(await chairs()).toEqual([window.id, mirror.id, null]);
  await bruno.browser.call('DELETE', '/me', { confirm: 'ELIMINA', password: PASSWORD });
  expect(await chairs()).toEqual([undefined, mirror.id, window.id]);
});

it('shows a double-booked artist to both studios, and suggests free stations even without opening hours', async () => {
  const place = await openStudio({ preventConflicts: false });
  const other = await openStudio({ preventConflicts: false });
  const { nina, window, desk } = place;
  await db.delete(studioHours).where(eq(studioHours.studioId, place.studio.id));
  const day = async ({ studio }: Place, { browser }: typeof desk) =>
    (await browser.get(`/studios/${studio.id}/overview`)).json<StudioOverview>();
  expect((await day(place, desk)).space).not.toBeNull();

  await book(place, session(nina, window));
  const { id: userId, email, name } = nina.user;
  const [there] = await db
    .insert(studioMembers)
    .values({ studioId: other.studio.id, userId, email, name, role: 'ARTIST', status: 'ACTIVE' })
    .returning();
  await book(other, session(there, other.window, { clientName: 'Leo Bianchi' }));
  for (const [studio, by] of [
    [place, desk],
    [other, other.desk],
  ] as const) {
    const { attention } = await day(studio, by);
    expect(attention).toMatchObject([{ kind: 'ARTIST_CONFLICT', data: { artistName: 'Nina Ferri' } }]);
  }
});

it('books only the studio’s own members and stations, and doesn’t email clients who come today', async () => {
  const place = await openStudio({ preventConflicts: false });
  const other = await openStudio();
  const { nina, desk, window } = place;
  const refusals = [
    session(other.nina, window),
    session(nina, other.window),
    session(desk, window),
    session(nina, window, { startsAt: inDays(-1, 14) }),
    session(nina, window, { clientEmail: 'marta@' }),
  ];
  const codes = [];
  for (const body of refusals) codes.push((await book(place, body)).code);
  expect(codes).toEqual(['NOT_FOUND', 'NOT_FOUND', 'NOT_FOUND', 'IN_THE_PAST', 'EMAIL_INVALID']);

  const writtenTo = async (email: string) => db.$count(outbox, eq(outbox.toEmail, email));
  await book(place, session(nina, window, { clientEmail: 'today@example.org', startsAt: inDays(0, 23.5) }));
  await book(place, session(nina, window, { clientEmail: 'later@example.org' }));
  expect([await writtenTo('today@example.org'), await writtenTo('later@example.org')]).toEqual([0, 1]);
});

it('notifies artists of appointments that the desk books for them, unless they begin now', async () => {
  const place = await openStudio({ preventConflicts: false });
  const { nina, bruno, window } = place;
  await db.update(artists).set({ onboarded: false }).where(eq(artists.userId, bruno.user.id));
  const { id } = await book(place, session(nina, window, { status: 'PENDING' }));
  await book(place, session(bruno, window));
  const nextHalfHour = instantOf(Math.ceil(Date.now() / (30 * MINUTE)) * 30 * MINUTE);
  await book(place, session(nina, window, { startsAt: nextHalfHour }));
  await book(place, session(nina, window), nina);
  const people = [nina, bruno].map(({ user }) => user.id);
  const mails = await db
    .select({ userId: outbox.userId, data: outbox.data })
    .from(outbox)
    .where(
      and(inArray(outbox.userId, people), eq(outbox.template, 'desk-booking'), eq(outbox.channel, 'MAIL')),
    )
    .orderBy(outbox.createdAt);
  const read = mails.map(({ userId, data }) => {
    const { lines, action } = TEMPLATES['desk-booking'].write(data as TemplateData<'desk-booking'>);
    return [userId, lines.slice(1), action.path];
  });
  const lines = ['Cliente: Marta Rossi', 'Postazione: Vetrina'];
  expect(read).toEqual([
    [
      nina.user.id,
      [...lines, 'Da confermare · Aspetta la tua risposta.'],
      `/artista/calendario?giorno=${dayIn(2)}&appuntamento=${id}`,
    ],
    // Without a finished profile, members can't open the artist's calendar.
    [bruno.user.id, lines, `/studio/${place.studio.id}/agenda?giorno=${dayIn(2)}&vista=settimana`],
  ]);
});

describe('an appointment of a client without an email address', () => {
  const at = (day: number, hour: number) => slotWhenText(inDays(day, hour));
  const later = { startsAt: inDays(3, 15), durationMin: 180, notify: true };
  const cancelled = [`Quando: ${at(2, 14)}`, 'Disdetta'];

  it.each<
    [
      string,
      (nina: Place['nina'], id: string, studioId: string) => Promise<{ statusCode: number }>,
      string[],
      string,
    ]
  >([
    [
      'moved',
      (nina, id) => nina.browser.post(`/studio/calendar/bookings/${id}/reschedule`, later),
      [`Quando: ${at(3, 15)}`, `Prima era: ${at(2, 14)}`],
      'Apri l’agenda',
    ],
    [
      'cancelled',
      (nina, id) => nina.browser.post(`/studio/calendar/bookings/${id}/status`, { status: 'CANCELLED' }),
      cancelled,
      'Apri Vellora',
    ],
    [
      'the artist leaves the studio',
      (nina, _id, studioId) => nina.browser.call('DELETE', `/studios/${studioId}/team/${nina.id}`),
      [
        `Quando: ${at(2, 14)}`,
        'Dove: Bottega Nera, Via Roma 1, Milano',
        'Nina Ferri quel giorno non ci sarà.',
      ],
      'Apri Vellora',
    ],
    [
      'the studio moves',
      async (_nina, _id, studioId) => {
        await changeProfile(db, studioId, { address: 'Via Po 2' });
        return { statusCode: 204 };
      },
      [
        `Quando: ${at(2, 14)}`,
        'Dove: Bottega Nera, Via Po 2, Milano',
        'Prima c’era scritto: Bottega Nera, Via Roma 1, Milano. Giorno e ora non cambiano.',
      ],
      'Apri l’agenda',
    ],
    [
      'the artist deletes the account',
      (nina) => nina.browser.call('DELETE', '/me', { confirm: 'ELIMINA', password: PASSWORD }),
      cancelled,
      'Apri Vellora',
    ],
  ])('makes the desk that booked it notify the client: %s', async (_case, change, news, link) => {
    const place = await openStudio({ name: 'Bottega Nera', address: 'Via Roma 1', city: 'Milano' });
    const { studio, nina, desk, window } = place;
    await db.update(artists).set({ city: 'Pavia' }).where(eq(artists.userId, nina.user.id));
    const { id } = await book(place, session(nina, window, { clientPhone: '333 1234567' }));
    // The artist can reach this client.
    const own = { clientName: 'Leo', startsAt: inDays(2, 10), durationMin: 60, status: 'CONFIRMED' };
    await nina.browser.post('/studio/calendar/bookings', own);
    expect((await change(nina, id, studio.id)).statusCode).toBeLessThan(300);
    const mails = await db
      .select({ userId: outbox.userId, data: outbox.data })
      .from(outbox)
      .where(and(eq(outbox.template, 'clients-to-tell'), eq(outbox.channel, 'MAIL')));
    const ofStudio = mails.filter(({ data }) => data['studioId'] === studio.id);
    expect(ofStudio.map(({ userId }) => userId)).toEqual([desk.user.id]);
    const mail = ofStudio[0].data as TemplateData<'clients-to-tell'>;
    const { lines, action } = TEMPLATES['clients-to-tell'].write(mail);
    expect(lines.slice(0, 2)).toEqual([['Marta Rossi · 333 1234567', ...news].join('\n'), 'Con: Nina Ferri']);
    expect(action.label).toBe(link);
  });

  it('says that the desk notifies the client only while another member works there', async () => {
    const place = await openStudio();
    const { nina, desk, window } = place;
    const { id } = await book(place, session(nina, window));
    const isTold = async () =>
      (await nina.browser.get(`/studio/calendar/bookings/${id}`)).json<Booking>().toldByStudio;
    const before = await isTold();
    await db.delete(studioMembers).where(eq(studioMembers.id, desk.id));
    expect([before, await isTold()]).toEqual([true, undefined]);
  });
});

it('books a client under the full name that the client search returns', async () => {
  const place = await openStudio();
  const { studio, nina, desk, window, at } = place;
  const clientName = 'Marta '.padEnd(CONTACT_NAME_MAX, 'a');
  const project = await newProject(db, { contactName: clientName });
  const request = { studioId: studio.id, projectId: project.id, assigneeId: nina.id };
  await db.insert(studioRequests).values({ ...request, source: 'STUDIO', state: 'ASSIGNED' });
  const found = await desk.browser.get(`/studios/${studio.id}/clients?q=marta`);
  const [client] = found.json<KnownClient[]>();
  const booked = await desk.browser.post(
    `${at}/bookings`,
    session(nina, window, { clientName: client.name }),
  );
  expect(booked.json()).toMatchObject({ clientName });
});
