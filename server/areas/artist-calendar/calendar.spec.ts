import { and, eq, inArray, isNotNull, sql } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import type {
  Booking,
  CalendarDay,
  CalendarGaps,
  CalendarRange,
  FreeWindow,
  KnownClient,
  OpenSlot,
  OpenSlotClaim,
  OpenSlotMatch,
} from '../../../contract/calendar.ts';
import type { WalkIn } from '../../../contract/discovery.ts';
import type { ArtistRequestDetail, ArtistToday } from '../../../contract/requests.ts';
import type { ApiError } from '../../../contract/shared.ts';
import { weekOf } from '../../../src/app/domain/dates/calendar-days.ts';
import { toDateKey, weekdayOfKey } from '../../../src/app/domain/dates/day-keys.ts';
import { addMinutes, DAY, HOUR, instantOf, isoNow } from '../../base/clock.ts';
import { nextStart } from '../../calendar/availability.ts';
import { outbox, users } from '../../database/schema/accounts.ts';
import { artists, artistSettings, waitlistEntries } from '../../database/schema/artists.ts';
import {
  busyTimes,
  calendarEntries,
  openSlotClaims,
  openSlots,
  unavailablePeriods,
  workingHours,
  workWindows,
} from '../../database/schema/calendar.ts';
import { proposals, submissions, threadItems } from '../../database/schema/projects.ts';
import { studioMembers } from '../../database/schema/studios.ts';
import { enterAppointment, setAppointmentStatus } from '../../submissions/appointments/appointments.ts';
import { releaseUnpaidDates } from '../../submissions/appointments/deadlines.ts';
import { offerDate } from '../../submissions/proposals/gap-offers.ts';
import { readReply } from '../../submissions/views/replies.ts';
import { openTestApp } from '../../testing.ts';
import { PASSWORD, signUp, type Browser } from '../../testing/people.ts';
import { newStudio } from '../../testing/studios.ts';
import {
  agreeOn,
  inDays,
  newArtist,
  newRequest,
  stageOfRequest,
  workEveryDay,
} from '../../testing/submissions.ts';

const { app, db } = await openTestApp();

async function openCalendar(settings: Partial<typeof artistSettings.$inferInsert> = {}) {
  const { browser, user } = await signUp(app, { intent: 'ARTIST' });
  const [artist] = await db.select().from(artists).where(eq(artists.userId, user.id));
  const { artistId } = artistSettings;
  await db
    .update(artistSettings)
    .set({ bufferMin: 30, ...settings })
    .where(eq(artistId, artist.id));
  await workEveryDay(db, user.id);
  return { browser, artist, personId: user.id };
}

const dayIn = (days: number) => toDateKey('Europe/Rome', inDays(days, 12));
/** Loads the week of this day, and returns the day from it. */
async function readDay(browser: Browser, day: string): Promise<CalendarDay> {
  const [monday] = weekOf(day);
  const range = (await browser.get(`/studio/calendar?view=week&from=${monday}`)).json<CalendarRange>();
  return range.days.find((each) => each.day === day) ?? expect.fail(`${day} is missing`);
}
const appointment = (startsAt: string, more = {}) => ({
  clientName: 'Marta Rossi',
  startsAt,
  durationMin: 120,
  status: 'CONFIRMED',
  ...more,
});
const entered = (more: Partial<Parameters<typeof enterAppointment>[2]> = {}) => ({
  clientName: 'Marta Rossi',
  clientEmail: null,
  clientPhone: null,
  submissionId: null,
  startsAt: inDays(3, 10),
  durationMin: 120,
  status: 'CONFIRMED' as const,
  ...more,
});
const codeOf = (answer: { json: <T>() => T }) => answer.json<ApiError>().code;

/** Sends the same request twice, as clients do after a lost response. */
const twice = async (send: () => Promise<{ statusCode: number }>) => [
  (await send()).statusCode,
  (await send()).statusCode,
];

