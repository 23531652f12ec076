import { randomUUID } from 'node:crypto';
import { and, eq, inArray } from 'drizzle-orm';
import sharp from 'sharp';
import { describe, expect, it, vi } from 'vitest';
import type { Booking } from '../../../contract/calendar.ts';
import type { AppointmentList, ProjectDetail, Reply } from '../../../contract/projects.ts';
import type {
  ArtistRequestDetail,
  ArtistToday,
  FailedRequests,
  RequestList,
  RequestTab,
} from '../../../contract/requests.ts';
import type { Thread, ThreadItem } from '../../../contract/threads.ts';
import { dateKeyToInstant, weekdayOfKey } from '../../../src/app/domain/dates/day-keys.ts';
import { DAY, HOUR, isoNow } from '../../base/clock.ts';
import { outbox } from '../../database/schema/accounts.ts';
import { artists, artistSettings, flashDesigns } from '../../database/schema/artists.ts';
import {
  calendarEntries,
  openSlotClaims,
  openSlots,
  unavailablePeriods,
  workingHours,
  workWindows,
} from '../../database/schema/calendar.ts';
import { offeredDates, submissions } from '../../database/schema/projects.ts';
import { studioGuests, studioMembers } from '../../database/schema/studios.ts';
import { propose } from '../../submissions/proposals/proposals.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, signUp } from '../../testing/people.ts';
import { newStudio } from '../../testing/studios.ts';
import { agreeOn, inDays, newRequest, stageOfRequest, workEveryDay } from '../../testing/submissions.ts';

const { app, db } = await openTestApp();

async function signUpArtist(settings: Partial<typeof artistSettings.$inferInsert> = {}) {
  const { browser, user } = await signUp(app, { name: 'Nina Ferri', intent: 'ARTIST', city: 'Milano' });
  const [artist] = await db.select().from(artists).where(eq(artists.userId, user.id));
  await db
    .update(artists)
    .set({ styleSlugs: ['fineline'] })
    .where(eq(artists.id, artist.id));
  await db
    .update(artistSettings)
    .set({ bufferMin: 30, ...settings })
    .where(eq(artistSettings.artistId, artist.id));
  await workEveryDay(db, user.id);
  return { browser, artist };
}

async function uploadPhoto(browser: Browser): Promise<string> {
  const file = await sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  const form = new FormData();
  form.set('file', new Blob([new Uint8Array(file)]), 'zona.png');
  return (await browser.call('POST', '/media/upload?kind=attachment', form)).json().url;
}

const slots = [inDays(4, 14), inDays(5, 14)].map((startsAt) => ({ startsAt, durationMin: 180 }));
const proposal = { priceCents: 35_000, estimatedHours: 3, sessions: 2 as const, slots };

