import { setTimeout as wait } from 'node:timers/promises';
import { and, eq, isNull, sql } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { Project, ProjectDetail } from '../../../../contract/projects.ts';
import type { RequestList } from '../../../../contract/requests.ts';
import type { StudioRequest, StudioRequestDetail } from '../../../../contract/studio-requests.ts';
import type { TeamMember, TeamMemberDetail } from '../../../../contract/studio-team.ts';
import type { StudioOverview, StudioRole } from '../../../../contract/studios.ts';
import type { Thread } from '../../../../contract/threads.ts';
import { DAY, isoNow } from '../../../base/clock.ts';
import { outbox, users } from '../../../database/schema/accounts.ts';
import { artists } from '../../../database/schema/artists.ts';
import { calendarEntries } from '../../../database/schema/calendar.ts';
import { studioRequests, submissions } from '../../../database/schema/projects.ts';
import { stations, studioMembers } from '../../../database/schema/studios.ts';
import { enqueueMail } from '../../../outbox/enqueue.ts';
import { withdraw } from '../../../submissions/proposals/client-responses.ts';
import { openTestApp } from '../../../testing.ts';
import { Browser, PASSWORD } from '../../../testing/people.ts';
import { joinStudio, newStudio } from '../../../testing/studios.ts';
import { inDays, newArtist, newProject, newRequest, workEveryDay } from '../../../testing/submissions.ts';
import { PERMISSIONS } from '../../../workplaces/permissions.ts';
import { reopenRequest } from '../requests/request-assignment.ts';

const { app, db } = await openTestApp();
const studio = await newStudio(db);
const join = (role: StudioRole, person?: Parameters<typeof joinStudio>[4]) =>
  joinStudio(app, db, studio.id, role, person);
const owner = await join('OWNER');
const manager = await join('MANAGER');
type Member = typeof owner;

const at = ({ id }: Pick<Member, 'id'>) => `/studios/${studio.id}/team/${id}`;
const read = async (target: Pick<Member, 'id'>, by = owner) =>
  (await by.browser.get(at(target))).json<TeamMemberDetail>();
const change = async (by: Member, target: Pick<Member, 'id'>, body: object) => {
  const answer = await by.browser.call('PATCH', at(target), body);
  return answer.statusCode === 204 ? 'done' : answer.json<{ code: string }>().code;
};
const remove = async (by: Member, target: Pick<Member, 'id'>) => {
  const answer = await by.browser.call('DELETE', at(target));
  return answer.statusCode === 204 ? 'done' : answer.json<{ code: string }>().code;
};

it('lets owners manage everybody, and managers only the members below them', async () => {
  const artist = await join('ARTIST');
  const cases: [Member, Member, StudioRole, string][] = [
    [manager, artist, 'MANAGER', 'done'],
    [manager, artist, 'OWNER', 'FORBIDDEN'],
    [manager, manager, 'ARTIST', 'FORBIDDEN'],
    [manager, owner, 'ARTIST', 'FORBIDDEN'],
    [owner, owner, 'ARTIST', 'LAST_OWNER'],
    [owner, artist, 'OWNER', 'done'],
    [manager, artist, 'GUEST', 'FORBIDDEN'],
    [owner, artist, 'RECEPTION', 'done'],
  ];
  for (const [by, target, role, outcome] of cases) {
    expect(await change(by, target, { role }), `${role}`).toBe(outcome);
  }
  expect(await read(artist)).toMatchObject({ role: 'RECEPTION', isSelf: false, lastOwner: false });
  expect(await read(owner)).toMatchObject({ isSelf: true, lastOwner: true });

  expect(await remove(manager, owner)).toBe('FORBIDDEN');
  expect(await remove(owner, owner)).toBe('LAST_OWNER');
  expect(await remove(artist, manager)).toBe('FORBIDDEN');
  expect(await remove(artist, artist)).toBe('done');
  expect((await artist.browser.get(`/studios/${studio.id}`)).statusCode).toBe(404);
  expect(await remove(owner, artist)).toBe('done');
});

it('notifies a member whose role has changed, unless the change is corrected at once', async () => {
  const zoe = await join('MANAGER');
  const isWaiting = and(eq(outbox.userId, zoe.user.id), eq(outbox.channel, 'MAIL'), isNull(outbox.droppedAt));
  const told = async (role: StudioRole) => {
    await change(owner, zoe, { role });
    return (await db.select().from(outbox).where(isWaiting)).map(({ template, data }) => [
      template,
      data['role'],
    ]);
  };
  expect(await told('RECEPTION')).toEqual([['role-changed', 'RECEPTION']]);
  expect(await told('MANAGER')).toEqual([]);
  await remove(owner, zoe);
  await db.delete(outbox);
});