describe('the calendar', () => {
  it('returns every day with all its entries', async () => {
    const { browser, artist, personId } = await openCalendar();
    await agreeOn(db, artist, await newRequest(db, artist), inDays(5, 10));
    const time = (hour: number, hours: number) => ({
      personId,
      startsAt: inDays(5, hour),
      endsAt: addMinutes(inDays(5, hour), hours * 60),
    });
    await db.insert(calendarEntries).values([
      { ...time(13, 1), kind: 'BLOCK', notes: 'Dentista' },
      { ...time(15, 2), kind: 'BOOKING', clientName: 'Leo Bianchi', status: 'CANCELLED' },
      { ...time(18, 1), kind: 'BOOKING', removedAt: inDays(0, 1), status: 'CANCELLED' },
    ]);
    await db.insert(busyTimes).values({ ...time(23, 4), externalId: 'a', title: 'Treno' });
    await db
      .insert(unavailablePeriods)
      .values({ personId, startsOn: dayIn(6), endsOn: dayIn(7), note: 'Mare' });
    const stay = { artistId: artist.id, kind: 'GUEST_SPOT', title: 'Bologna', city: 'Bologna' } as const;
    await db.insert(workWindows).values({ ...stay, startsAt: inDays(5, 9), endsAt: inDays(6, 20) });
    const slot = { artistId: artist.id, startsAt: inDays(5, 18), endsAt: inDays(5, 20) };
    const [{ openSlotId }] = await db.insert(openSlots).values(slot).returning({ openSlotId: openSlots.id });

    const day = await readDay(browser, dayIn(5));
    expect(day).toMatchObject({
      hours: { startMin: 600, endMin: 1200 },
      appointments: [
        { startsAt: inDays(5, 10), durationMin: 120, client: { firstName: 'Marta', lastInitial: 'R' } },
      ],
      cancelled: [{ clientName: 'Leo Bianchi', status: 'CANCELLED' }],
      blocked: [{ note: 'Dentista', durationMin: 60 }],
      busy: [{ title: 'Treno' }],
      unavailable: null,
      context: { kind: 'GUEST_SPOT', city: 'Bologna' },
    });
    expect(day.appointments[0].projectWord).toBe('Avambraccio sx');
    expect(day.free.map(({ startsAt, openSlotId }) => [startsAt, openSlotId])).toEqual([
      [inDays(5, 18), openSlotId],
      [instantOf(Date.parse(inDays(5, 12)) + HOUR / 2), null],
      [inDays(5, 14), null],
    ]);
    expect(await readDay(browser, dayIn(6))).toMatchObject({
      busy: [{ title: 'Treno', startsAt: inDays(5, 23) }],
      unavailable: { note: 'Mare' },
      context: { city: 'Bologna' },
      free: [],
    });
    const month = (await browser.get('/studio/calendar?view=month&from=2028-02-01')).json<CalendarRange>();
    expect(month).toMatchObject({ hours: { startMin: 600, endMin: 1200 }, bufferMin: 30 });
    expect(month.days).toHaveLength(29);
    expect(month.rules).toHaveLength(7);
  });

  it('has free time on rest days during a short journey, except on days off', async () => {
    const { browser, artist, personId } = await openCalendar();
    // The last of these days is in the middle of a longer journey.
    const rest = [3, 4, 5, 10].map(dayIn);
    const { weekday } = workingHours;
    await db
      .delete(workingHours)
      .where(and(eq(workingHours.personId, personId), inArray(weekday, rest.map(weekdayOfKey))));
    const stay = { artistId: artist.id, kind: 'GUEST_SPOT', title: 'Torino', city: 'Torino' } as const;
    await db.insert(workWindows).values([
      { ...stay, startsAt: inDays(3, 10), endsAt: inDays(4, 20) },
      { ...stay, startsAt: inDays(7, 10), endsAt: inDays(21, 20) },
    ]);
    await db.insert(unavailablePeriods).values({ personId, startsOn: rest[1], endsOn: rest[1] });

    const days = await Promise.all(rest.map((day) => readDay(browser, day)));
    const open = { startMin: 600, endMin: 1200 };
    expect(days.map(({ hours, free }) => [hours, free.map(({ startsAt }) => startsAt)])).toEqual([
      [open, [inDays(3, 10)]],
      [open, []],
      [null, []],
      [null, []],
    ]);

    await browser.post('/studio/calendar/bookings', appointment(inDays(3, 10)));
    const rules = [{ weekday: weekdayOfKey(dayIn(6)), startMin: 600, endMin: 1200 }];
    const check = await browser.post('/studio/calendar/schedule/check-week', { rules });
    expect(check.json()).toEqual({ outside: [] });
  });
});