describe('requests to an artist', () => {
  it('lead from the brief through a question and a proposal to an appointment', async () => {
    const { browser, artist } = await signUpArtist({ depositCents: 10_000 });
    const answers = { originCity: 'Monza', originCitySlug: 'monza', prefDays: [1, 2] };
    const { id, project } = await newRequest(db, artist, answers);
    const guest = new Browser(app);
    const own = `/me/projects/${project.publicToken}`;
    const reply = `${own}/artists/${artist.slug}`;
    const detail = async () => (await browser.get(`/studio/requests/${id}`)).json<ArtistRequestDetail>();
    const inTab = async (tab: RequestTab) => {
      const { items, counts } = (await browser.get(`/studio/requests?tab=${tab}`)).json<RequestList>();
      return { ids: items.map((item) => item.id), counts };
    };

    expect(await detail()).toMatchObject({
      state: 'NEW',
      tab: 'nuove',
      title: 'Lupo sul braccio',
      zones: ['Avambraccio sx'],
      sizeCm: 12,
      client: { firstName: 'Marta', lastInitial: 'R', city: 'Monza', distanceKm: expect.any(Number) },
      contactVisible: false,
      contact: null,
      clientPreference: { days: [1, 2], time: null },
    });
    const question = { question: 'Mi mandi una foto?', preset: 'ZONE_PHOTO' };
    expect((await browser.post(`/studio/requests/${id}/ask`, question)).json()).toMatchObject({
      state: 'INFO_REQUESTED',
      micro: 'INFO_REQUESTED',
      infoRequest: { preset: 'ZONE_PHOTO' },
    });
    expect((await guest.get(own)).json<ProjectDetail>().replies).toMatchObject([
      { state: 'INFO_REQUESTED', infoRequest: { text: 'Mi mandi una foto?' } },
    ]);

    const url = await uploadPhoto(guest);
    const foreign = await guest.post(`${reply}/answer`, {
      text: 'Eccola',
      attachmentUrls: ['https://example.org/a.png'],
    });
    expect(foreign.json().code).toBe('IMAGE_UNKNOWN');
    const answer = { text: 'Eccola', attachmentUrls: [url] };
    const answered = (await guest.post(`${reply}/answer`, answer)).json<Reply>();
    expect(answered.state).toBe('WAITING');
    expect((await guest.post(`${reply}/answer`, answer)).json()).toEqual(answered);
    expect(await detail()).toMatchObject({
      state: 'NEW',
      tab: 'nuove',
      thread: { unread: 1 },
      answer: { text: 'Eccola', attachments: [url], question: 'Mi mandi una foto?' },
    });
    expect((await browser.get('/studio/requests?tab=nuove')).json().items).toMatchObject([
      { id, thread: { unread: 1 } },
    ]);

    const unordered = await browser.post(`/studio/requests/${id}/proposal`, {
      ...proposal,
      slots: [...slots].reverse(),
    });
    expect(unordered.json().code).toBe('INVALID');
    expect((await browser.post(`/studio/requests/${id}/proposal`, proposal)).json()).toMatchObject({
      state: 'QUOTED',
      proposal: { priceCents: 35_000, estimatedHours: 3, sessions: 2, slotCount: 2, slots },
    });
    expect(await inTab('in-corso')).toEqual({
      ids: [id],
      counts: { nuove: 0, inCorso: 1, prenotate: 0, declinate: 0 },
    });
    const [{ proposal: offer }] = (await guest.get(own)).json<ProjectDetail>().replies;
    expect(offer).toMatchObject({ quoteCents: 35_000, slotCount: 2, deposit: { amountCents: 10_000 } });

    await guest.post(`${reply}/change-request`);
    expect(await detail()).toMatchObject({ changeRequestedAt: expect.any(String), thread: { unread: 2 } });

    const accept = { slotId: offer?.slots[0].id };
    const accepted = (await guest.post(`${reply}/accept`, accept)).json();
    expect(accepted).toMatchObject({
      reply: {
        state: 'DATE_CHOSEN',
        appointment: { startsAt: slots[0].startsAt, place: { city: 'Milano' } },
      },
      appointment: { deposit: { state: 'DUE', amountCents: 10_000, remainingCents: 25_000 } },
    });
    expect((await guest.post(`${reply}/accept`, accept)).json()).toEqual(accepted);
    expect((await guest.post(`${reply}/accept`, { slotId: offer?.slots[1].id })).json().code).toBe(
      'STATE_CHANGED',
    );
    expect((await inTab('in-corso')).ids).toEqual([id]);
    expect(await detail()).toMatchObject({
      state: 'ACCEPTED',
      micro: 'DATE_CHOSEN',
      chosenSlotAt: slots[0].startsAt,
      contactVisible: true,
      contact: { email: 'marta@example.org' },
    });

    const thread = (await browser.get(`/studio/requests/${id}/thread`)).json<Thread>();
    expect(thread.items.map(({ kind, mine }) => `${mine ? 'artist' : 'client'} ${kind}`)).toEqual([
      'client BRIEF_RECEIVED',
      'artist INFO_REQUESTED',
      'client TEXT',
      'client INFO_ANSWERED',
      'artist PROPOSAL_SENT',
      'client CHANGE_REQUESTED',
      'client DATE_CHOSEN',
      'client DEPOSIT_DUE',
    ]);
    expect(thread.items[2]).toMatchObject({ text: 'Eccola', attachments: [url] });
    expect((await detail()).thread.unread).toBe(0);

    const [{ id: entryId }] = await db
      .select()
      .from(calendarEntries)
      .where(eq(calendarEntries.submissionId, id));
    await browser.post(`/studio/calendar/bookings/${entryId}/status`, { status: 'CANCELLED' });
    expect(await detail()).toMatchObject({ state: 'QUOTED', contact: { email: 'marta@example.org' } });
    const cancelled = { startsAt: slots[0].startsAt, isLate: false };
    expect((await guest.get(own)).json<ProjectDetail>().replies).toMatchObject([{ cancelled }]);
    await guest.post(`${reply}/withdraw`);
    expect(await detail()).toMatchObject({ state: 'DECLINED', contact: null });
  });

  it('offer only dates that no other client has taken', async () => {
    const { browser, artist } = await signUpArtist();
    const guest = new Browser(app);
    const clients = [
      await newRequest(db, artist),
      await newRequest(db, artist),
      await newRequest(db, artist),
    ];
    for (const { id } of clients) await browser.post(`/studio/requests/${id}/proposal`, proposal);
    const pathOf = (client: number) => `/me/projects/${clients[client].project.publicToken}`;
    const offered = async (client: number) => {
      const [reply] = (await guest.get(pathOf(client))).json<ProjectDetail>().replies;
      return reply.proposal?.slots.filter(({ status }) => status === 'OFFERED') ?? [];
    };
    const choose = async (client: number) => {
      const [date] = await offered(client);
      return guest.post(`${pathOf(client)}/artists/${artist.slug}/accept`, { slotId: date.id });
    };
    expect((await choose(0)).statusCode).toBe(200);
    expect((await choose(1)).statusCode).toBe(200);
    expect(await offered(2)).toEqual([]);

    const { items } = (await browser.get('/studio/requests?tab=in-corso')).json<RequestList>();
    expect(items).toMatchObject([{ id: clients[2].id, needs: 'DATES', proposal: { priceCents: 35_000 } }]);
    const again = await browser.post(`/studio/requests/${clients[2].id}/proposal`, proposal);
    expect(again.json()).toMatchObject({ code: 'BOOKING_CONFLICT', slotIndex: 0 });

    // A date that becomes free can be chosen again, and so can the dates of a new proposal.
    const [booked] = await db
      .select({ id: calendarEntries.id })
      .from(calendarEntries)
      .where(eq(calendarEntries.submissionId, clients[0].id));
    await browser.post(`/studio/calendar/bookings/${booked.id}/status`, { status: 'CANCELLED' });
    expect(await offered(2)).toMatchObject([{ startsAt: slots[0].startsAt }]);
    const later = { startsAt: inDays(8, 14), durationMin: 180 };
    await browser.post(`/studio/requests/${clients[2].id}/proposal`, { ...proposal, slots: [later] });
    expect((await choose(2)).json().reply.appointment.startsAt).toBe(later.startsAt);
  });

  it('can’t be opened or changed by other artists or clients', async () => {
    const [{ browser, artist }, other] = [await signUpArtist(), await signUpArtist()];
    const { browser: client } = await signUp(app);
    const { id, project } = await newRequest(db, artist, {
      ownerId: (await client.get('/auth/me')).json().id,
    });
    const path = `/me/projects/${project.publicToken}`;
    const statuses = await Promise.all([
      other.browser.get(`/studio/requests/${id}`),
      other.browser.get(`/studio/requests/${id}/thread`),
      other.browser.post(`/studio/requests/${id}/proposal`, proposal),
      other.browser.call('DELETE', `/studio/requests/${id}?definitivo=true`),
      client.get(`/studio/requests/${id}`),
      new Browser(app).get(`/studio/requests/${id}`),
      browser.get(path),
      client.get(`${path}/artists/${other.artist.slug}/thread`),
      client.get(path),
    ]);
    expect(statuses.map(({ statusCode }) => statusCode)).toEqual([
      // Anybody with the link can open a sent project, so the artist gets 200 too.
      404, 404, 404, 404, 403, 401, 200, 404, 200,
    ]);
  });

  it('can only be removed once declined, and restored until they are deleted for good', async () => {
    const { browser, artist } = await signUpArtist();
    const { id } = await newRequest(db, artist);
    const call = async (method: 'DELETE' | 'POST', path = '', body?: object) =>
      (await browser.call(method, `/studio/requests/${id}${path}`, body)).statusCode;
    expect([await call('DELETE'), await call('DELETE', '?definitivo=true')]).toEqual([409, 409]);
    expect(await call('POST', '/decline', { reason: 'STYLE', suggestAlternatives: true })).toBe(204);
    expect([await call('DELETE'), await call('DELETE')]).toEqual([204, 204]);
    expect((await browser.get(`/studio/requests/${id}`)).statusCode).toBe(404);
    expect((await browser.get(`/studio/requests/${id}/thread`)).statusCode).toBe(200);
    expect([await call('POST', '/restore', {}), await call('POST', '/restore', {})]).toEqual([204, 204]);
    expect((await browser.get(`/studio/requests/${id}`)).statusCode).toBe(200);
    expect([await call('DELETE', '?definitivo=true'), await call('DELETE', '?definitivo=true')]).toEqual([
      204, 204,
    ]);
    expect(await db.$count(submissions, eq(submissions.id, id))).toBe(0);
  });

  it('aren’t declined if they have changed since the page was loaded', async () => {
    const { browser, artist } = await signUpArtist();
    const [still, quoted] = await Promise.all([newRequest(db, artist), newRequest(db, artist)]);
    await db.update(submissions).set({ state: 'QUOTED' }).where(eq(submissions.id, quoted.id));
    const answer = { reason: 'STYLE', suggestAlternatives: true };
    const one = await browser.post(`/studio/requests/${quoted.id}/decline`, { ...answer, from: 'NEW' });
    expect(one.json()).toMatchObject({ code: 'STATE_CHANGED' });
    const many = await browser.post('/studio/requests/decline-many', {
      ...answer,
      submissionIds: [still.id, quoted.id],
      from: { [still.id]: 'NEW', [quoted.id]: 'NEW' },
    });
    expect(many.json()).toEqual({ left: [quoted.id] });
    expect([await stageOfRequest(db, still.id), await stageOfRequest(db, quoted.id)]).toEqual([
      'DECLINED',
      'QUOTED',
    ]);
  });

  it('can be declined in bulk, even 10,000 at a time', async () => {
    const { browser } = await signUpArtist();
    const submissionIds = Array.from({ length: 10_000 }, () => randomUUID());
    const from = Object.fromEntries(submissionIds.map((id) => [id, 'INFO_REQUESTED']));
    const answer = { reason: 'BOOKS_FULL', suggestAlternatives: false };
    const many = await browser.post('/studio/requests/decline-many', { ...answer, submissionIds, from });
    // The body was accepted, but none of these requests exists.
    expect(many.json()).toMatchObject({ code: 'NOT_FOUND' });
  });

  it('can be removed, restored and reopened in bulk, except for those that can’t change', async () => {
    const { browser, artist } = await signUpArtist();
    const [open, ...closed] = await Promise.all(Array.from({ length: 4 }, () => newRequest(db, artist)));
    const [declined, withdrawn, gone] = closed.map(({ id }) => id);
    const answer = { reason: 'STYLE', suggestAlternatives: true };
    await browser.post('/studio/requests/decline-many', { submissionIds: [declined, gone], ...answer });
    await db.update(submissions).set({ state: 'WITHDRAWN' }).where(eq(submissions.id, withdrawn));
    const stranger = await newRequest(db, (await signUpArtist()).artist);
    const left = async (what: string, submissionIds: string[], more = {}) =>
      (await browser.post(`/studio/requests/${what}-many`, { submissionIds, ...more })).json<FailedRequests>()
        .left;
    const listed = async () =>
      (await browser.get('/studio/requests?tab=declinate')).json<RequestList>().items;

    const all = [open.id, declined, withdrawn, gone];
    expect(await left('remove', all)).toEqual([open.id]);
    expect(await listed()).toEqual([]);
    expect(await left('restore', [...all, stranger.id])).toEqual([stranger.id]);
    expect(await listed()).toHaveLength(3);
    expect(await left('remove', [open.id, gone, stranger.id], { definitivo: true })).toEqual([open.id]);
    expect(await left('reopen', all)).toEqual([withdrawn, gone]);
    expect(await Promise.all([...all, stranger.id].map((id) => stageOfRequest(db, id)))).toEqual([
      ...['NEW', 'NEW', 'WITHDRAWN', undefined, 'NEW'],
    ]);
  });

  it('are returned in batches by match score or closing time, or all at once', async () => {
    const { browser, artist } = await signUpArtist();
    const clients: string[] = [];
    for (const style of ['realismo', 'fineline', 'realismo', 'fineline', 'fineline']) {
      clients.push((await newRequest(db, artist, { styleSlugs: [style] })).id);
    }
    const read = async (query: string) => {
      const { items } = (await browser.get(`/studio/requests?tab=${query}`)).json<RequestList>();
      return items.map(({ id }) => clients.indexOf(id));
    };
    const cards = async (query: string) => {
      const { attention } = (await browser.get(`/studio/today${query}`)).json<ArtistToday>();
      return attention.map(({ data }) => clients.indexOf(data.submissionId ?? ''));
    };
    expect(await read('nuove')).toEqual([4, 3, 2, 1, 0]);
    expect([await read('nuove&take=2'), await read('nuove&skip=2&take=2')]).toEqual([
      [4, 3],
      [2, 1],
    ]);
    expect(await cards('')).toEqual([4, 3, 1, 2, 0]);
    expect([await cards('?take=3'), await cards('?skip=3&take=3')]).toEqual([
      [4, 3, 1],
      [2, 0],
    ]);
    for (const client of [3, 0, 4]) {
      const answer = { reason: 'STYLE', suggestAlternatives: true };
      await browser.post(`/studio/requests/${clients[client]}/decline`, answer);
    }
    expect([await read('declinate&take=1'), await read('declinate&skip=1&take=1')]).toEqual([[4], [0]]);
  });
});