it('notifies members who are removed from the team, and the desk of those who leave', async () => {
  const [removed, leaving] = [await join('RECEPTION'), await join('RECEPTION', { name: 'Rita Sole' })];
  const desk = await join('RECEPTION');
  const { id: projectId } = await newProject(db);
  const request = { projectId, source: 'STUDIO', state: 'ASSIGNED', assigneeId: leaving.id } as const;
  await db.insert(studioRequests).values({ ...request, studioId: studio.id });
  expect([await remove(owner, removed), await remove(leaving, leaving)]).toEqual(['done', 'done']);
  const told = await db.select().from(outbox).where(eq(outbox.template, 'team-left'));
  expect([...new Set(told.map(({ userId }) => userId))]).toEqual([removed.user.id]);
  await db.delete(outbox).where(eq(outbox.template, 'team-left'));
  const left = await db.select().from(outbox).where(eq(outbox.template, 'member-left'));
  const ofRita = left.filter(({ data }) => data['member'] === 'Rita Sole' && data['hasRequests']);
  expect(new Set(ofRita.map(({ userId }) => userId))).toEqual(
    new Set([owner.user.id, manager.user.id, desk.user.id]),
  );
  await remove(owner, desk);
  await db.delete(studioRequests).where(eq(studioRequests.projectId, projectId));
});

it('keeps one owner when two owners take the role from each other at the same time', async () => {
  const other = await join('OWNER');
  const outcomes = await Promise.all([
    change(owner, other, { role: 'ARTIST' }),
    change(other, owner, { role: 'ARTIST' }),
  ]);
  expect(outcomes.toSorted()).toEqual(['FORBIDDEN', 'done']);
  const owners = await db
    .select()
    .from(studioMembers)
    .where(and(eq(studioMembers.studioId, studio.id), eq(studioMembers.role, 'OWNER')));
  expect(owners).toHaveLength(1);
  await db.update(studioMembers).set({ role: 'OWNER' }).where(eq(studioMembers.id, owner.id));
  await db.delete(studioMembers).where(eq(studioMembers.id, other.id));
});

it('saves how the earnings are split, and refuses values that can’t be chosen', async () => {
  const artist = await join('ARTIST');
  expect(await read(artist)).toMatchObject({ split: null });
  const cases: [object, string][] = [
    [{ splitKind: 'CHAIR_RENT', splitValue: 160 }, 'done'],
    [{ splitKind: 'PERCENT', splitValue: 160 }, 'INVALID'],
    [{ splitValue: 40 }, 'INVALID'],
    [{ role: 'MANAGER' }, 'done'],
  ];
  for (const [body, outcome] of cases) expect(await change(owner, artist, body)).toBe(outcome);
  expect(await read(artist)).toMatchObject({ split: { kind: 'CHAIR_RENT', value: 160 }, role: 'MANAGER' });
});

