/** Tests each setting by its effect on clients, visitors and calendars. */
import { and, eq, inArray } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import type { FreeWindow, OpenSlot } from '../../../contract/calendar.ts';
import type { PublicArtistProfile } from '../../../contract/directory.ts';
import type { Match, Reply } from '../../../contract/projects.ts';
import type { ArtistRequestDetail } from '../../../contract/requests.ts';
import type { ArtistSettings, WorkWindowBody } from '../../../contract/settings.ts';
import { toDateKey } from '../../../src/app/domain/dates/day-keys.ts';
import { addMinutes, DAY, HOUR, isoNow, minutesBetween } from '../../base/clock.ts';
import { outbox } from '../../database/schema/accounts.ts';
import { alertRules } from '../../database/schema/alerts.ts';
import { artists, flashDesigns } from '../../database/schema/artists.ts';
import { calendarEntries, openSlots, workWindows } from '../../database/schema/calendar.ts';
import { TEMPLATES, type TemplateData } from '../../outbox/templates.ts';
import { submissions } from '../../database/schema/projects.ts';
import { releaseUnpaidDates } from '../../submissions/appointments/deadlines.ts';
import { remindOfAppointments } from '../../submissions/appointments/reminders.ts';
import { readReply } from '../../submissions/views/replies.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, PASSWORD, signUp } from '../../testing/people.ts';
import { inDays, newRequest, workEveryDay } from '../../testing/submissions.ts';
import { fireAlerts } from '../alerts/firing.ts';

const { app, db } = await openTestApp();
const guest = new Browser(app);

async function signUpArtist(city = 'Milano') {
  const { browser, user } = await signUp(app, { name: 'Nina Ferri', intent: 'ARTIST', city });
  await workEveryDay(db, user.id);
  const [artist] = await db
    .update(artists)
    .set({ published: true, styleSlugs: ['fineline'] })
    .where(eq(artists.userId, user.id))
    .returning();
  return {
    ...{ browser, artist },
    settings: async () => (await browser.get('/studio/settings')).json<ArtistSettings>(),
    save: async (part: string, body: object) => {
      const answer = await browser.call('PUT', `/studio/settings/${part}`, body);
      return answer.json<ArtistSettings & { code?: string }>();
    },
    page: async () => (await guest.get(`/artists/${artist.slug}`)).json<PublicArtistProfile>(),
  };
}
type Artist = Awaited<ReturnType<typeof signUpArtist>>;

const freeWindows = async ({ browser }: Artist, durationMin: number) =>
  (await browser.get(`/studio/calendar/times?durationMin=${durationMin}&take=20`)).json<FreeWindow[]>();
const freeOn = async (artist: Artist, day: number, durationMin: number) =>
  (await freeWindows(artist, durationMin)).some(
    ({ startsAt }) => toDateKey('Europe/Rome', startsAt) === toDateKey('Europe/Rome', inDays(day, 12)),
  );
const enter = ({ browser }: Artist, startsAt: string, more: object = {}) =>
  browser.post('/studio/calendar/bookings', {
    ...{ clientName: 'Marta Rossi', startsAt, durationMin: 120, status: 'CONFIRMED', ...more },
  });
const entriesOf = ({ artist }: Artist) =>
  db.select().from(calendarEntries).where(eq(calendarEntries.personId, artist.userId));

/** Sends a proposal. `read` returns what the client sees of it, and `reply` is the path for responding to it. */
async function propose(artist: Artist, answers = {}) {
  const { id, project } = await newRequest(db, artist.artist, answers);
  const slots = [{ startsAt: inDays(9, 10), durationMin: 180 }];
  await artist.browser.post(`/studio/requests/${id}/proposal`, {
    ...{ priceCents: 40_000, estimatedHours: 3, sessions: 1, slots },
  });
  const reply = `/me/projects/${project.publicToken}/artists/${artist.artist.slug}`;
  const read = async () =>
    (await guest.get(`/me/projects/${project.publicToken}`)).json<{ replies: Reply[] }>().replies[0];
  return { id, read, reply };
}