describe('a conversation', () => {
  it('is returned in batches, and stores a repeated message only once', async () => {
    const { browser, artist } = await signUpArtist();
    const { id, project } = await newRequest(db, artist);
    const guest = new Browser(app);
    const path = `/me/projects/${project.publicToken}/artists/${artist.slug}`;
    const send = async (n: number) =>
      (
        await guest.post(`${path}/thread/messages`, { text: `${n}`, clientMessageId: `m${n}` })
      ).json<ThreadItem>();
    for (let n = 1; n <= 60; n++) await send(n);
    expect(await send(7)).toMatchObject({ text: '7', mine: true });

    const read = async (query = '') =>
      (await browser.get(`/studio/requests/${id}/thread${query}`)).json<Thread>();
    const newest = await read();
    const texts = ({ items }: Thread) => items.map(({ text }) => text);
    expect(texts(newest)).toEqual(Array.from({ length: 50 }, (_, index) => `${index + 11}`));
    expect(newest).toMatchObject({
      hasMore: true,
      closed: false,
      state: 'NEW',
      client: { firstName: 'Marta' },
    });
    // With this id, the sender's page recognises its own message even if the response was lost.
    expect((await guest.get(`${path}/thread`)).json<Thread>().items.at(-1)?.clientMessageId).toBe('m60');
    expect(newest.items.at(-1)?.clientMessageId).toBeUndefined();
    const older = await read(`?before=${newest.items[0].id}`);
    expect(texts(older)).toEqual([null, ...Array.from({ length: 10 }, (_, index) => `${index + 1}`)]);
    expect(older.hasMore).toBe(false);

    await guest.post(`${path}/withdraw`);
    expect((await send(61)).kind).toBeUndefined();
    expect(await send(60)).toMatchObject({ text: '60' });
    const message = { text: 'Ciao', clientMessageId: 'a' };
    const late = await browser.post(`/studio/requests/${id}/thread/messages`, message);
    expect(late.json().code).toBe('CONVERSATION_CLOSED');
    expect(await read()).toMatchObject({ closed: true, state: 'WITHDRAWN' });
  });
});

