import { and, eq } from 'drizzle-orm';
import { afterEach, describe, expect, it } from 'vitest';
import type { PublicStudio } from '../../../../contract/directory.ts';
import type { GuestBody, StudioGuest, TeamMember } from '../../../../contract/studio-team.ts';
import type { Studio, StudioRole } from '../../../../contract/studios.ts';
import { isoNow } from '../../../base/clock.ts';
import { outbox, users } from '../../../database/schema/accounts.ts';
import { artists } from '../../../database/schema/artists.ts';
import { calendarEntries, openSlotClaims, openSlots } from '../../../database/schema/calendar.ts';
import {
  stations,
  studioApprovals,
  studioGuests,
  studioMembers,
  studios,
} from '../../../database/schema/studios.ts';
import { openTestApp } from '../../../testing.ts';
import { PASSWORD, signUp } from '../../../testing/people.ts';
import { joinStudio, newStudio } from '../../../testing/studios.ts';
import { inDays } from '../../../testing/submissions.ts';
import { resolvePlaces } from '../../../workplaces/workplace.ts';
import { changeProfile } from '../profile/profile.ts';
import { remindOfGuests } from '../reminders.ts';

const { app, db } = await openTestApp();
const { id: studioId, slug } = await newStudio(db);
const { browser, user: manager } = await joinStudio(app, db, studioId, 'MANAGER');
const [{ id: stationId }] = await db
  .insert(stations)
  .values({ studioId, name: 'Vetrina', position: 0 })
  .returning();

const at = `/studios/${studioId}/guests`;
const body = (changes: Partial<GuestBody> = {}): GuestBody => ({
  name: 'Luka',
  city: 'Trieste',
  startsAt: inDays(10, 0),
  endsAt: inDays(12, 23),
  stationId: null,
  works: [],
  slotsTotal: null,
  ...changes,
});
type Answer = StudioGuest & { code?: string };
const add = async (changes: Partial<GuestBody>) => (await browser.post(at, body(changes))).json<Answer>();
const change = async ({ id }: StudioGuest, changes: Partial<GuestBody>) =>
  (await browser.call('PATCH', `${at}/${id}`, body(changes))).json<Answer>();
const list = async () => (await browser.get(at)).json<StudioGuest[]>();
const mails = (template: string, toEmail?: string) =>
  db
    .select()
    .from(outbox)
    .where(
      and(
        eq(outbox.template, template),
        eq(outbox.channel, 'MAIL'),
        toEmail ? eq(outbox.toEmail, toEmail) : undefined,
      ),
    )
    .orderBy(outbox.createdAt);
/** Follows the link in the newest invitation. */
const accept = async ({ browser, user }: Awaited<ReturnType<typeof signUp>>) => {
  const invitation = (await mails('invitation', user.email)).at(-1);
  await browser.post('/studios/invitations/accept', invitation?.data);
};

afterEach(async () => {
  for (const { id } of await list()) await browser.call('DELETE', `${at}/${id}`);
});