describe('an appointment', () => {
  it('keeps the artist’s note, and can be hidden only once it is over or cancelled', async () => {
    const { browser, personId } = await openCalendar();
    await browser.post('/studio/calendar/bookings', appointment(inDays(3, 10)));
    const [{ id }] = (await readDay(browser, dayIn(3))).appointments;
    const path = `/studio/calendar/bookings/${id}`;
    const write = async (notes: string | null, from?: string) =>
      (await browser.call('PUT', `${path}/notes`, { notes, from })).json<Booking>().notes;
    expect(await write('Pelle sensibile')).toBe('Pelle sensibile');
    // Another device still shows an empty note. It can't overwrite the saved text, but it can send the same text again.
    expect(codeOf(await browser.call('PUT', `${path}/notes`, { notes: 'x', from: '' }))).toBe(
      'STATE_CHANGED',
    );
    expect(await write('Pelle sensibile', '')).toBe('Pelle sensibile');
    expect(await write('', 'Pelle sensibile')).toBeNull();

    const stranger = await openCalendar();
    expect((await stranger.browser.call('PUT', `${path}/notes`, { notes: 'x' })).statusCode).toBe(404);
    expect(codeOf(await browser.call('DELETE', path))).toBe('STATE_CHANGED');
    await browser.post(`${path}/status`, { status: 'CANCELLED' });
    await stranger.browser.call('DELETE', path);
    expect((await browser.get(path)).statusCode).toBe(200);
    expect(await twice(() => browser.call('DELETE', path))).toEqual([204, 204]);
    expect((await browser.get(path)).statusCode).toBe(404);
    expect(await db.$count(calendarEntries, eq(calendarEntries.personId, personId))).toBe(1);
  });

  it('is moved only once if the request is repeated, with a single email to the client', async () => {
    const { browser, artist } = await openCalendar();
    const request = await newRequest(db, artist);
    await agreeOn(db, artist, request, inDays(3, 10));
    await browser.post('/studio/calendar/bookings', appointment(inDays(3, 15)));
    const [{ id }, { id: other }] = (await readDay(browser, dayIn(3))).appointments;
    await db.update(outbox).set({ sentAt: isoNow() });
    const move = (which: string, startsAt: string) =>
      browser.post(`/studio/calendar/bookings/${which}/reschedule`, {
        startsAt,
        durationMin: 120,
        notify: true,
      });
    expect(codeOf(await move(id, inDays(3, 13)))).toBe('BOOKING_CONFLICT');
    expect((await move(id, inDays(3, 12))).statusCode).toBe(204);
    expect((await move(id, inDays(3, 12))).statusCode).toBe(204);
    expect((await move(other, inDays(3, 13))).json<ApiError>()).toMatchObject({
      conflict: { kind: 'APPOINTMENT', startsAt: inDays(3, 12) },
    });
    const moves = and(eq(threadItems.submissionId, request.id), eq(threadItems.kind, 'RESCHEDULED'));
    expect(await db.$count(threadItems, moves)).toBe(1);
    const mails = and(eq(outbox.template, 'moved'), eq(outbox.toEmail, 'marta@example.org'));
    expect(await db.$count(outbox, mails)).toBe(1);
  });

  it('can’t be moved from an outdated page, unless it is already at the new time', async () => {
    const { browser } = await openCalendar();
    await browser.post('/studio/calendar/bookings', appointment(inDays(3, 10)));
    const [{ id }] = (await readDay(browser, dayIn(3))).appointments;
    const shown = { startsAt: inDays(3, 10), durationMin: 120 };
    const moveTo = async (startsAt: string, durationMin: number, from?: object) => {
      const body = { startsAt, durationMin, notify: true, from };
      const answer = await browser.post(`/studio/calendar/bookings/${id}/reschedule`, body);
      return answer.statusCode === 204 || codeOf(answer);
    };
    expect(await moveTo(inDays(3, 15), 120, shown)).toBe(true);
    // A second device still shows the old time.
    expect(await moveTo(inDays(3, 10), 180, shown)).toBe('STATE_CHANGED');
    expect(await moveTo(inDays(3, 15), 120, shown)).toBe(true);
    expect(await readDay(browser, dayIn(3))).toMatchObject({
      appointments: [{ startsAt: inDays(3, 15), durationMin: 120 }],
    });
    // Pages of an older version don't send `from`.
    expect(await moveTo(inDays(3, 16), 120)).toBe(true);
  });

  it.each([
    ['made longer', inDays(-1, 10), 180, 0],
    ['moved to another day for a client who didn’t come', inDays(5, 10), 120, 1],
  ])(
    'in the past emails the client about a change only if they have to come again: %s',
    async (_, to, length, mails) => {
      const { browser, personId } = await openCalendar();
      const clientEmail = `${personId}@example.org`;
      const over = { personId, kind: 'BOOKING', clientName: 'Leo', clientEmail } as const;
      const [startsAt, endsAt] = [inDays(-1, 10), inDays(-1, 12)];
      const [{ id }] = await db
        .insert(calendarEntries)
        .values({ ...over, startsAt, endsAt })
        .returning();
      const move = { startsAt: to, durationMin: length, notify: true };
      expect((await browser.post(`/studio/calendar/bookings/${id}/reschedule`, move)).statusCode).toBe(204);
      expect(await db.$count(outbox, eq(outbox.toEmail, clientEmail))).toBe(mails);
    },
  );

  it('shows the deposit that confirming the appointment would mark as paid', async () => {
    const { browser, artist } = await openCalendar();
    const { id: submissionId } = await newRequest(db, artist);
    const { id } = await enterAppointment(db, artist, entered({ submissionId, status: 'PENDING' }));
    const path = `/studio/calendar/bookings/${id}`;
    const due = async () => (await browser.get(path)).json<Booking>().depositDueCents;
    expect(await due()).toBeNull();
    const ofIt = eq(calendarEntries.id, id);
    await db.update(calendarEntries).set({ depositState: 'DUE', depositCents: 10_000 }).where(ofIt);
    expect(await due()).toBe(10_000);
    await browser.post(`${path}/status`, { status: 'CONFIRMED' });
    expect(await due()).toBeNull();
  });

  it('shows the agreed city if the artist will be in another one that day', async () => {
    const { browser, artist } = await openCalendar();
    await db.update(artists).set({ city: 'Milano', citySlug: 'milano' }).where(eq(artists.id, artist.id));
    const { id } = await enterAppointment(db, artist, entered());
    const elsewhere = async () =>
      (await browser.get(`/studio/calendar/bookings/${id}`)).json<Booking>().placeElsewhere;
    const away = { startsAt: inDays(3, 10), endsAt: inDays(4, 20), city: 'Roma', citySlug: 'roma' };
    const journey = { ...away, artistId: artist.id, kind: 'GUEST_SPOT', title: 'Roma' } as const;
    expect(await elsewhere()).toBeUndefined();
    await db.insert(workWindows).values(journey);
    expect(await elsewhere()).toBe('Milano');

    const move = { startsAt: inDays(4, 14), durationMin: 120, notify: false };
    await browser.post(`/studio/calendar/bookings/${id}/reschedule`, move);
    expect(await elsewhere()).toBeUndefined();
    await db.delete(workWindows).where(eq(workWindows.artistId, artist.id));
    expect(await elsewhere()).toBe('Roma');
  });

  it('asks for the date of the next planned session only if it is the last appointment', async () => {
    const { browser, artist } = await openCalendar();
    const request = await newRequest(db, artist);
    await agreeOn(db, artist, request, inDays(3, 10));
    await enterAppointment(db, artist, entered({ submissionId: request.id, startsAt: inDays(9, 10) }));
    const ofRequest = eq(calendarEntries.submissionId, request.id);
    const booked = await db.select().from(calendarEntries).where(ofRequest).orderBy(calendarEntries.startsAt);
    const asked = async (sessions: number) => {
      await db.update(proposals).set({ sessions }).where(eq(proposals.submissionId, request.id));
      const read = async ({ id }: { id: string }) =>
        (await browser.get(`/studio/calendar/bookings/${id}`)).json<Booking>().morePlanned;
      return Promise.all(booked.map(read));
    };
    expect([await asked(2), await asked(3)]).toEqual([
      [undefined, undefined],
      [undefined, true],
    ]);
  });

  it('warns that the artist won’t be there whenever the Today page does', async () => {
    const { browser, artist } = await openCalendar();
    const home = { city: 'Milano', citySlug: 'milano' };
    await db.update(artists).set(home).where(eq(artists.id, artist.id));
    const { id: studioId } = await newStudio(db, { name: 'Casa', ...home });
    const member = { studioId, userId: artist.userId, email: 'nina@example.org', name: 'Nina Ferri' };
    await db.insert(studioMembers).values({ ...member, role: 'ARTIST', status: 'ACTIVE' });
    const { id } = await enterAppointment(db, artist, entered());
    const warnings = async () => {
      const { attention } = (await browser.get('/studio/today')).json<ArtistToday>();
      const { placeElsewhere } = (await browser.get(`/studio/calendar/bookings/${id}`)).json<Booking>();
      return [attention.some(({ kind }) => kind === 'CLIENT_WHILE_AWAY'), placeElsewhere];
    };
    expect(await warnings()).toEqual([false, undefined]);
    const away = { startsAt: inDays(3, 10), endsAt: inDays(4, 20), ...home };
    const journey = { ...away, artistId: artist.id, kind: 'GUEST_SPOT', title: 'Altrove' } as const;
    await db.insert(workWindows).values(journey);
    expect(await warnings()).toEqual([true, 'Casa, Milano']);
    await db.delete(workWindows).where(eq(workWindows.artistId, artist.id));
    await browser.post('/studio/unavailable', { startsOn: dayIn(3), endsOn: dayIn(3), note: '' });
    expect(await warnings()).toEqual([true, 'Casa, Milano']);
  });

  it('keeps the contact details of a client who has deleted the account, but only for this appointment', async () => {
    const { browser, artist } = await openCalendar();
    const client = await signUp(app, { name: 'Sara Conti' });
    const ofAccount = { ownerId: client.user.id, contactName: null, contactEmail: null };
    const { id: submissionId } = await newRequest(db, artist, ofAccount);
    const { id } = await enterAppointment(db, artist, entered({ clientName: 'Sara Conti', submissionId }));
    const read = async () => (await browser.get(`/studio/calendar/bookings/${id}`)).json<Booking>();
    expect(await read()).toMatchObject({ submissionId, hasThread: true });
    await client.browser.call('DELETE', '/me', { confirm: 'ELIMINA', password: PASSWORD });
    expect(await read()).toMatchObject({
      client: { firstName: 'Sara', email: client.user.email },
      submissionId: null,
      hasThread: false,
    });
    expect((await browser.get('/studio/clients?q=sara')).json()).toEqual([]);
  });
});

