import { and, eq, inArray, isNull } from 'drizzle-orm';
import { expect, it, vi } from 'vitest';
import type { CalendarGaps, FreeWindow, KnownClient } from '../../../../contract/calendar.ts';
import type { ProjectDetail } from '../../../../contract/projects.ts';
import type { ArtistRequestDetail, ColleagueList } from '../../../../contract/requests.ts';
import type { StudioRequest, StudioRequestDetail } from '../../../../contract/studio-requests.ts';
import type { StudioOverview } from '../../../../contract/studios.ts';
import type { Thread } from '../../../../contract/threads.ts';
import { formatDateRange } from '../../../../src/app/domain/dates/date-ranges.ts';
import { DEFAULT_TIME_ZONE, minutesOfDay } from '../../../../src/app/domain/dates/day-keys.ts';
import { DAY, isoNow } from '../../../base/clock.ts';
import { outbox, users } from '../../../database/schema/accounts.ts';
import { artists, artistSettings } from '../../../database/schema/artists.ts';
import { calendarEntries } from '../../../database/schema/calendar.ts';
import {
  offeredDates,
  projects,
  proposals,
  studioRequests,
  submissions,
  threadItems,
} from '../../../database/schema/projects.ts';
import {
  stations,
  studioGuests,
  studioHours,
  studioMembers,
  studios,
} from '../../../database/schema/studios.ts';
import { TEMPLATES, type TemplateData } from '../../../outbox/templates.ts';
import { setAppointmentStatus } from '../../../submissions/appointments/appointments.ts';
import { releaseUnpaidDates } from '../../../submissions/appointments/deadlines.ts';
import { declineRequests } from '../../../submissions/lifecycle/declining.ts';
import { statusAtStudios } from '../../../submissions/lifecycle/studio-requests.ts';
import { withdraw } from '../../../submissions/proposals/client-responses.ts';
import { readReply, repliesOf } from '../../../submissions/views/replies.ts';
import { openTestApp } from '../../../testing.ts';
import type { Browser } from '../../../testing/people.ts';
import { joinStudio, newStudio, openEveryDay } from '../../../testing/studios.ts';
import { agreeOn, inDays, newProject, workEveryDay } from '../../../testing/submissions.ts';
import { PERMISSIONS } from '../../../workplaces/permissions.ts';
import { createArtist } from '../../artist-work/new-artist.ts';
import { postMessage } from '../../threads/threads.ts';
import { remindOfUnanswered, remindOfUnassigned } from '../reminders.ts';
import { readToday } from '../today/today.ts';
import { detachRequests } from './request-assignment.ts';
import { readUnanswered } from './waiting-requests.ts';

const { app, db } = await openTestApp();
const studio = await newStudio(db, { stationsEnabled: true });
const [, { id: guestChair }] = await db
  .insert(stations)
  .values(['Vetrina', 'Soppalco'].map((name, position) => ({ studioId: studio.id, name, position })))
  .returning();
await openEveryDay(db, studio.id);

async function artist(name: string, styleSlugs: string[]) {
  const member = await joinStudio(app, db, studio.id, 'ARTIST', { name, intent: 'ARTIST' });
  const [{ id }] = await db
    .update(artists)
    .set({ styleSlugs, published: true })
    .where(eq(artists.userId, member.user.id))
    .returning();
  await workEveryDay(db, member.user.id);
  return { ...member, artist: { id, userId: member.user.id } };
}
const desk = await joinStudio(app, db, studio.id, 'RECEPTION', { name: 'Paola Remondini' });
const nina = await artist('Nina Ferri', ['fineline']);
const bruno = await artist('Bruno Sala', ['minimal']);

async function arrive(answers: Parameters<typeof newProject>[1] = {}) {
  const project = await newProject(db, { contactPhone: '+39 333 1234567', ...answers });
  const [{ id }] = await db
    .insert(studioRequests)
    .values({ studioId: studio.id, projectId: project.id, source: 'STUDIO' })
    .returning();
  return id;
}
const at = (id = '', action = '') =>
  `/studios/${studio.id}/requests${id && `/${id}`}${action && `/${action}`}`;
const read = async (id: string, { browser }: { browser: Browser } = desk) =>
  (await browser.get(at(id))).json<StudioRequestDetail>();
const assign = async (id: string, { id: memberId }: { id: string }) =>
  (await desk.browser.post(at(id, 'assign'), { memberId })).json<StudioRequest & { code?: string }>();
/** For each email that tells a client of a refusal, whether it was dropped before sending. */
const refusals = async () => {
  const isRefusal = inArray(outbox.template, ['declined', 'returned']);
  const mails = await db.select().from(outbox).where(isRefusal).orderBy(outbox.createdAt);
  return mails.map(({ droppedAt }) => droppedAt !== null);
};
/** The email addresses that the client search finds. */
const known = async ({ browser }: { browser: Browser }) => {
  const clients = (await browser.get(`/studios/${studio.id}/clients?q=marta`)).json<KnownClient[]>();
  return clients.map(({ email }) => email);
};
/** Books the client for tomorrow, outside any request. */
const haveDate = ({ user }: { user: { id: string } }, clientEmail = 'marta@example.org') =>
  db.insert(calendarEntries).values({
    ...{ personId: user.id, kind: 'BOOKING', clientEmail },
    ...{ startsAt: isoNow(DAY), endsAt: isoNow(1.1 * DAY) },
  });
const counts = async ({ browser }: { browser: Browser }) => (await browser.get(at('counts'))).json<object>();
const statesOf = async ({ artist }: typeof nina) => {
  const rows = await db.select().from(submissions).where(eq(submissions.artistId, artist.id));
  return rows.map(({ state }) => state);
};

it('shows the desk a request without the client’s contact details, and rates the artists for it', async () => {
  const id = await arrive();
  const request = await read(id);
  expect(request).toMatchObject({
    state: 'UNASSIGNED',
    clientShort: 'Marta R.',
    clientName: 'Marta R.',
    contact: null,
    brief: { contact: null },
    source: 'STUDIO',
  });
  expect(JSON.stringify(request)).not.toMatch(/marta@|\+39/);
  expect(request.candidates.map(({ name, fit }) => [name, fit])).toEqual([
    ['Nina Ferri', 'EXCELLENT'],
    ['Bruno Sala', 'LOW'],
  ]);
  expect(request.candidates[1]).toMatchObject({
    booksStatus: 'OPEN',
    availabilityLabel: expect.stringMatching(/^\d+ slot in \p{L}+$/u),
    checks: expect.arrayContaining([{ ok: false, text: 'stile lontano dal tuo portfolio' }]),
  });
  const ofNina = eq(artistSettings.artistId, nina.artist.id);
  await db.update(artistSettings).set({ booksOpen: false }).where(ofNina);
  expect((await read(id)).candidates[0]).toMatchObject({ name: 'Nina Ferri', fit: 'LOW' });

  await db.update(artistSettings).set({ booksOpen: true, minSizeCm: 8, maxSizeCm: 40 }).where(ofNina);
  const sizeByZone = { 'schiena-alta': 30, 'polso-sx': 4 };
  const several = await arrive({ zoneSlugs: Object.keys(sizeByZone), sizeCm: 30, sizeByZone });
  expect((await read(several)).candidates[0]).toMatchObject({
    name: 'Nina Ferri',
    fit: 'LOW',
    checks: expect.arrayContaining([{ ok: false, text: '4 cm: sotto la tua misura minima' }]),
  });
  await db.update(artistSettings).set({ minSizeCm: null }).where(ofNina);
  expect(await counts(nina)).toEqual({ UNASSIGNED: 0, ASSIGNED: 0, ARCHIVED: 0 });
  expect((await nina.browser.get(at(id))).statusCode).toBe(404);
  await db.delete(projects);
});