describe('a guest', () => {
  it('is listed until the end of the stay, and only once if the request is repeated', async () => {
    const guest = await add({ stationId, works: ['FLASH'], slotsTotal: 8 });
    expect(guest).toMatchObject({
      state: 'UPCOMING',
      stationName: 'Vetrina',
      works: ['FLASH'],
      memberId: null,
    });
    const now = await add({ name: 'Noemi', city: '', startsAt: inDays(-1, 0) });
    expect(now).toMatchObject({ state: 'IN_PROGRESS', city: null });
    // A retry returns the same stay.
    expect((await add({ stationId, works: ['FLASH'], slotsTotal: 8 })).id).toBe(guest.id);
    expect((await list()).map(({ name }) => name)).toEqual(['Noemi', 'Luka']);

    const past = await change(now, { startsAt: inDays(-3, 0), endsAt: inDays(-2, 23) });
    expect(past.endsAt).toBe(inDays(-2, 23));
    expect(await list()).toEqual([guest]);
  });

  it.each<[Partial<GuestBody>, string]>([
    [{ startsAt: inDays(12, 0), endsAt: inDays(10, 23) }, 'INVALID'],
    [{ stationId: crypto.randomUUID() }, 'STATE_CHANGED'],
    [{ email: 'nessuno' }, 'EMAIL_INVALID'],
  ])('is refused with %j', async (changes, code) => {
    expect((await add(changes)).code).toBe(code);
    expect(await list()).toEqual([]);
  });

  it('can’t be changed or removed by another studio', async () => {
    const guest = await add({});
    const other = await newStudio(db);
    const stranger = await joinStudio(app, db, other.id, 'OWNER');
    const there = `/studios/${other.id}/guests/${guest.id}`;
    expect((await stranger.browser.call('PATCH', there, body())).statusCode).toBe(404);
    expect((await stranger.browser.call('DELETE', there)).statusCode).toBe(404);
    expect(await list()).toHaveLength(1);
  });

  it('with an email address gets a single valid invitation that lists all stays', async () => {
    const first = await add({ email: ' Luka@Example.org ' });
    const again = await add({ email: 'luka@example.org', startsAt: inDays(40, 0), endsAt: inDays(41, 23) });
    expect(again.memberId).toBe(first.memberId);
    const [member] = await db
      .select()
      .from(studioMembers)
      .where(eq(studioMembers.id, first.memberId ?? ''));
    expect(member).toMatchObject({ email: 'luka@example.org', role: 'GUEST', status: 'INVITED' });
    expect(await change(again, { startsAt: again.startsAt, endsAt: inDays(60, 23) })).toMatchObject({
      email: 'luka@example.org',
      endsAt: inDays(60, 23),
    });
    const sent = (await mails('invitation')).filter(({ droppedAt }) => !droppedAt);
    const [{ startsAt, endsAt }, later] = [first, { startsAt: again.startsAt, endsAt: inDays(60, 23) }];
    expect(sent).toMatchObject([
      { toEmail: 'luka@example.org', data: { stay: [{ startsAt, endsAt }, later] } },
    ]);
    await browser.call('PATCH', `/studios/${studioId}/team/${first.memberId}`, { role: 'ARTIST' });
    const [asArtist, ...others] = (await mails('invitation')).filter(({ droppedAt }) => !droppedAt);
    expect([asArtist.data, others]).toMatchObject([{ role: 'ARTIST' }, []]);
  });

  it('gets a new invitation for the same stay only after the first has expired', async () => {
    const gaia = { name: 'Gaia', email: 'gaia@example.org' };
    const guest = await add(gaia);
    const invitations = async () =>
      (await mails('invitation')).filter(({ toEmail }) => toEmail === gaia.email).length;
    expect([(await add(gaia)).id, await invitations()]).toEqual([guest.id, 1]);
    const theirs = eq(studioMembers.email, gaia.email);
    await db
      .update(studioMembers)
      .set({ inviteExpiresAt: inDays(-1, 0) })
      .where(theirs);
    expect([(await add(gaia)).id, await invitations()]).toEqual([guest.id, 2]);
  });

  it('has to accept more days, another stay or another role, but is only notified of fewer days', async () => {
    const home = { intent: 'ARTIST', city: 'Milano', studioName: 'Ago Nero' } as const;
    const vera = await joinStudio(app, db, studioId, 'GUEST', home);
    const { email, id: personId } = vera.user;
    const whereIs = async (day: number) => {
      const [{ studioId: host }] = await resolvePlaces(db, [{ personId, startsAt: inDays(day, 12) }]);
      return host === studioId;
    };
    const stay = await add({ email });
    expect(stay).toMatchObject({ memberId: null, asked: { startsAt: stay.startsAt, endsAt: stay.endsAt } });
    expect(await whereIs(11)).toBe(false);
    await accept(vera);
    expect([await whereIs(11), await whereIs(20)]).toEqual([true, false]);

    // Guests can't be booked outside their stay, even if the studio allows conflicts.
    await db.update(studios).set({ preventConflicts: false }).where(eq(studios.id, studioId));
    const book = async (day: number) => {
      const session = { clientName: 'Leo', startsAt: inDays(day, 12), durationMin: 60, status: 'CONFIRMED' };
      const body = { ...session, memberId: vera.id, stationId: null };
      return (await browser.post(`/studios/${studioId}/calendar/bookings`, body)).statusCode;
    };
    expect([await book(11), await book(20)]).toEqual([200, 409]);

    const longer = { startsAt: stay.startsAt, endsAt: inDays(300, 23) };
    expect(await change(stay, longer)).toMatchObject({ endsAt: stay.endsAt, asked: longer });
    // Going back to the accepted dates withdraws the longer stay.
    expect(await change(stay, {})).toMatchObject({ endsAt: stay.endsAt, asked: null });
    await change(stay, longer);
    expect(await whereIs(20)).toBe(false);
    await accept(vera);
    expect([await whereIs(20), await whereIs(301)]).toEqual([true, false]);
    expect(await change(stay, {})).toMatchObject({ endsAt: stay.endsAt, asked: null });
    expect(await whereIs(20)).toBe(false);
    expect(await mails('stay-changed', email)).toMatchObject([{ data: { now: { endsAt: stay.endsAt } } }]);

    const record = `/studios/${studioId}/team/${vera.id}`;
    await browser.call('PATCH', record, { role: 'ARTIST' });
    expect((await browser.get(record)).json()).toMatchObject({ role: 'GUEST', askedRole: 'ARTIST' });
    expect(await whereIs(20)).toBe(false);
    await accept(vera);
    expect((await browser.get(record)).json()).toMatchObject({ role: 'ARTIST', askedRole: null });
    expect(await whereIs(20)).toBe(true);

    // Her page shows the studio's name. The page follows a new name only while she is more than a guest
    // there.
    const rename = async (name: string) => {
      await changeProfile(db, studioId, { name });
      const [page] = await db.select().from(artists).where(eq(artists.userId, personId));
      return page.studioName;
    };
    expect(await rename('Ago Rosso')).toBe('Ago Rosso');
    await browser.call('PATCH', record, { role: 'GUEST' });
    expect(await rename('Ago Blu')).toBe('Ago Rosso');
    await db.delete(studioMembers).where(eq(studioMembers.id, vera.id));
  });

  it.each([
    ['before they accept', false],
    ['in the team', true],
  ])(
    'leaves their station to an appointment without one when they delete their account %s',
    async (_case, joins) => {
      const other = await newStudio(db, { stationsEnabled: true });
      const noa = joins ? await joinStudio(app, db, other.id, 'GUEST') : { id: null, ...(await signUp(app)) };
      const { email } = noa.user;
      await db.update(users).set({ emailProvenAt: isoNow() }).where(eq(users.email, email));
      const host = await joinStudio(app, db, other.id, 'OWNER');
      const chair = { studioId: other.id, name: 'Soppalco', position: 0 };
      const [{ id: chairId }] = await db.insert(stations).values(chair).returning();
      const stay = { name: 'Noa', email, memberId: noa.id, startsAt: inDays(10, 0), endsAt: inDays(12, 0) };
      await db.insert(studioGuests).values({ ...stay, studioId: other.id, stationId: chairId });
      const session = { kind: 'BOOKING', startsAt: inDays(11, 14), endsAt: inDays(11, 16) } as const;
      await db.insert(calendarEntries).values({ ...session, studioId: other.id, personId: host.user.id });
      await noa.browser.call('DELETE', '/me', { confirm: 'ELIMINA', password: PASSWORD });
      const isHosts = eq(calendarEntries.personId, host.user.id);
      expect(await db.select().from(calendarEntries).where(isHosts)).toMatchObject([{ stationId: chairId }]);
    },
  );

  it('who hasn’t accepted yet learns of new dates by another invitation, and of their cancellation', async () => {
    const greta = await signUp(app, { email: 'greta@example.org' });
    const { email } = greta.user;
    const stay = await add({ email });
    const other = await add({ email, startsAt: inDays(40, 0), endsAt: inDays(41, 23) });
    const days = { startsAt: stay.startsAt, endsAt: inDays(11, 23) };
    expect(await change(stay, days)).toMatchObject({ accepted: false, asked: days });
    const link = (await mails('invitation', email)).at(-1)?.data;
    expect(link).toMatchObject({ stay: [days, {}] });
    await db.update(outbox).set({ sentAt: isoNow() }).where(eq(outbox.toEmail, email));

    const isInvited = eq(studioMembers.email, email);
    await browser.call('DELETE', `${at}/${stay.id}`);
    expect(await db.$count(studioMembers, isInvited)).toBe(1);
    await browser.call('DELETE', `${at}/${other.id}`);
    expect(await db.$count(studioMembers, isInvited)).toBe(0);
    expect(await mails('stay-changed', email)).toMatchObject([
      { data: { isInvited: true, before: days, now: null } },
      { data: { isInvited: true, before: { startsAt: other.startsAt } } },
    ]);
    const accepted = await greta.browser.post('/studios/invitations/accept', link);
    expect(accepted.json()).toMatchObject({ code: 'INVITATION_DEAD' });

    // Cancelled before the invitation was sent.
    const mistyped = await add({ email: 'grela@example.org' });
    await browser.call('DELETE', `${at}/${mistyped.id}`);
    expect((await mails('invitation', 'grela@example.org'))[0].droppedAt).not.toBeNull();
    expect(await mails('stay-changed', 'grela@example.org')).toEqual([]);
  });

  it('isn’t announced once the invitation has expired or they have left the team, and gets the stay back on return', async () => {
    const email = 'noemi@example.org';
    const noemi = await signUp(app, { email });
    const announced = async () =>
      (await app.inject(`/api/studios/p/${slug}`)).json<PublicStudio>().guests.length;
    const { id, memberId, ...stay } = await add({ email, stationId });
    expect(await announced()).toBe(1);
    const expireAt = (inviteExpiresAt: string) =>
      db.update(studioMembers).set({ inviteExpiresAt }).where(eq(studioMembers.email, email));
    await expireAt(inDays(-1, 0));
    expect(await announced()).toBe(0);
    await expireAt(inDays(1, 0));
    await accept(noemi);
    expect(await announced()).toBe(1);
    await noemi.browser.call('DELETE', `/studios/${studioId}/team/${memberId}`);
    expect(await mails('member-left', manager.email)).toMatchObject([
      { data: { member: noemi.user.name, stays: [{ startsAt: stay.startsAt, endsAt: stay.endsAt }] } },
    ]);
    const [left] = await list();
    expect(left).toMatchObject({ id, memberId: null, stationId: null, expected: false });
    const { counts } = (await browser.get(`/studios/${studioId}`)).json<Studio>();
    expect([counts.guestsInProgress, counts.guestsUpcoming]).toEqual([0, 0]);
    await change(left, { slotsTotal: 4 });
    expect(await announced()).toBe(0);
    const again = await browser.post(`/studios/${studioId}/team`, { name: 'Noemi', email, role: 'GUEST' });
    expect(await list()).toMatchObject([{ id, memberId: again.json<TeamMember>().id }]);
    expect(await announced()).toBe(1);

    // Members are asked to accept further stays.
    await accept(noemi);
    await add({ email, startsAt: inDays(40, 0), endsAt: inDays(41, 23) });
    expect(await announced()).toBe(2);
    await db.update(studioApprovals).set({ expiresAt: inDays(-1, 0) });
    expect(await announced()).toBe(1);
  });
});

