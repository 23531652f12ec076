import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { StudioRole } from '../../../../contract/studios.ts';
import { formatTime } from '../../../../src/app/domain/dates/times.ts';
import { instantOf, MINUTE } from '../../../base/clock.ts';
import { calendarEntries, unavailablePeriods, workingHours } from '../../../database/schema/calendar.ts';
import { studioRequests } from '../../../database/schema/projects.ts';
import { stations, studioGuests, studioHours } from '../../../database/schema/studios.ts';
import { openTestApp } from '../../../testing.ts';
import { signUp } from '../../../testing/people.ts';
import { joinStudio, newStudio, openEveryDay } from '../../../testing/studios.ts';
import { inDays, newProject } from '../../../testing/submissions.ts';
import { PERMISSIONS } from '../../../workplaces/permissions.ts';
import { findStudioClients } from './clients.ts';
import { readCounter } from './counter.ts';

const { app, db } = await openTestApp();

const WEEK = [1, 2, 3, 4, 5, 6, 7];
const hours = (from: number, to: number) =>
  WEEK.map((weekday) => ({ weekday, startMin: from * 60, endMin: to * 60 }));

/** Creates a studio that is open every day from 10 to 20. `read` returns the counter with one line per person. */
async function openStudio(stationsEnabled = false) {
  const studio = await newStudio(db, { stationsEnabled });
  await openEveryDay(db, studio.id);
  const member = (id: string, role: StudioRole = 'RECEPTION') => ({
    id,
    studioId: studio.id,
    role,
    permissions: PERMISSIONS[role],
  });
  const join = async (name: string, role: StudioRole = 'ARTIST') => {
    const { id, user } = await joinStudio(app, db, studio.id, role, { name });
    const busy = (from: string, to: string, more: Partial<typeof calendarEntries.$inferInsert> = {}) =>
      db.insert(calendarEntries).values({
        personId: user.id,
        kind: 'BOOKING',
        studioId: studio.id,
        clientName: 'Olga Tosi',
        startsAt: from,
        endsAt: to,
        ...more,
      });
    return { id, userId: user.id, busy };
  };
  const read = async (who = member(studio.id)) => {
    const { free, busy, ...answer } = await readCounter(db, who);
    return {
      ...answer,
      free: free.map(({ name, freeUntil, until, nextClient, station }) =>
        [name, formatTime(freeUntil), until, nextClient?.firstName, station?.name].filter(Boolean).join(' '),
      ),
      busy: busy.map(({ name, reason, until, arrivesOn }) =>
        [name, reason, until ? formatTime(until) : arrivesOn].filter(Boolean).join(' '),
      ),
    };
  };
  return { studio, member, join, read };
}