it('assigns a request to one artist, then to another, and back', async () => {
  const id = await arrive();
  expect(await assign(id, nina)).toMatchObject({
    state: 'ASSIGNED',
    assignee: { id: nina.id, name: 'Nina Ferri' },
    submissionState: 'NEW',
    clientName: 'Marta Rossi',
  });
  expect(await read(id)).toMatchObject({
    assignedByName: 'Paola Remondini',
    contact: { email: 'marta@example.org', phone: '+39 333 1234567' },
  });
  // Unlike the desk, the artist doesn't see the contact details yet.
  expect(await read(id, nina)).toMatchObject({ contact: null, candidates: [], clientName: 'Marta R.' });
  expect([await known(desk), await known(nina)]).toEqual([['marta@example.org'], []]);
  const told = await db.select().from(outbox).where(eq(outbox.userId, nina.user.id));
  expect(new Set(told.map(({ template }) => template))).toEqual(new Set(['artist-assigned']));

  await assign(id, bruno);
  expect([await statesOf(nina), await statesOf(bruno)]).toEqual([['PASSED'], ['NEW']]);
  expect((await nina.browser.get(at(id))).statusCode).toBe(404);
  await assign(id, nina);
  expect([await statesOf(nina), await statesOf(bruno)]).toEqual([['NEW'], ['PASSED']]);

  await declineRequests(db, nina.artist, [(await read(id)).submissionId ?? ''], {
    reason: 'STYLE',
    suggestAlternatives: false,
  });
  expect(await read(id)).toMatchObject({ state: 'ASSIGNED', submissionState: 'DECLINED' });
  await assign(id, nina);
  expect(await statesOf(nina)).toEqual(['NEW']);

  await db.update(submissions).set({ state: 'ACCEPTED' }).where(eq(submissions.artistId, nina.artist.id));
  expect((await assign(id, bruno)).code).toBe('SESSION_LIVE');
  await db.delete(projects);
  await db.delete(outbox);
});

it('shows each artist of a studio, once and without an email, what the client has written to the others', async () => {
  const id = await arrive({ entryMode: 'STUDIO' });
  /** Writes to the artist who has the request, from both sides. */
  const write = async (text: string) => {
    const where = eq(submissions.id, (await read(id)).submissionId ?? '');
    for (const side of ['CLIENT', 'ARTIST'] as const) {
      await postMessage(db, where, side, { text, clientMessageId: text, attachments: [`${text}.webp`] });
    }
  };
  /** Texts and photos from the client, and how many of them the artist hasn't read. */
  const readAs = async ({ browser }: typeof nina) => {
    const own = `/studio/requests/${(await read(id)).submissionId}`;
    const { unread } = (await browser.get(own)).json<ArtistRequestDetail>().thread;
    const { items } = (await browser.get(`${own}/thread`)).json<Thread>();
    const said = items.filter(({ kind, mine }) => kind === 'TEXT' && !mine);
    return [unread, ...said.map(({ text, attachments }) => `${text} ${attachments.length}`)];
  };
  const lia = await artist('Lia Verdi', ['fineline']);
  await assign(id, lia);
  await write('Nichel');
  await assign(id, bruno);
  expect(
    await db.$count(outbox, and(eq(outbox.template, 'client-message'), eq(outbox.userId, bruno.user.id))),
  ).toBe(0);
  expect(await readAs(bruno)).toEqual([1, 'Nichel 1']);

  // Lia gets the request back, and leaves the studio.
  await write('Lattice');
  await assign(id, lia);
  expect(await readAs(lia)).toEqual([2, 'Nichel 1', 'Lattice 1']);
  await lia.browser.call('DELETE', `/studios/${studio.id}/team/${lia.id}`);
  expect((await read(id)).state).toBe('UNASSIGNED');
  await assign(id, nina);
  expect(await readAs(nina)).toEqual([2, 'Nichel 1', 'Lattice 1']);
  await db.delete(projects);
  await db.delete(outbox);
});

it('names the studio in emails from an artist whom the client didn’t write to', async () => {
  const id = await arrive();
  await assign(id, nina);
  const own = `/studio/requests/${(await read(id)).submissionId}`;
  await nina.browser.post(`${own}/ask`, { preset: 'CUSTOM', question: 'Colore o nero?' });
  const [question] = await db.select().from(outbox).where(eq(outbox.template, 'question'));
  const { subject } = TEMPLATES.question.write(question.data as TemplateData<'question'>);
  expect(subject).toBe('Nina Ferri di Ago Nero ha una domanda sul tuo progetto');

  await desk.browser.post(at(id, 'archive'));
  const [refusal] = await db.select().from(outbox).where(eq(outbox.template, 'declined'));
  expect(refusal.data).toMatchObject({ artist: 'Ago Nero', studio: null });
  await db.delete(projects);
  await db.delete(outbox);
});

it('doesn’t let an artist reopen a declined request that a colleague has now', async () => {
  const id = await arrive();
  await assign(id, nina);
  const own = `/studio/requests/${(await read(id)).submissionId}`;
  await nina.browser.post(`${own}/decline`, { reason: 'STYLE', suggestAlternatives: false });
  await assign(id, bruno);
  expect((await nina.browser.post(`${own}/reopen`)).json()).toMatchObject({ code: 'COLLEAGUE_HAS_IT' });
  expect([await statesOf(nina), await statesOf(bruno)]).toEqual([['DECLINED'], ['NEW']]);
  // The client is only told who has the request now, not that it was declined.
  const toClient = and(isNull(outbox.userId), isNull(outbox.droppedAt));
  expect((await db.select().from(outbox).where(toClient)).map(({ template }) => template)).toEqual([
    'reassigned',
  ]);
  await db.delete(projects);
  await db.delete(outbox);
});