it('closes a studio when its last member confirms leaving, and lets them keep their requests', async () => {
  const { id: studioId, slug } = await newStudio(db, { name: 'Sola', city: 'Milano' });
  const vera = await joinStudio(app, db, studioId, 'OWNER', { intent: 'ARTIST', city: 'Monza' });
  const bea = await joinStudio(app, db, studioId, 'RECEPTION');
  const [artist] = await db.select().from(artists).where(eq(artists.userId, vera.user.id));
  const ofStudio = { entryMode: 'STUDIO', targetStudioId: studioId } as const;
  const waiting = await newProject(db, { ...ofStudio, contactEmail: 'waiting@example.org' });
  const held = await newRequest(db, artist, { ...ofStudio, contactEmail: 'held@example.org' });
  const { id: submissionId, project } = held;
  // She has declined this request, so the studio was looking for another artist.
  const refused = await newRequest(db, artist, { ...ofStudio, contactEmail: 'refused@example.org' });
  await db.update(submissions).set({ state: 'DECLINED', closedAt: isoNow() }).where(refused.where);
  // A former member still has this request, because the client needs another date.
  const former = await newArtist(db);
  const left = await newRequest(db, former, { ...ofStudio, contactEmail: 'left@example.org' });
  const assigned = { studioId, source: 'STUDIO', state: 'ASSIGNED' } as const;
  await db.insert(studioRequests).values([
    { studioId, projectId: waiting.id, source: 'STUDIO' },
    { ...assigned, projectId: project.id, assigneeId: vera.id, submissionId },
    {
      ...assigned,
      projectId: refused.project.id,
      assigneeId: vera.id,
      submissionId: refused.id,
      declinedAt: isoNow(),
    },
    { ...assigned, projectId: left.project.id, submissionId: left.id },
  ]);
  const path = `/studios/${studioId}/team/${vera.id}`;
  const leave = async (query = '') => {
    const answer = await vera.browser.call('DELETE', path + query);
    return answer.statusCode === 204 ? 'done' : answer.json<{ code: string }>().code;
  };
  expect(await leave('?closes=true')).toBe('LAST_OWNER');
  await bea.browser.call('DELETE', `/studios/${studioId}/team/${bea.id}`);
  expect((await vera.browser.get(path)).json()).toMatchObject({ lastOwner: true, isAlone: true });
  const email = 'greta@example.org';
  const stay = { name: 'Greta', city: null, startsAt: inDays(10, 0), endsAt: inDays(12, 23), email };
  const plan = { stationId: null, works: [], slotsTotal: null };
  await vera.browser.post(`/studios/${studioId}/guests`, { ...stay, ...plan });
  // Leaving needs a confirmation, because the member may think that a colleague stays.
  expect([await leave(), await leave('?closes=true')]).toEqual(['STATE_CHANGED', 'done']);
  const toGuest = await db.select().from(outbox).where(eq(outbox.toEmail, email));
  expect(toGuest.map(({ template }) => template).sort()).toEqual(['invitation', 'stay-changed']);

  expect((await app.inject(`/api/studios/p/${slug}`)).statusCode).toBe(404);
  expect((await vera.browser.get('/studios/mine')).json()).toMatchObject({ studios: [] });
  const own = `/studio/requests/${submissionId}`;
  expect((await vera.browser.get(own)).json()).toMatchObject({ state: 'NEW' });
  const told = await db.select().from(outbox).where(eq(outbox.template, 'declined'));
  expect(told.map(({ toEmail }) => toEmail).sort()).toEqual(['refused@example.org', 'waiting@example.org']);
  // If a request were reopened while the studio closes, its client would wait for ever.
  const [{ id: closed }] = await db
    .select()
    .from(studioRequests)
    .where(eq(studioRequests.projectId, waiting.id));
  const member = { id: vera.id, studioId, role: 'OWNER', permissions: PERMISSIONS.OWNER } as const;
  await expect(reopenRequest(db, member, closed)).rejects.toThrow('NOT_FOUND');
  // The request is now her own, so she can reopen it after declining.
  await vera.browser.post(`${own}/decline`, { reason: 'STYLE', suggestAlternatives: false });
  expect((await vera.browser.post(`${own}/reopen`)).statusCode).toBe(200);
});

it('shows a member’s new name after they have changed it', async () => {
  const bea = await join('RECEPTION', { name: 'Bea Riva' });
  await bea.browser.call('PATCH', '/me', { name: 'Bea Costa' });
  expect(await read(bea)).toMatchObject({ name: 'Bea Costa' });
});

it('withdraws an invitation to a studio', async () => {
  const person = { name: 'Gaia Riva', email: 'gaia.team@example.org', role: 'ARTIST' };
  const invite = async (by: Member) =>
    (await by.browser.post(`/studios/${studio.id}/team`, person)).json<TeamMember & { code?: string }>();
  const invited = await invite(manager);
  expect(await read(invited)).toMatchObject({ status: 'INVITED', hours: [], upcomingBookings: 0 });
  expect(await change(owner, invited, { role: 'OWNER' })).toBe('done');
  expect((await invite(manager)).code).toBe('FORBIDDEN');
  expect(await remove(owner, invited)).toBe('done');
  expect((await owner.browser.get(at(invited))).statusCode).toBe(404);
});

