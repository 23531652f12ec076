/**
 * Calls every route with ids that belong to other users. The server must refuse them, or treat them like ids that don't
 * exist. The routes come from the app itself. If you add one, its test says what else to add to this file.
 */
import { randomUUID } from 'node:crypto';
import { eq, sql } from 'drizzle-orm';
import type { PgInsertValue, PgTable } from 'drizzle-orm/pg-core';
import type { InjectOptions } from 'fastify';
import { assert, expect, it } from 'vitest';
import { Uuid } from '../contract/shared.ts';
import { ROUTE_PLUGINS } from './app.ts';
import type { RoutePlugin } from './base/services.ts';
import type { Database } from './database/connect.ts';
import { sessions } from './database/schema/accounts.ts';
import { alertRules } from './database/schema/alerts.ts';
import * as artistTables from './database/schema/artists.ts';
import * as calendarTables from './database/schema/calendar.ts';
import { projectReferences, studioRequests, threadItems } from './database/schema/projects.ts';
import { stations, studioGuests, studioPhotos } from './database/schema/studios.ts';
import { offerDate } from './submissions/proposals/gap-offers.ts';
import { openTestApp } from './testing.ts';
import { signUp } from './testing/people.ts';
import { joinStudio, newStudio } from './testing/studios.ts';
import { inDays, newArtist, newProject, newRequest, workEveryDay } from './testing/submissions.ts';

/** Paths that take ids and are open to everybody. */
const OPEN = [
  // Public pages, and what visitors can send from there.
  '/artists/:slug',
  '/artists/:slug/claim',
  '/catalog/styles/:slug/examples',
  '/flash/:id',
  '/studios/p/:slug',
  '/studios/p/:slug/requests',
  '/waitlist/:slug',
  '/walk-ins',
  '/walk-ins/:id/claim',
  '/wanted/:id',
  // The ids in the body are those of public pages.
  '/alerts',
  '/projects',
  // Only the owner has received the token.
  '/auth/devices/:token',
  '/auth/password/reset/:token',
  '/calendars/:key.ics',
  '/consents/:token',
  '/preregistrations/:id',
  // Emails link to sent projects, which open on any device.
  '/me/projects/:token/artists/:artist/accept',
  '/me/projects/:token/artists/:artist/answer',
  '/me/projects/:token/artists/:artist/change-request',
  '/me/projects/:token/artists/:artist/never-paid',
  '/me/projects/:token/artists/:artist/thread',
  '/me/projects/:token/artists/:artist/thread/messages',
  '/me/projects/:token/artists/:artist/withdraw',
];

interface Route {
  readonly method: InjectOptions['method'];
  readonly path: string;
  /** Names of the ids in the query or the body. */
  readonly fields: readonly string[];
}
const routes = new Map<string, Route>();

function idsIn(schema: unknown): string[] {
  const { properties = {} } = (schema ?? {}) as { properties?: object };
  const { pattern } = Uuid as { pattern?: string };
  const isId = (field: unknown) => JSON.stringify(field).includes(String(pattern));
  return Object.entries(properties).flatMap(([name, field]) => (isId(field) ? name : []));
}

const plugins = ROUTE_PLUGINS.map<RoutePlugin>((plugin) => async (api, services) => {
  api.addHook('onRoute', ({ method, url, schema }) => {
    if (method === 'HEAD') return;
    const path = url.replace('/api', '');
    const fields = [...idsIn(schema?.querystring), ...idsIn(schema?.body)];
    routes.set(`${String(method)} ${path}`, { method: method as Route['method'], path, fields });
  });
  await plugin(api, services);
});
const { app, db } = await openTestApp({ plugins });

/** Stores a record and returns its id. */
async function add<Table extends PgTable>(table: Table, values: PgInsertValue<Table>): Promise<string> {
  const [row] = await db.insert(table).values(values).returning();
  return (row as { id: string }).id;
}