it('shows the artist what needs attention today, most urgent first', async () => {
  const { browser, artist } = await signUpArtist({
    respondsInDays: 2,
    booksOpen: false,
    booksClosedBy: 'LIMIT',
    // The planned opening is today.
    nextOpeningAt: isoNow(),
  });
  const stale = await newRequest(db, artist);
  const poor = await newRequest(db, artist, { styleSlugs: ['blackwork'] });
  const good = await newRequest(db, artist);
  await db
    .update(submissions)
    .set({ receivedAt: isoNow(-3 * DAY) })
    .where(inArray(submissions.id, [stale.id, poor.id]));
  const words = { text: 'Ci penso', clientMessageId: 'm' };
  await browser.post(`/studio/requests/${poor.id}/thread/messages`, words);
  const asked = [];
  for (const days of [1, 4]) {
    const { id } = await newRequest(db, artist);
    const change = { changeRequestedAt: isoNow(-days * DAY), receivedAt: isoNow(-9 * DAY) };
    await db
      .update(submissions)
      .set({ state: 'QUOTED', ...change })
      .where(eq(submissions.id, id));
    asked.push(id);
  }
  await db.insert(flashDesigns).values({
    artistId: artist.id,
    title: 'Rosa',
    priceCents: 0,
    sizeCm: 8,
    status: 'RESERVED',
    reservedUntil: isoNow(-DAY),
  });
  const stay = { artistId: artist.id, kind: 'GUEST_SPOT', title: 'Bologna', city: 'Bologna' } as const;
  await db.insert(workWindows).values([
    // Interrupted by the one in Bologna.
    { ...stay, city: 'Ferrara', startsAt: inDays(2, 0), endsAt: inDays(4, 23) },
    { ...stay, startsAt: inDays(3, 0), endsAt: inDays(4, 23) },
  ]);
  const slot = { artistId: artist.id, startsAt: inDays(2, 10), endsAt: inDays(2, 13) };
  const [{ openSlotId }] = await db.insert(openSlots).values(slot).returning({ openSlotId: openSlots.id });
  await db.insert(openSlotClaims).values({ openSlotId, name: 'Leo', email: 'leo@example.org' });
  const entered = { clientName: 'Leo', startsAt: inDays(3, 10), durationMin: 120, status: 'CONFIRMED' };
  expect((await browser.post('/studio/calendar/bookings', entered)).statusCode).toBe(204);
  // This client has a date with another artist.
  const elsewhere = await newRequest(db, artist);
  const { id: projectId } = elsewhere.project;
  const other = { projectId, artistId: (await signUpArtist()).artist.id, state: 'ACCEPTED' } as const;
  await db.insert(submissions).values(other);
  const receivedAt = isoNow(-9 * DAY);
  await db.update(submissions).set({ receivedAt }).where(eq(submissions.id, elsewhere.id));

  // The only date offered to this client has passed.
  const stuck = await newRequest(db, artist);
  const slots = [{ startsAt: inDays(5, 10), durationMin: 120 }];
  await propose(db, artist, stuck.id, { priceCents: 10_000, estimatedHours: 2, sessions: 1, slots });
  const passed = { startsAt: inDays(-1, 10), endsAt: inDays(-1, 12) };
  await db.update(offeredDates).set(passed).where(eq(offeredDates.submissionId, stuck.id));
  // The first two guest spots need no card: one has an open slot, and one is on a day off. The artist works at the
  // third one, although that weekday is free at home.
  await db.insert(workWindows).values([
    { ...stay, city: 'Roma', startsAt: inDays(6, 0), endsAt: inDays(6, 23) },
    { ...stay, city: 'Bari', startsAt: inDays(7, 0), endsAt: inDays(7, 23) },
    { ...stay, city: 'Lecce', startsAt: inDays(8, 0), endsAt: inDays(8, 23) },
  ]);
  await db.insert(openSlots).values({ ...slot, startsAt: inDays(6, 10), endsAt: inDays(6, 13) });
  const off = inDays(7, 12).slice(0, 10);
  await db.insert(unavailablePeriods).values({ personId: artist.userId, startsOn: off, endsOn: off });
  const isClosedThen = eq(workingHours.weekday, weekdayOfKey(inDays(8, 12).slice(0, 10)));
  await db.delete(workingHours).where(and(eq(workingHours.personId, artist.userId), isClosedThen));
  const done = { personId: artist.userId, kind: 'BOOKING', status: 'COMPLETED' } as const;
  await db.insert(calendarEntries).values({ ...done, startsAt: inDays(0, 1), endsAt: inDays(0, 2) });
  const unpaid = { ...done, status: 'PENDING', depositState: 'DUE' } as const;
  const lostIn = (days: number) => ({ depositDueAt: inDays(days, 0), depositRelease: true });
  await db.insert(calendarEntries).values([
    { ...unpaid, clientName: 'Ada', startsAt: inDays(9, 10), endsAt: inDays(9, 12) },
    {
      ...unpaid,
      depositDueAt: inDays(-1, 0),
      clientName: 'Elsa',
      startsAt: inDays(13, 10),
      endsAt: inDays(13, 12),
    },
    { ...unpaid, ...lostIn(1), clientName: 'Bea', startsAt: inDays(10, 10), endsAt: inDays(10, 12) },
    { ...unpaid, ...lostIn(2), clientName: 'Cleo', startsAt: inDays(11, 10), endsAt: inDays(11, 12) },
    { ...done, status: 'PENDING', clientName: 'Dina', startsAt: inDays(12, 10), endsAt: inDays(12, 12) },
  ]);

  const { counters, attention, keepsNoHours } = (await browser.get('/studio/today')).json<ArtistToday>();
  expect(keepsNoHours).toBe(false);
  expect(counters).toEqual({ newRequests: 4, inProgress: 3, appointmentsToday: 1 });
  expect(
    attention.map(({ kind, data }) => [
      kind,
      data.submissionId ?? data.claimCount ?? data.city ?? data.flashTitle ?? data.client?.firstName,
    ]),
  ).toEqual([
    ['REQUEST_STALE', asked[1]],
    ['REQUEST_STALE', stale.id],
    ['DATES_NEEDED', stuck.id],
    ['CHANGE_ASKED', asked[0]],
    ['DEPOSIT_DUE', 'Elsa'],
    ['DEPOSIT_DUE', 'Bea'],
    ['OPEN_SLOT_CLAIMS', 1],
    ['REQUEST_NEW', good.id],
    ['REQUEST_NEW', poor.id],
    ['REQUEST_NEW', elsewhere.id],
    ['BOOKS_AUTOCLOSED', undefined],
    ['GUEST_SPOT_EMPTY', 'Bologna'],
    ['GUEST_SPOT_EMPTY', 'Lecce'],
    ['FLASH_HOLD_EXPIRED', 'Rosa'],
    ['DEPOSIT_DUE', 'Cleo'],
    ['DEPOSIT_DUE', 'Ada'],
    ['UNCONFIRMED', 'Dina'],
  ]);
  // Ada and Elsa keep their dates until the artist decides.
  expect(attention.flatMap(({ data }) => data.lostAt ?? [])).toEqual([inDays(1, 0), inDays(2, 0)]);
});