it('lets a receptionist tattoo in the studio only after they have accepted the new role', async () => {
  const bea = await join('RECEPTION');
  for (const role of ['MANAGER', 'ARTIST']) expect(await change(owner, bea, { role })).toBe('done');
  expect(await read(bea)).toMatchObject({ role: 'RECEPTION', askedRole: 'ARTIST' });

  // If an artist is made a receptionist by mistake, the change can be undone without asking them.
  const nina = await join('ARTIST');
  for (const role of ['RECEPTION', 'ARTIST']) await change(owner, nina, { role });
  expect(await read(nina)).toMatchObject({ role: 'ARTIST', askedRole: null });

  const email = 'ida.team@example.org';
  const desk = { name: 'Ida Riva', email, role: 'RECEPTION' };
  const ida = (await owner.browser.post(`/studios/${studio.id}/team`, desk)).json<TeamMember>();
  await change(owner, ida, { role: 'MANAGER' });
  const isGood = and(eq(outbox.toEmail, email), isNull(outbox.droppedAt));
  expect(await db.select().from(outbox).where(isGood)).toMatchObject([{ data: { mayTattoo: true } }]);
});

it('returns a leaving member’s open requests to the desk, and leaves them their appointments', async () => {
  const nina = await join('ARTIST', { name: 'Nina Ferri', intent: 'ARTIST', studioName: 'Ago Nero' });
  await workEveryDay(db, nina.user.id);
  const received = { receivedAt: isoNow(-3 * DAY), unassignedSince: isoNow(-3 * DAY) };
  const give = async () => {
    const project = await newProject(db, { targetStudioId: studio.id });
    const [{ id }] = await db
      .insert(studioRequests)
      .values({ studioId: studio.id, projectId: project.id, source: 'STUDIO', ...received })
      .returning();
    await owner.browser.post(`/studios/${studio.id}/requests/${id}/assign`, { memberId: nina.id });
    const [{ submissionId }] = await db.select().from(studioRequests).where(eq(studioRequests.id, id));
    return { id, own: `/studio/requests/${submissionId}`, submissionId, token: project.publicToken };
  };
  const [open, declined, booked, withdrawn] = [await give(), await give(), await give(), await give()];
  await nina.browser.post(`${declined.own}/decline`, { reason: 'STYLE', suggestAlternatives: false });
  const [chair] = await db
    .insert(stations)
    .values({ studioId: studio.id, name: 'Vetrina', position: 0 })
    .returning();
  const session = {
    personId: nina.user.id,
    studioId: studio.id,
    stationId: chair.id,
    kind: 'BOOKING',
  } as const;
  await db.insert(calendarEntries).values([
    { ...session, startsAt: isoNow(-DAY), endsAt: isoNow(-DAY / 2), status: 'COMPLETED' },
    { ...session, startsAt: inDays(3, 10), endsAt: inDays(3, 12), submissionId: booked.submissionId },
  ]);
  await db
    .update(submissions)
    .set({ state: 'ACCEPTED' })
    .where(eq(submissions.id, booked.submissionId ?? ''));
  await withdraw(db, eq(submissions.id, withdrawn.submissionId ?? ''));

  expect(await read(nina)).toMatchObject({
    name: 'Nina Ferri',
    defaultStation: { name: 'Vetrina' },
    assignedRequests: 3,
    upcomingBookings: 1,
    hours: expect.arrayContaining([{ weekday: 1, startMin: 600, endMin: 1200 }]),
  });
  expect(await remove(owner, nina)).toBe('done');

  const deskList = async (stato: string) =>
    (await owner.browser.get(`/studios/${studio.id}/requests?stato=${stato}`)).json<StudioRequest[]>();
  const listed = async (stato: string) => (await deskList(stato)).map(({ id }) => id).sort();
  expect([await listed('UNASSIGNED'), await listed('ASSIGNED')]).toEqual([
    [open.id, declined.id].sort(),
    [booked.id],
  ]);
  expect(await listed('ARCHIVED')).toEqual([withdrawn.id]);
  // The request counts as waiting at the desk only from now on. The client is told that the studio is looking
  // for an artist.
  const { attention } = (await owner.browser.get(`/studios/${studio.id}/overview`)).json<StudioOverview>();
  expect(attention.map(({ kind }) => kind)).toEqual(['UNASSIGNED']);
  const waits = async ({ token }: typeof open) =>
    (await owner.browser.get(`/me/projects/${token}`)).json<ProjectDetail>().project.waitsAtStudio;
  const now = expect.any(String);
  expect([await waits(open), await waits(declined), await waits(booked)]).toEqual([now, now, null]);
  for (const { own } of [open, declined]) {
    expect((await nina.browser.get(own)).statusCode).toBe(404);
    expect((await nina.browser.post(`${own}/reopen`)).statusCode).toBe(403);
  }
  expect((await nina.browser.get(booked.own)).json()).toMatchObject({ state: 'ACCEPTED' });
  // The request stays with her even if the desk closes and reopens it.
  for (const move of ['archive', 'reopen']) {
    await owner.browser.post(`/studios/${studio.id}/requests/${booked.id}/${move}`);
  }
  expect(await listed('ASSIGNED')).toEqual([booked.id]);
  await db
    .update(submissions)
    .set({ state: 'NEW' })
    .where(eq(submissions.id, booked.submissionId ?? ''));
  await nina.browser.post(`${booked.own}/decline`, { reason: 'STYLE', suggestAlternatives: false });
  expect(await listed('UNASSIGNED')).toEqual([open.id, declined.id, booked.id].sort());
  const kept = { state: 'ASSIGNED', submissionId: booked.submissionId } as const;
  await db.update(studioRequests).set(kept).where(eq(studioRequests.id, booked.id));
  const [page] = await db.select().from(artists).where(eq(artists.userId, nina.user.id));
  expect(page).toMatchObject({ studioName: null, searchText: 'nina ferri' });
  const told = await db.select().from(outbox).where(eq(outbox.template, 'returned'));
  // One email for each request: the declined ones were announced when she declined them.
  expect(told).toHaveLength(3);
  // When she deletes her account, the request that she kept returns to the desk.
  await nina.browser.call('DELETE', '/me', { confirm: 'ELIMINA', password: PASSWORD });
  expect(await listed('UNASSIGNED')).toEqual([open.id, declined.id, booked.id].sort());
});