it('gives a time to only one of 50 concurrent bookings, blocks and moves', async () => {
  const { browser, artist } = await openCalendar();
  await browser.post('/studio/calendar/bookings', appointment(inDays(6, 17)));
  const [{ id }] = (await readDay(browser, dayIn(6))).appointments;
  const startsAt = inDays(6, 11);
  const time = { startsAt, durationMin: 120 };
  const slot = { artistId: artist.id, startsAt, endsAt: inDays(6, 13) };
  const [{ openSlotId }] = await db.insert(openSlots).values(slot).returning({ openSlotId: openSlots.id });
  const answers = await Promise.all(
    Array.from({ length: 50 }, (_, turn) => {
      if (turn % 3 === 0) return browser.post('/studio/calendar/blocked', { ...time, note: null });
      if (turn % 3 === 1) return browser.post('/studio/calendar/bookings', appointment(startsAt));
      return browser.post(`/studio/calendar/bookings/${id}/reschedule`, { ...time, notify: false });
    }),
  );
  const day = await readDay(browser, dayIn(6));
  const there = [...day.appointments, ...day.blocked].filter((each) => each.startsAt === startsAt);
  expect(there).toHaveLength(1);
  // Moving the same appointment to that time again succeeds.
  const refused = answers.filter(({ statusCode }) => statusCode === 409).length;
  expect(refused).toBeGreaterThanOrEqual(answers.length - 17);
  expect((await browser.get(`/studio/open-slots/${openSlotId}`)).json<OpenSlot>().status).toBe('CLOSED');
});

it('blocks only free time, and frees it again', async () => {
  const { browser } = await openCalendar();
  const block = (startsAt: string) =>
    browser.post('/studio/calendar/blocked', { startsAt, durationMin: 60, note: ' Dentista ' });
  expect((await block(inDays(3, 10))).statusCode).toBe(204);
  expect((await block(inDays(3, 10))).json<ApiError>()).toMatchObject({
    code: 'BOOKING_CONFLICT',
    conflict: { kind: 'BLOCKED', who: 'Dentista' },
  });
  expect(codeOf(await block(inDays(-1, 10)))).toBe('IN_THE_PAST');
  const [{ id }] = (await readDay(browser, dayIn(3))).blocked;
  expect(await twice(() => browser.call('DELETE', `/studio/calendar/blocked/${id}`))).toEqual([204, 204]);
  expect((await readDay(browser, dayIn(3))).blocked).toEqual([]);
});

it('lets the artist block time right up to an appointment, without a pause', async () => {
  const { browser } = await openCalendar();
  await browser.post('/studio/calendar/bookings', appointment(inDays(3, 17)));
  const afternoon = { startsAt: inDays(3, 14), durationMin: 180, note: null };
  expect((await browser.post('/studio/calendar/blocked', afternoon)).statusCode).toBe(204);
});

it('suggests requests for a gap until the gap has been offered to their clients', async () => {
  const { browser, artist } = await openCalendar();
  const small = await newRequest(db, artist, { sizeCm: 8, styleSlugs: ['blackwork'] });
  await newRequest(db, artist, { sizeCm: 40 });
  await browser.post('/studio/calendar/bookings', appointment(inDays(4, 12)));
  const gaps = async () =>
    (await browser.get(`/studio/calendar/gaps?from=${dayIn(4)}&days=1`))
      .json<CalendarGaps>()
      .gaps.map(({ freeMinutes, candidates }) => [
        freeMinutes,
        ...candidates.map(({ submissionId, neededMinutes }) => [submissionId, neededMinutes]),
      ]);
  // The half hour before the appointment must stay free, so the morning is too short for a gap.
  expect(await gaps()).toEqual([[330, [small.id, 120]]]);
  const offers = `/studio/requests/${small.id}/offers`;
  const offer = { startsAt: instantOf(Date.parse(inDays(4, 14)) + HOUR / 2), durationMin: 120 };
  const { slot } = (await browser.post(offers, offer)).json<{ slot: { id: string } }>();
  expect(await gaps()).toEqual([[330]]);
  expect(await twice(() => browser.call('DELETE', `${offers}/${slot.id}`))).toEqual([204, 204]);
  expect(await gaps()).toEqual([[330, [small.id, 120]]]);
});