it('closes open slots that clients have asked for when the artist moves to another city', async () => {
  const rome = await newStudio(db, { city: 'Roma', citySlug: 'roma' });
  const owner = await joinStudio(app, db, rome.id, 'OWNER');
  const { user, ...vera } = await joinStudio(app, db, rome.id, 'GUEST', { intent: 'ARTIST', city: 'Milano' });
  const [{ id: artistId }] = await db.select().from(artists).where(eq(artists.userId, user.id));
  const wanted = async (day: number) => {
    const time = { startsAt: inDays(day, 12), endsAt: inDays(day, 14) };
    const [{ id }] = await db
      .insert(openSlots)
      .values({ ...time, artistId })
      .returning();
    await db.insert(openSlotClaims).values({ openSlotId: id, name: 'Ada', email: 'ada@example.org' });
    return async () => (await db.select().from(openSlots).where(eq(openSlots.id, id)))[0].status;
  };
  const [inMilan, atHome] = [await wanted(11), await wanted(20)];
  const stays = `/studios/${rome.id}/guests`;
  const stay = (await owner.browser.post(stays, body({ email: user.email }))).json<StudioGuest>();
  expect(await inMilan()).toBe('OPEN');
  const asked = (await mails('invitation')).find(({ toEmail }) => toEmail === user.email);
  await vera.browser.post('/studios/invitations/accept', asked?.data);
  expect([await inMilan(), await atHome()]).toEqual(['CLOSED', 'OPEN']);
  const [inRome, still] = [await wanted(12), await wanted(10)];
  await owner.browser.call('PATCH', `${stays}/${stay.id}`, body({ endsAt: inDays(11, 23) }));
  expect([await inRome(), await still()]).toEqual(['CLOSED', 'OPEN']);
  await owner.browser.call('DELETE', `${stays}/${stay.id}`);
  expect([await still(), await atHome()]).toEqual(['CLOSED', 'OPEN']);
  for (const [change, status] of [
    [{ studioName: 'Ago Nuovo' }, 'OPEN'],
    [{ city: 'Torino' }, 'CLOSED'],
  ] as const) {
    await vera.browser.call('PATCH', '/studio/profile', change);
    expect(await atHome()).toBe(status);
  }
  // As an artist she works in Rome, and as a guest only during a stay. Once she has a studio of her own, she
  // works in its city.
  const setRole = (role: StudioRole) =>
    owner.browser.call('PATCH', `/studios/${rome.id}/team/${vera.id}`, { role });
  await db.update(studioMembers).set({ role: 'ARTIST' }).where(eq(studioMembers.id, vera.id));
  const asArtist = await wanted(30);
  await setRole('GUEST');
  const asGuest = await wanted(31);
  expect([await asArtist(), await asGuest()]).toEqual(['CLOSED', 'OPEN']);
  await vera.browser.post('/studios', { name: 'Ago Suo', address: 'Via Po 1, Bologna' });
  expect(await asGuest()).toBe('CLOSED');
});

