import { randomUUID } from 'node:crypto';
import { describe, expect, it } from 'vitest';
import type { WantedBody } from '../../contract/artist-work.ts';
import type { RoutePlugin } from '../base/services.ts';
import { idempotencyKeys } from '../database/schema/accounts.ts';
import { openTestApp } from '../testing.ts';
import { PASSWORD, signUp, type Browser } from '../testing/people.ts';
import { inDays, newArtist } from '../testing/submissions.ts';

const { app, db } = await openTestApp({ rateLimits: true });

const signUpArtist = async () => (await signUp(app, { intent: 'ARTIST' })).browser;

const send = (
  url: string,
  payload: object,
  key = randomUUID(),
  { cookies }: Pick<Browser, 'cookies'> = artist,
) =>
  app.inject({
    method: 'POST',
    url: `/api${url}`,
    payload,
    cookies: Object.fromEntries(cookies),
    headers: { 'idempotency-key': key },
  });

const appointment = {
  clientName: 'Luca Neri',
  startsAt: inDays(9, 12),
  durationMin: 60,
  status: 'CONFIRMED',
};
const post: WantedBody = {
  title: 'Peonie',
  description: '',
  zoneSlugs: [],
  styleSlugs: [],
  moodSlugs: [],
  sizeMinCm: 5,
  sizeMaxCm: 9,
  sessions: 1,
  reducedRate: false,
  priceNote: null,
  city: null,
  expiresAt: null,
};

const artist = await signUpArtist();

describe('a retry with the same idempotency key', () => {
  it('returns the stored response without repeating the change', async () => {
    for (const [url, body] of [
      ['/studio/calendar/bookings', appointment],
      ['/studio/wanted', post],
    ] as const) {
      const key = randomUUID();
      const [one, again] = [await send(url, body, key), await send(url, body, key)];
      expect(one.statusCode).toBeLessThan(300);
      const { date, ...headers } = one.headers;
      expect([again.statusCode, again.body, again.headers]).toEqual([
        one.statusCode,
        one.body,
        { ...headers, date: expect.any(String) },
      ]);
    }
    expect((await artist.get('/studio/wanted')).json()).toHaveLength(1);
    // With a new key, the same appointment clashes.
    expect((await send('/studio/calendar/bookings', appointment)).statusCode).toBe(409);
  });

  it('waits for the first request to finish', async () => {
    const browser = await signUpArtist();
    const key = randomUUID();
    const sent = await Promise.all([1, 2, 3].map(() => send('/studio/wanted', post, key, browser)));
    expect(new Set(sent.map(({ statusCode, body }) => `${statusCode} ${body}`)).size).toBe(1);
    expect((await browser.get('/studio/wanted')).json()).toHaveLength(1);
  });

  it('can succeed after a refused request', async () => {
    const key = randomUUID();
    const startsAt = inDays(9, 12);
    expect((await send('/studio/calendar/bookings', { ...appointment, startsAt }, key)).statusCode).toBe(409);
    const later = { ...appointment, startsAt: inDays(9, 15) };
    expect((await send('/studio/calendar/bookings', later, key)).statusCode).toBe(204);
  });

  it('returns no stored response to another user or for a different body', async () => {
    const key = randomUUID();
    const stranger = await signUpArtist();
    const mine = (await send('/studio/wanted', post, key)).json();
    expect((await send('/studio/wanted', post, key, stranger)).json().id).not.toBe(mine.id);
    const other = { ...post, title: 'Rose' };
    expect((await send('/studio/wanted', other, key)).json()).toMatchObject({ title: 'Rose' });
  });
});

it('doesn’t count failed requests towards a rate limit, and returns 429 before other errors once it is reached', async () => {
  const { slug } = await newArtist(db);
  const guest = { cookies: new Map() };
  const join = (to: string) =>
    send(`/waitlist/${to}`, { name: 'Ada', email: 'ada@example.org' }, undefined, guest);
  for (let n = 0; n < 40; n++) expect((await join('nobody')).statusCode).toBe(404);
  for (let n = 0; n < 30; n++) expect((await join(slug)).statusCode).toBeLessThan(300);
  expect((await join(slug)).statusCode).toBe(429);
  expect((await join('nobody')).statusCode).toBe(429);
});

it('deletes the stored responses to and about a deleted user', async () => {
  const { browser } = await signUp(app, { name: 'Irma Galli' });
  // Responses to Irma, to an artist who names her, and to an artist who doesn't.
  await send('/projects', {}, undefined, browser);
  await send('/studio/wanted', { ...post, title: 'Irma Galli' });
  await send('/studio/wanted', { ...post, title: 'Irma' });
  const count = await db.$count(idempotencyKeys);
  const gone = await browser.call('DELETE', '/me', { confirm: 'ELIMINA', password: PASSWORD });
  expect(gone.statusCode).toBe(204);
  expect(await db.$count(idempotencyKeys)).toBe(count - 2);
});

it('throws for an idempotent route without a response schema', async () => {
  const forgetful: RoutePlugin = async (api) => void api.post('/notes', async () => ({}));
  await expect(openTestApp({ plugins: [forgetful] })).rejects.toThrow('POST /api/notes writes');
});