it('returns a declined request to the desk while a colleague can take it, and reminds the desk after a day', async () => {
  const id = await arrive({ entryMode: 'STUDIO', targetStudioId: studio.id });
  await assign(id, nina);
  await db.delete(outbox);
  // A regular client is notified like any other.
  await haveDate(nina);
  const own = `/studio/requests/${(await read(id)).submissionId}`;
  const decline = ({ browser }: typeof nina, path: string) =>
    browser.post(`${path}/decline`, { reason: 'STYLE', suggestAlternatives: true });
  /** The emails that haven't been dropped, with their recipients. Clients are guests here. */
  const mails = async () =>
    (
      await db
        .select()
        .from(outbox)
        .where(and(eq(outbox.channel, 'MAIL'), isNull(outbox.droppedAt)))
    )
      .map(({ template, userId }) => [template, userId])
      .sort();
  const deskCards = async () =>
    (await desk.browser.get(`/studios/${studio.id}/overview`)).json<StudioOverview>().attention;
  const ofClient = async () => {
    const [{ publicToken }] = await db.select().from(projects);
    return (await desk.browser.get(`/me/projects/${publicToken}`)).json<ProjectDetail>().project;
  };

  await decline(nina, own);
  expect(await mails()).toEqual([
    ['returned', null],
    ['studio-declined', desk.user.id],
  ]);
  expect(await deskCards()).toMatchObject([
    { kind: 'DECLINED', data: { requestId: id, artistName: 'Nina Ferri' } },
  ]);
  expect(await ofClient()).toMatchObject({ waitsAtStudio: expect.any(String), declinedByStudio: false });
  const { candidates } = await read(id);
  expect(candidates.map(({ name }) => name)).toEqual(['Bruno Sala', 'Nina Ferri']);
  expect(candidates[1]).toMatchObject({
    fit: 'LOW',
    checks: [{ ok: false, text: 'hai declinato la richiesta: «Non è il mio stile»' }],
  });

  const ofDesk = eq(studioRequests.id, id);
  await db
    .update(studioRequests)
    .set({ unassignedSince: isoNow(-1.5 * DAY) })
    .where(ofDesk);
  for (let run = 0; run < 2; run++) await remindOfUnassigned(db);
  const reminders = await db.delete(outbox).where(eq(outbox.template, 'studio-unassigned')).returning();
  expect(reminders.map(({ channel, userId, data }) => [channel, userId, data['deskRequestId']])).toEqual([
    ['MAIL', desk.user.id, id],
    ['PUSH', desk.user.id, id],
  ]);

  await nina.browser.post(`${own}/reopen`);
  expect([await mails(), await deskCards(), (await ofClient()).waitsAtStudio]).toEqual([[], [], null]);

  // The desk closes the request instead of assigning it again. The artist can still undo her refusal.
  const declineAndClose = async () => {
    await decline(nina, own);
    await desk.browser.post(at(id, 'archive'));
    return mails();
  };
  expect(await declineAndClose()).toEqual([['declined', null]]);
  await nina.browser.post(`${own}/reopen`);
  expect(await mails()).toEqual([]);
  await declineAndClose();
  expect([await deskCards(), await ofClient()]).toMatchObject([[], { declinedByStudio: true }]);
  await desk.browser.post(at(id, 'reopen'));
  expect((await ofClient()).waitsAtStudio).not.toBeNull();

  // Nobody is left who could take the request: this guest has no artist page.
  const guest = await joinStudio(app, db, studio.id, 'GUEST', { name: 'Gina' });
  const stay = {
    studioId: studio.id,
    memberId: guest.id,
    name: 'Gina',
    startsAt: isoNow(),
    endsAt: isoNow(DAY),
  };
  await db.insert(studioGuests).values(stay);
  await db.delete(outbox);
  await assign(id, bruno);
  await decline(bruno, `/studio/requests/${(await read(id)).submissionId}`);
  expect(await mails()).toEqual(
    expect.arrayContaining([
      ['declined', null],
      ['studio-declined', desk.user.id],
    ]),
  );
  expect([await deskCards(), (await ofClient()).waitsAtStudio]).toEqual([[], null]);
  // After reopening the request, the desk looks for another artist.
  await desk.browser.post(at(id, 'reopen'));
  expect(await mails()).not.toContainEqual(['declined', null]);
  expect((await ofClient()).waitsAtStudio).not.toBeNull();
  await desk.browser.post(at(id, 'archive'));
  expect(await mails()).toContainEqual(['declined', null]);
  await db.delete(studioMembers).where(eq(studioMembers.id, guest.id));
  await db.delete(calendarEntries);
  await db.delete(projects);
  await db.delete(outbox);
});

it('shows and reminds the desk of requests whose clients have waited longer than the artist promises', async () => {
  const ids = [];
  for (let count = 0; count < 8; count++) ids.push(await arrive());
  const [oldest, other, quoted, expired, changed, promised, reopened, elsewhere] = ids;
  for (const id of ids) await assign(id, nina);
  const ownId = async (id: string) => (await read(id)).submissionId ?? '';
  const change = async (id: string, values: Partial<typeof submissions.$inferInsert>) =>
    db
      .update(submissions)
      .set(values)
      .where(eq(submissions.id, await ownId(id)));
  await change(oldest, { receivedAt: isoNow(-8 * DAY) });
  await change(other, { receivedAt: isoNow(-9 * DAY), answeredAt: isoNow(-4.3 * DAY) });
  // It's the client's turn to choose a date, or to ask for new ones.
  for (const [id, day] of [
    [quoted, 2],
    [expired, -3.4],
  ] as const) {
    await change(id, { receivedAt: isoNow(-9 * DAY), state: 'QUOTED' });
    const submissionId = await ownId(id);
    const [{ id: proposalId }] = await db.insert(proposals).values({ submissionId }).returning();
    const date = { startsAt: isoNow(day * DAY), endsAt: isoNow((day + 0.1) * DAY) };
    await db.insert(offeredDates).values({ proposalId, submissionId, ...date });
  }
  const changeRequestedAt = isoNow(-4.2 * DAY);
  await change(changed, { receivedAt: isoNow(-9 * DAY), state: 'QUOTED', changeRequestedAt });
  await change(promised, { receivedAt: isoNow(-9 * DAY) });
  const promise = { side: 'ARTIST', kind: 'TEXT', text: 'Ti rispondo domani' } as const;
  await db
    .insert(threadItems)
    .values({ ...promise, submissionId: await ownId(promised), createdAt: isoNow(-4.1 * DAY) });
  // The client has a date with another artist.
  await change(elsewhere, { receivedAt: isoNow(-9 * DAY) });
  const [{ projectId }] = await db.select().from(studioRequests).where(eq(studioRequests.id, elsewhere));
  await db.insert(submissions).values({ projectId, artistId: bruno.artist.id, state: 'ACCEPTED' });
  // Starts again as a new request.
  await change(reopened, { receivedAt: isoNow(-9 * DAY), state: 'DECLINED', closedAt: isoNow(-8 * DAY) });
  await nina.browser.post(`/studio/requests/${await ownId(reopened)}/reopen`);

  const { attention } = (await desk.browser.get(`/studios/${studio.id}/overview`)).json<StudioOverview>();
  expect(attention).toMatchObject([
    { kind: 'UNANSWERED', data: { requestId: oldest, artistName: 'Nina Ferri', days: 8 } },
  ]);
  const waiting = (await readUnanswered(db, undefined)).map(({ id }) => id);
  expect(waiting).toEqual([oldest, other, changed, promised]);
  for (let run = 0; run < 2; run++) await remindOfUnanswered(db);
  const reminders = await db.select().from(outbox).where(eq(outbox.template, 'studio-unanswered'));
  expect(reminders).toMatchObject([
    { channel: 'MAIL', userId: desk.user.id, data: { deskRequestId: oldest } },
    { channel: 'PUSH', userId: desk.user.id },
  ]);
  const [{ data }] = reminders;
  const mail = TEMPLATES['studio-unanswered'].write(data as TemplateData<'studio-unanswered'>);
  expect(mail.subject).toContain('a 4 richieste');
  expect(mail.lines.filter((line) => line.includes('in attesa da'))).toHaveLength(4);
  const ofNina = eq(artistSettings.artistId, nina.artist.id);
  await db.update(artistSettings).set({ respondsInDays: 14 }).where(ofNina);
  expect(await readUnanswered(db, undefined)).toEqual([]);
  await db.update(artistSettings).set({ respondsInDays: 3 }).where(ofNina);
  await db.delete(calendarEntries);
  await db.delete(projects);
  await db.delete(outbox);
});