it('reminds the studio of a guest who hasn’t accepted, and announces the guest after that', async () => {
  const silvio = await signUp(app, { email: 'silvio@example.org' });
  const { email } = silvio.user;
  const stay = { email, startsAt: inDays(2, 0) };
  const { id } = await add(stay);
  await db
    .update(studioGuests)
    .set({ createdAt: inDays(-9, 0) })
    .where(eq(studioGuests.id, id));
  await db
    .update(studioMembers)
    .set({ inviteExpiresAt: inDays(-1, 0) })
    .where(eq(studioMembers.email, email));
  expect(await list()).toMatchObject([{ id, accepted: false, asked: null }]);
  const told = async () => {
    await remindOfGuests(db);
    return (await mails('guest-arriving', manager.email)).map(({ data }) => data['accepted']);
  };
  expect([await told(), await told()]).toEqual([[false], [false]]);
  await add(stay);
  await accept(silvio);
  expect(await told()).toEqual([false, true]);
});

it('notifies the studio once of a guest three days ahead, and again if the start date changes', async () => {
  await joinStudio(app, db, studioId, 'RECEPTION');
  await add({ name: 'Noemi', startsAt: inDays(5, 0) });
  const guest = await add({ startsAt: inDays(2, 0) });
  const before = (await mails('guest-arriving')).length;
  const told = async () => {
    await remindOfGuests(db);
    return (await mails('guest-arriving')).length - before;
  };
  expect(await told()).toBe(0);
  await db.update(studioGuests).set({ createdAt: inDays(-9, 0) });
  expect([await told(), await told()]).toEqual([1, 1]);
  await change(guest, { startsAt: inDays(1, 0) });
  expect(await told()).toBe(2);
  expect((await mails('guest-arriving')).slice(before).filter(({ droppedAt }) => !droppedAt)).toHaveLength(1);

  await db
    .update(studios)
    .set({ notificationsOff: ['GUEST_ARRIVING'] })
    .where(eq(studios.id, studioId));
  await change(guest, { startsAt: inDays(2, 0), endsAt: inDays(2, 23) });
  expect(await told()).toBe(2);
});
