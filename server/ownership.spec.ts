/**
 * Calls each route with ids of records that belong to somebody else. The routes come from the app itself, so this
 * includes new ones. The test of a new route fails until the records and inputs below contain what the route needs.
 */
import { randomUUID } from 'node:crypto';
import { eq, sql } from 'drizzle-orm';
import type { PgInsertValue, PgTable } from 'drizzle-orm/pg-core';
import type { InjectOptions } from 'fastify';
import { expect, it } from 'vitest';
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
async function newWorld() {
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
  // Requests update this time once a minute, unless it is in the future.
  const lastUsedAt = inDays(1, 12);
  const [session] = await db
    .update(sessions)
    .set({ lastUsedAt })
    .where(eq(sessions.userId, userId))
    .returning();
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

const mine = await newWorld();
const theirs = await newWorld();
const inputs = inputsWith(mine.ids);

/** Returns each table's number of rows, and which transactions have written them. */
async function readTables(tx: Database): Promise<Map<string, string>> {
  const { rows } = await tx.execute<{ name: string; state: string }>(sql`
    SELECT relname AS name, query_to_xml(
      format('SELECT count(*), sum(xmin::text::bigint) FROM %I', relname), false, false, ''
    )::text AS state FROM pg_stat_user_tables WHERE relname <> 'answers'`);
  return new Map(rows.map(({ name, state }) => [name, state]));
}
let stored = await readTables(db);
const changesIn = (tables: typeof stored) =>
  [...tables.keys()].filter((name) => tables.get(name) !== stored.get(name));

const ID_OR_TIME = /[\da-f-]{36}|[\d-]{10}T[\d:.]{12}Z/g;

/** Returns the response, without ids and times, and the names of the tables that have changed. */
async function send(request: InjectOptions) {
  const { statusCode, body } = await app.inject(request);
  const tables = await readTables(db);
  const changed = changesIn(tables);
  stored = tables;
  return { statusCode, body: body.replace(ID_OR_TIME, ''), changed };
}

/** Like `send`, but undoes the changes, because the next routes need the same records. */
async function rehearse(request: InjectOptions) {
  const { transaction } = db;
  const undo = new Error();
  let changed: string[] = [];
  db.transaction = async (work) => {
    let result: unknown;
    const undone = transaction(async (tx) => {
      result = await work(tx);
      changed = changesIn(await readTables(tx));
      throw undo;
    });
    await undone.catch((error) => {
      if (error !== undo) throw error;
    });
    return result as never;
  };
  // With this header, the whole request is one transaction.
  const headers = { 'idempotency-key': randomUUID() };
  const answer = await send({ ...request, headers }).finally(() => (db.transaction = transaction));
  return { ...answer, changed };
}

const forStaff = [...routes].filter(([, { path }]) => path.startsWith('/admin/'));
const forOwners = [...routes].filter(
  ([, { path, fields }]) =>
    (path.includes('/:') || fields.length) && !OPEN.includes(path) && !path.startsWith('/admin/'),
);

it.each(forOwners)('%s is only for the owner', async (name, { method, path, fields }) => {
  const input = inputs[name] ?? {};
  for (const field of fields) expect(input, 'Add this id to the route in `inputsWith`').toHaveProperty(field);
  const url = path.replace(/([^/]+)\/:\w+/g, (parameter, word) => {
    expect(mine.ids, 'Add such a record to `newWorld`').toHaveProperty([parameter]);
    return `${word}/${mine.ids[parameter]}`;
  });
  const call = JSON.stringify({ url: `/api${url}`, [method === 'GET' ? 'query' : 'payload']: input });
  const { cookies } = path.startsWith('/studio/')
    ? mine.artist
    : path.startsWith('/studios/')
      ? mine.studio
      : mine.client;
  const requestOf = (text: string) => ({ method, cookies: Object.fromEntries(cookies), ...JSON.parse(text) });

  const allowed = await rehearse(requestOf(call));
  const pairs = new Map(Object.entries(mine.ids).map(([key, id]) => [id, theirs.ids[key]]));
  const used = [...pairs].filter(([own, foreign]) => own !== foreign && call.includes(own));
  expect(used, 'Add an id that has an owner, or add the route to `OPEN`').not.toEqual([]);
  for (const [own, foreign] of used) {
    const stolen = call.replaceAll(own, foreign);
    const answer = await send(requestOf(stolen));
    // Some routes ignore unknown ids, for example to delete a record twice. They must ignore foreign ids too.
    const isRefusal = [403, 404].includes(answer.statusCode);
    const unknown = isRefusal
      ? { ...answer, changed: [] }
      : await send(requestOf(call.replaceAll(own, randomUUID())));
    expect(answer, `Accepts somebody else’s id: ${stolen}`).toEqual(unknown);
    expect(
      allowed,
      'The owner can’t call it either: correct the input in `inputsWith`, or the record in `newWorld`',
    ).not.toEqual(answer);
  }
});

it.each(forStaff)('%s is only for staff', async (_name, { method, path }) => {
  expect((await mine.client.call(method, path)).statusCode).toBe(403);
});