it('doesn’t let an artist take back a request that the desk has given to a colleague', async () => {
  const id = await arrive();
  await assign(id, nina);
  const own = `/studio/requests/${(await read(id)).submissionId}`;
  await assign(id, bruno);
  const passed = (await nina.browser.get(own)).json<ArtistRequestDetail>();
  expect(passed.decline).toMatchObject({ passedTo: 'Ago Nero', returned: true });
  expect((await nina.browser.post(`${own}/reopen`)).json()).toMatchObject({ code: 'COLLEAGUE_HAS_IT' });
  expect([await statesOf(nina), await statesOf(bruno)]).toEqual([['PASSED'], ['NEW']]);
  const mails = await db
    .select()
    .from(outbox)
    .where(eq(outbox.channel, 'MAIL'))
    .orderBy(outbox.template, outbox.createdAt);
  expect(mails.map(({ template, userId }) => [template, userId])).toEqual([
    ['artist-assigned', nina.user.id],
    ['artist-assigned', bruno.user.id],
    ['reassigned', null],
    ['request-moved', nina.user.id],
  ]);

  // Artists can take back a request that they have passed on themselves.
  const carla = await artist('Carla Neri', []);
  await assign(id, nina);
  await nina.browser.post(`${own}/pass`, { toArtistId: carla.artist.id });
  const { decline } = (await nina.browser.get(own)).json<ArtistRequestDetail>();
  expect(decline).toMatchObject({ passedTo: 'Carla Neri', returned: false });
  expect((await nina.browser.post(`${own}/reopen`)).statusCode).toBeLessThan(300);
  expect((await read(id)).assignee?.name).toBe('Nina Ferri');
  await db.delete(studioMembers).where(eq(studioMembers.id, carla.id));
  await db.delete(projects);
  await db.delete(outbox);
});

it.each([false, true])(
  'archives a reassigned request for good when the client withdraws it, and drops the email about it (declined: %s)',
  async (isDeclined) => {
    const id = await arrive({ entryMode: 'STUDIO', targetStudioId: studio.id });
    await assign(id, nina);
    if (isDeclined) await nina.browser.post(at(id, 'archive'));
    await assign(id, bruno);
    const news = and(eq(outbox.template, 'reassigned'), isNull(outbox.droppedAt));
    expect(await db.$count(outbox, news)).toBe(1);
    await withdraw(db, eq(submissions.id, (await read(id)).submissionId ?? ''));
    expect(await db.$count(outbox, news)).toBe(0);
    expect(await read(id)).toMatchObject({ state: 'ARCHIVED', submissionState: 'WITHDRAWN' });
    expect((await desk.browser.post(at(id, 'reopen'))).json()).toMatchObject({ code: 'CLIENT_GONE' });
    await db.delete(projects);
    await db.delete(outbox);
  },
);

it('limits a studio’s request to its opening hours and team, even if the artist also works elsewhere', async () => {
  const id = await arrive();
  await assign(id, nina);
  const { submissionId } = await read(id);
  await db.update(studioHours).set({ startMin: 900 });
  const times = async () =>
    (await nina.browser.get(`/studio/calendar/times?durationMin=120&submissionId=${submissionId}`))
      .json<FreeWindow[]>()
      .map(({ startsAt }) => startsAt);
  const fitting = async () =>
    (await nina.browser.get(`/studio/calendar/gaps?from=${inDays(2, 12).slice(0, 10)}&days=1`))
      .json<CalendarGaps>()
      .gaps.map((gap) => gap.fitting);
  expect(minutesOfDay(DEFAULT_TIME_ZONE, (await times()).at(-1) ?? '')).toBe(900);
  expect(await fitting()).toEqual([0]);
  await db.update(studioHours).set({ startMin: 600 });
  expect(await fitting()).toEqual([1]);

  // A guest can only work there during the stay.
  const ofNina = eq(studioMembers.id, nina.id);
  await db.update(studioMembers).set({ role: 'GUEST' }).where(ofNina);
  const stay = { startsAt: inDays(9, 0), endsAt: inDays(9, 23) };
  await db.insert(studioGuests).values({ ...stay, studioId: studio.id, memberId: nina.id, name: 'Nina' });
  expect(await times()).toEqual([inDays(9, 10)]);
  const guestDates = async () =>
    (await read(id)).candidates.find(({ memberId }) => memberId === nina.id)?.guestDatesLabel;
  expect(await guestDates()).toBe(formatDateRange(stay.startsAt, stay.endsAt));
  await db.update(studioMembers).set({ role: 'ARTIST' }).where(ofNina);
  expect(await guestDates()).toBeUndefined();
  await db.delete(studioGuests);

  const elsewhere = await newStudio(db);
  const dora = await joinStudio(app, db, elsewhere.id, 'ARTIST', { name: 'Dora Blu', intent: 'ARTIST' });
  const { email, name } = nina.user;
  const guest = { studioId: elsewhere.id, userId: nina.user.id, email, name } as const;
  await db.insert(studioMembers).values({ ...guest, role: 'GUEST', status: 'ACTIVE' });
  const colleagues = async (query = '') =>
    (await nina.browser.get(`/studio/colleagues${query}`))
      .json<ColleagueList>()
      .items.map(({ name }) => name);
  expect(await colleagues()).toEqual(['Bruno Sala', 'Dora Blu']);
  expect(await colleagues(`?submissionId=${submissionId}`)).toEqual(['Bruno Sala']);

  const [{ id: toArtistId }] = await db.select().from(artists).where(eq(artists.userId, dora.user.id));
  const passed = await nina.browser.post(`/studio/requests/${submissionId}/pass`, { toArtistId });
  expect(passed.json()).toMatchObject({ code: 'FORBIDDEN' });
  expect((await read(id)).assignee?.name).toBe('Nina Ferri');
  await db.delete(studios).where(eq(studios.id, elsewhere.id));
  await db.delete(projects);
  await db.delete(outbox);
});