describe('appointments', () => {
  it('respect the artist’s pause between them and the daily maximum', async () => {
    const artist = await signUpArtist();
    await enter(artist, inDays(3, 10));
    expect(await freeOn(artist, 3, 480)).toBe(true);
    await artist.save('booking', { bufferMin: 30 });
    expect([await freeOn(artist, 3, 480), await freeOn(artist, 3, 450)]).toEqual([false, true]);
    expect((await enter(artist, inDays(3, 12))).json()).toMatchObject({ code: 'BOOKING_CONFLICT' });
    await artist.save('booking', { maxPerDay: 1 });
    expect(await freeOn(artist, 3, 60)).toBe(false);
  });

  it('keep the cancellation terms that applied when they were offered or booked', async () => {
    const artist = await signUpArtist();
    await artist.save('booking', { cancellationHours: 96 });
    const { read } = await propose(artist);
    await enter(artist, inDays(4, 10));
    await artist.save('booking', { cancellationHours: 24 });
    expect((await read()).proposal).toMatchObject({ cancellationHours: 96 });
    expect(await entriesOf(artist)).toMatchObject([{ cancellationHours: 96 }]);
  });

  it('keep the proposed deposit but show the current payment details, and are only cancelled for non-payment if the artist wants that', async () => {
    const artist = await signUpArtist();
    await artist.save('payments', { depositCents: 10_000 });
    await artist.save('payments', { depositDueHours: 24 });
    await artist.save('payments', { methods: ['SATISPAY', 'CASH'] });
    await artist.save('payments', { link: 'https://paypal.me/nina', note: 'Nome e data' });
    const kept = await propose(artist);
    expect((await kept.read()).proposal?.deposit).toEqual({
      ...{ amountCents: 10_000, paymentLink: 'https://paypal.me/nina' },
      ...{ methods: ['SATISPAY', 'CASH'], note: 'Nome e data' },
    });
    const accept = async ({ read, reply }: typeof kept) => {
      const [slot] = (await read()).proposal?.slots ?? [];
      return guest.post(`${reply}/accept`, { slotId: slot.id });
    };
    await accept(kept);
    const [entry] = await entriesOf(artist);
    expect(entry).toMatchObject({ status: 'PENDING', depositState: 'DUE', depositRelease: true });
    expect(minutesBetween(isoNow(), entry.depositDueAt ?? '')).toBe(24 * 60);
    // The project shows the current payment details. The email leaves them out, because it can't be
    // corrected.
    const [mail] = await db.select().from(outbox).where(eq(outbox.template, 'deposit-due'));
    const lines = TEMPLATES['deposit-due'].write(mail.data as TemplateData<'deposit-due'>).lines.join();
    expect([lines.includes('Satispay'), lines.includes('Nome e data')]).toEqual([true, false]);
    const deposit = { amountCents: 10_000, paymentLink: 'https://paypal.me/ferri', note: 'Nome e data' };
    await artist.save('payments', { depositCents: 20_000, link: deposit.paymentLink });
    expect(await kept.read()).toMatchObject({ proposal: { deposit }, appointment: { deposit } });

    const careless = await signUpArtist();
    await careless.save('payments', { depositCents: 5000 });
    await careless.save('payments', { releaseUnpaidSlot: false });
    await accept(await propose(careless));
    const people = [artist, careless].map((each) => each.artist.userId);
    await db
      .update(calendarEntries)
      .set({ depositDueAt: isoNow(-HOUR) })
      .where(inArray(calendarEntries.personId, people));
    await releaseUnpaidDates(db);
    expect((await entriesOf(artist))[0].status).toBe('CANCELLED');
    expect((await entriesOf(careless))[0].status).toBe('PENDING');
  });
});

