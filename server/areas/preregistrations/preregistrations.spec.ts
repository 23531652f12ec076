import { eq } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { PreRegistration, PreRegTicket } from '../../../contract/preregistrations.ts';
import { users } from '../../database/schema/accounts.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, signUp } from '../../testing/people.ts';
import { readableAnswers } from './registrations.ts';

const { app, db } = await openTestApp();
const guest = new Browser(app);
const staff = await signUp(app);
await db.update(users).set({ isAdmin: true }).where(eq(users.id, staff.user.id));

const CONTACTS = {
  name: 'Nina Ferri',
  email: 'Nina@example.org',
  phone: '+39 (333) 123-4567',
  city: 'Bologna',
  privacy: true,
};
const register = (change: object = {}) => guest.post('/preregistrations', { ...CONTACTS, ...change });
const list = async () => (await staff.browser.get('/admin/preregistrations')).json<PreRegistration[]>();

it.each<[string, object, number]>([
  ['a phone number of five digits', { phone: '(333) 12' }, 400],
  ['letters in the phone number', { phone: '333 1234567 int 2' }, 400],
  ['no consent', { privacy: false }, 400],
  ['an invalid email address', { email: 'nina@example' }, 400],
  ['a blank name', { name: '  ' }, 400],
  ['an @ before the Instagram name', { instagram: '@nina' }, 400],
  ['an invalid source', { source: 'Fiera di Milano!' }, 200],
])('validates a registration with %s', async (_, change, status) => {
  expect((await register(change)).statusCode).toBe(status);
});

it('merges later answers into earlier ones, and deletes those that were cleared', async () => {
  const { id, token } = (await register({ source: ' Fiera-MILANO ' })).json<PreRegTicket>();
  const save = (body: object) => guest.call('PATCH', `/preregistrations/${id}`, { token, ...body });
  const stored = async () => (await list()).find((each) => each.id === id);

  await save({
    answers: { workMode: 'OWNER', channels: ['EMAIL', 'INSTAGRAM'], deposit: ['CASH'], missing: 'Pace' },
  });
  expect((await save({ answers: { workMode: '', deposit: [], books: 'OPEN' } })).statusCode).toBe(204);
  expect(await stored()).toMatchObject({
    source: 'fiera-milano',
    email: 'Nina@example.org',
    completedAt: null,
    answers: { channels: ['EMAIL', 'INSTAGRAM'], missing: 'Pace', books: 'OPEN' },
  });
  expect(Object.keys((await stored())?.answers ?? {})).toHaveLength(3);

  await save({ answers: {}, complete: true });
  const first = (await stored())?.completedAt;
  await save({ answers: {}, complete: true });
  expect([typeof first, (await stored())?.completedAt]).toEqual(['string', first]);

  expect((await save({ token: 'another', answers: { books: 'CLOSED' } })).statusCode).toBe(404);
  expect((await stored())?.answers['books']).toBe('OPEN');
});

it('sends bots a normal response, but leaves them out of the list', async () => {
  const before = (await list()).length;
  const { id, token } = (await register({ website: 'https://buy.example' })).json<PreRegTicket>();
  expect((await guest.call('PATCH', `/preregistrations/${id}`, { token, answers: {} })).statusCode).toBe(204);
  expect(await list()).toHaveLength(before);
});

it('lets only staff read the list', async () => {
  const client = await signUp(app);
  const statusFor = async (who: Browser, path = '') =>
    (await who.get(`/admin/preregistrations${path}`)).statusCode;
  expect([await statusFor(guest), await statusFor(client.browser)]).toEqual([401, 403]);
  const table = [guest, client.browser, staff.browser].map((who) => statusFor(who, '/table'));
  expect(await Promise.all(table)).toEqual([401, 403, 200]);
});

it('drops unknown questions and options, and truncates long answers', () => {
  const answers = {
    workMode: 'KING',
    teamSize: ['SOLO'],
    features: ['GUEST', 'NOTHING', 'FLASH', 'GUEST', 'STUDIO', 'WALKIN'],
    missing: `${'a'.repeat(499)}🦋`,
    colour: 'red',
    toString: 'x',
  };
  expect(readableAnswers(answers)).toEqual({
    workMode: null,
    teamSize: 'SOLO',
    features: ['GUEST', 'FLASH', 'STUDIO'],
    missing: 'a'.repeat(499),
  });
});