it('assigns a request only once when two desks assign it at the same time', async () => {
  const id = await arrive();
  const give = async ({ id: memberId }: { id: string }, from: string | null) =>
    (await desk.browser.post(at(id, 'assign'), { memberId, from })).statusCode;
  const answers = await Promise.all([give(nina, null), give(bruno, null)]);
  expect(answers.sort()).toEqual([200, 409]);
  const { assignee } = await read(id);
  const [holder, other] = assignee?.id === nina.id ? [nina, bruno] : [bruno, nina];
  // A retry after a lost response succeeds.
  expect([await give(holder, null), await give(other, holder.id)]).toEqual([200, 200]);
  // An outdated page, on which the request is still unassigned, can't close it either.
  const close = async (from: string | null) =>
    (await desk.browser.post(at(id, 'archive'), { from })).statusCode;
  expect([await close(null), await close(other.id), await close(null)]).toEqual([409, 204, 204]);
  await db.delete(projects);
  await db.delete(outbox);
});

it('hides the client’s contact details from an artist who has declined and deleted the request', async () => {
  const id = await arrive();
  await assign(id, nina);
  const { submissionId } = await read(id);
  await nina.browser.post(`/studio/requests/${submissionId}/decline`, {
    reason: 'STYLE',
    suggestAlternatives: false,
  });
  expect(
    (await nina.browser.call('DELETE', `/studio/requests/${submissionId}?definitivo=true`)).statusCode,
  ).toBe(204);
  expect((await read(id, nina)).contact).toBeNull();
  expect((await read(id)).submissionState).toBe('DECLINED');
  expect(await known(nina)).toEqual([]);
  await db.delete(projects);
  await db.delete(outbox);
});

it('drops the refusal email if the desk assigns a declined and deleted request to the artist again', async () => {
  const id = await arrive();
  await assign(id, nina);
  const own = `/studio/requests/${(await read(id)).submissionId}`;
  await nina.browser.post(`${own}/decline`, { reason: 'STYLE', suggestAlternatives: false });
  await nina.browser.call('DELETE', `${own}?definitivo=true`);
  expect(await refusals()).toEqual([false]);
  await assign(id, nina);
  expect([await statesOf(nina), await refusals()]).toEqual([['NEW'], [true]]);
  await db.delete(projects);
  await db.delete(outbox);
});

it('reopens a closed request in its former state, and drops the email to the client', async () => {
  const id = await arrive();
  await assign(id, nina);
  await db
    .update(submissions)
    .set({ state: 'INFO_REQUESTED' })
    .where(eq(submissions.artistId, nina.artist.id));

  expect((await desk.browser.post(at(id, 'archive'))).statusCode).toBe(204);
  expect(await read(id)).toMatchObject({
    state: 'ARCHIVED',
    archiveReason: 'Archiviata dallo studio.',
    contact: null,
  });
  expect([await statesOf(nina), await refusals()]).toEqual([['DECLINED'], [false]]);
  // The client reads that the studio declined, not the artist.
  const [{ project }] = await db
    .select({ project: projects })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId));
  const replies = (await repliesOf(db, [project.id])).get(project.id);
  const [{ data }] = await db.select().from(outbox).where(eq(outbox.template, 'declined'));
  expect([replies?.[0].decline?.studio, data]).toEqual([
    studio.name,
    expect.objectContaining({ artist: studio.name }),
  ]);
  expect((await assign(id, bruno)).code).toBe('STATE_CHANGED');

  // The artist gets an email too, and reads who has closed the request.
  const ofNina = and(eq(outbox.userId, nina.user.id), eq(outbox.channel, 'MAIL'), isNull(outbox.droppedAt));
  const newsOfNina = async () => {
    const mails = await db.select().from(outbox).where(ofNina).orderBy(outbox.createdAt);
    return mails.map(({ template }) => template);
  };
  expect(await newsOfNina()).toEqual(['artist-assigned', 'request-moved']);
  const own = `/studio/requests/${(await read(id)).submissionId}`;
  const { decline } = (await nina.browser.get(own)).json<ArtistRequestDetail>();
  expect(decline?.studio).toBe(studio.name);

  const reopened = (await nina.browser.post(at(id, 'reopen'))).json<StudioRequest>();
  expect(reopened).toMatchObject({ state: 'ASSIGNED', assignee: { id: nina.id } });
  expect([await statesOf(nina), await refusals()]).toEqual([['INFO_REQUESTED'], [true]]);
  expect(await newsOfNina()).toEqual(['artist-assigned']);

  const unassigned = await arrive();
  await desk.browser.post(at(unassigned, 'archive'));
  expect(await refusals()).toEqual([true, false]);
  await desk.browser.post(at(unassigned, 'reopen'));
  expect([(await read(unassigned)).state, await refusals()]).toEqual(['UNASSIGNED', [true, true]]);

  // Once it's too late for an undo, the artist gets the request anew, unless the desk gives it to a colleague at once.
  for (const next of [nina, bruno]) {
    await desk.browser.post(at(id, 'archive'));
    await db.delete(outbox);
    const longAgo = isoNow(-DAY);
    await db.update(studioRequests).set({ archivedAt: longAgo }).where(eq(studioRequests.id, id));
    await db.update(submissions).set({ closedAt: longAgo, receivedAt: longAgo });
    await desk.browser.post(at(id, 'reopen'));
    expect([await statesOf(nina), await newsOfNina()]).toEqual([['NEW'], ['artist-assigned']]);
    await assign(id, next);
    expect(await newsOfNina()).toEqual(next === nina ? ['artist-assigned'] : []);
  }
  await db.delete(projects);
  await db.delete(outbox);
});

it('keeps a request at the desk if its artist archives it and a colleague can take it', async () => {
  const id = await arrive();
  await assign(id, nina);
  // A second tap changes nothing.
  for (let tap = 0; tap < 2; tap++) {
    expect((await nina.browser.post(at(id, 'archive'))).statusCode).toBe(204);
    expect(await read(id)).toMatchObject({ state: 'ASSIGNED', submissionState: 'DECLINED' });
  }
  const told = await db
    .select()
    .from(outbox)
    .where(inArray(outbox.template, ['returned', 'declined']));
  expect(told.map(({ template }) => template)).toEqual(['returned']);
  // Nina’s first call only reopens what the desk has closed. The second one undoes her refusal.
  await desk.browser.post(at(id, 'archive'));
  await nina.browser.post(at(id, 'reopen'));
  expect(await read(id)).toMatchObject({ state: 'ASSIGNED', submissionState: 'DECLINED' });
  await nina.browser.post(at(id, 'reopen'));
  expect([await statesOf(nina), await refusals()]).toEqual([['NEW'], [true, true]]);

  await assign(id, bruno);
  await bruno.browser.post(at(id, 'archive'));
  await assign(id, nina);
  const answer = { reason: 'STYLE', suggestAlternatives: true };
  const own = `/studio/requests/${(await read(id)).submissionId}`;
  for (const refuse of [
    () => nina.browser.post(at(id, 'archive')),
    () => nina.browser.post(`${own}/decline`, answer),
  ]) {
    await refuse();
    // Bruno has declined too, so nobody is left.
    expect(await read(id)).toMatchObject({ state: 'ARCHIVED', submissionState: 'DECLINED' });
    await nina.browser.post(at(id, 'reopen'));
    expect(await statesOf(nina)).toEqual(['NEW']);
  }
  await db.delete(projects);
  await db.delete(outbox);
});

