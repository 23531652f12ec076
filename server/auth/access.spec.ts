import { eq } from 'drizzle-orm';
import { expect, it } from 'vitest';
import { authRoutes } from '../areas/sign-in/routes.ts';
import type { RoutePlugin } from '../base/services.ts';
import { users } from '../database/schema/accounts.ts';
import { studioMembers, studios } from '../database/schema/studios.ts';
import { openTestApp } from '../testing.ts';
import { Browser, signUp } from '../testing/people.ts';
import { allow } from './access.ts';

const doors: RoutePlugin = async (app) => {
  app.get('/anyone', { onRequest: allow.anyone }, async ({ caller }) => ({ id: caller?.id ?? null }));
  app.get('/user', { onRequest: allow.user }, async ({ user }) => ({ id: user.id }));
  app.get('/artist', { onRequest: allow.artist }, async ({ artist }) => ({ slug: artist.slug }));
  app.get('/admin', { onRequest: allow.admin }, async () => ({}));
  app.get('/:studioId/member', { onRequest: allow.member() }, async ({ member }) => ({ role: member.role }));
  app.get('/:studioId/desk', { onRequest: allow.member('team', 'requests') }, async () => ({}));
  app.get('/forgotten', async ({ user }) => ({ id: user.id }));
};
const { app, db } = await openTestApp({ plugins: [authRoutes, doors] });

const [studio] = await db.insert(studios).values({ slug: 'ago', name: 'Ago' }).returning();

async function join(role: 'GUEST' | 'ARTIST'): Promise<Browser> {
  const { browser, user } = await signUp(app);
  const { id: userId, email, name } = user;
  await db.insert(studioMembers).values({ studioId: studio.id, userId, email, name, role, status: 'ACTIVE' });
  return browser;
}
async function admin(): Promise<Browser> {
  const { browser, user } = await signUp(app);
  await db.update(users).set({ isAdmin: true }).where(eq(users.id, user.id));
  return browser;
}

const PATHS = ['anyone', 'user', 'artist', 'admin', `${studio.id}/member`, `${studio.id}/desk`, 'forgotten'];

it.each([
  ['a guest', async () => new Browser(app), [200, 401, 401, 401, 401, 401, 401]],
  ['a client', async () => (await signUp(app)).browser, [200, 200, 403, 403, 404, 404, 401]],
  [
    'an artist',
    async () => (await signUp(app, { intent: 'ARTIST' })).browser,
    [200, 200, 200, 403, 404, 404, 401],
  ],
  ['an administrator', admin, [200, 200, 403, 200, 404, 404, 401]],
  ['a studio’s artist', () => join('ARTIST'), [200, 200, 403, 403, 200, 200, 401]],
  ['a studio’s guest', () => join('GUEST'), [200, 200, 403, 403, 200, 403, 401]],
])('lets %s call only the routes they have access to', async (_who, arrive, expected) => {
  const browser = await arrive();
  const answers = await Promise.all(PATHS.map((path) => browser.get(`/${path}`)));
  expect(answers.map(({ statusCode }) => statusCode)).toEqual(expected);
});