it('doesn’t suggest a client whose appointment was cancelled after it had begun, until the artist offers another date', async () => {
  const { browser, artist } = await openCalendar();
  const request = await newRequest(db, artist, { sizeCm: 8 });
  await agreeOn(db, artist, request, inDays(6, 10));
  const [{ id }] = await db
    .update(calendarEntries)
    .set({ startsAt: isoNow(-HOUR), endsAt: isoNow(HOUR) })
    .where(eq(calendarEntries.submissionId, request.id))
    .returning();
  await setAppointmentStatus(db, artist, id, 'CANCELLED');
  expect(await stageOfRequest(db, request.id)).toBe('QUOTED');
  const fitting = async () =>
    (await browser.get(`/studio/calendar/gaps?from=${dayIn(4)}&days=1`)).json<CalendarGaps>().gaps[0].fitting;
  expect(await fitting()).toBe(0);
  const other = await enterAppointment(db, artist, entered({ startsAt: inDays(4, 15) }));
  await setAppointmentStatus(db, artist, other.id, 'CANCELLED');
  const told = and(eq(outbox.template, 'slot-match'), eq(outbox.userId, artist.userId));
  expect(await db.$count(outbox, told)).toBe(0);
  await offerDate(db, artist, request.id, { startsAt: inDays(8, 10), durationMin: 120 });
  expect(await fitting()).toBe(1);
});

it('suggests a request for gaps that are long enough for one session of its proposal', async () => {
  const { browser, artist } = await openCalendar();
  const { id } = await newRequest(db, artist);
  const slots = [{ startsAt: inDays(5, 10), durationMin: 300 }];
  const proposal = { priceCents: 58_000, estimatedHours: 5, sessions: 2, slots };
  await browser.post(`/studio/requests/${id}/proposal`, proposal);
  const [gap] = (await browser.get(`/studio/calendar/gaps?from=${dayIn(4)}&days=1`)).json<CalendarGaps>()
    .gaps;
  expect(gap.candidates).toMatchObject([{ submissionId: id, neededMinutes: 300 }]);
});

it('counts all requests that fit into a gap, even those that aren’t listed', async () => {
  const { browser, artist } = await openCalendar();
  for (let request = 0; request < 11; request++) await newRequest(db, artist, { sizeCm: 8 });
  const answer = await browser.get(`/studio/calendar/gaps?from=${dayIn(4)}&days=1`);
  const [{ fitting, candidates }] = answer.json<CalendarGaps>().gaps;
  expect([fitting, candidates.length]).toEqual([11, 10]);
});

it('offers times during a guest spot only to clients who would travel there', async () => {
  const { browser, artist } = await openCalendar();
  await db.update(artists).set({ city: 'Milano', citySlug: 'milano' }).where(eq(artists.id, artist.id));
  const away = { startsAt: inDays(4, 10), endsAt: inDays(4, 20), city: 'Roma', citySlug: 'roma' };
  await db.insert(workWindows).values({ ...away, artistId: artist.id, kind: 'GUEST_SPOT', title: 'Roma' });
  const from = async (originCitySlug: string) =>
    (await newRequest(db, artist, { sizeCm: 8, originCitySlug, radiusKm: 50 })).id;
  const [roman, milanese, sicilian] = [await from('roma'), await from('milano'), await from('palermo')];

  const candidatesIn = async (days: number) =>
    (await browser.get(`/studio/calendar/gaps?from=${dayIn(days)}&days=1`))
      .json<CalendarGaps>()
      .gaps.flatMap(({ candidates }) => candidates.map(({ submissionId }) => submissionId));
  expect([await candidatesIn(4), await candidatesIn(5)]).toEqual([[roman], [milanese]]);

  const daysFor = async (submissionId: string) =>
    (await browser.get(`/studio/calendar/times?durationMin=120&take=50&submissionId=${submissionId}`))
      .json<FreeWindow[]>()
      .map(({ startsAt, city }) => [toDateKey('Europe/Rome', startsAt), city]);
  const inRome = [dayIn(4), 'Roma'];
  expect(await daysFor(roman)).toEqual([inRome]);
  expect(await daysFor(milanese)).not.toContainEqual(inRome);
  // If the client wouldn't travel to any of the cities, all times are listed, because the artist can still ask.
  expect(await daysFor(sicilian)).toEqual(expect.arrayContaining([inRome, [dayIn(5), undefined]]));

  const place = { startsAt: inDays(4, 10), durationMin: 180, note: null };
  const { id } = (await browser.post('/studio/open-slots', place)).json<OpenSlot>();
  const matches = (await browser.get(`/studio/open-slots/${id}/matches`)).json<OpenSlotMatch[]>();
  expect(matches.map(({ submissionId }) => submissionId)).toEqual([roman]);

  // This client has a date with another artist.
  const { project } = await newRequest(db, artist, { sizeCm: 8, originCitySlug: 'roma', radiusKm: 50 });
  const other = { projectId: project.id, artistId: (await newArtist(db)).id, state: 'ACCEPTED' } as const;
  await db.insert(submissions).values(other);
  const book = () => enterAppointment(db, artist, entered({ startsAt: inDays(4, 15) }));
  await setAppointmentStatus(db, artist, (await book()).id, 'CANCELLED');
  // Time that becomes free on a day off can't be offered to anybody.
  const ill = await book();
  await browser.post('/studio/unavailable', { startsOn: dayIn(4), endsOn: dayIn(4) });
  await setAppointmentStatus(db, artist, ill.id, 'CANCELLED');
  const told = and(
    eq(outbox.template, 'slot-match'),
    eq(outbox.channel, 'MAIL'),
    eq(outbox.userId, artist.userId),
  );
  expect(await db.select({ data: outbox.data }).from(outbox).where(told)).toMatchObject([
    { data: { count: 1 } },
  ]);
});