const IMAGE = '/img/studio-sofa.webp';
const on = (day: number) => ({ startsAt: inDays(day, 12), endsAt: inDays(day, 14) });
const colleague = await newArtist(db);

/** Creates an artist, a client and a studio that own one record of each kind. */
async function newOwners() {
  const { artists, flashDesigns, portfolioItems, waitlistEntries, wantedPosts } = artistTables;
  const { calendarEntries, openSlots, unavailablePeriods, workWindows } = calendarTables;
  const { id: studioId } = await newStudio(db, { stationsEnabled: true });
  const owner = await joinStudio(app, db, studioId, 'OWNER');
  const artist = await joinStudio(app, db, studioId, 'ARTIST', { intent: 'ARTIST' });
  const client = await signUp(app);
  const [personId, userId] = [artist.user.id, client.user.id];
  await workEveryDay(db, personId);
  const [page] = await db.select().from(artists).where(eq(artists.userId, personId));
  const artistId = page.id;
  const [session] = await db.select().from(sessions).where(eq(sessions.userId, userId));
  const draft = await newProject(db, { status: 'DRAFT', sentAt: null, ownerId: userId });
  const projectId = draft.id;
  const { id: submissionId } = await newRequest(db, page, { ownerId: userId, prefTime: 'MORNING' });
  const { id: bookedId } = await newRequest(db, page, { ownerId: userId });
  const stationId = await add(stations, { studioId, name: 'Uno', position: 1 });
  const place = { studioId, stationId, submissionId: bookedId, clientUserId: userId, clientName: 'Anna' };
  const booking = await add(calendarEntries, { personId, kind: 'BOOKING', ...on(5), ...place });
  const dates = { startsOn: '2030-01-01', endsOn: '2030-01-02' };
  /** Named like the parameters in the URLs, together with the word before them. */
  const ids: Record<string, string> = {
    'alerts/:id': await add(alertRules, { userId, kind: 'ARTIST_BOOKS', target: colleague.id }),
    'appointments/:id': booking,
    'blocked/:id': await add(calendarEntries, { personId, kind: 'BLOCK', ...on(6) }),
    'bookings/:id': booking,
    'consents/:consentId': booking,
    'fit/:artist': colleague.slug,
    'flash/:id': await add(flashDesigns, { artistId, title: 'Rosa', priceCents: 9000, sizeCm: 9 }),
    'guests/:guestId': await add(studioGuests, { studioId, name: 'Lea', ...on(20) }),
    'offers/:offerId': await offerDate(db, page, submissionId, { startsAt: inDays(3, 12), durationMin: 60 }),
    'open-slots/:id': await add(openSlots, { artistId, ...on(7) }),
    'photos/:photoId': await add(studioPhotos, { studioId, url: IMAGE, position: 1 }),
    'portfolio/:id': await add(portfolioItems, { artistId, imageUrl: IMAGE }),
    'projects/:token': draft.publicToken,
    'references/:id': await add(projectReferences, { projectId, url: IMAGE, kind: 'REFERENCE' }),
    'requests/:id': submissionId,
    'requests/:requestId': await add(studioRequests, { studioId, projectId, source: 'STUDIO' }),
    'sessions/:id': session.id,
    'stations/:stationId': stationId,
    'studios/:studioId': studioId,
    'team/:memberId': artist.id,
    'unavailable/:id': await add(unavailablePeriods, { personId, ...dates }),
    'waitlist/:id': await add(waitlistEntries, { artistId, name: 'Ida', email: 'ida@example.org' }),
    'wanted/:id': await add(wantedPosts, { artistId, title: 'Lupo', sizeMinCm: 5, sizeMaxCm: 9 }),
    'windows/:id': await add(workWindows, { artistId, kind: 'CONVENTION', title: 'Milano', ...on(8) }),
    booked: bookedId,
    message: await add(threadItems, { submissionId, kind: 'TEXT', side: 'CLIENT', text: 'Ciao' }),
  };
  return { ids, artist: artist.browser, client: client.browser, studio: owner.browser };
}