it('returns a reopened request to the desk if its artist has deleted it or closed the account', async () => {
  const meanwhile: ((who: Awaited<ReturnType<typeof joinStudio>>, own: string) => Promise<unknown>)[] = [
    async ({ browser }, own) => browser.call('DELETE', `${own}?definitivo=true`),
    // The account is closed, but its data hasn't been deleted yet.
    async ({ id, user }) => {
      await db.update(submissions).set({ state: 'ACCEPTED' });
      await db.delete(studioMembers).where(eq(studioMembers.id, id));
      await db.update(users).set({ closedEmail: user.email }).where(eq(users.id, user.id));
    },
  ];
  for (const change of meanwhile) {
    const id = await arrive();
    const ada = await artist('Ada Luna', []);
    await assign(id, ada);
    const own = `/studio/requests/${(await read(id)).submissionId}`;
    await desk.browser.post(at(id, 'archive'));
    await change(ada, own);
    await desk.browser.post(at(id, 'reopen'));
    expect(await read(id)).toMatchObject({ state: 'UNASSIGNED', submissionId: null });
    await db.delete(projects);
    await db.delete(studioMembers).where(eq(studioMembers.id, ada.id));
  }
  await db.delete(outbox);
});

it('archives a request once its last session is completed', async () => {
  const id = await arrive();
  await assign(id, nina);
  const { submissionId } = await read(id);
  await db.update(submissions).set({ state: 'ACCEPTED' }).where(eq(submissions.artistId, nina.artist.id));
  const session = { personId: nina.user.id, submissionId, kind: 'BOOKING', status: 'CONFIRMED' } as const;
  const sessions = await db
    .insert(calendarEntries)
    .values([
      { ...session, startsAt: isoNow(-DAY), endsAt: isoNow(-DAY / 2) },
      { ...session, startsAt: isoNow(-DAY / 4), endsAt: isoNow(DAY) },
    ])
    .returning();
  // The desk sees where a session takes place if that isn't in this studio.
  const placeOf = async (where: Partial<typeof calendarEntries.$inferInsert>) => {
    await db.update(calendarEntries).set(where);
    return (await read(id)).sessionPlace;
  };
  expect(await placeOf({ venue: 'Giglio', city: 'Firenze' })).toBe('Giglio, Firenze');
  expect(await placeOf({ studioId: studio.id })).toBeUndefined();
  const states = [];
  for (const { id: entryId } of sessions) {
    await nina.browser.post(`/studio/calendar/bookings/${entryId}/status`, { status: 'COMPLETED' });
    states.push((await read(id)).state);
  }
  expect(states).toEqual(['ASSIGNED', 'ARCHIVED']);
  await db.delete(calendarEntries);
  await db.delete(projects);
  await db.delete(outbox);
});

it('tells the desk that the artist won’t be at a session whose guest spot was cancelled', async () => {
  const id = await arrive();
  await assign(id, nina);
  const { submissionId } = await read(id);
  const time = { startsAt: isoNow(DAY), endsAt: isoNow(1.1 * DAY) };
  const session = {
    personId: nina.user.id,
    submissionId,
    kind: 'BOOKING',
    ...time,
    placeLost: true,
  } as const;
  await db.insert(calendarEntries).values(session);
  expect((await read(id)).sessionPlace).toBeNull();
  await db.delete(calendarEntries);
  await db.delete(projects);
  await db.delete(outbox);
});

it('keeps a request open until all planned sessions are done, and reopens it for a further one', async () => {
  const id = await arrive();
  await assign(id, nina);
  const { submissionId = null } = await read(id);
  const request = eq(submissions.artistId, nina.artist.id);
  await db.update(submissions).set({ state: 'ACCEPTED' }).where(request);
  await db
    .insert(proposals)
    .values({ submissionId: submissionId ?? '', sentAt: isoNow(-9 * DAY), sessions: 2 });
  const states = [];
  for (const daysAgo of [5, 1]) {
    const [{ id: entryId }] = await db
      .insert(calendarEntries)
      .values({
        ...{ personId: nina.user.id, submissionId, kind: 'BOOKING', status: 'CONFIRMED' },
        ...{ startsAt: isoNow(-daysAgo * DAY), endsAt: isoNow(-(daysAgo - 0.1) * DAY) },
      })
      .returning();
    await nina.browser.post(`/studio/calendar/bookings/${entryId}/status`, { status: 'COMPLETED' });
    states.push((await read(id)).state);
  }
  const further = { clientName: 'Marta Rossi', startsAt: isoNow(DAY), durationMin: 60, status: 'CONFIRMED' };
  await nina.browser.post('/studio/calendar/bookings', { ...further, submissionId });
  expect([...states, (await read(id)).state]).toEqual(['ASSIGNED', 'ARCHIVED', 'ASSIGNED']);
  await db.delete(calendarEntries);
  await db.delete(projects);
  await db.delete(outbox);
});

