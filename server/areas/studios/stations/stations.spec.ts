import { eq } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { Station } from '../../../../contract/studio-team.ts';
import type { Studio } from '../../../../contract/studios.ts';
import { toDateKey, weekdayOfKey } from '../../../../src/app/domain/dates/day-keys.ts';
import { calendarEntries } from '../../../database/schema/calendar.ts';
import { stations, studioGuests, studioHours } from '../../../database/schema/studios.ts';
import { openTestApp } from '../../../testing.ts';
import { joinStudio, newStudio } from '../../../testing/studios.ts';
import { inDays } from '../../../testing/submissions.ts';

const { app, db } = await openTestApp();

async function studioWithOwner() {
  const { id } = await newStudio(db);
  const { browser } = await joinStudio(app, db, id, 'OWNER');
  const at = `/studios/${id}/stations`;
  return {
    id,
    browser,
    at,
    add: async (name: string) => (await browser.post(at, { name })).statusCode,
    list: async (day = '') => (await browser.get(`${at}?giorno=${day || dayIn(0)}`)).json<Station[]>(),
  };
}
const dayIn = (days: number) => toDateKey('Europe/Rome', inDays(days, 12));

it('refuses two stations with the same name in one studio, ignoring case', async () => {
  const studio = await studioWithOwner();
  const other = await studioWithOwner();
  expect(await other.add('Vetrina')).toBe(204);

  expect(await Promise.all(['Vetrina', 'Cortile'].map(studio.add))).toEqual([204, 204]);
  expect(await studio.add(' vetrina ')).toBe(409);
  const [first, second] = await studio.list();
  expect([first.position, second.position]).toEqual([0, 1]);
  const record = (await studio.browser.get(`/studios/${studio.id}`)).json<Studio>();
  expect([record.preferences.stationsEnabled, record.counts.stations]).toEqual([true, 2]);

  const rename = async (id: string, name: string, label: string | null) =>
    (await studio.browser.call('PATCH', `${studio.at}/${id}`, { name, label })).json<object>();
  const louder = first.name.toUpperCase();
  expect(await rename(first.id, louder, ' ')).toMatchObject({ name: louder, label: null });
  expect(await rename(first.id, second.name.toLowerCase(), null)).toMatchObject({ code: 'NAME_TAKEN' });
  const [foreign] = await other.list();
  expect(await rename(foreign.id, 'Mia', null)).toMatchObject({ code: 'NOT_FOUND' });

  const remove = async (id: string) => (await studio.browser.call('DELETE', `${studio.at}/${id}`)).statusCode;
  expect([await remove(foreign.id), await remove(first.id), await remove(first.id)]).toEqual([404, 204, 404]);
});

it('shows who has a station on a day, who usually works there and when it is next free', async () => {
  const studio = await studioWithOwner();
  const studioId = studio.id;
  const places = ['Vetrina', 'Cortile', 'Soppalco', 'Cantina'].map((name, position) => ({
    studioId,
    name,
    position,
    active: name !== 'Cantina',
  }));
  const [window, yard, loft] = await db.insert(stations).values(places).returning();
  const anna = await joinStudio(app, db, studioId, 'ARTIST', { name: 'Anna Neri' });
  const luka = await joinStudio(app, db, studioId, 'GUEST', { name: 'Luka Cossuttin' });
  const sit = ({ user }: typeof anna, { id: stationId }: { id: string }, days: number) => ({
    personId: user.id,
    kind: 'BOOKING' as const,
    studioId,
    stationId,
    startsAt: inDays(days, 10),
    endsAt: inDays(days, 13),
  });
  const called = { ...sit(anna, yard, 3), status: 'CANCELLED' as const };
  // Anna used to work at the window every day, but too long ago to count.
  const before = [-70, -69, -68, -67].map((day) => sit(anna, window, day));
  const lately = [sit(anna, window, -9), sit(anna, yard, -8), sit(anna, yard, -7), sit(luka, loft, -6)];
  await db
    .insert(calendarEntries)
    .values([...before, ...lately, sit(anna, window, 3), sit(anna, window, 4), called]);
  await db.insert(studioGuests).values({
    studioId,
    memberId: luka.id,
    name: 'Luka',
    stationId: loft.id,
    startsAt: inDays(2, 0),
    endsAt: inDays(3, 23),
  });
  // The studio is closed on the first day after the window's appointments.
  const closed = weekdayOfKey(dayIn(5));
  const open = [1, 2, 3, 4, 5, 6, 7].filter((weekday) => weekday !== closed);
  await db
    .insert(studioHours)
    .values(open.map((weekday) => ({ studioId, weekday, startMin: 600, endMin: 1200 })));

  const day = dayIn(3);
  const shown = (await studio.list(day)).map(
    ({ name, state, occupants, habitualMember, habitualMembers, nextFreeDate }) => {
      expect(habitualMembers).toEqual(habitualMember ? [habitualMember] : []);
      return [name, state, occupants.join(), habitualMember?.name, nextFreeDate];
    },
  );
  expect(shown).toEqual([
    ['Vetrina', 'BUSY', 'Anna Neri', undefined, dayIn(6)],
    ['Cortile', 'FREE', '', 'Anna Neri', day],
    ['Soppalco', 'BUSY', 'Luka Cossuttin', undefined, dayIn(4)],
    ['Cantina', 'BLOCKED', '', undefined, day],
  ]);

  await studio.browser.call('DELETE', `${studio.at}/${loft.id}`);
  const [stay] = await db.select().from(studioGuests).where(eq(studioGuests.studioId, studioId));
  expect(stay.stationId).toBeNull();
});
