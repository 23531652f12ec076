import { createPublicKey, generateKeyPairSync } from 'node:crypto';
import type { AddressInfo } from 'node:net';
import { sql } from 'drizzle-orm';
import { fastify } from 'fastify';
import { jwtVerify } from 'jose';
import { afterAll, beforeEach, expect, it } from 'vitest';
import { HOUR, isoNow } from '../base/clock.ts';
import { outbox, pushDevices, users } from '../database/schema/accounts.ts';
import { openTestDatabase } from '../testing.ts';
import { applePush } from './apple.ts';
import { enqueueMail } from './enqueue.ts';
import { firebasePush } from './firebase.ts';
import { sendDue } from './send-due.ts';
import type { TemplateData, TemplateName } from './templates.ts';

const { db } = await openTestDatabase();
const google = generateKeyPairSync('rsa', { modulusLength: 2048 }).privateKey;
const apple = generateKeyPairSync('ec', { namedCurve: 'P-256' }).privateKey;

/** Notifications that each phone has received, and errors that the providers return for some phones. */
const received: { phone: string; message: unknown }[] = [];
const answers = new Map<string, { status: number; body?: object }>();

function deliver(phone: string, message: unknown) {
  const { status, body = {} } = answers.get(phone) ?? { status: 200 };
  if (status === 200) received.push({ phone, message });
  return { status, body };
}

/** Starts fake Firebase and Apple servers, which check the sender like the real ones. */
async function openProviders() {
  const firebase = fastify();
  firebase.addContentTypeParser(
    'application/x-www-form-urlencoded',
    { parseAs: 'string' },
    (_request, body, done) => done(null, new URLSearchParams(String(body))),
  );
  firebase.post('/token', async ({ body }) => {
    const assertion = (body as URLSearchParams).get('assertion') ?? '';
    await jwtVerify(assertion, createPublicKey(google), { issuer: 'server@vellora', audience: tokenUri });
    return { access_token: 'good for an hour', expires_in: 3600 };
  });
  firebase.post('/v1/projects/vellora/messages::send', async ({ headers, body }, reply) => {
    expect(headers.authorization).toBe('Bearer good for an hour');
    const { token, ...message } = (body as { message: { token: string } }).message;
    const answer = deliver(token, message);
    return reply.code(answer.status).send(answer.body);
  });

  const iphones = fastify({ http2: true });
  iphones.post('/3/device/:token', async (request, reply) => {
    const { authorization = '', 'apns-topic': topic } = request.headers;
    const proof = await jwtVerify(authorization.replace('bearer ', ''), createPublicKey(apple));
    expect([proof.protectedHeader.kid, proof.payload.iss, topic]).toEqual(['KEY', 'TEAM', 'app.vellora']);
    const answer = deliver((request.params as { token: string }).token, request.body);
    return reply.code(answer.status).send(answer.body);
  });

  const origins = [];
  for (const app of [firebase, iphones]) {
    await app.listen({ host: '127.0.0.1', port: 0 });
    afterAll(() => app.close());
    origins.push(`http://127.0.0.1:${(app.server.address() as AddressInfo).port}`);
  }
  const tokenUri = `${origins[0]}/token`;
  const account = { projectId: 'vellora', clientEmail: 'server@vellora', privateKey: google, tokenUri };
  return {
    ANDROID: firebasePush(account, origins[0]),
    IOS: applePush({ privateKey: apple, keyId: 'KEY', teamId: 'TEAM', origin: origins[1] }),
  };
}

const { log } = fastify();
const outgoing = {
  db,
  log,
  webOrigin: 'https://vellora.example',
  secret: '',
  sendLetter: async () => undefined,
};
const providers = await openProviders();
const send = () => sendDue({ ...outgoing, providers }, 'PUSH');

const [{ id: userId }] = await db.insert(users).values({ email: 'ada@example.org', name: 'Ada' }).returning();
const question = { token: 'abc', artist: 'Nina', question: 'Quanto è grande?' };
const ask = () => enqueueMail(db, { template: 'question', to: { userId }, data: question });
const phones = async () => (await db.select().from(pushDevices)).map(({ token }) => token).sort();
const reached = () => received.map(({ phone }) => phone).sort();