it('prefers free times that no other client can already choose', async () => {
  const { browser, artist } = await openCalendar();
  const [one, other] = [await newRequest(db, artist), await newRequest(db, artist)];
  const slots = [1, 2].map((day) => ({ startsAt: inDays(day, 10), durationMin: 240 }));
  const offer = { priceCents: 30_000, estimatedHours: 4, sessions: 1, slots };
  expect((await browser.post(`/studio/requests/${one.id}/proposal`, offer)).statusCode).toBe(200);

  const offered = async ({ id }: { id: string }, take: number) =>
    (await browser.get(`/studio/calendar/times?durationMin=240&take=${take}&submissionId=${id}`))
      .json<FreeWindow[]>()
      .flatMap(({ startsAt, isOffered }) => (isOffered ? startsAt : []));
  expect(await offered(one, 50)).toEqual([]);
  expect(await offered(other, 50)).toEqual(slots.map(({ startsAt }) => startsAt));
  expect(await offered(other, 5)).toEqual([]);
});

it('marks free times that are farther away for the client than others', async () => {
  const { browser, artist } = await openCalendar();
  await db.update(artists).set({ city: 'Milano', citySlug: 'milano' }).where(eq(artists.id, artist.id));
  const away = { startsAt: inDays(1, 10), endsAt: inDays(6, 20), city: 'Roma', citySlug: 'roma' };
  await db.insert(workWindows).values({ ...away, artistId: artist.id, kind: 'GUEST_SPOT', title: 'Roma' });
  const nearFor = async (originCitySlug: string | null) => {
    const { id } = await newRequest(db, artist, { originCitySlug, radiusKm: null });
    const times = await browser.get(`/studio/calendar/times?durationMin=120&take=5&submissionId=${id}`);
    const near = times.json<FreeWindow[]>().filter(({ isFurther }) => !isFurther);
    return new Set(near.map(({ city }) => city));
  };
  // Clients without a known city may live near the artist, or be coming for the guest spot.
  expect(await nearFor(null)).toEqual(new Set(['Roma', undefined]));
  expect(await nearFor('roma')).toEqual(new Set(['Roma']));
  // The distance to this small town is unknown.
  await db
    .update(workWindows)
    .set({ city: 'Riccione', citySlug: 'riccione' })
    .where(eq(workWindows.artistId, artist.id));
  expect(await nearFor('monza')).toEqual(new Set([undefined]));
  // For a client from the artist's own small town, no other city is nearer.
  await db.update(artists).set({ city: 'Riccione', citySlug: 'riccione' }).where(eq(artists.id, artist.id));
  await db
    .update(workWindows)
    .set({ city: 'Roma', citySlug: 'roma' })
    .where(eq(workWindows.artistId, artist.id));
  expect(await nearFor('riccione')).toEqual(new Set([undefined]));
  const comeIn = (days: number) =>
    db
      .update(workWindows)
      .set({ startsAt: inDays(days, 10), endsAt: inDays(days + 2, 20) })
      .where(eq(workWindows.artistId, artist.id));
  // Clients from far away prefer to wait until the artist visits their city.
  await comeIn(40);
  expect(await nearFor('roma')).toEqual(new Set(['Roma']));
  // Nobody can propose a date that is more than a year away.
  await comeIn(400);
  expect(await nearFor('roma')).toEqual(new Set([undefined]));
});