describe('the counter', () => {
  const showTime = (instant: string) => vi.setSystemTime(Date.parse(instant));
  beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(inDays(1, 15)) + 10 * MINUTE }));
  afterEach(() => void vi.useRealTimers());
  // Day 1 is the faked current day, from which `inDays` counts.
  const at = (hour: number, day = 1) => inDays(day - 1, hour);

  it('shows who is free and for how long, and when the others will be free', async () => {
    const { studio, join, member, read } = await openStudio();
    await join('Rita', 'RECEPTION');
    const anna = await join('Anna');
    await anna.busy(at(18), at(19));
    const bea = await join('Bea');
    await bea.busy(at(14), at(16));
    await bea.busy(at(16), at(17));
    const carlo = await join('Carlo');
    await db.insert(workingHours).values(hours(10, 18).map((rule) => ({ ...rule, personId: carlo.userId })));
    const dario = await join('Dario');
    const day = at(12).slice(0, 10);
    await db.insert(unavailablePeriods).values({ personId: dario.userId, startsOn: day, endsOn: day });
    const lea = await join('Lea');
    const [startsOn, endsOn] = [day, at(12, 2).slice(0, 10)];
    await db.insert(unavailablePeriods).values({ personId: lea.userId, startsOn, endsOn });
    // On days off a person isn't expected, even if there are still appointments.
    await lea.busy(at(17), at(18));
    await lea.busy(at(10, 2), at(12, 2));
    const elsa = await join('Elsa');
    await elsa.busy(at(17), at(18), { studioId: null });
    const stay = { studioId: studio.id, name: 'Fumi' };
    const fumi = await join('Fumi', 'GUEST');
    await db
      .insert(studioGuests)
      .values({ ...stay, memberId: fumi.id, startsAt: at(0, 4), endsAt: at(23, 6) });
    await fumi.busy(at(14), at(16), { studioId: null });
    await fumi.busy(at(17), at(18), { placeLost: true });
    const gone = await join('Gino', 'GUEST');
    await db
      .insert(studioGuests)
      .values({ ...stay, memberId: gone.id, startsAt: at(0, -3), endsAt: at(23, -1) });
    await join('Hugo');
    const ivo = await join('Ivo');
    await db.insert(workingHours).values(hours(17, 19).map((rule) => ({ ...rule, personId: ivo.userId })));
    await ivo.busy(at(17), at(19));

    const found = await read();
    expect(found).toMatchObject({ open: true, closesAt: at(20), stations: null, now: instantOf(Date.now()) });
    expect(found.free).toEqual([
      'Hugo 20:00 CLOSING',
      'Anna 18:00 NEXT_BOOKING Olga',
      'Carlo 18:00 NEXT_BOOKING',
      // Shows no client name, because the appointment is in another studio.
      'Elsa 17:00 NEXT_BOOKING',
    ]);
    expect(found.busy).toEqual([
      'Bea BOOKING 17:00',
      // Ivo arrives later today, but has no free time left.
      'Ivo BLOCKED 19:00',
      `Dario ARRIVES_TOMORROW ${at(12, 2).slice(0, 10)}`,
      `Lea ARRIVES_LATER ${at(12, 3).slice(0, 10)}`,
      `Fumi ARRIVES_LATER ${at(12, 4).slice(0, 10)}`,
    ]);
    // Artists don't see the names of their colleagues' clients.
    expect((await read(member(carlo.id, 'ARTIST'))).free[1]).toBe('Anna 18:00 NEXT_BOOKING');

    showTime(at(20));
    expect(await read()).toMatchObject({ open: false, closesAt: null, free: [], busy: [] });
    await db.delete(studioHours);
    expect(await read()).toMatchObject({ open: true, closesAt: null });
    expect((await read()).free).toContain('Hugo 00:00 CLOSING');
  });

  it('gives everybody their own station while there are enough, and then shares them', async () => {
    const { studio, join, read } = await openStudio(true);
    const [window, door, corner] = await db
      .insert(stations)
      .values(
        ['Vetrina', 'Porta', 'Angolo', 'Rotta'].map((name, position) => ({
          studioId: studio.id,
          name,
          position,
          active: name !== 'Rotta',
        })),
      )
      .returning();
    const anna = await join('Anna');
    const bea = await join('Bea');
    await join('Carlo');
    await bea.busy(at(10, -5), at(12, -5), { stationId: window.id });
    await anna.busy(at(18), at(20), { stationId: door.id });
    const dario = await join('Dario');
    await dario.busy(at(15), at(17), { stationId: corner.id });

    const found = await read();
    expect(found.stations).toEqual({ total: 3, freeNow: 2, nextFreeAt: at(17) });
    expect(found.free).toEqual([
      'Bea 20:00 CLOSING Vetrina',
      'Carlo 18:00 NEXT_BOOKING Porta',
      'Anna 18:00 NEXT_BOOKING Olga Vetrina',
    ]);
    expect(found.busy).toEqual(['Dario BOOKING 17:00']);

    const fumi = await join('Fumi', 'GUEST');
    const stay = { studioId: studio.id, name: 'Fumi', startsAt: at(0), endsAt: at(23, 2) };
    await db.insert(studioGuests).values({ ...stay, memberId: fumi.id, stationId: window.id });
    expect((await read()).free).toEqual([
      'Bea 18:00 NEXT_BOOKING Porta',
      'Carlo 18:00 NEXT_BOOKING Porta',
      'Fumi 20:00 CLOSING Vetrina',
      'Anna 18:00 NEXT_BOOKING Olga Porta',
    ]);
    // A guest's station stays reserved while the guest is out.
    await fumi.busy(at(15), at(17), { studioId: null });
    const { free, busy, stations: count } = await read();
    expect([free.map((line) => line.split(' ').at(-1)), busy.length, count?.freeNow]).toEqual([
      ['Porta', 'Porta', 'Porta'],
      2,
      1,
    ]);
    // Elsa's appointment has no station yet, so the last one is reserved for it.
    await (await join('Elsa')).busy(at(15), at(17));
    expect(await read()).toMatchObject({ free: [], stations: { freeNow: 0 } });
  });
});

it('finds only clients whose contact details the member may see', async () => {
  const { studio, member, join } = await openStudio();
  const other = await openStudio();
  const anna = await join('Anna');
  const bea = await join('Bea');
  const elsewhere = await other.join('Elsa');
  const write = (clientName: string, clientEmail: string | null = null) => ({ clientName, clientEmail });
  await anna.busy(inDays(-9, 10), inDays(-9, 12), write('Màrta Rossi', 'marta@example.org'));
  await anna.busy(inDays(2, 10), inDays(2, 12), write('Marta Rossi', 'marta@example.org'));
  await bea.busy(inDays(3, 10), inDays(3, 12), write('Marco Villa'));
  await elsewhere.busy(inDays(3, 10), inDays(3, 12), write('Mara Lodi'));
  const { user } = await signUp(app);
  for (const [contactName, state] of [
    ['Martina Riva', 'ASSIGNED'],
    ['Marzia Sala', 'UNASSIGNED'],
  ] as const) {
    const contactEmail = `${state}@example.org`;
    const project = await newProject(db, { contactName, contactEmail, ownerId: user.id });
    await db
      .insert(studioRequests)
      .values({ studioId: studio.id, projectId: project.id, source: 'STUDIO', state, assigneeId: bea.id });
  }

  const find = async (typed: string, who = member(anna.id), userId = anna.userId) =>
    (await findStudioClients(db, who, userId, typed)).map(({ name }) => name);
  expect(await find('mar')).toEqual(['Marco Villa', 'Marta Rossi', 'Martina Riva']);
  expect(await find('m')).toEqual([]);
  expect(await find('mar', member(anna.id, 'ARTIST'))).toEqual(['Marta Rossi']);
  expect(await find('mar', member(bea.id, 'ARTIST'), bea.userId)).toEqual(['Marco Villa', 'Martina Riva']);
  const [, marta] = await findStudioClients(db, member(anna.id), anna.userId, 'mar');
  expect(marta).toMatchObject({ email: 'marta@example.org', lastAppointmentAt: inDays(-9, 10) });
});