it('shows the client’s contact details to an artist without a page, who can’t reply otherwise', async () => {
  const zoe = await joinStudio(app, db, studio.id, 'ARTIST');
  // An earlier date has nothing to do with the request.
  await haveDate(zoe);
  const id = await arrive();
  const guest = await joinStudio(app, db, studio.id, 'GUEST');
  const stay = { studioId: studio.id, name: 'Luka', startsAt: isoNow(), endsAt: isoNow(DAY) };
  await db.insert(studioGuests).values({ ...stay, memberId: guest.id });
  const candidates = (await read(id)).candidates.map(({ memberId }) => memberId);
  expect([candidates.includes(zoe.id), candidates.includes(guest.id)]).toEqual([true, false]);

  expect(await assign(id, zoe)).toMatchObject({ state: 'ASSIGNED', assignee: { id: zoe.id } });
  const contact = { email: 'marta@example.org' };
  expect(await read(id, zoe)).toMatchObject({ contact, clientName: 'Marta Rossi', submissionId: null });
  expect(await known(zoe)).toEqual([contact.email]);
  const [{ projectId }] = await db.select().from(studioRequests).where(eq(studioRequests.id, id));
  const ofClient = async () => (await statusAtStudios(db, [projectId])).get(projectId)?.studioMember;
  expect(await ofClient()).toMatchObject({ hasBooked: false });
  await db.update(calendarEntries).set({ createdAt: isoNow() });
  expect(await ofClient()).toMatchObject({ hasBooked: true });
  await db.update(calendarEntries).set({ createdAt: isoNow(-DAY) });
  await zoe.browser.post(at(id, 'archive'));
  expect(await ofClient()).toBeUndefined();
  const declined = { contact: null, clientName: 'Marta R.', state: 'ASSIGNED', submissionState: 'DECLINED' };
  expect(await read(id, zoe)).toMatchObject(declined);
  // She declines only for herself. The desk declines for the whole studio.
  expect(await refusals()).toEqual([false]);
  await desk.browser.post(at(id, 'archive'));
  expect(await refusals()).toEqual([true, false]);
  const [{ data }] = await db.select().from(outbox).where(eq(outbox.template, 'declined'));
  expect(data['isPlain']).toBe(true);
  const isDeclined = async () => {
    const [project] = await db.select().from(projects);
    return (await statusAtStudios(db, [project.id])).get(project.id)?.declinedByStudio;
  };
  expect(await isDeclined()).toBe(true);

  await desk.browser.post(at(id, 'reopen'));
  await db.delete(calendarEntries);
  await haveDate(zoe);
  await zoe.browser.post(at(id, 'archive'));
  expect([await refusals(), await isDeclined()]).toEqual([[true, true], false]);

  // The desk can book an appointment with nothing but the client's name.
  const told: unknown[] = [];
  for (const clientName of ['marta rossi', 'Marta Neri']) {
    await desk.browser.post(at(id, 'reopen'));
    await db.delete(calendarEntries);
    const seat = { memberId: zoe.id, stationId: null, startsAt: inDays(1, 12), durationMin: 60 };
    const booking = { ...seat, clientName, status: 'CONFIRMED' };
    await desk.browser.post(`/studios/${studio.id}/calendar/bookings`, booking);
    expect(await db.$count(calendarEntries)).toBe(1);
    await desk.browser.post(at(id, 'archive'));
    told.push([(await refusals()).length, await isDeclined()]);
  }
  expect(told).toEqual([
    [2, false],
    [3, true],
  ]);
  await db.delete(studioGuests);
  await db.delete(projects);
  await db.delete(outbox);
});

it('adds assigned requests to the artist page that a member creates later', async () => {
  const [id, declined, agreed] = [
    await arrive(),
    await arrive(),
    await arrive({ contactEmail: 'leo@example.org' }),
  ];
  const mia = await joinStudio(app, db, studio.id, 'ARTIST', { name: 'Mia Costa' });
  for (const request of [id, declined, agreed]) await assign(request, mia);
  await mia.browser.post(at(declined, 'archive'));
  await haveDate(mia, 'leo@example.org');
  const artistId = await db.transaction((tx) => createArtist(tx, mia.user.id, { displayName: 'Mia Costa' }));
  const opened = await db.select().from(submissions).where(eq(submissions.artistId, artistId));
  expect(opened.map((submission) => submission.id)).toEqual([(await read(id)).submissionId]);
  // A request with a date stays with the member, even if the desk closes and reopens it.
  for (const action of ['archive', 'reopen']) await desk.browser.post(at(agreed, action));
  expect(await read(agreed)).toMatchObject({ state: 'ASSIGNED', assignee: { id: mia.id } });
  await db.delete(projects);
  await db.delete(outbox);
  await db.delete(studioMembers).where(eq(studioMembers.id, mia.id));
});

it('shows waiting requests in the studio’s overview, and reminds the desk after a day', async () => {
  const day = async ({ browser }: { browser: Browser }) =>
    (await browser.get(`/studios/${studio.id}/overview`)).json<StudioOverview>();
  const id = await arrive();
  await arrive();
  // Two calendar days ago, but less than 48 hours.
  const lateThen = inDays(-2, 23 + 59 / 60);
  await db
    .update(studioRequests)
    .set({ receivedAt: lateThen, unassignedSince: lateThen })
    .where(eq(studioRequests.id, id));
  // Nina’s only client has a date with Bruno.
  const { id: projectId } = await newProject(db);
  await db.insert(submissions).values([
    { projectId, artistId: nina.artist.id },
    { projectId, artistId: bruno.artist.id, state: 'ACCEPTED' },
  ]);

  const { roster, attention, space } = await day(desk);
  expect(roster).toMatchObject([
    // Without working hours of their own, members are expected whenever the studio is open.
    { name: 'Anna Neri', startMin: 600, endMin: 1200 },
    { name: 'Bruno Sala', startMin: 600, endMin: 1200 },
    { name: 'Nina Ferri', startMin: 600, endMin: 1200 },
  ]);
  expect(attention).toMatchObject([
    { kind: 'STALE_REQUEST', data: { requestId: id, days: 2, returned: false } },
    { kind: 'UNASSIGNED', data: { count: 2, suggested: true } },
  ]);
  expect(space).toMatchObject({ stationName: 'Vetrina', candidates: [], obviousRequests: 2 });
  // The time that a request was with an artist doesn't count as waiting at the desk.
  await db
    .update(studioRequests)
    .set({ receivedAt: isoNow(-9 * DAY) })
    .where(eq(studioRequests.id, id));
  const [back] = (await day(desk)).attention;
  expect(back).toMatchObject({ kind: 'STALE_REQUEST', data: { days: 2, returned: true } });
  const stay = {
    studioId: studio.id,
    name: 'Luka',
    stationId: guestChair,
    startsAt: isoNow(),
    endsAt: isoNow(8 * DAY),
  };
  await db.insert(studioGuests).values(stay);
  await db.update(stations).set({ active: false }).where(eq(stations.name, 'Vetrina'));
  expect((await day(desk)).space).toBeNull();
  expect(await day(nina)).toMatchObject({ attention: [], space: null });

  await remindOfUnassigned(db);
  await remindOfUnassigned(db);
  const reminders = await db.select().from(outbox).where(eq(outbox.template, 'studio-unassigned'));
  expect(reminders.map(({ channel, userId }) => [channel, userId])).toEqual([
    ['MAIL', desk.user.id],
    ['PUSH', desk.user.id],
  ]);
});

it('shows members’ stations in the studio’s overview only while the studio uses stations', async () => {
  const stay = { studioId: studio.id, name: 'Nina', startsAt: isoNow(-DAY), endsAt: isoNow(DAY) };
  await db.insert(studioGuests).values({ ...stay, memberId: nina.id, stationId: guestChair });
  const seatOfNina = async () => {
    const { roster } = (await desk.browser.get(`/studios/${studio.id}/overview`)).json<StudioOverview>();
    return roster.find(({ memberId }) => memberId === nina.id)?.station;
  };
  expect(await seatOfNina()).toEqual({ name: 'Soppalco' });
  await db.update(studios).set({ stationsEnabled: false }).where(eq(studios.id, studio.id));
  expect(await seatOfNina()).toBeNull();
});