describe('an open slot on the walk-in board', () => {
  const toldThatItIsGone = async () => {
    const { toEmail, locale, template, channel } = outbox;
    const mails = and(eq(template, 'slot-gone'), eq(channel, 'MAIL'));
    const told = await db.select({ toEmail, locale }).from(outbox).where(mails);
    return told.map((mail) => [mail.toEmail, mail.locale]);
  };
  const publish = async (browser: Browser, startsAt: string) =>
    (
      await browser.post('/studio/open-slots', { startsAt, durationMin: 180, note: 'Solo linee' })
    ).json<OpenSlot>();

  it('is published only once, and notifies the other clients when it is filled', async () => {
    const { browser } = await openCalendar();
    const slot = await publish(browser, inDays(2, 10));
    expect((await publish(browser, inDays(2, 10))).id).toBe(slot.id);
    const path = `/studio/open-slots/${slot.id}`;
    const claim = { openSlotId: slot.id, name: 'Leo Bianchi', email: 'leo@example.org' };
    const late = { ...claim, name: 'Mia Sala', email: 'mia@example.org', locale: 'fr' as const };
    await db.insert(openSlotClaims).values(claim);
    expect((await browser.get(`${path}/claims`)).json<OpenSlotClaim[]>()).toMatchObject([
      { name: 'Leo Bianchi', email: 'leo@example.org', phone: null },
    ]);
    const stranger = (await openCalendar()).browser;
    expect((await stranger.get(`${path}/claims`)).statusCode).toBe(404);

    await db.insert(openSlotClaims).values(late);
    const given = { clientName: claim.name, clientEmail: claim.email, durationMin: 180 };
    await browser.post('/studio/calendar/bookings', appointment(slot.startsAt, given));
    expect(await twice(() => browser.post(`${path}/close`, { status: 'FILLED' }))).toEqual([204, 204]);
    expect((await browser.get(path)).json<OpenSlot>().status).toBe('FILLED');
    expect(await toldThatItIsGone()).toEqual([['mia@example.org', 'fr']]);
  });

  it('is deleted when the artist withdraws it, and clients who asked for it are notified', async () => {
    const { browser } = await openCalendar();
    const { id } = await publish(browser, inDays(2, 10));
    const { user } = await signUp(app);
    const asked = { openSlotId: id, name: 'Ada', email: user.email, userId: user.id };
    await db.insert(openSlotClaims).values(asked);
    expect(await twice(() => browser.call('DELETE', `/studio/open-slots/${id}`))).toEqual([204, 204]);
    expect((await browser.get(`/studio/open-slots/${id}`)).statusCode).toBe(404);
    expect(await toldThatItIsGone()).toContainEqual([user.email, 'it']);
  });

  it('sends emails without links if the artist’s email address is unverified', async () => {
    const { browser, artist } = await openCalendar();
    const { id, startsAt } = await publish(browser, inDays(2, 10));
    await db.insert(openSlotClaims).values({ openSlotId: id, name: 'Ada', email: 'plain@example.org' });
    await agreeOn(db, artist, await newRequest(db, artist), startsAt);
    const [{ data }] = await db.select().from(outbox).where(eq(outbox.toEmail, 'plain@example.org'));
    expect(data['isPlain']).toBe(true);
  });

  it('is offered to everybody it suits, with one email each', async () => {
    const { browser, artist } = await openCalendar();
    const slot = await publish(browser, inDays(2, 10));
    const request = await newRequest(db, artist, { sizeCm: 14 });
    await newRequest(db, artist, { sizeCm: 40 });
    const waiting = (name: string, more = {}) => ({
      artistId: artist.id,
      name,
      email: `${name}${artist.id}@example.org`,
      ...more,
    });
    const [{ id: waitlistId }] = await db
      .insert(waitlistEntries)
      .values([
        waiting('Anita', { locale: 'fr', neededHours: 3, noticeHours: 24 }),
        waiting('Paolo', { neededHours: 4 }),
        waiting('Sara', { noticeHours: 96 }),
      ])
      .returning();
    const matches = (await browser.get(`/studio/open-slots/${slot.id}/matches`)).json<OpenSlotMatch[]>();
    expect(matches.map(({ submissionId, waitlistId }) => submissionId ?? waitlistId)).toEqual([
      request.id,
      waitlistId,
    ]);
    const offer = async (body: object) =>
      (await browser.post(`/studio/open-slots/${slot.id}/offer`, body)).json();
    const both = { submissionIds: [request.id], waitlistIds: [waitlistId] };
    expect([await offer(both), await offer(both)]).toEqual([{ offered: 2 }, { offered: 2 }]);
    const mails = await db.select().from(outbox).where(eq(outbox.template, 'slot-offer'));
    expect(mails.map(({ locale }) => locale).sort()).toEqual(['fr', 'it']);
    expect(mails[0].data).toMatchObject({ note: 'Solo linee' });
    expect(await db.$count(waitlistEntries, isNotNull(waitlistEntries.notifiedAt))).toBe(1);
    expect(await offer({ submissionIds: [], waitlistIds: [artist.id] })).toMatchObject({
      code: 'STATE_CHANGED',
    });
  });

  // Retries if a half hour ends in the middle of the test.
  it('is available until the half hour in which it starts is over', { retry: 1 }, async () => {
    const { browser, artist } = await openCalendar();
    const startsAt = instantOf(nextStart() - HOUR / 2);
    const slot = await publish(browser, startsAt);
    const entry = { artistId: artist.id, name: 'Anita', email: `anita${artist.id}@example.org` };
    const [{ id: waitlistId }] = await db.insert(waitlistEntries).values(entry).returning();
    const path = `/studio/open-slots/${slot.id}`;
    expect((await browser.get(`${path}/matches`)).json<OpenSlotMatch[]>()).toMatchObject([{ waitlistId }]);
    const offer = { submissionIds: [], waitlistIds: [waitlistId] };
    expect((await browser.post(`${path}/offer`, offer)).json()).toEqual({ offered: 1 });

    const isOnBoard = async () =>
      (await browser.get(`/walk-ins?place=${slot.id}`)).json<WalkIn[]>().some(({ id }) => id === slot.id);
    await db.update(artists).set({ published: true }).where(eq(artists.id, artist.id));
    expect(await isOnBoard()).toBe(true);
    await browser.post('/studio/calendar/bookings', appointment(startsAt));
    expect(await isOnBoard()).toBe(false);
    expect(await publish(browser, addMinutes(startsAt, -30))).toMatchObject({ code: 'IN_THE_PAST' });
  });
});

it('hides a client’s contact details until a date is chosen, and lets the artist rebook the client after a cancellation', async () => {
  const { browser, artist } = await openCalendar();
  const request = await newRequest(db, artist);
  const enter = async (day: number) => {
    const entered = appointment(inDays(day, 10), { submissionId: request.id });
    const { statusCode } = await browser.post('/studio/calendar/bookings', entered);
    const detail = (await browser.get(`/studio/requests/${request.id}`)).json<ArtistRequestDetail>();
    return [statusCode, detail.contact?.email];
  };
  expect(await enter(3)).toEqual([404, undefined]);

  await agreeOn(db, artist, request, inDays(3, 10));
  const [{ id }] = (await readDay(browser, dayIn(3))).appointments;
  await browser.post(`/studio/calendar/bookings/${id}/status`, { status: 'CANCELLED' });
  expect(await enter(4)).toEqual([204, 'marta@example.org']);
});

it('hides the client’s contact details in a cancelled appointment once its request is closed or deleted', async () => {
  const { browser, artist } = await openCalendar();
  const request = await newRequest(db, artist);
  await agreeOn(db, artist, request, inDays(3, 10));
  const [{ id }] = (await readDay(browser, dayIn(3))).appointments;
  const emailShown = async () =>
    (await browser.get(`/studio/calendar/bookings/${id}`)).json<Booking>().client.email;
  await browser.post(`/studio/calendar/bookings/${id}/status`, { status: 'CANCELLED' });
  expect(await emailShown()).toBe('marta@example.org');
  const path = `/studio/requests/${request.id}`;
  await browser.post(`${path}/decline`, { reason: 'NO_SLOT', suggestAlternatives: false });
  expect(await emailShown()).toBeNull();
  expect((await browser.call('DELETE', `${path}?definitivo=true`)).statusCode).toBe(204);
  expect(await emailShown()).toBeNull();
});

