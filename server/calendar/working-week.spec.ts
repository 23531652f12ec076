import { eq } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import type { SessionProbe } from '../../contract/auth.ts';
import type { FreeWindow, ScheduleCheck, UnavailablePeriod } from '../../contract/calendar.ts';
import type { ArtistSettings } from '../../contract/settings.ts';
import { addDaysToKey, minutesOfDay, toDateKey } from '../../src/app/domain/dates/day-keys.ts';
import { artists } from '../database/schema/artists.ts';
import { openSlots } from '../database/schema/calendar.ts';
import { openTestApp } from '../testing.ts';
import { signUp, type Browser } from '../testing/people.ts';
import { inDays } from '../testing/submissions.ts';

const { app, db } = await openTestApp();
const ROME = 'Europe/Rome';
const today = toDateKey(ROME, Date.now());

const everyDay = (startMin: number, endMin: number) => ({
  rules: [1, 2, 3, 4, 5, 6, 7].map((weekday) => ({ weekday, startMin, endMin })),
});
async function signUpArtist() {
  const { browser } = await signUp(app, { intent: 'ARTIST' });
  await browser.call('PUT', '/studio/calendar/schedule', everyDay(600, 1200));
  return browser;
}
const freeTimes = async (browser: Browser, durationMin: number) =>
  (await browser.get(`/studio/calendar/times?durationMin=${durationMin}&take=20`)).json<FreeWindow[]>();
const enter = (browser: Browser, startsAt: string, durationMin = 120) =>
  browser.post('/studio/calendar/bookings', {
    ...{ clientName: 'Marta Rossi', startsAt, durationMin, status: 'CONFIRMED' },
  });

describe('the working week', () => {
  it('limits the times offered to clients, and leaves appointments alone', async () => {
    const browser = await signUpArtist();
    expect((await enter(browser, inDays(3, 18))).statusCode).toBe(204);
    await enter(browser, inDays(4, 11));
    const shorter = everyDay(600, 1080);
    const check = (await browser.post('/studio/calendar/schedule/check-week', shorter)).json<ScheduleCheck>();
    expect(check.outside).toMatchObject([
      { startsAt: inDays(3, 18), client: { firstName: 'Marta Rossi', lastInitial: null }, projectWord: null },
    ]);
    expect((await freeTimes(browser, 600)).length).toBeGreaterThan(0);

    await browser.call('PUT', '/studio/calendar/schedule', shorter);
    expect(await freeTimes(browser, 600)).toEqual([]);
    const ends = (await freeTimes(browser, 60)).map(({ endsAt }) => minutesOfDay(ROME, endsAt));
    expect(Math.max(...ends)).toBeLessThanOrEqual(1080);
    const { outside } = (
      await browser.post('/studio/calendar/schedule/check-week', everyDay(600, 1200))
    ).json<ScheduleCheck>();
    expect(outside).toEqual([]);
  });

  it('can be empty', async () => {
    const browser = await signUpArtist();
    expect((await browser.call('PUT', '/studio/calendar/schedule', { rules: [] })).json()).toEqual([]);
    const { availability } = (await browser.get('/studio/settings')).json<ArtistSettings>();
    expect(availability).toMatchObject({ rules: [], workdays: [], window: null });
    expect(await freeTimes(browser, 60)).toEqual([]);
  });

  it.each([
    ['the same day twice', [1, 1], 600, 1200],
    ['a day that ends before it begins', [1], 1200, 600],
  ])('is refused with %s', async (_case, days, startMin, endMin) => {
    const browser = await signUpArtist();
    const rules = days.map((weekday) => ({ weekday, startMin, endMin }));
    for (const [method, path] of [
      ['PUT', '/studio/calendar/schedule'],
      ['POST', '/studio/calendar/schedule/check-week'],
    ] as const) {
      expect((await browser.call(method, path, { rules })).json()).toMatchObject({ code: 'INVALID' });
    }
  });
});

describe('days off', () => {
  it('prevent appointments, aren’t offered to clients, and close the artist’s open slots', async () => {
    const browser = await signUpArtist();
    const { artistSlug } = (await browser.get('/auth/session')).json<SessionProbe>().user ?? {};
    const [{ id: artistId }] = await db
      .select()
      .from(artists)
      .where(eq(artists.slug, artistSlug ?? ''));
    await db.insert(openSlots).values({ artistId, startsAt: inDays(2, 14), endsAt: inDays(2, 16) });

    const period = { startsOn: addDaysToKey(today, 2), endsOn: addDaysToKey(today, 3), note: 'Ferie' };
    const { id } = (await browser.post('/studio/unavailable', period)).json<UnavailablePeriod>();
    const days = (await freeTimes(browser, 600)).map(({ startsAt }) => toDateKey(ROME, startsAt));
    // Skip today: it is completely free only if the test runs before opening time.
    const coming = days.filter((day) => day > today);
    expect(coming.slice(0, 2)).toEqual([addDaysToKey(today, 1), addDaysToKey(today, 4)]);
    expect((await enter(browser, inDays(3, 12))).json()).toMatchObject({
      code: 'BOOKING_CONFLICT',
      conflict: { kind: 'UNAVAILABLE', who: 'Ferie' },
    });
    const [slot] = await db.select().from(openSlots).where(eq(openSlots.artistId, artistId));
    expect(slot.status).toBe('CLOSED');

    const stranger = await signUpArtist();
    await stranger.call('DELETE', `/studio/unavailable/${id}`);
    expect((await enter(browser, inDays(3, 12))).statusCode).toBe(409);
    await browser.call('DELETE', `/studio/unavailable/${id}`);
    expect((await enter(browser, inDays(3, 12))).statusCode).toBe(204);
  });

  it('last a year at most', async () => {
    const browser = await signUpArtist();
    const ask = async (days: number) =>
      (await browser.post('/studio/unavailable', { startsOn: today, endsOn: addDaysToKey(today, days) }))
        .statusCode;
    expect([await ask(365), await ask(366), await ask(-1)]).toEqual([200, 400, 400]);
  });
});