it('shows unread conversations to the artist and to the client until they are read', async () => {
  const { browser, artist } = await signUpArtist();
  const request = await newRequest(db, artist);
  const declined = await newRequest(db, artist);
  const client = new Browser(app);
  const threadOf = ({ project }: typeof request) =>
    `/me/projects/${project.publicToken}/artists/${artist.slug}/thread`;
  const waiting = async () => (await browser.get('/studio/today')).json<ArtistToday>().conversations;
  const replies = async () =>
    (await client.get(`/me/projects/${request.project.publicToken}`)).json<ProjectDetail>().replies;

  for (const each of [request, declined]) {
    await client.post(`${threadOf(each)}/messages`, { text: 'Ci sei?', clientMessageId: 'a' });
  }
  await browser.post(`/studio/requests/${declined.id}/decline`, {
    reason: 'NO_SLOT',
    suggestAlternatives: false,
  });
  expect(await waiting()).toMatchObject([
    { submissionId: request.id, client: { firstName: 'Marta', lastInitial: 'R' }, unread: 1 },
  ]);
  await browser.get(`/studio/requests/${request.id}/thread`);
  expect(await waiting()).toEqual([]);

  const answer = { text: 'Eccomi', clientMessageId: 'b' };
  await browser.post(`/studio/requests/${request.id}/thread/messages`, answer);
  expect(await replies()).toMatchObject([{ unread: 1 }]);
  await client.get(threadOf(request));
  expect(await replies()).toMatchObject([{ unread: 0 }]);
});