it('hides requests that a former member had passed on, except for messages about a deposit', async () => {
  const vera = await join('ARTIST', { intent: 'ARTIST' });
  const [artist] = await db.select().from(artists).where(eq(artists.userId, vera.user.id));
  const passOn = async () => {
    const { id, project } = await newRequest(db, artist, { notes: 'Ho l’epatite B' });
    await db.insert(studioRequests).values({ studioId: studio.id, projectId: project.id, source: 'STUDIO' });
    const message = { text: 'Prendo anticoagulanti', clientMessageId: 'a', attachmentUrls: [] };
    const own = `/studio/requests/${id}`;
    const thread = `/me/projects/${project.publicToken}/artists/${artist.slug}/thread`;
    await owner.browser.post(`${thread}/messages`, message);
    await db.update(submissions).set({ state: 'PASSED', closedAt: isoNow() }).where(eq(submissions.id, id));
    return { id, own, thread };
  };
  const [plain, paid] = [await passOn(), await passOn()];
  const cancelled = { personId: vera.user.id, kind: 'BOOKING', status: 'CANCELLED' } as const;
  const deposit = { depositState: 'PAID_VERIFIED', depositCents: 5000 } as const;
  const time = { startsAt: inDays(3, 10), endsAt: inDays(3, 12) };
  await db.insert(calendarEntries).values({ ...cancelled, ...deposit, ...time, submissionId: paid.id });
  const statusOf = async (path: string) => (await vera.browser.get(path)).statusCode;
  const listed = async () =>
    (await vera.browser.get('/studio/requests?tab=declinate')).json<RequestList>().items.map(({ id }) => id);
  expect([await statusOf(plain.own), await statusOf(`${plain.own}/thread`)]).toEqual([200, 200]);
  expect(await listed()).toHaveLength(2);
  const work = { zoneSlugs: [], styleSlugs: [], sizeCm: null };
  const other = await newStudio(db, { name: 'Filo' });
  for (const { id: studioId, name } of [studio, other]) {
    const data = { ...work, studioId, studio: name };
    await enqueueMail(db, { template: 'studio-request', to: { userId: vera.user.id }, data });
  }

  await remove(vera, vera);
  const isWaiting = and(
    eq(outbox.userId, vera.user.id),
    eq(outbox.channel, 'MAIL'),
    isNull(outbox.droppedAt),
  );
  const waiting = await db.select().from(outbox).where(isWaiting);
  const about = new Set(waiting.map(({ data }) => data['id'] ?? data['studio']));
  expect(about).toEqual(new Set([paid.id, 'Filo']));
  expect([await statusOf(plain.own), await statusOf(`${plain.own}/thread`)]).toEqual([404, 404]);
  expect((await vera.browser.post(`${plain.own}/deposit`, { received: false })).statusCode).toBe(404);
  expect(await listed()).toEqual([paid.id]);
  expect((await vera.browser.get(paid.own)).json()).toMatchObject({ notes: null, references: [] });
  const write = (browser: typeof vera.browser, path: string, text: string) =>
    browser.post(`${path}/messages`, { text, clientMessageId: text, attachmentUrls: [] });
  await write(owner.browser, paid.thread, 'E i miei 50 €?');
  await write(vera.browser, `${paid.own}/thread`, 'Te li rendo');
  const { items } = (await vera.browser.get(`${paid.own}/thread`)).json<Thread>();
  expect(items.map(({ text }) => text)).toEqual(['E i miei 50 €?', 'Te li rendo']);
});

