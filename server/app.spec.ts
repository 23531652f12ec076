import { once } from 'node:events';
import { Agent, get } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { brotliDecompressSync } from 'node:zlib';
import { Type } from 'typebox';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { Body, Text } from '../contract/schema.ts';
import { ERRORS, type ApiError } from '../contract/shared.ts';
import { writeToken } from './auth/tokens.ts';
import { MINUTE } from './base/clock.ts';
import { describeError, HttpError } from './base/errors.ts';
import { NOT_IDEMPOTENT, type RoutePlugin } from './base/services.ts';
import { users } from './database/schema/accounts.ts';
import { openTestApp } from './testing.ts';

const Note = Body({ text: Text(2, 5), size: Type.Integer(), password: Type.Optional(Type.String()) });

const notes: RoutePlugin = async (app, { db, rateLimit }) => {
  app.get('/notes', { schema: { querystring: Type.Object({ page: Type.Integer() }) } }, ({ query }) => query);
  app.post('/notes', { schema: { body: Note, response: { 200: Note } } }, async ({ body }) => body);
  const oneNote = { params: Type.Object({ id: Type.Integer() }), response: { 204: Type.Null() } };
  app.delete('/notes/:id', { schema: oneNote }, async () => undefined);
  app.get('/public', async (_request, reply) => {
    reply.header('cache-control', 'public, max-age=60');
    throw new HttpError('BRIEF_INCOMPLETE', { missing: ['ZONE'] });
  });
  const length = { params: Type.Object({ length: Type.Integer() }) };
  app.get('/texts/:length', { schema: length }, async ({ params }) => 'é'.repeat(params.length));
  app.get('/slow', () => wait(300));
  app.get('/broken', () => db.insert(users).values({ email: 'Not@Lower.case', name: 'Ada' }));
  app.post('/sign-in', { config: NOT_IDEMPOTENT }, async (request) => {
    await rateLimit('signIn', request, 'ada@example.org');
    return {};
  });
};

const { app, db, settings } = await openTestApp({ plugins: [notes], rateLimits: true, trustProxy: true });
const error = (code: keyof typeof ERRORS, more = {}) => ({
  code,
  statusCode: ERRORS[code].status,
  message: ERRORS[code].message,
  ...more,
});

describe('a request', () => {
  it('reaches its route with cleaned text and without undeclared fields', async () => {
    const payload = { text: ' a\0b\ud800 ', size: 3, password: ' p ', admin: true };
    const answer = await app.inject({ method: 'POST', url: '/api/notes', payload });
    expect(answer.json()).toEqual({ text: 'ab', size: 3, password: ' p ' });
    expect(answer.headers['cache-control']).toBe('no-store');
  });

  it('has its query parameters converted to numbers, but not the strings in its body', async () => {
    expect((await app.inject('/api/notes?page=2')).json()).toEqual({ page: 2 });
    const payload = { text: 'abc', size: '3' };
    const answer = await app.inject({ method: 'POST', url: '/api/notes', payload });
    expect(answer.json()).toEqual(error('INVALID'));
  });

  it('gets a compressed response only if it is large and the caller is remote', async () => {
    const ask = (length: number, remoteAddress: string) =>
      app.inject({
        url: `/api/texts/${length}`,
        remoteAddress,
        headers: { 'accept-encoding': 'gzip, br', origin: 'capacitor://localhost' },
      });
    const packed = await ask(50_000, '203.0.113.9');
    expect(packed.headers).toMatchObject({ 'content-encoding': 'br', vary: 'Origin, accept-encoding' });
    expect(brotliDecompressSync(packed.rawPayload).toString()).toBe('é'.repeat(50_000));
    for (const plain of [await ask(50, '203.0.113.9'), await ask(50_000, '127.0.0.1')]) {
      expect(plain.headers).not.toHaveProperty('content-encoding');
    }
  });

  it('gets a 204 if its route returns nothing', async () => {
    const answer = await app.inject({ method: 'DELETE', url: '/api/notes/1' });
    expect([answer.statusCode, answer.body]).toEqual([204, '']);
  });
});

describe('an error response', () => {
  const json = { 'content-type': 'application/json' };
  const BOTTOMLESS = '['.repeat(100_000) + ']'.repeat(100_000);
  it.each([
    [
      'a text that is too long',
      { method: 'POST', url: '/api/notes', payload: { text: 'abcdef', size: 1 } },
      'INVALID',
    ],
    ['a missing body', { method: 'POST', url: '/api/notes' }, 'INVALID'],
    [
      'a body with invalid JSON',
      { method: 'POST', url: '/api/notes', payload: '{"text":', headers: json },
      'INVALID',
    ],
    [
      'a deeply nested body',
      { method: 'POST', url: '/api/notes', payload: BOTTOMLESS, headers: json },
      'INVALID',
    ],
    [
      'an unsupported content type',
      { method: 'POST', url: '/api/notes', payload: 'a=1', headers: { 'content-type': 'a/b' } },
      'INVALID',
    ],
    ['an infinite number in the URL', { method: 'GET', url: '/api/notes?page=1e999' }, 'INVALID'],
    [
      'an infinite number in the body',
      { method: 'POST', url: '/api/notes', payload: '{"text":"abc","size":1e999}', headers: json },
      'INVALID',
    ],
    ['a malformed URL', { method: 'GET', url: '/api/notes/%E0%A4%A' }, 'INVALID'],
    ['an invalid id', { method: 'DELETE', url: '/api/notes/x' }, 'NOT_FOUND'],
    ['an unknown path', { method: 'GET', url: '/api/nothing' }, 'NOT_FOUND'],
    ['an unknown method', { method: 'PUT', url: '/api/notes' }, 'NOT_FOUND'],
    ['an internal error', { method: 'GET', url: '/api/broken' }, 'INTERNAL'],
  ] as const)('reveals no framework or database: %s', async (_name, request, code) => {
    const answer = await app.inject(request);
    expect(answer.statusCode).toBe(ERRORS[code].status);
    expect(answer.json()).toEqual(error(code));
  });

  it('includes its details and is never cached', async () => {
    const answer = await app.inject('/api/public');
    expect(answer.json()).toEqual(error('BRIEF_INCOMPLETE', { missing: ['ZONE'] }));
    expect(answer.headers['cache-control']).toBe('no-store');
  });
});