it('shows a client’s wish for another date until the artist replies, and for another proposal until it is sent', async () => {
  const { browser, artist } = await signUpArtist();
  const { browser: client, user } = await signUp(app);
  const booked = await newRequest(db, artist, { ownerId: user.id });
  const quoted = await newRequest(db, artist, { ownerId: user.id });
  await agreeOn(db, artist, booked, inDays(8, 10));
  await propose(db, artist, quoted.id, proposal);
  const [{ id }] = await db.select().from(calendarEntries).where(eq(calendarEntries.submissionId, booked.id));
  const project = `/me/projects/${quoted.project.publicToken}`;
  const ask = async () => {
    await client.post(`/me/appointments/${id}/reschedule-request`, {});
    await client.post(`${project}/artists/${artist.slug}/change-request`);
  };
  /** What the artist and the client see of both requests. */
  const pending = async () => {
    const { attention } = (await browser.get('/studio/today')).json<ArtistToday>();
    const { next } = (await client.get('/me/appointments')).json<AppointmentList>();
    const [reply] = (await client.get(project)).json<ProjectDetail>().replies;
    const wishes = [next?.rescheduleRequestedAt, reply.changeRequestedAt];
    return [...attention.map(({ kind }) => kind), ...wishes.map((at) => at !== null)];
  };
  const all = ['MOVE_ASKED', 'CHANGE_ASKED', true, true];
  const none = [false, false];
  expect(await pending()).toEqual(none);
  await ask();
  expect(await pending()).toEqual(all);

  // A message answers the request for another time, but the client still waits for the new proposal.
  const words = { text: 'Purtroppo no', clientMessageId: 'm' };
  for (const request of [booked, quoted]) {
    await browser.post(`/studio/requests/${request.id}/thread/messages`, words);
  }
  expect(await pending()).toEqual(['CHANGE_ASKED', false, true]);

  await ask();
  expect(await pending()).toEqual(all);
  const slot = { startsAt: inDays(9, 10), durationMin: 120 };
  await propose(db, artist, quoted.id, { ...proposal, slots: [slot] });
  await browser.post(`/studio/calendar/bookings/${id}/reschedule`, {
    startsAt: inDays(10, 10),
    durationMin: 120,
    notify: true,
  });
  expect(await pending()).toEqual(none);
});