it('restores a member’s upcoming appointments in the studio when they rejoin it', async () => {
  const lia = await join('ARTIST', { name: 'Lia Verdi', intent: 'ARTIST' });
  await workEveryDay(db, lia.user.id);
  const project = await newProject(db, { targetStudioId: studio.id });
  const request = { studioId: studio.id, projectId: project.id, source: 'STUDIO' } as const;
  const [{ id }] = await db.insert(studioRequests).values(request).returning();
  const path = `/studios/${studio.id}/requests/${id}`;
  const assign = async ({ id: memberId }: Member) => owner.browser.post(`${path}/assign`, { memberId });
  await assign(lia);
  const read = async () => (await owner.browser.get(path)).json<StudioRequestDetail>();
  const { submissionId } = await read();
  await db
    .update(submissions)
    .set({ state: 'ACCEPTED' })
    .where(eq(submissions.id, submissionId ?? ''));
  const times = { startsAt: inDays(5, 10), endsAt: inDays(5, 12) };
  const session = { ...times, personId: lia.user.id, kind: 'BOOKING' } as const;
  // In this order: from an assigned request, booked by the desk, and from before she joined.
  await db.insert(calendarEntries).values([
    { ...session, title: 'given', submissionId, studioId: studio.id },
    { ...session, title: 'typed', studioId: studio.id, startsAt: inDays(6, 10), endsAt: inDays(6, 12) },
    { ...session, title: 'own', startsAt: inDays(7, 10), endsAt: inDays(7, 12) },
  ]);
  const there = async () => {
    const isHers = and(eq(calendarEntries.personId, lia.user.id), eq(calendarEntries.studioId, studio.id));
    const entries = await db.select().from(calendarEntries).where(isHers).orderBy(calendarEntries.startsAt);
    return entries.map(({ title }) => title);
  };

  await remove(owner, lia);
  expect([await there(), (await read()).formerAssignee]).toEqual([[], 'Lia Verdi']);
  expect((await assign(manager)).json()).toMatchObject({ code: 'FORMER_HAS_IT' });

  const { email } = lia.user;
  await owner.browser.post(`/studios/${studio.id}/team`, { name: 'Lia Verdi', email, role: 'ARTIST' });
  const [{ data }] = await db
    .select()
    .from(outbox)
    .where(and(eq(outbox.template, 'invitation'), eq(outbox.toEmail, email)));
  await lia.browser.post('/studios/invitations/accept', { token: data.token });
  expect(await there()).toEqual(['given', 'typed']);
  const { assignee, formerAssignee } = await read();
  expect([assignee?.name, formerAssignee]).toEqual(['Lia Verdi', undefined]);
});

/** Starts both calls in this order while the row is locked, then unlocks the row and waits for both. */
async function inTurn(
  table: typeof users | typeof artists | typeof studioMembers | typeof studioRequests,
  id: string,
  first: () => Promise<unknown>,
  second: () => Promise<unknown>,
): Promise<void> {
  const { all } = await db.transaction(async (tx) => {
    await tx.execute(sql`SELECT FROM ${table} WHERE ${table.id} = ${id} FOR NO KEY UPDATE`);
    const calls = [first()];
    await wait(300);
    calls.push(second());
    await wait(300);
    return { all: Promise.all(calls) };
  });
  await all;
}