describe('requests', () => {
  const answers = { originCitySlug: 'milano', radiusKm: 50, sizeCm: 12 };
  const isFound = async ({ artist }: Artist, more: object = {}) => {
    const { publicToken } = (
      await newRequest(db, (await signUpArtist('Bari')).artist, { ...answers, ...more })
    ).project;
    const matches = (await guest.get(`/projects/${publicToken}/matches`)).json<Match[]>();
    return matches.some((match) => match.artist.slug === artist.slug);
  };

  it.each([
    ['custom work', { acceptsCustom: false }, {}],
    ['cover-ups', { acceptsCoverUp: false }, { hasExistingTattoo: true }],
    ['small pieces', { minSizeCm: 15 }, {}],
    ['large pieces', { maxSizeCm: 10 }, {}],
    ['small budgets', { minProjectCents: 60_000 }, { budgetBand: 'UPTO_300' }],
    [
      'budgets below the usual price range',
      { priceMinCents: 40_000, priceMaxCents: 90_000 },
      { budgetBand: 'UPTO_300' },
    ],
  ])('for %s don’t match artists who refuse them', async (_case, change, more) => {
    const artist = await signUpArtist();
    expect(await isFound(artist, more)).toBe(true);
    await artist.save('requests', change);
    expect(await isFound(artist, more)).toBe(false);
  });

  it('show the artist’s likes and dislikes, and tell clients how soon the artist responds, once they have responded to a request', async () => {
    const artist = await signUpArtist();
    const { id: first } = await newRequest(db, artist.artist);
    // The studio has given the other request to a colleague.
    const reassigned = await newRequest(db, artist.artist);
    await db.update(submissions).set({ state: 'PASSED', respondedAt: isoNow() }).where(reassigned.where);
    expect((await readReply(db, first)).artist.respondsInDays).toBeNull();
    const { id, read } = await propose(artist, { styleSlugs: ['dotwork'], zoneSlugs: ['mano-sx'] });
    const detail = async () =>
      (await artist.browser.get(`/studio/requests/${id}`)).json<ArtistRequestDetail>();
    const { fit } = await detail();
    const { requests } = await artist.save('requests', { lookingFor: ['Dotwork', 'dotwork', 'Medievale'] });
    expect(requests.lookingFor).toEqual(['Dotwork', 'Medievale']);
    expect(await detail()).toMatchObject({ strongSignal: 'Dotwork', notAcceptingMatch: null });
    await artist.save('requests', { notAccepting: ['Mani'] });
    const refused = await detail();
    expect(refused.notAcceptingMatch).toBe('Mani');
    expect(refused.fit).toBeLessThan(fit);
    await artist.save('requests', { respondsInDays: 7 });
    expect((await read()).artist.respondsInDays).toBe(7);
    // That time is over, so the page no longer promises it.
    await db.update(submissions).set({ receivedAt: isoNow(-30 * DAY) });
    expect((await readReply(db, first)).artist.respondsInDays).toBeNull();
  });

  it('for flash designs can be switched off, which hides the designs on the board and the page', async () => {
    const artist = await signUpArtist();
    await db
      .insert(flashDesigns)
      .values({ artistId: artist.artist.id, title: 'Rosa', priceCents: 9000, sizeCm: 8 });
    const shown = async () => {
      const board = (await guest.get('/flash?limit=60')).body;
      const { flashAvailable } = (await artist.page()) as { flashAvailable: unknown[] };
      return [board.includes(artist.artist.slug), flashAvailable.length];
    };
    expect(await shown()).toEqual([true, 1]);
    await artist.save('requests', { acceptsFlash: false });
    expect(await shown()).toEqual([false, 0]);
  });
});

