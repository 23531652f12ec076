import { randomUUID } from 'node:crypto';
import type { InjectOptions } from 'fastify';
import { expect, it } from 'vitest';
import { openTestApp } from '../../testing.ts';
import { Browser, signUp } from '../../testing/people.ts';
import { joinStudio, newStudio } from '../../testing/studios.ts';

const { app, db } = await openTestApp();
const studio = await newStudio(db);

const ROLES = ['OWNER', 'MANAGER', 'RECEPTION', 'ARTIST', 'GUEST'] as const;
const people: [string, Browser][] = [
  ['stranger', (await signUp(app)).browser],
  ['visitor', new Browser(app)],
];
for (const role of ROLES) people.push([role, (await joinStudio(app, db, studio.id, role)).browser]);

const LEADERS = ['OWNER', 'MANAGER'];
const DESK = [...LEADERS, 'RECEPTION'];
const SESSION = { memberId: randomUUID(), startsAt: '2020-05-04T08:00:00.000Z', durationMin: 60 };
const ONE = `/requests/${randomUUID()}`;
const STATION = `/stations/${randomUUID()}`;
const GUEST = `/guests/${randomUUID()}`;
const FORM = `/consents/${randomUUID()}`;
const SOMEBODY = `/team/${randomUUID()}`;

/**
 * Paths below `/studios/:studioId`, with the roles that may call them. An allowed call may still return 404,
 * because the ids are random.
 */
it.each<[InjectOptions['method'], string, readonly string[], object?]>([
  ['GET', '', ROLES],
  ['GET', '/overview', ROLES],
  ['PUT', '/preferences', ['OWNER']],
  ['PATCH', '', ['OWNER']],
  ['GET', '/photos', ['OWNER']],
  ['POST', '/photos', ['OWNER'], { url: '/img/studio-sofa.webp' }],
  ['DELETE', `/photos/${randomUUID()}`, ['OWNER']],
  ['GET', '/hours', ROLES],
  ['GET', '/hours/outside', ['OWNER']],
  ['PUT', '/hours', ['OWNER'], { rules: [] }],
  ['GET', '/team', LEADERS],
  ['POST', '/team', LEADERS],
  ['GET', '/stations', LEADERS],
  ['POST', '/stations', LEADERS],
  ['PATCH', STATION, LEADERS],
  ['DELETE', STATION, LEADERS],
  ['GET', '/guests', LEADERS],
  ['POST', '/guests', LEADERS],
  ['PATCH', GUEST, LEADERS],
  ['DELETE', GUEST, LEADERS],
  ['GET', SOMEBODY, LEADERS],
  ['PATCH', SOMEBODY, LEADERS],
  ['DELETE', SOMEBODY, ROLES],
  ['GET', '/requests', [...DESK, 'ARTIST']],
  ['GET', '/requests/counts', [...DESK, 'ARTIST']],
  ['GET', ONE, [...DESK, 'ARTIST']],
  ['POST', `${ONE}/assign`, DESK, { memberId: randomUUID() }],
  ['POST', `${ONE}/archive`, [...DESK, 'ARTIST']],
  ['POST', `${ONE}/reopen`, [...DESK, 'ARTIST']],
  ['GET', '/counter', [...DESK, 'ARTIST']],
  ['GET', '/clients?q=an', ROLES],
  ['GET', '/consents', DESK],
  ['GET', FORM, DESK],
  ['PATCH', FORM, DESK, { isMinor: true }],
  ['GET', `${FORM}/print`, DESK],
  ['GET', `${FORM}/fill-link`, DESK],
  ['POST', `${FORM}/send`, DESK],
  ['POST', `${FORM}/signed`, DESK],
  ['GET', '/calendar?view=week&from=2026-05-04', ROLES],
  // Guests can only book for themselves.
  ['POST', '/calendar/bookings/check', [...DESK, 'ARTIST'], SESSION],
  [
    'POST',
    '/calendar/bookings',
    [...DESK, 'ARTIST'],
    { ...SESSION, stationId: null, clientName: 'Marta', status: 'CONFIRMED' },
  ],
])('%s %s is allowed only for %s', async (method, path, allowed, body = {}) => {
  for (const [who, browser] of people) {
    const payload = method === 'GET' ? undefined : body;
    const { statusCode } = await browser.call(method, `/studios/${studio.id}${path}`, payload);
    const refused = { visitor: 401, stranger: 404 }[who] ?? 403;
    if (allowed.includes(who)) expect([401, 403], who).not.toContain(statusCode);
    else expect(statusCode, who).toBe(refused);
  }
});