it('shows local times in the studio’s overview on the day when the clocks change', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-03-29T12:00:00Z') });
  const member = {
    id: desk.id,
    studioId: studio.id,
    role: 'RECEPTION',
    permissions: PERMISSIONS.RECEPTION,
  } as const;
  const { roster } = await readToday(db, member).finally(() => vi.useRealTimers());
  expect(roster).toMatchObject([
    { name: 'Anna Neri', startMin: 600, endMin: 1200 },
    { name: 'Bruno Sala', startMin: 600, endMin: 1200 },
    { name: 'Nina Ferri', startMin: 600, endMin: 1200 },
  ]);

  await db.delete(studioHours);
  const [anna] = (await readToday(db, member)).roster;
  expect(anna).toMatchObject({ name: 'Anna Neri', startMin: null, endMin: null });
});

it('returns closed requests in batches, most recently closed first', async () => {
  const busy = await newStudio(db);
  const { browser } = await joinStudio(app, db, busy.id, 'RECEPTION');
  const sizes = [5, 6, 7, 8];
  for (const sizeCm of sizes) {
    const { id: projectId } = await newProject(db, { sizeCm });
    const archivedAt = isoNow(-sizeCm * DAY);
    await db
      .insert(studioRequests)
      .values({ studioId: busy.id, projectId, source: 'STUDIO', state: 'ARCHIVED', archivedAt });
  }
  const read = async (piece: string) =>
    (await browser.get(`/studios/${busy.id}/requests?stato=ARCHIVED${piece}`))
      .json<StudioRequest[]>()
      .map(({ sizeCm }) => sizeCm);
  expect([await read('&take=2'), await read('&skip=2&take=100'), await read('')]).toEqual([
    [5, 6],
    [7, 8],
    sizes,
  ]);
});

/** Assigns a request to this artist, whose client then books a date. The artist confirms the deposit. */
async function bookAndPay(member: typeof nina) {
  const id = await arrive({ entryMode: 'STUDIO', targetStudioId: studio.id });
  await assign(id, member);
  await db.update(artistSettings).set({ depositCents: 8000 });
  const { submissionId } = await read(id);
  if (!submissionId) return expect.fail('Nobody has the request.');
  const request = { id: submissionId, where: eq(submissions.id, submissionId) };
  await agreeOn(db, member.artist, request as Parameters<typeof agreeOn>[2], inDays(5, 10));
  const ofRequest = eq(calendarEntries.submissionId, submissionId);
  const [date] = await db.select().from(calendarEntries).where(ofRequest);
  await setAppointmentStatus(db, member.artist, date.id, 'CONFIRMED');
  const cancel = () => setAppointmentStatus(db, member.artist, date.id, 'CANCELLED');
  return { id, submissionId, ofRequest, cancel };
}

it.each([false, true])(
  'shows the desk and the next artist the deposit that the client has paid to the previous one (declined: %s)',
  async (isDeclined) => {
    const { id, cancel } = await bookAndPay(nina);
    await cancel();
    const paid = [{ artist: { displayName: 'Nina Ferri' }, amountCents: 8000, isPaid: true }];
    if (isDeclined) await nina.browser.post(at(id, 'archive'));
    expect((await read(id)).leftDeposits).toMatchObject(paid);
    await assign(id, bruno);
    const { submissionId: passed, leftDeposits } = await read(id);
    expect(leftDeposits).toMatchObject(paid);
    const path = `/studio/requests/${passed}`;
    const detail = (await bruno.browser.get(path)).json<ArtistRequestDetail>();
    expect(detail).toMatchObject({ leftDeposits: paid, deposit: null });
    // The artist still sees the deposit after keeping the request when the studio closes.
    await db.transaction((tx) => detachRequests(tx, eq(studioRequests.id, id)));
    expect((await bruno.browser.get(path)).json<ArtistRequestDetail>()).toMatchObject({ leftDeposits: paid });

    const slots = [{ startsAt: inDays(6, 10), durationMin: 120 }];
    const offer = { priceCents: 20_000, estimatedHours: 2, sessions: 1, slots, withoutDeposit: true };
    await bruno.browser.post(`${path}/proposal`, offer);
    expect((await readReply(db, passed ?? '')).proposal?.deposit).toBeNull();
  },
);

it.each([5, -1])(
  'returns a request to the desk if a former member cancels its date (days from today: %i)',
  async (day) => {
    const lia = await artist('Lia Verdi', ['fineline']);
    const { id, submissionId, ofRequest, cancel } = await bookAndPay(lia);
    await lia.browser.call('DELETE', `/studios/${studio.id}/team/${lia.id}`);
    expect(await read(id)).toMatchObject({ state: 'ASSIGNED', formerAssignee: 'Lia Verdi' });
    await db
      .update(calendarEntries)
      .set({ startsAt: inDays(day, 10), endsAt: inDays(day, 12) })
      .where(ofRequest);
    await db.delete(outbox);

    await cancel();
    const paid = { artist: { displayName: 'Lia Verdi' }, amountCents: 8000, isPaid: true };
    expect(await read(id)).toMatchObject({ state: 'UNASSIGNED', leftDeposits: [paid] });
    const mails = await db.select().from(outbox).where(eq(outbox.channel, 'MAIL')).orderBy(outbox.template);
    expect(mails.map(({ template, toEmail }) => [template, toEmail])).toEqual([
      ['cancelled', 'marta@example.org'],
      ['studio-request', desk.user.email],
    ]);
    const { lines } = TEMPLATES.cancelled.write(mails[0].data as TemplateData<'cancelled'>);
    expect(lines.slice(-2)).toEqual([
      'Hai versato una caparra di 80 €: per parlarne scrivi a Lia Verdi.',
      'Ago Nero cerca un altro artista per il tuo progetto.',
    ]);

    // What the client writes to Lia about the deposit stays between them.
    const atLia = eq(submissions.id, submissionId);
    const iban = { text: 'Il mio IBAN', clientMessageId: 'iban', attachments: [] };
    await postMessage(db, atLia, 'CLIENT', iban);
    await assign(id, nina);
    const own = `/studio/requests/${(await read(id)).submissionId}/thread`;
    const { items } = (await nina.browser.get(own)).json<Thread>();
    expect(items.map(({ kind }) => kind)).toEqual(['BRIEF_RECEIVED']);
  },
);

it.each<[string, Partial<typeof calendarEntries.$inferInsert>]>([
  ['the client didn’t come', { placeLost: false, startsAt: isoNow(-DAY), endsAt: isoNow(DAY) }],
  [
    'the deposit wasn’t paid in time',
    {
      placeLost: false,
      status: 'PENDING',
      depositState: 'DUE',
      depositDueAt: isoNow(-1),
      depositRelease: true,
    },
  ],
])('leaves a request with an artist who has left the studio if %s', async (_case, change) => {
  const lia = await artist('Lia Verdi', ['fineline']);
  const { id, ofRequest, cancel } = await bookAndPay(lia);
  await lia.browser.call('DELETE', `/studios/${studio.id}/team/${lia.id}`);
  await db.update(calendarEntries).set(change).where(ofRequest);
  await (change.depositRelease ? releaseUnpaidDates(db) : cancel());
  const [{ status }] = await db.select().from(calendarEntries).where(ofRequest);
  expect([status, (await read(id)).state]).toEqual(['CANCELLED', 'ASSIGNED']);
});