it('warns artists of appointments on days when they are off or in another city', async () => {
  const { browser, artist } = await signUpArtist();
  const studio = await newStudio(db, { city: 'Milano' });
  const member = {
    userId: artist.userId,
    studioId: studio.id,
    email: 'nina@example.org',
    name: 'Nina Ferri',
  };
  await db.insert(studioMembers).values({ ...member, role: 'ARTIST', status: 'ACTIVE' });
  const [ill, away] = [5, 8].map((day) => inDays(day, 10).slice(0, 10));
  const book = (clientName: string, endsAt: string, place: { studioId?: string; city?: string } = {}) => {
    const session = { clientName, personId: artist.userId, kind: 'BOOKING', ...place } as const;
    const startsAt = new Date(Date.parse(endsAt) - 2 * HOUR).toISOString();
    return db.insert(calendarEntries).values({ ...session, startsAt, endsAt });
  };
  await book('Ada', dateKeyToInstant(artist.timezone, ill).toISOString());
  await book('Bea', inDays(5, 12));
  await book('Zoe', inDays(8, 12), { studioId: studio.id });
  await book('Eva', inDays(8, 15), { city: 'Monza' });
  const named = async () =>
    (await browser.get('/studio/today'))
      .json<ArtistToday>()
      .attention.map(({ kind, data }) => [kind, data.client?.firstName]);
  expect(await named()).toEqual([]);

  await browser.post('/studio/unavailable', { startsOn: ill, endsOn: ill, note: '' });
  const there = { kind: 'GUEST_SPOT', title: 'Berlino', city: 'Berlino', venue: 'Nadel' };
  const days = { startsAt: `${away}T08:00:00.000Z`, endsAt: `${away}T18:00:00.000Z` };
  await browser.post('/studio/settings/windows', { ...there, ...days });
  const ofKind = (...names: string[]) => names.map((name) => ['CLIENT_WHILE_AWAY', name]);
  expect(await named()).toEqual(ofKind('Bea', 'Zoe', 'Eva'));

  // If the guest spot is cancelled, the client who was to come there gets an email. The artist is warned too.
  const ida = { clientName: 'Ida', clientEmail: 'ida@example.org', status: 'CONFIRMED' };
  const time = { startsAt: inDays(8, 17), durationMin: 60 };
  expect((await browser.post('/studio/calendar/bookings', { ...ida, ...time })).statusCode).toBe(204);
  expect(await named()).toEqual(ofKind('Bea', 'Zoe', 'Eva'));

  // The appointment follows her to a guest stay in the same city.
  const nadel = { name: 'Nadel', address: 'Gasse 1', city: 'Berlino', citySlug: 'berlino' };
  const { id: studioId } = await newStudio(db, nadel);
  const guest = { ...member, studioId, role: 'GUEST', status: 'ACTIVE' } as const;
  const [{ id: memberId }] = await db.insert(studioMembers).values(guest).returning();
  await db.insert(studioGuests).values({ ...days, studioId, memberId, name: 'Nina' });
  const [announced] = await db.select().from(workWindows).where(eq(workWindows.artistId, artist.id));
  await browser.call('DELETE', `/studio/settings/windows/${announced.id}`);
  expect(await named()).toEqual(ofKind('Bea', 'Zoe', 'Eva'));
  await db.delete(studioGuests).where(eq(studioGuests.memberId, memberId));
  expect(await named()).toEqual(ofKind('Bea', 'Ida'));
});