it('finds only clients whose contact details the artist may see', async () => {
  const { browser, artist, personId } = await openCalendar();
  const zoe = { contactName: 'Zoé D’Angelo', contactEmail: 'zoe@example.org', title: null };
  const request = await newRequest(db, artist, zoe);
  const find = async (q: string) =>
    (await browser.get(`/studio/clients?q=${encodeURIComponent(q)}`)).json<KnownClient[]>();
  expect(await find('zoe')).toEqual([]);
  await agreeOn(db, artist, request, inDays(3, 10));
  const [startsAt, endsAt] = [instantOf(Date.now() - 9 * DAY), instantOf(Date.now() - 9 * DAY + HOUR)];
  const person = {
    personId,
    kind: 'BOOKING',
    clientName: 'Zoé D’Angelo',
    clientEmail: 'zoe@example.org',
  } as const;
  await db.insert(calendarEntries).values({ ...person, startsAt, endsAt, status: 'COMPLETED' });
  // One client was entered by the artist, the other comes from a guest's request. They may be different people.
  const typed = { name: 'Zoé D’Angelo', email: 'zoe@example.org', phone: null };
  expect(await find(" ZOE D'A")).toEqual([
    { ...typed, submissionId: null, projectCount: 0, lastAppointmentAt: startsAt },
    {
      ...typed,
      submissionId: request.id,
      project: { title: null, zones: [expect.anything()], styles: [expect.anything()] },
      projectCount: 1,
      lastAppointmentAt: null,
    },
  ]);
  expect(await find('angelo')).toEqual([]);
});

it('merges clients with the same name and email address only if one verified account sent all requests', async () => {
  const { browser, artist, personId } = await openCalendar();
  const { user } = await signUp(app);
  const { user: stranger } = await signUp(app);
  const vera = { contactName: 'Vera Bianchi', contactEmail: user.email };
  const agree = async (days: number, answers: Parameters<typeof newRequest>[2]) => {
    const request = await newRequest(db, artist, { ...vera, ...answers });
    await agreeOn(db, artist, request, inDays(days, 10));
    return request.id;
  };
  const own = { ownerId: user.id };
  await agree(3, own);
  const newest = await agree(4, own);
  // Sent before the email address was verified, perhaps by somebody else who had signed up with it.
  const before = await agree(5, { ...own, sentAt: isoNow(-2 * HOUR) });
  const inHerName = await agree(6, { ownerId: stranger.id });
  const strangers = await agree(9, { contactPhone: '333 1', sentAsGuest: true });
  const takenOver = await agree(10, { ...own, sentAsGuest: true });
  const typed = { personId, kind: 'BOOKING', clientName: 'Vera Bianchi' } as const;
  const at = (days: number) => ({ startsAt: inDays(days, 10), endsAt: inDays(days, 12) });
  await db.insert(calendarEntries).values([
    { ...typed, ...at(-9), clientEmail: user.email },
    { ...typed, ...at(-8), clientEmail: user.email },
    { ...typed, ...at(-7) },
  ]);
  await db
    .update(users)
    .set({ emailProvenAt: isoNow(-HOUR) })
    .where(inArray(users.id, [user.id, stranger.id]));

  const found = (await browser.get('/studio/clients?q=vera')).json<KnownClient[]>();
  expect(
    found.map((each) => [each.submissionId, each.phone, each.projectCount, each.lastAppointmentAt]),
  ).toEqual([
    [newest, null, 2, null],
    [null, null, 0, inDays(-8, 10)],
    [takenOver, null, 1, null],
    [strangers, '333 1', 1, null],
    [inHerName, null, 1, null],
    [before, null, 1, null],
    [null, null, 0, inDays(-7, 10)],
  ]);
});

it('suggests the client of a cancelled appointment while the request is open, and books them for it', async () => {
  const { browser, artist } = await openCalendar();
  const { id: done } = await newRequest(db, artist);
  const { id: submissionId } = await newRequest(db, artist);
  await enterAppointment(db, artist, entered({ submissionId: done, startsAt: inDays(8, 10) }));
  const { id } = await enterAppointment(db, artist, entered({ submissionId }));
  await setAppointmentStatus(db, artist, id, 'CANCELLED');
  const find = async () => (await browser.get('/studio/clients?q=marta')).json<KnownClient[]>();
  const client = (await find()).find((each) => each.submissionId === submissionId);
  expect(client).toMatchObject({ email: 'marta@example.org' });

  const again = { clientName: client?.name, clientEmail: client?.email, submissionId };
  await browser.post('/studio/calendar/bookings', appointment(inDays(4, 13), again));
  expect(await stageOfRequest(db, submissionId)).toBe('BOOKED');
  const told = and(eq(outbox.template, 'booked'), sql`${outbox.data} ->> 'startsAt' = ${inDays(4, 13)}`);
  expect(await db.$count(outbox, told)).toBe(1);
});

it('counts a late deposit as paid once the client is booked again, unless they have chosen another date', async () => {
  const terms = { depositCents: 10_000, depositDueHours: 48, releaseUnpaidSlot: true };
  const { browser, artist } = await openCalendar(terms);
  for (const [day, another] of [
    [5, null],
    [6, 7],
  ] as const) {
    const request = await newRequest(db, artist);
    await agreeOn(db, artist, request, inDays(day, 10));
    await db
      .update(calendarEntries)
      .set({ depositDueAt: isoNow(-HOUR) })
      .where(eq(calendarEntries.submissionId, request.id));
    await releaseUnpaidDates(db);
    if (another) await agreeOn(db, artist, request, inDays(another, 10));

    const clients = (await browser.get('/studio/clients?q=marta')).json<KnownClient[]>();
    const client = clients.find(({ submissionId }) => submissionId === request.id);
    expect(client?.lateDepositCents).toBe(another ? undefined : 10_000);
    const body = appointment(inDays(day, 10), { submissionId: request.id });
    expect((await browser.post('/studio/calendar/bookings', body)).statusCode).toBeLessThan(300);
    const { appointment: booked } = await readReply(db, request.id);
    expect(booked?.deposit).toMatchObject({ state: another ? 'DUE' : 'PAID_VERIFIED', amountCents: 10_000 });
  }
});