describe('the error log', () => {
  it('says what failed without including personal data', async () => {
    const error = await db
      .insert(users)
      .values({ email: 'Ada@Example.org', name: 'Ada' })
      .catch(describeError);
    expect(error).toMatchObject({ code: '23514', message: expect.stringContaining('users_email_check') });
    expect(JSON.stringify(error)).not.toContain('Ada');
  });
});

describe('cross-origin requests', () => {
  const write = (origin: string) =>
    app.inject({ method: 'DELETE', url: '/api/notes/1', headers: { origin } });

  it('can write only from our own origins', async () => {
    expect((await write(settings.webOrigin)).statusCode).toBe(204);
    expect((await write('capacitor://localhost')).statusCode).toBe(204);
    for (const origin of ['https://example.org', 'null']) {
      expect((await write(origin)).json()).toEqual(error('FORBIDDEN'));
    }
  });

  it('are allowed by CORS only for the native app', async () => {
    const ask = (origin: string) =>
      app.inject({
        method: 'OPTIONS',
        url: '/api/notes/1',
        headers: { origin, 'access-control-request-method': 'DELETE' },
      });
    const shell = await ask('capacitor://localhost');
    expect(shell.headers).toMatchObject({
      'access-control-allow-origin': 'capacitor://localhost',
      'access-control-allow-credentials': 'true',
      'access-control-allow-methods': expect.stringContaining('DELETE'),
      'access-control-allow-headers': 'Authorization, Content-Type, Idempotency-Key',
    });
    expect((await ask('https://example.org')).headers).not.toHaveProperty('access-control-allow-origin');
  });
});

describe('rate limits', () => {
  // Stop the clock, so that all requests fall into one rate-limit window.
  beforeAll(() => void vi.useFakeTimers({ toFake: ['Date'] }));
  afterAll(() => void vi.useRealTimers());

  const signIn = (caller: string) =>
    app.inject({ method: 'POST', url: '/api/sign-in', headers: { 'x-forwarded-for': caller } });

  it('apply per IP address, ignoring forged X-Forwarded-For entries', async () => {
    for (let count = 0; count < 10; count++) {
      expect((await signIn(`10.0.0.${count}, 203.0.113.7`)).statusCode).toBe(200);
    }
    const refusal = (await signIn('203.0.113.7')).json<ApiError>();
    expect(refusal).toMatchObject({ code: 'RATE_LIMITED', message: 'Troppi tentativi di fila.' });
    expect((await signIn('203.0.113.8')).statusCode).toBe(200);

    const until = Date.parse(refusal.until ?? '');
    vi.setSystemTime(until - MINUTE - 1);
    expect((await signIn('203.0.113.7')).statusCode).toBe(429);
    vi.setSystemTime(until);
    expect((await signIn('203.0.113.7')).statusCode).toBe(200);
  });

  it('stop a flood from one network, except for images, signed-in users and requests from localhost', async () => {
    const call = (headers = {}, url = '/api/notes?page=1') => app.inject({ url, headers });
    const flood = async (length: number, headers = {}) => {
      const answers = await Promise.all(Array.from({ length }, () => call(headers)));
      return answers.filter(({ statusCode }) => statusCode === 200).length;
    };
    const fair = { 'x-forwarded-for': '2001:db8:1:2:3:4:5:6' };
    expect(await flood(6100, fair)).toBe(6000);
    expect((await call({ 'x-forwarded-for': '2001:db8:1:2::1' })).statusCode).toBe(429);
    expect((await call(fair, '/api/media/a.webp')).statusCode).toBe(404);

    const bearer = (secret: string) =>
      `Bearer ${writeToken(secret, 'access', crypto.randomUUID(), Date.now() + MINUTE)}`;
    const signedIn = { ...fair, authorization: bearer(settings.sessionSecret) };
    expect(await flood(700, signedIn)).toBe(600);
    expect(await flood(1, { ...fair, authorization: bearer('somebody else’s') })).toBe(0);
    expect(await flood(6100)).toBe(6100);
  });
});

it('shuts down as soon as the last request has finished, despite keep-alive connections', async () => {
  const address = await app.listen({ host: '127.0.0.1', port: 0 });
  const agent = new Agent({ keepAlive: true });
  const answered = new Promise((resolve) => get(`${address}/api/slow`, { agent }, resolve));
  await once(app.server, 'request');
  await app.close();
  expect(await answered).toMatchObject({ statusCode: 200 });
});