it('clears a client’s request to move an appointment once the artist keeps the date, and emails the client once', async () => {
  const { browser, artist } = await signUpArtist();
  const { browser: client, user } = await signUp(app);
  const time = { startsAt: inDays(5, 10), endsAt: inDays(5, 12) };
  const [{ id }] = await db
    .insert(calendarEntries)
    .values({ ...time, personId: artist.userId, kind: 'BOOKING', clientUserId: user.id })
    .returning();
  const wish = { text: 'Non posso, dai il posto a qualcun altro' };
  expect((await client.post(`/me/appointments/${id}/reschedule-request`, wish)).statusCode).toBe(204);
  const cards = async () => (await browser.get('/studio/today')).json<ArtistToday>().attention;
  const [{ kind, alt, data }] = await cards();
  expect([kind, alt, data.text]).toEqual(['MOVE_ASKED', 'KEEP_DATE', wish.text]);

  const path = `/studio/calendar/bookings/${data.appointmentId}/reschedule-request`;
  expect((await (await signUpArtist()).browser.call('DELETE', path)).statusCode).toBe(404);
  const words = async () =>
    (await browser.get(`/studio/calendar/bookings/${id}`)).json<Booking>().rescheduleText;
  expect(await words()).toBe(wish.text);
  expect((await browser.call('DELETE', path)).statusCode).toBe(204);
  expect((await browser.call('DELETE', path)).statusCode).toBe(204);
  const mails = and(eq(outbox.toEmail, user.email), eq(outbox.template, 'booked'));
  expect(await db.select().from(outbox).where(mails)).toMatchObject([{ data: { id, confirmed: true } }]);
  expect([await cards(), await words()]).toEqual([[], undefined]);
  const { next } = (await client.get('/me/appointments')).json<AppointmentList>();
  expect(next).toMatchObject({ startsAt: time.startsAt, rescheduleRequestedAt: null });
});

it('suggests free times that are long enough for the session', async () => {
  const { browser, artist } = await signUpArtist();
  const { id } = await newRequest(db, artist, { prefTime: 'AFTERNOON' });
  const times = async (query: string) => (await browser.get(`/studio/calendar/times?${query}`)).json();
  expect(await times('durationMin=12000')).toEqual([]);
  const windows = await times(`durationMin=240&take=3&submissionId=${id}`);
  expect(windows).toHaveLength(3);
  expect(windows[2]).toMatchObject({ freeMinutes: 420, preferred: true, matchesClientPreference: true });
});

it('changes only the artist’s own requests in bulk, in a single transaction', async () => {
  const { browser, artist } = await signUpArtist();
  const { id } = await newRequest(db, artist);
  await browser.post(`/studio/requests/${id}/decline`, { reason: 'STYLE', suggestAlternatives: false });
  const foreign = (await newRequest(db, (await signUpArtist()).artist)).id;
  const invented = Array.from({ length: 20 }, () => crypto.randomUUID());
  const submissionIds = [foreign, ...invented, id];
  for (const [move, left] of [
    ['reopen-many', [foreign, ...invented]],
    ['remove-many', [id]],
  ] as const) {
    const begun = vi.spyOn(db, 'transaction');
    const answer = await browser.post(`/studio/requests/${move}`, { submissionIds, definitivo: true });
    expect(answer.json<FailedRequests>().left).toEqual(left);
    expect(begun).toHaveBeenCalledTimes(1);
    begun.mockRestore();
  }
  expect(await stageOfRequest(db, id)).toBe('NEW');
});