it('sends only the notifications that the artist has left on', async () => {
  const artist = await signUpArtist();
  const mails = async (template: string) => {
    const rows = await db.select().from(outbox).where(eq(outbox.template, template));
    return rows.filter(
      ({ channel, userId, toEmail }) =>
        channel === 'MAIL' &&
        (userId === artist.artist.userId || toEmail === `${artist.artist.id}@example.org`),
    ).length;
  };
  await newRequest(db, artist.artist);
  expect(await mails('new-request')).toBe(1);
  await artist.save('notifications', { off: ['NEW_REQUEST'] });
  await newRequest(db, artist.artist);
  expect(await mails('new-request')).toBe(1);

  const clientEmail = `${artist.artist.id}@example.org`;
  await enter(artist, inDays(2, 10), { clientEmail });
  // Booked long ago, because there is no reminder right after booking.
  await db
    .update(calendarEntries)
    .set({ createdAt: isoNow(-7 * DAY), toldAt: isoNow(-7 * DAY) })
    .where(eq(calendarEntries.personId, artist.artist.userId));
  await remindOfAppointments(db);
  expect(await mails('appointment-reminder')).toBe(0);
  await artist.save('notifications', { appointmentReminderHours: 72 });
  await artist.save('notifications', { smartRulesOff: ['APPOINTMENT_REMINDER'] });
  await remindOfAppointments(db);
  expect(await mails('appointment-reminder')).toBe(0);
  await artist.save('notifications', { smartRulesOff: [] });
  await remindOfAppointments(db);
  expect(await mails('appointment-reminder')).toBe(1);
});