it.skipIf(!process.env['TEST_DATABASE_URL'])(
  'leaves no appointment in the studio if its artist is removed while being booked or while rejoining',
  async () => {
    const rita = await join('ARTIST', { name: 'Rita Sole', intent: 'ARTIST', city: 'Milano' });
    const { id, email } = rita.user;
    const time = { startsAt: inDays(8, 10), durationMin: 60, status: 'CONFIRMED' };
    const booking = { memberId: rita.id, stationId: null, clientName: 'Zoe', ...time };
    const book = () => owner.browser.post(`/studios/${studio.id}/calendar/bookings`, booking);
    const isThere = and(eq(calendarEntries.personId, id), eq(calendarEntries.studioId, studio.id));
    expect((await book()).statusCode).toBe(200);
    booking.startsAt = inDays(9, 10);
    await inTurn(users, id, () => remove(rita, rita), book);
    expect(await db.$count(calendarEntries, isThere)).toBe(0);

    const team = `/studios/${studio.id}/team`;
    const invitation = { name: 'Rita Sole', email, role: 'ARTIST' };
    const invited = (await owner.browser.post(team, invitation)).json<{ id: string }>();
    const [{ data }] = await db
      .select()
      .from(outbox)
      .where(and(eq(outbox.template, 'invitation'), eq(outbox.toEmail, email)));
    const accept = () => rita.browser.post('/studios/invitations/accept', { token: data.token });
    await inTurn(users, id, accept, () => remove(owner, invited));
    expect(await db.$count(calendarEntries, isThere)).toBe(0);
  },
);

it.skipIf(!process.env['TEST_DATABASE_URL'])(
  'removes members without a deadlock while they change their role or page, or receive a project',
  async () => {
    const bea = await join('RECEPTION');
    await change(owner, bea, { role: 'ARTIST' });
    const [{ data }] = await db
      .select()
      .from(outbox)
      .where(and(eq(outbox.template, 'invitation'), eq(outbox.toEmail, bea.user.email)));
    const accept = () => bea.browser.post('/studios/invitations/accept', { token: data.token });
    await inTurn(users, bea.user.id, accept, () => remove(owner, bea));

    const ugo = await join('ARTIST');
    const guest = new Browser(app);
    const draft = { entryMode: 'STUDIO', targetStudioSlug: studio.slug, targetMemberId: ugo.id };
    const { publicToken: projectToken } = (await guest.post('/projects', draft)).json<Project>();
    await guest.call('PATCH', `/projects/${projectToken}`, { zoneSlugs: ['sterno'] });
    const contact = { contactName: 'Marta Rossi', contactEmail: 'marta@example.org' };
    const brief = { projectToken, memberId: ugo.id, ...contact };
    const send = () => guest.post(`/studios/p/${studio.slug}/requests`, brief);
    await inTurn(studioMembers, ugo.id, () => remove(owner, ugo), send);

    const ines = await join('ARTIST', { name: 'Ines Mare', intent: 'ARTIST', studioName: 'Ago Nero' });
    const [page] = await db.select().from(artists).where(eq(artists.userId, ines.user.id));
    const write = () => ines.browser.call('PATCH', '/studio/profile', { bio: 'Fiori e lupi' });
    await inTurn(artists, page.id, () => change(owner, ines, { role: 'GUEST' }), write);
    await inTurn(artists, page.id, () => remove(owner, ines), write);

    const { rows } = await db.execute(
      sql`SELECT deadlocks FROM pg_stat_database WHERE datname = current_database()`,
    );
    expect(rows).toEqual([{ deadlocks: 0 }]);
  },
);

it.skipIf(!process.env['TEST_DATABASE_URL'])(
  'returns a request to the desk if its artist declines while being removed',
  async () => {
    await join('ARTIST');
    const eva = await join('ARTIST', { name: 'Eva Luna', intent: 'ARTIST' });
    const [artist] = await db.select().from(artists).where(eq(artists.userId, eva.user.id));
    const { id: submissionId, project } = await newRequest(db, artist, { targetStudioId: studio.id });
    const assigned = { state: 'ASSIGNED', assigneeId: eva.id, submissionId } as const;
    const [{ id }] = await db
      .insert(studioRequests)
      .values({ ...assigned, studioId: studio.id, projectId: project.id, source: 'STUDIO' })
      .returning();
    const answer = { reason: 'STYLE', suggestAlternatives: false };
    const decline = () => eva.browser.post(`/studio/requests/${submissionId}/decline`, answer);
    await inTurn(studioRequests, id, decline, () => remove(owner, eva));
    const [request] = await db.select().from(studioRequests).where(eq(studioRequests.id, id));
    expect(request.state).toBe('UNASSIGNED');
  },
);