/** Queries and bodies, for routes that need one or that take ids in it. */
function inputsWith(ids: Record<string, string>): Record<string, object> {
  const member = { memberId: ids['team/:memberId'] };
  const station = { stationId: ids['stations/:stationId'] };
  const request = { submissionId: ids['requests/:id'] };
  const requests = { submissionIds: [ids['requests/:id']] };
  const session = { startsAt: inDays(9, 12), durationMin: 60 };
  const booking = { ...session, clientName: 'Marta', status: 'CONFIRMED' };
  const guest = { name: 'Lea', city: null, works: [], slotsTotal: null, ...on(30) };
  const proposal = { priceCents: 9000, estimatedHours: 1, sessions: 1, slots: [session] };
  const refusal = { reason: 'STYLE', suggestAlternatives: false };
  return {
    'GET /studio/calendar/times': { ...request, durationMin: 60 },
    'GET /studio/colleagues': request,
    'GET /studio/requests/:id/thread': { before: ids['message'] },
    'GET /studios/:studioId/calendar': { ...member, view: 'week', from: '2026-05-04' },
    'PATCH /alerts/:id': { active: false },
    'PATCH /projects/:token': { sourceFlashId: null, sourceWantedId: null },
    'PATCH /studios/:studioId/consents/:consentId': { isMinor: true },
    'PATCH /studios/:studioId/guests/:guestId': station,
    'POST /projects/:token/references': { url: IMAGE, name: '', kind: 'REFERENCE' },
    'POST /projects/:token/send': { artistIds: [colleague.id] },
    'POST /studio/calendar/bookings': { ...booking, submissionId: ids['booked'] },
    'POST /studio/calendar/bookings/:id/reschedule': { ...session, notify: false },
    'POST /studio/calendar/bookings/:id/status': { status: 'CANCELLED' },
    'POST /studio/open-slots/:id/close': { status: 'FILLED' },
    'POST /studio/open-slots/:id/offer': { ...requests, waitlistIds: [ids['waitlist/:id']] },
    'POST /studio/requests/:id/ask': { question: 'Dove?', preset: 'CLARIFY' },
    'POST /studio/requests/:id/decline': refusal,
    'POST /studio/requests/:id/deposit': { received: true },
    'POST /studio/requests/:id/offers': session,
    'POST /studio/requests/:id/pass': { toArtistId: colleague.id },
    'POST /studio/requests/:id/proposal': proposal,
    'POST /studio/requests/:id/thread/messages': { text: 'Ciao', clientMessageId: randomUUID() },
    'POST /studio/requests/decline-many': { ...requests, ...refusal },
    'POST /studio/requests/remove-many': requests,
    'POST /studio/requests/reopen-many': requests,
    'POST /studio/requests/restore-many': requests,
    'POST /studio/work/flash/:id/status': { status: 'ARCHIVED' },
    'POST /studios/:studioId/calendar/bookings': { ...booking, ...member, ...station },
    'POST /studios/:studioId/calendar/bookings/check': { ...session, ...member, ...station },
    'POST /studios/:studioId/guests': { ...guest, ...station },
    'POST /studios/:studioId/photos': { url: IMAGE },
    'POST /studios/:studioId/requests/:requestId/archive': { from: null },
    'POST /studios/:studioId/requests/:requestId/assign': { ...member, from: null },
    'POST /studios/:studioId/stations': { name: 'Due' },
    'POST /studios/:studioId/team': { name: 'Nina', email: 'nina@example.org', role: 'ARTIST' },
    'PUT /studio/calendar/bookings/:id/notes': { notes: 'Ciao' },
    'PUT /studios/:studioId/hours': { rules: [] },
  };
}

const mine = await newOwners();
const theirs = await newOwners();
const inputs = inputsWith(mine.ids);