beforeEach(async () => {
  received.length = 0;
  answers.clear();
  await db.delete(outbox);
  await db.delete(pushDevices);
  await db.insert(pushDevices).values([
    { token: 'android', platform: 'ANDROID', userId },
    { token: 'iphone', platform: 'IOS', userId },
  ]);
});

it('sends a push notification to every phone of the user, with the path that a tap opens', async () => {
  const passed = { token: 'abc', artist: 'Nina', colleague: 'Ada '.repeat(100) };
  await enqueueMail(db, { template: 'passed', to: { userId }, data: passed });
  await send();
  const data = { path: '/app/progetti/abc' };
  const title = expect.stringMatching(/^Nina ha passato il tuo progetto.{100,200}…$/);
  const body = expect.stringMatching(/^Lavorano nello stesso studio.{100,200}…$/);
  expect(received).toHaveLength(2);
  expect(received).toContainEqual({
    phone: 'android',
    message: expect.objectContaining({ notification: { title, body }, data }),
  });
  expect(received).toContainEqual({
    phone: 'iphone',
    message: { aps: { alert: { title, body }, sound: 'default' }, ...data },
  });
});

it('puts no text that users wrote into push notifications', async () => {
  const text = 'Ho il diabete';
  const client = { firstName: 'Leo', lastInitial: 'B' };
  const work = { title: text, zoneSlugs: [], styleSlugs: [], sizeCm: 9 };
  const studio = { studioId: 'a', studio: 'Ago' };
  const mails: { [Name in TemplateName]?: TemplateData<Name> } = {
    question: { ...question, question: text },
    message: { token: 'abc', artist: 'Nina', slug: 'nina', text },
    declined: { token: 'abc', artist: 'Nina', reason: null, note: text },
    'client-message': { id: 'a', client, text },
    'client-reply': { id: 'a', client, what: 'ANSWER', text },
    'move-asked': { client, what: 'MOVE', startsAt: isoNow(), text },
    'new-request': { id: 'a', client, ...work },
    'studio-request': { ...studio, ...work },
    'studio-unassigned': { ...studio, ...work },
    'artist-assigned': { ...studio, ...work, requestId: null },
    'request-moved': { ...studio, ...work, requestId: null, colleague: 'Ada' },
    'walk-in-claim': { name: 'Leo', email: 'leo@example.org', startsAt: isoNow(), note: text },
  };
  for (const [template, data] of Object.entries(mails)) {
    await enqueueMail(db, { template: template as TemplateName, to: { userId }, data: data as never });
  }
  await send();
  expect(received).toHaveLength(2 * Object.keys(mails).length);
  expect(JSON.stringify(received)).not.toContain(text);
});

it('deletes a phone that no longer has the app, and no other', async () => {
  answers.set('android', { status: 404, body: { error: { details: [{ errorCode: 'UNREGISTERED' }] } } });
  answers.set('iphone', { status: 410, body: { reason: 'Unregistered' } });
  const others = [
    { token: 'refused', platform: 'ANDROID' as const, userId },
    { token: 'other', platform: 'IOS' as const, userId },
  ];
  await db.insert(pushDevices).values(others);
  answers.set('refused', { status: 400 });
  await ask();
  await send();
  expect([await phones(), reached()]).toEqual([['other', 'refused'], ['other']]);
  expect(
    await db
      .select()
      .from(outbox)
      .where(sql`${outbox.channel} = 'PUSH'`),
  ).toMatchObject([{ sentAt: expect.any(String) }]);
});

it('retries for an hour, and only phones that haven’t received the notification', async () => {
  const makeDue = (changes = {}) => db.update(outbox).set({ sendAfter: sql`now()`, ...changes });
  answers.set('android', { status: 503 });
  await ask();
  await send();
  await send();
  expect(reached()).toEqual(['iphone']);
  await makeDue();
  await send();
  answers.clear();
  await makeDue({ createdAt: isoNow(-HOUR + 10_000) });
  await send();
  expect(reached()).toEqual(['android', 'iphone']);

  answers.set('iphone', { status: 500 });
  await ask();
  await send();
  answers.clear();
  await makeDue({ createdAt: isoNow(-HOUR) });
  await send();
  expect(reached()).toEqual(['android', 'android', 'iphone']);
  expect(await db.$count(outbox, sql`${outbox.channel} = 'PUSH' AND ${outbox.droppedAt} IS NOT NULL`)).toBe(
    1,
  );
});