describe('guest spots and conventions', () => {
  const stay: WorkWindowBody = {
    ...{ kind: 'GUEST_SPOT', title: 'Guest spot a Bologna', city: 'bologna', venue: 'Sotto i portici' },
    ...{ startsAt: inDays(10, 10), endsAt: inDays(12, 20) },
  };
  const fair: WorkWindowBody = {
    ...{ kind: 'CONVENTION', title: 'Inchiostro in Fiera', city: null, venue: null, walkIns: true },
    ...{ startsAt: inDays(20, 11), endsAt: inDays(22, 19), flashOnly: false },
  };

  it('appear on the artist’s page, match clients in that city and trigger their alerts', async () => {
    const artist = await signUpArtist();
    const { user } = await signUp(app, { name: 'Lia Verdi' });
    await db
      .insert(alertRules)
      .values({ ...{ kind: 'GUEST_SPOT_CITY', target: 'bologna', citySlug: 'bologna' }, userId: user.id });
    const { availability } = (
      await artist.browser.post('/studio/settings/windows', stay)
    ).json<ArtistSettings>();
    expect(availability.guestSpots).toMatchObject([{ city: 'Bologna', startsAt: stay.startsAt }]);
    expect(await artist.page()).toMatchObject({
      tour: expect.arrayContaining([expect.objectContaining({ kind: 'GUEST_SPOT', city: 'Bologna' })]),
    });

    const near = { originCitySlug: 'bologna', radiusKm: 0, timeWindow: 'WITHIN_3_MONTHS' as const };
    const { project } = await newRequest(db, (await signUpArtist('Bari')).artist, near);
    const matches = (await guest.get(`/projects/${project.publicToken}/matches`)).json<Match[]>();
    expect(matches.find((match) => match.artist.slug === artist.artist.slug)).toMatchObject({
      next: { kind: 'GUEST_SPOT', city: 'Bologna' },
      distanceKm: 0,
    });
    await fireAlerts(db);
    const told = and(eq(outbox.userId, user.id), eq(outbox.template, 'alert'));
    expect(await db.$count(outbox, told)).toBeGreaterThan(0);

    const [{ id }] = availability.guestSpots;
    const stranger = await signUpArtist();
    const foreign = await stranger.browser.call('PATCH', `/studio/settings/windows/${id}`, stay);
    expect(foreign.json()).toMatchObject({ code: 'NOT_FOUND' });
    await stranger.browser.call('DELETE', `/studio/settings/windows/${id}`);
    expect((await artist.settings()).availability.guestSpots).toHaveLength(1);
    const removed = await artist.browser.call('DELETE', `/studio/settings/windows/${id}`);
    expect(removed.json<ArtistSettings>().availability.guestSpots).toEqual([]);
  });

  it('close their open slots when cancelled, but not the artist’s slots at home', async () => {
    const { browser, settings } = await signUpArtist();
    await browser.post('/studio/settings/windows', stay);
    const publish = async (startsAt: string) =>
      (await browser.post('/studio/open-slots', { startsAt, durationMin: 60, note: null })).json<OpenSlot>();
    const [there, home] = [await publish(addMinutes(stay.startsAt ?? '', 60)), await publish(inDays(2, 12))];
    const email = `${crypto.randomUUID()}@example.org`;
    for (const { id } of [there, home])
      await guest.post(`/walk-ins/${id}/claim`, { name: 'Ada Neri', email });
    const [{ id }] = (await settings()).availability.guestSpots;
    await browser.call('DELETE', `/studio/settings/windows/${id}`);
    const stateOf = async ({ id }: OpenSlot) =>
      (await browser.get(`/studio/open-slots/${id}`)).json<OpenSlot>().status;
    expect([await stateOf(there), await stateOf(home)]).toEqual(['CLOSED', 'OPEN']);
    const told = and(eq(outbox.template, 'slot-gone'), eq(outbox.toEmail, email));
    expect(await db.select().from(outbox).where(told)).toMatchObject([
      { data: { startsAt: there.startsAt } },
    ]);
  });

  it('keep a claimed open slot when a missing city is filled in, but close it when the city changes', async () => {
    const { browser, settings } = await signUpArtist();
    await browser.post('/studio/settings/windows', fair);
    const place = { startsAt: addMinutes(fair.startsAt ?? '', 60), durationMin: 60, note: null };
    const { id } = (await browser.post('/studio/open-slots', place)).json<OpenSlot>();
    await guest.post(`/walk-ins/${id}/claim`, { name: 'Ada Neri', email: 'ada@example.org' });
    const change = async (city: string) => {
      const [window] = (await settings()).availability.conventions;
      await browser.call('PATCH', `/studio/settings/windows/${window.id}`, { city });
      return (await browser.get(`/studio/open-slots/${id}`)).json<OpenSlot>().status;
    };
    expect([await change('Torino'), await change('Bologna')]).toEqual(['OPEN', 'CLOSED']);
  });

  it('keep a claimed open slot when only the spelling of the city changes', async () => {
    const { browser, settings } = await signUpArtist();
    await browser.post('/studio/settings/windows', { ...stay, city: 'porto badino' });
    const place = { startsAt: addMinutes(stay.startsAt ?? '', 60), durationMin: 60, note: null };
    const { id } = (await browser.post('/studio/open-slots', place)).json<OpenSlot>();
    await guest.post(`/walk-ins/${id}/claim`, { name: 'Ada Neri', email: 'ada@example.org' });
    const [window] = (await settings()).availability.guestSpots;
    await browser.call('PATCH', `/studio/settings/windows/${window.id}`, { city: 'Porto Badino' });
    expect((await browser.get(`/studio/open-slots/${id}`)).json<OpenSlot>().status).toBe('OPEN');
  });

  it('add each day to the walk-in board if a convention takes walk-ins', async () => {
    const artist = await signUpArtist();
    const { availability } = (
      await artist.browser.post('/studio/settings/windows', fair)
    ).json<ArtistSettings>();
    const [{ id }] = availability.conventions;
    const hours = async () => {
      const { id, startsAt, endsAt } = openSlots;
      return db
        .select({ id, startsAt, endsAt })
        .from(openSlots)
        .where(eq(openSlots.artistId, artist.artist.id))
        .orderBy(startsAt);
    };
    const opened = await hours();
    expect(opened.map(({ startsAt, endsAt }) => [startsAt, endsAt])).toEqual(
      [20, 21, 22].map((day) => [inDays(day, 11), inDays(day, 19)]),
    );
    // Clients who asked for the second day keep their claim, although the convention has moved by one day.
    const later = { ...fair, startsAt: inDays(21, 12), endsAt: inDays(23, 19) };
    await artist.browser.call('PATCH', `/studio/settings/windows/${id}`, later);
    const moved = await hours();
    expect(moved.map(({ startsAt }) => startsAt)).toEqual([21, 22, 23].map((day) => inDays(day, 12)));
    expect(moved.slice(0, 2).map((slot) => slot.id)).toEqual(opened.slice(1).map((slot) => slot.id));
    await artist.browser.call('PATCH', `/studio/settings/windows/${id}`, { ...later, walkIns: false });
    expect(await hours()).toEqual([]);
  });

  it.each<[string, (artist: Browser, window: string) => Promise<unknown>, number[]]>([
    ['is shortened', (artist, window) => artist.call('PATCH', window, { endsAt: inDays(21, 19) }), [22]],
    ['changes city', (artist, window) => artist.call('PATCH', window, { city: 'Bari' }), [20, 21, 22]],
    ['is cancelled', (artist, window) => artist.call('DELETE', window), [20, 21, 22]],
    [
      'loses its artist',
      (artist) => artist.call('DELETE', '/me', { confirm: 'ELIMINA', password: PASSWORD }),
      [20, 21, 22],
    ],
  ])('email the clients of each lost walk-in day when a convention %s', async (_case, change, lost) => {
    const { browser, artist } = await signUpArtist();
    const answer = await browser.post('/studio/settings/windows', { ...fair, city: 'Roma' });
    const [{ id }] = answer.json<ArtistSettings>().availability.conventions;
    const email = `${crypto.randomUUID()}@example.org`;
    const days = await db.select().from(openSlots).where(eq(openSlots.artistId, artist.id));
    for (const day of days) await guest.post(`/walk-ins/${day.id}/claim`, { name: 'Ada Neri', email });
    await change(browser, `/studio/settings/windows/${id}`);
    const mails = await db.select().from(outbox).where(eq(outbox.toEmail, email));
    expect(mails.map(({ template, data }) => [template, data['startsAt'], data['place']]).sort()).toEqual(
      lost.map((day) => ['slot-gone', inDays(day, 11), 'Inchiostro in Fiera, Roma']),
    );
  });

  it('are limited to 100 upcoming ones per artist', async () => {
    const { browser, artist } = await signUpArtist();
    const { startsAt, endsAt } = stay;
    const other = { artistId: artist.id, kind: 'CONVENTION', title: 'Fiera', startsAt } as const;
    const past = { startsAt: inDays(-3, 10), endsAt: inDays(-2, 10) };
    await db
      .insert(workWindows)
      .values([...Array.from({ length: 99 }, () => ({ ...other, endsAt })), { ...other, ...past }]);
    const announce = async (body: object) => (await browser.post('/studio/settings/windows', body)).json();
    expect(await announce(stay)).not.toHaveProperty('code');
    expect(await announce(fair)).toMatchObject({ code: 'JOURNEYS_FULL' });
    // A retry succeeds, because this one has already been saved.
    expect(await announce(stay)).not.toHaveProperty('code');
  });

  it.each([
    ['an empty city', { ...stay, city: '' }],
    ['an end before the start', { ...stay, endsAt: inDays(9, 10) }],
    ['a length of more than a year', { ...fair, endsAt: inDays(386, 12) }],
  ])('are refused with %s', async (_case, body) => {
    const { browser } = await signUpArtist();
    expect((await browser.post('/studio/settings/windows', body)).json()).toMatchObject({ code: 'INVALID' });
  });
});

it.each([
  ['payments', { link: 'javascript:alert(1)' }, 'LINK_FORM'],
  ['payments', { link: 'https://localhost/nina' }, 'LINK_FORM'],
  ['payments', { link: `https://paypal.me/${'n'.repeat(200)}` }, 'LINK_FORM'],
  ['payments', { viaVellora: true }, 'UNAVAILABLE'],
  ['payments', { depositCents: 1250 }, 'INVALID'],
  ['booking', { cancellationHours: 721 }, 'INVALID'],
  ['requests', { priceMinCents: 50_000, priceMaxCents: 40_000 }, 'INVALID'],
  ['requests', { lookingFor: Array.from({ length: 9 }, (_, n) => `Pezzo ${n}`) }, 'INVALID'],
])('refuses invalid %s settings: %j', async (part, body, code) => {
  const artist = await signUpArtist();
  const before = await artist.settings();
  expect((await artist.save(part, body)).code).toBe(code);
  expect(await artist.settings()).toEqual(before);
});
