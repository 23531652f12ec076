import { describe, expect, it } from 'vitest';
import type { HoursRule } from '../../../../contract/shared.ts';
import type { OutsideHours, Studio, StudioPhoto } from '../../../../contract/studios.ts';
import { calendarEntries } from '../../../database/schema/calendar.ts';
import { openTestApp } from '../../../testing.ts';
import { joinStudio, newStudio } from '../../../testing/studios.ts';
import { inDays } from '../../../testing/submissions.ts';

const { app, db } = await openTestApp();

async function openStudio() {
  const studio = await newStudio(db);
  const { browser } = await joinStudio(app, db, studio.id, 'OWNER');
  const path = `/studios/${studio.id}`;
  return { ...studio, browser, path, read: async () => (await browser.get(path)).json<Studio>() };
}

describe('a studio’s profile', () => {
  it('saves only the fields that were sent, and is public while published', async () => {
    const { browser, path, slug } = await openStudio();
    const save = async (patch: object) => (await browser.call('PATCH', path, patch)).json<Studio>();
    const visit = () => app.inject(`/api/studios/p/${slug}`);
    expect(
      await save({ name: ' Filo ', city: 'milan', phone: '+39 02 1234567', bio: 'Linee.' }),
    ).toMatchObject({
      name: 'Filo',
      city: 'Milano',
      phone: '+39 02 1234567',
      bio: 'Linee.',
      contactsCount: 1,
    });
    expect(await save({ publicEmail: 'Ciao@filo.example', website: 'filo.example', bio: '' })).toMatchObject({
      name: 'Filo',
      publicEmail: 'Ciao@filo.example',
      bio: null,
      contactsCount: 3,
    });
    expect(await save({ phone: null, coverUrl: '/img/studio-sofa.webp' })).toMatchObject({
      contactsCount: 2,
    });
    expect((await visit()).json()).toMatchObject({
      name: 'Filo',
      phone: null,
      website: 'filo.example',
      coverUrl: '/img/studio-sofa.webp',
    });
    expect(await save({ published: false })).toMatchObject({ published: false, name: 'Filo' });
    expect((await visit()).statusCode).toBe(404);
  });

  it.each([
    { name: 'F' },
    { city: '' },
    { publicEmail: 'ciao@filo' },
    { phone: '12345' },
    { instagram: '@filo' },
    { website: 'javascript:alert(1)' },
    { coverUrl: 'https://example.org/cover.png' },
  ])('refuses %o', async (patch) => {
    const { browser, path } = await openStudio();
    expect((await browser.call('PATCH', path, patch)).statusCode).toBe(400);
  });
});

it('adds up to 24 photos to a studio, each only once', async () => {
  const { browser, path, read } = await openStudio();
  const hang = (url: string) => browser.post(`${path}/photos`, { url });
  const list = async () => (await browser.get(`${path}/photos`)).json<StudioPhoto[]>();
  const [first, again] = [await hang('/img/a.webp'), await hang('/img/a.webp')];
  expect(again.json()).toEqual(first.json());

  const others = await Promise.all(Array.from({ length: 25 }, (_, n) => hang(`/img/photo-${n}.webp`)));
  expect(others.filter(({ statusCode }) => statusCode === 409)).toHaveLength(2);
  const photos = await list();
  expect(photos.map(({ position }) => position)).toEqual(photos.map((_, index) => index + 1));
  expect((await read()).photoCount).toBe(24);

  const { id } = first.json<StudioPhoto>();
  const { browser: stranger, path: elsewhere } = await openStudio();
  await stranger.call('DELETE', `${elsewhere}/photos/${id}`);
  expect(await list()).toHaveLength(24);
  await browser.call('DELETE', `${path}/photos/${id}`);
  expect(await list()).toHaveLength(23);
  expect((await hang('/img/b.webp')).json()).toMatchObject({ position: 25 });
});

describe('a studio’s opening hours', () => {
  const rule = (weekday: number, startMin = 600, endMin = 1140) =>
    ({ weekday, startMin, endMin }) as HoursRule;

  it('are replaced as a whole week', async () => {
    const { browser, path, read } = await openStudio();
    const save = async (...rules: HoursRule[]) => {
      const answer = await browser.call('PUT', `${path}/hours`, { rules });
      expect(answer.statusCode).toBe(200);
      return answer.json<HoursRule[]>();
    };
    expect((await browser.get(`${path}/hours`)).json()).toEqual([]);
    expect(await save(rule(5), rule(2, 840, 1440))).toEqual([rule(2, 840, 1440), rule(5)]);
    expect(await save(rule(1), rule(2))).toEqual([rule(1), rule(2)]);
    expect((await browser.get(`${path}/hours`)).json()).toEqual([rule(1), rule(2)]);
    expect((await read()).openingDays).toEqual([1, 2]);

    await Promise.all([save(rule(3)), save(rule(4))]);
    expect((await read()).openingDays, 'only one of two concurrent changes may be saved').toHaveLength(1);
    expect(await save()).toEqual([]);
  });

  it('don’t move upcoming appointments, and report how many are outside', async () => {
    const { browser, path, id: studioId } = await openStudio();
    const { user } = await joinStudio(app, db, studioId, 'ARTIST');
    const times = [
      [-2, 18],
      [2, 10],
      [2, 18],
      [3, 18],
    ].map(([day, hour]) => ({
      startsAt: inDays(day, hour),
      endsAt: inDays(day, hour + 2),
    }));
    await db
      .insert(calendarEntries)
      .values(times.map((time) => ({ ...time, personId: user.id, studioId, kind: 'BOOKING' as const })));
    const outside = async () => (await browser.get(`${path}/hours/outside`)).json<OutsideHours>().count;
    expect(await outside()).toBe(0);
    const rules = [1, 2, 3, 4, 5, 6, 7].map((weekday) => rule(weekday));
    await browser.call('PUT', `${path}/hours`, { rules });
    expect(await outside()).toBe(2);
  });

  it.each([
    ['the same day twice', [rule(1), rule(1, 1200, 1300)]],
    ['a day that closes before it opens', [rule(1, 600, 600)]],
    ['an invalid weekday', [rule(8)]],
    ['a time past 24:00', [rule(1, 600, 1441)]],
  ])('can’t include %s', async (_, rules) => {
    const { browser, path, read } = await openStudio();
    expect((await browser.call('PUT', `${path}/hours`, { rules })).statusCode).toBe(400);
    expect((await read()).openingDays).toEqual([]);
  });
});