/** Returns the names of all tables, each with its number of rows and the sum of the transactions that wrote them. */
async function readTables(tx: Database): Promise<string[]> {
  const { rows } = await tx.execute<{ state: string }>(sql`
    SELECT relname || ' ' || query_to_xml(
      format('SELECT count(*), sum(xmin::text::bigint) FROM %I', relname), false, false, ''
    )::text AS state FROM pg_stat_user_tables`);
  return rows.map(({ state }) => state);
}

/** Names of the tables that the current request has changed. */
let changed: string[] = [];

// Undo all transactions from now on, because the next routes need the same records.
const { transaction } = db;
db.transaction = async (work) => {
  const undo = new Error();
  let result: unknown;
  const undone = transaction(async (tx) => {
    const before = await readTables(tx);
    result = await work(tx);
    const after = await readTables(tx);
    changed.push(...after.filter((table) => !before.includes(table)).map((table) => table.split(' ')[0]));
    throw undo;
  });
  await undone.catch((error) => {
    if (error !== undo) throw error;
  });
  return result as never;
};

const ID_OR_TIME = /[\da-f-]{36}|[\d-]{10}T[\d:.]{12}Z/g;

async function send(request: InjectOptions) {
  changed = [];
  // With this header, the whole request is one transaction.
  const headers = { 'idempotency-key': randomUUID() };
  const { statusCode, body } = await app.inject({ ...request, headers });
  return { statusCode, body: body.replace(ID_OR_TIME, ''), changed };
}

const forStaff = [...routes].filter(([, { path }]) => path.startsWith('/admin/'));
const forOwners = [...routes].filter(
  ([, { path, fields }]) =>
    (path.includes('/:') || fields.length) && !OPEN.includes(path) && !path.startsWith('/admin/'),
);

it.each(forOwners)('%s refuses ids of other users', async (name, { method, path, fields }) => {
  const orOpen = `If anybody may use this id, add '${path}' to \`OPEN\` instead.`;
  const input = inputs[name] ?? {};
  for (const field of fields) {
    assert(field in input, `Add \`${field}\` to '${name}' in \`inputsWith\`. ${orOpen}`);
  }
  const url = path.replace(/([^/]+)\/:\w+/g, (parameter, word) => {
    assert(parameter in mine.ids, `Add a record for '${parameter}' to \`ids\` in \`newOwners\`. ${orOpen}`);
    return `${word}/${mine.ids[parameter]}`;
  });
  const request = JSON.stringify({ url: `/api${url}`, [method === 'GET' ? 'query' : 'payload']: input });
  const pairs = new Map(Object.keys(mine.ids).map((key) => [mine.ids[key], theirs.ids[key]]));
  const used = [...pairs].filter(([own, foreign]) => own !== foreign && request.includes(own));
  assert(used.length, `Use an id from \`ids\` for '${name}' in \`inputsWith\`. ${orOpen}`);

  const { cookies } = path.startsWith('/studio/')
    ? mine.artist
    : path.startsWith('/studios/')
      ? mine.studio
      : mine.client;
  const sendJson = (json: string) =>
    send({ ...JSON.parse(json), method, cookies: Object.fromEntries(cookies) });
  const allowed = await sendJson(request);
  for (const [own, foreign] of used) {
    const response = await sendJson(request.replaceAll(own, foreign));
    if (![403, 404].includes(response.statusCode)) {
      const unknown = await sendJson(request.replaceAll(own, randomUUID()));
      const marked = request.replaceAll(own, '<id>');
      expect(response, `Respond with a 404 if <id> belongs to another user: ${marked}`).toEqual(unknown);
    }
    const advice = `The owner is refused too. Correct '${name}' in \`inputsWith\`, or the record in \`newOwners\``;
    expect(allowed, `${advice}: ${allowed.body}`).not.toEqual(response);
  }
});

it.each(forStaff)('%s is only for staff', async (_name, { method, path }) => {
  expect((await mine.client.call(method, path)).statusCode).toBe(403);
});
