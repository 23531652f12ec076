import { and, eq, gt, inArray, isNull, lte, sql } from 'drizzle-orm';
import { describe, expect, it, vi } from 'vitest';
import type { AppointmentList, ProjectDetail, Reply } from '../../../contract/projects.ts';
import type { ArtistRequestDetail } from '../../../contract/requests.ts';
import type { Thread } from '../../../contract/threads.ts';
import { linkHash } from '../../auth/tokens.ts';
import { HOUR, isoNow } from '../../base/clock.ts';
import { outbox, sessions, urlKeys, users } from '../../database/schema/accounts.ts';
import { alertRules, preregistrations } from '../../database/schema/alerts.ts';
import {
  artists,
  pageSlugs,
  profileClaims,
  unclaimedProfiles,
  waitlistEntries,
} from '../../database/schema/artists.ts';
import { calendarEntries, openSlotClaims, openSlots } from '../../database/schema/calendar.ts';
import {
  keptReplies,
  projectReferences,
  projects,
  proposals,
  studioRequests,
  submissions,
  threadItems,
} from '../../database/schema/projects.ts';
import { stations, studioGuests, studioMembers, studios } from '../../database/schema/studios.ts';
import { TEMPLATES, type TemplateData } from '../../outbox/templates.ts';
import { appointmentMail } from '../../submissions/appointments/appointment-mails.ts';
import { setAppointmentStatus } from '../../submissions/appointments/appointments.ts';
import { findLostPlaces } from '../../submissions/appointments/workplace-changes.ts';
import { remindOfAppointments } from '../../submissions/appointments/reminders.ts';
import { passToColleague } from '../../submissions/lifecycle/declining.ts';
import { statusAtStudios } from '../../submissions/lifecycle/studio-requests.ts';
import { withdraw } from '../../submissions/proposals/client-responses.ts';
import { offerDate } from '../../submissions/proposals/gap-offers.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, PASSWORD, signUp } from '../../testing/people.ts';
import { joinStudio, newStudio } from '../../testing/studios.ts';
import { newProject, newRequest, stageOfRequest } from '../../testing/submissions.ts';
import { endClosedAccounts, forgetClients } from './deletion.ts';

const { app, db } = await openTestApp();
const { app: limited, db: rows } = await openTestApp({ rateLimits: true });
const days = (count: number) => new Date(Date.now() + count * 86_400_000).toISOString();

const remove = (browser: Browser, password = PASSWORD) =>
  browser.call('DELETE', '/me', { confirm: 'ELIMINA', password });

async function signUpArtist(name: string) {
  const { browser, user } = await signUp(app, { name, intent: 'ARTIST' });
  const [artist] = await db.select().from(artists).where(eq(artists.userId, user.id));
  return { browser, user, artist };
}

/** Creates a sent project with a message from the artist. */
async function sendProject(ownerId: string, artistId: string) {
  const contact = { contactName: 'Anna Neri', contactEmail: 'anna@example.org', contactPhone: '333' };
  const [project] = await db
    .insert(projects)
    .values({ ownerId, publicToken: crypto.randomUUID(), status: 'SENT', sentAt: days(0), ...contact })
    .returning();
  const [submission] = await db.insert(submissions).values({ projectId: project.id, artistId }).returning();
  await db
    .insert(threadItems)
    .values({ submissionId: submission.id, kind: 'TEXT', side: 'ARTIST', text: 'Ciao!' });
  return { project, submission };
}

const silenceForAYear = (submissionId: string) =>
  db
    .update(threadItems)
    .set({ createdAt: days(-366) })
    .where(eq(threadItems.submissionId, submissionId));

describe('an account', () => {
  it('updates name and language independently', async () => {
    const { browser, user } = await signUp(app);
    const patch = async (change: object) => (await browser.call('PATCH', '/me', change)).json();
    expect(await patch({ name: ' Anna   Maria Neri ' })).toEqual({ ...user, name: 'Anna Maria Neri' });
    expect(await patch({ locale: 'es' })).toEqual({ ...user, name: 'Anna Maria Neri', locale: 'es' });
    expect((await patch({ name: 'A' })).statusCode).toBe(400);
    expect((await browser.get('/auth/session')).json().user.locale).toBe('es');
  });

  it('rate-limits changes of its email address, even without a password', async () => {
    const { browser } = await signUp(limited);
    await rows.update(users).set({ passwordHash: null });
    const statuses: number[] = [];
    for (let turn = 0; turn <= 10; turn++) {
      statuses.push((await browser.post('/me/email', { newEmail: 'nora@example.org' })).statusCode);
    }
    expect([statuses[9], statuses[10]]).toEqual([200, 429]);
  });

  it('needs a recent sign-in for sensitive changes if it has no password', async () => {
    const { browser, user } = await signUp(app);
    await db.update(users).set({ passwordHash: null }).where(eq(users.id, user.id));
    const signedIn = { createdAt: isoNow(-2 * HOUR) };
    await db.update(sessions).set(signedIn).where(eq(sessions.userId, user.id));
    const answers = [
      await browser.post('/me/email', { newEmail: 'ladro@example.org' }),
      await browser.post('/me/password', { newPassword: 'una nuova' }),
      await browser.call('DELETE', '/me', { confirm: 'ELIMINA' }),
    ];
    expect(answers.map((answer) => answer.json().code)).toEqual(Array(3).fill('SIGN_IN_AGAIN'));
  });

  it('can be deleted by concurrent requests without an error', async () => {
    const { browser } = await signUp(app);
    const answers = await Promise.all(Array.from({ length: 6 }, () => remove(browser)));
    const statuses = new Set(answers.map(({ statusCode }) => statusCode));
    expect([...statuses].filter((status) => ![204, 401].includes(status))).toEqual([]);
    expect(statuses.has(204)).toBe(true);
  });

  it('rejects a new email address that is unchanged or taken', async () => {
    const { browser, user } = await signUp(app);
    const { user: other } = await signUp(app);
    const ask = async (newEmail: string) =>
      (await browser.post('/me/email', { newEmail, password: PASSWORD })).json();
    expect(await ask(user.email.toUpperCase())).toMatchObject({ code: 'EMAIL_INVALID' });
    expect(await ask(other.email)).toMatchObject({ code: 'EMAIL_TAKEN' });
    expect(await ask('Nuova@Example.org')).toEqual({ pendingEmail: 'nuova@example.org' });
  });

  it('signs out its other devices when the password changes, or on request', async () => {
    const { browser, user } = await signUp(app);
    const signIn = async (password: string) => {
      const device = new Browser(app);
      await device.post('/auth/login', { email: user.email, password, native: false });
      return device;
    };
    const [phone, tablet] = [await signIn(PASSWORD), await signIn(PASSWORD)];
    const listed = (await browser.get('/me/sessions')).json<{ id: string; current: boolean }[]>();
    expect(listed.filter(({ current }) => current)).toHaveLength(1);
    expect(listed).toHaveLength(3);

    const stranger = await signUp(app);
    for (const { id } of listed) await stranger.browser.call('DELETE', `/me/sessions/${id}`);
    expect((await browser.get('/me/account')).json().activeSessions).toBe(3);

    const change = (currentPassword: string) =>
      browser.post('/me/password', { newPassword: 'cambiata per bene', currentPassword });
    expect((await change('sbagliata')).json()).toMatchObject({ code: 'WRONG_PASSWORD', statusCode: 401 });
    expect((await change(PASSWORD)).json()).toEqual({ revokedSessions: 2 });
    for (const device of [phone, tablet]) expect((await device.get('/me/account')).statusCode).toBe(401);

    const laptop = await signIn('cambiata per bene');
    expect((await browser.post('/me/sessions/revoke-others')).statusCode).toBe(204);
    expect((await laptop.get('/me/account')).statusCode).toBe(401);
    expect((await browser.get('/me/account')).json().activeSessions).toBe(1);
  });

  it('notifies the old email address of a change, and drops the change when a new password is set', async () => {
    const { browser, user } = await signUp(app);
    await browser.post('/me/email', { newEmail: 'thief@example.org', password: PASSWORD });
    const mails = await db.select().from(outbox).where(eq(outbox.channel, 'MAIL')).orderBy(outbox.createdAt);
    const [asked, warning] = mails.slice(-2);
    expect([asked.toEmail, warning.toEmail]).toEqual(['thief@example.org', user.email]);
    expect(warning.template).toBe('email-change-asked');

    await browser.post('/me/password', { currentPassword: PASSWORD, newPassword: 'una nuova e lunga' });
    const { token } = asked.data as { token: string };
    expect((await browser.post('/auth/email/confirm', { token })).json().code).toBe('LINK_INVALID');
    expect((await browser.get('/me/account')).json()).toMatchObject({
      email: user.email,
      pendingEmail: null,
    });
  });

  it('receives every kind of notification except news by default', async () => {
    const { browser } = await signUp(app);
    const settings = (await browser.get('/me/notifications')).json();
    expect(settings).toMatchObject({ on: 5, total: 6 });
    expect(settings.items.at(-1)).toEqual({ key: 'NEWS', on: false });
    const off = ['NEW_MESSAGE', 'ALERT_MATCH'];
    expect((await browser.call('PUT', '/me/notifications', { off })).json().on).toBe(4);
    expect((await browser.get('/me/account')).json().notifications).toEqual({ on: 4, total: 6 });
  });

  it('can create only one artist profile', async () => {
    const { browser, user } = await signUp(app, { name: 'Bea Sole' });
    expect((await browser.post('/me/artist-profile', { displayName: 'Sole Nero' })).statusCode).toBe(204);
    expect((await browser.post('/me/artist-profile')).json()).toMatchObject({
      code: 'ALREADY_ARTIST',
      statusCode: 409,
    });
    expect((await browser.post('/auth/refresh')).json().user).toEqual({
      ...user,
      role: 'ARTIST',
      artistSlug: 'sole-nero',
      artistOnboarded: false,
    });
  });

  it('exports its data without tokens or other people’s private data', async () => {
    const { artist, user: leo, browser: artistBrowser } = await signUpArtist('Leo Luna');
    await db.update(artists).set({ displayName: 'Ago Nero' }).where(eq(artists.id, artist.id));
    const { browser, user } = await signUp(app);
    const { project, submission } = await sendProject(user.id, artist.id);
    await db.insert(threadItems).values([
      { submissionId: submission.id, kind: 'PASSED', side: 'ARTIST', text: 'Paga tardi' },
      { submissionId: submission.id, kind: 'TEXT', side: 'CLIENT', text: 'Sono allergica' },
    ]);
    await db.insert(proposals).values({ submissionId: submission.id, priceCents: 9000 });
    const booked = { personId: leo.id, kind: 'BOOKING', clientUserId: user.id } as const;
    const due = { submissionId: submission.id, depositState: 'DUE', depositCents: 5000 } as const;
    await db.insert(calendarEntries).values([
      // This deposit was settled in person.
      { ...booked, ...due, startsAt: days(-2), endsAt: days(-1) },
      { ...booked, startsAt: days(1), endsAt: days(2) },
    ]);
    const photo = { url: '/media/117/media/0a-720.webp', kind: 'REFERENCE' } as const;
    await db.insert(projectReferences).values({ ...photo, projectId: project.id });
    const answer = await browser.get('/me/export');
    expect(answer.headers['content-disposition']).toBe('attachment; filename="vellora-dati.json"');
    const { projects: sent, appointments } = answer.json();
    const shown = (await browser.get(`/me/projects/${project.publicToken}`)).json<ProjectDetail>();
    expect(sent[0].references).toMatchObject([{ url: shown.project.references[0].url }]);
    const messages = [{ text: 'Ciao!' }, { kind: 'PASSED' }, { text: 'Sono allergica' }];
    expect(sent[0].replies[0]).toMatchObject({ artist: 'Ago Nero', messages });
    const settled = { paidCents: 0, dueCents: 0, openCents: 0 };
    expect(appointments).toMatchObject([
      { artist: 'Ago Nero', status: 'COMPLETED', deposit: settled },
      { artist: 'Ago Nero', status: 'CONFIRMED' },
    ]);
    for (const secret of [project.publicToken, 'scrypt', 'Paga tardi', 'Leo Luna']) {
      expect(answer.body).not.toContain(secret);
    }

    const ofArtist = await artistBrowser.get('/me/export');
    expect(ofArtist.json().artist).toMatchObject({
      messages: [{ text: 'Ciao!' }],
      proposals: [{ priceCents: 9000 }],
    });
    for (const secret of [project.publicToken, 'Sono allergica', 'Anna Neri', user.email]) {
      expect(ofArtist.body).not.toContain(secret);
    }
  });
});

describe('the export link for a phone’s browser', () => {
  /** Requests a URL without a session. */
  const openElsewhere = (address: string) => app.inject(address.replace(/^https?:..[^/]+/, ''));
  const askFor = async (browser: Browser) =>
    (await browser.post('/me/export/link')).json<{ url: string }>().url;

  it('works only once, only for the export, and only until it expires or the session ends', async () => {
    const { browser, user } = await signUp(app);
    const url = await askFor(browser);
    expect((await openElsewhere(url.replace('/export', '/account'))).statusCode).toBe(401);
    const file = await openElsewhere(url);
    expect(file.headers['content-disposition']).toContain('vellora-dati.json');
    expect(file.json().account.email).toBe(user.email);
    const again = await openElsewhere(url);
    expect([again.statusCode, again.headers.location]).toEqual([
      302,
      expect.stringMatching(/:.+.link-scaduto$/),
    ]);

    const late = await askFor(browser);
    await db.update(urlKeys).set({ expiresAt: isoNow() });
    expect((await openElsewhere(late)).statusCode).toBe(302);

    const left = await askFor(browser);
    await browser.post('/auth/logout');
    expect((await openElsewhere(left)).statusCode).toBe(302);
  });
});

describe('a verified email address', () => {
  /** Stores the email address everywhere that guests can leave it, or other people can enter it. */
  async function leaveEverywhere({ email, id }: { email: string; id: string }) {
    const { artist, user } = await signUpArtist('Olmo Riva');
    const [studio] = await db
      .insert(studios)
      .values({ slug: 'olmo', name: 'Olmo', city: 'Roma' })
      .returning();
    const time = { startsAt: days(-2), endsAt: days(-1) };
    const [place] = await db
      .insert(openSlots)
      .values({ artistId: artist.id, ...time })
      .returning();
    await db.insert(pageSlugs).values({ slug: 'ines' });
    await db.insert(unclaimedProfiles).values({ slug: 'ines', displayName: 'Ines', whereText: 'Roma' });
    const guest = { email, name: 'Ines' };
    await db.insert(openSlotClaims).values({ ...guest, openSlotId: place.id });
    await db.insert(profileClaims).values({ ...guest, unclaimedSlug: 'ines', instagram: 'ines' });
    await db.insert(waitlistEntries).values({ ...guest, artistId: artist.id });
    await newRequest(db, artist, { contactEmail: email });
    await db.insert(alertRules).values({ email, kind: 'ARTIST_BOOKS', target: artist.id });
    await db
      .insert(studioMembers)
      .values({ ...guest, studioId: studio.id, role: 'GUEST', status: 'INVITED' });
    await db.insert(studioGuests).values({ ...guest, studioId: studio.id, ...time });
    await db.insert(preregistrations).values({
      ...{ name: 'Ines', email: email.toUpperCase(), phone: '333', city: 'Roma' },
      ...{ tokenHash: 'x', privacyAt: days(0) },
    });
    await db
      .insert(calendarEntries)
      .values({ ...time, personId: user.id, kind: 'BOOKING', clientName: 'Ines', clientEmail: email });
    await db
      .update(users)
      .set({ emailProvenAt: days(0) })
      .where(eq(users.id, id));
  }

  it('is exported with all its records, and erased from every table with the account', async () => {
    const { browser, user } = await signUp(app, { email: 'ines@example.org' });
    await leaveEverywhere(user);
    const { devices, ...record } = (await browser.get('/me/export')).json();
    const known = Object.entries(record).filter(([, part]) => /ines@example.org/i.test(JSON.stringify(part)));
    expect(known.map(([part]) => part)).toEqual([
      ...[
        'account',
        'projects',
        'appointments',
        'waitingLists',
        'walkIns',
        'pageClaims',
        'preregistrations',
        'studios',
        'stays',
      ],
    ]);
    expect(record.alerts.rules).toHaveLength(1);
    expect(devices).toHaveLength(1);

    expect((await remove(browser)).statusCode).toBe(204);
    const { rows: tables } = await db.execute<{ name: string }>(
      sql`SELECT tablename AS name FROM pg_tables WHERE schemaname = 'public'`,
    );
    const left = [];
    for (const { name } of tables) {
      const table = sql.identifier(name);
      const { rows } = await db.execute(
        sql`SELECT FROM ${table} WHERE ${table}::text ILIKE '%ines@example.org%'`,
      );
      if (rows.length) left.push(name);
    }
    expect(left).toEqual([]);
  });
});

describe('deleting an account', () => {
  it('requires the confirmation word and the password', async () => {
    const { browser } = await signUp(app);
    const refused = await browser.call('DELETE', '/me', { confirm: 'elimina', password: PASSWORD });
    expect(refused.json().code).toBe('CONFIRM_MISSING');
    expect((await remove(browser, 'sbagliata')).json().code).toBe('WRONG_PASSWORD');
    expect((await browser.get('/me/account')).statusCode).toBe(200);
  });

  it('erases the client’s contact details from projects at once, and from appointments once they are over', async () => {
    const { artist, user: artistUser } = await signUpArtist('Nina Mare');
    const { browser, user } = await signUp(app, { email: 'client@example.org' });
    const { project, submission } = await sendProject(user.id, artist.id);
    await db.insert(projects).values({ ownerId: user.id, publicToken: 'draft' });
    const toStudio = await newProject(db, { ownerId: user.id });
    const studio = await newStudio(db);
    await db.insert(studioRequests).values({ studioId: studio.id, projectId: toStudio.id, source: 'STUDIO' });
    await db
      .insert(waitlistEntries)
      .values({ artistId: artist.id, userId: user.id, name: 'A', email: user.email });
    await db.insert(alertRules).values({ email: user.email, kind: 'ARTIST_BOOKS', target: artist.id });
    const entry = {
      personId: artistUser.id,
      kind: 'BOOKING',
      clientName: 'Anna',
      clientEmail: user.email,
    } as const;
    const [past, coming] = await db
      .insert(calendarEntries)
      .values([
        { ...entry, clientUserId: user.id, startsAt: days(-2), endsAt: days(-1) },
        { ...entry, submissionId: submission.id, startsAt: days(1), endsAt: days(2) },
      ])
      .returning();
    const clientOf = async ({ id }: { id: string }) =>
      (await db.select().from(calendarEntries).where(eq(calendarEntries.id, id)))[0].clientEmail;

    expect((await remove(browser)).statusCode).toBe(204);
    expect(browser.cookies.size).toBe(0);
    const [sent] = await db.select().from(projects).where(eq(projects.id, project.id));
    expect(sent).toMatchObject({ ownerId: null, contactName: null, contactEmail: null, contactPhone: null });
    expect(await db.$count(projects, eq(projects.publicToken, 'draft'))).toBe(0);
    const [request] = await db.select().from(submissions).where(eq(submissions.id, submission.id));
    expect(request.state).toBe('WITHDRAWN');
    const atDesk = await db.select().from(studioRequests).where(eq(studioRequests.projectId, toStudio.id));
    expect(atDesk).toMatchObject([{ state: 'ARCHIVED', archiveReason: null }]);
    const told = and(eq(outbox.userId, artistUser.id), eq(outbox.template, 'withdrawn'));
    expect(await db.$count(outbox, told)).toBeGreaterThan(0);
    expect(await db.$count(waitlistEntries, eq(waitlistEntries.artistId, artist.id))).toBe(0);
    // The email address was never verified, so records that merely mention it stay.
    expect(await db.$count(alertRules, eq(alertRules.target, artist.id))).toBe(1);

    expect([await clientOf(past), await clientOf(coming)]).toEqual([null, user.email]);
    // A client who can't come can still reply to the artist.
    const [stands] = await db.select().from(calendarEntries).where(eq(calendarEntries.id, coming.id));
    expect(await appointmentMail(db, stands)).toMatchObject({ replyTo: artistUser.email });
    await db
      .update(calendarEntries)
      .set({ startsAt: days(-4), endsAt: days(-3) })
      .where(eq(calendarEntries.id, coming.id));
    await forgetClients(db);
    expect(await clientOf(coming)).toBeNull();
    expect((await signUp(app, { email: 'client@example.org' })).user.id).not.toBe(user.id);
  });

  it('lets artists email the client about a deposit to return, even with notifications of cancellations off', async () => {
    const { artist, user: artistUser, browser: ugo } = await signUpArtist('Ugo Sale');
    await ugo.call('PUT', '/studio/settings/notifications', { off: ['CANCELLATION'] });
    const { browser, user } = await signUp(app, { email: 'payer@example.org' });
    const open = await sendProject(user.id, artist.id);
    const declined = await sendProject(user.id, artist.id);
    await db.update(submissions).set({ state: 'DECLINED' }).where(eq(submissions.id, declined.submission.id));
    const booked = await sendProject(user.id, artist.id);
    const ofBooked = eq(submissions.id, booked.submission.id);
    await db.update(submissions).set({ state: 'ACCEPTED' }).where(ofBooked);
    const paid = {
      personId: artistUser.id,
      kind: 'BOOKING',
      status: 'CANCELLED',
      depositCents: 5000,
    } as const;
    await db.insert(calendarEntries).values(
      [open, declined].map(({ submission }, index) => ({
        ...{ ...paid, depositState: 'PAID_VERIFIED' as const, submissionId: submission.id },
        ...{ startsAt: days(3 + 2 * index), endsAt: days(4 + 2 * index) },
      })),
    );
    const [coming] = await db
      .insert(calendarEntries)
      .values({
        ...{ ...paid, depositState: 'PAID_VERIFIED', submissionId: booked.submission.id },
        ...{ status: 'CONFIRMED', startsAt: days(8), endsAt: days(9) },
        ...{ clientName: 'Anna Neri', clientEmail: user.email, clientPhone: '333' },
      })
      .returning();
    expect((await remove(browser)).statusCode).toBe(204);
    const readBooked = async () =>
      (await ugo.get(`/studio/requests/${booked.submission.id}`)).json<ArtistRequestDetail>();
    expect(await readBooked()).toMatchObject({
      client: { firstName: 'Anna' },
      contact: { email: user.email, phone: '333' },
    });
    // Cancelling the appointment also closes the request, as the client can't choose another date.
    await setAppointmentStatus(db, { id: artist.id, userId: artistUser.id }, coming.id, 'CANCELLED');
    expect(await db.select().from(submissions).where(ofBooked)).toMatchObject([{ state: 'WITHDRAWN' }]);
    expect(await readBooked()).toMatchObject({ client: { firstName: '' }, contact: null });
    const told = and(eq(outbox.toEmail, user.email), eq(outbox.template, 'cancelled'));
    expect(await db.select().from(outbox).where(told)).toMatchObject([{ replyTo: artistUser.email }]);
    const ofArtist = and(eq(outbox.userId, artistUser.id), eq(outbox.channel, 'MAIL'));
    const mails = await db
      .select()
      .from(outbox)
      .where(and(ofArtist, eq(outbox.replyTo, user.email)));
    expect(mails.map(({ template, data }) => [template, data['id']]).sort()).toEqual(
      [open, declined, booked].map(({ submission }) => ['client-gone', submission.id]).sort(),
    );
    // The client would never see a reply.
    const reopened = await ugo.post(`/studio/requests/${declined.submission.id}/reopen`);
    expect(reopened.json()).toMatchObject({ code: 'CLIENT_GONE' });
  });

  it('disables the project link, and deletes the file names of photos', async () => {
    const { browser: artistBrowser, artist } = await signUpArtist('Ada Lume');
    const { browser, user } = await signUp(app);
    const { project, submission } = await sendProject(user.id, artist.id);
    await db.update(submissions).set({ state: 'ACCEPTED' }).where(eq(submissions.id, submission.id));
    const name = 'Giulia_Rossi.jpg';
    await db
      .insert(projectReferences)
      .values({ projectId: project.id, url: '/img/corpse-bride.webp', name, kind: 'REFERENCE' });
    const link = `/me/projects/${project.publicToken}`;
    expect((await browser.get(link)).body).toContain(name);
    const request = await artistBrowser.get(`/studio/requests/${submission.id}`);
    expect(request.json<ArtistRequestDetail>().references).toHaveLength(1);
    expect(request.body).not.toContain(name);

    await remove(browser);
    const guest = new Browser(app);
    const statuses = [await guest.get(link), await guest.post(`/projects/${project.publicToken}/duplicate`)];
    expect(statuses.map(({ statusCode }) => statusCode)).toEqual([404, 404]);
    expect(await db.$count(projectReferences, eq(projectReferences.name, name))).toBe(0);
  });

  it('leaves the client’s photos only to artists with an appointment', async () => {
    const [ida, leo] = [await signUpArtist('Ida Nord'), await signUpArtist('Leo Sud')];
    const { browser, user } = await signUp(app, { email: 'photos@example.org' });
    const [body, detail] = ['/img/body.webp', '/img/detail.webp'];
    const sendToBoth = async (leosState: 'DECLINED' | 'ACCEPTED') => {
      const { project, submission } = await sendProject(user.id, ida.artist.id);
      await db.insert(projectReferences).values({ projectId: project.id, url: body, kind: 'ZONE_PHOTO' });
      const atLeo = { projectId: project.id, artistId: leo.artist.id, state: leosState };
      const [{ id }] = await db.insert(submissions).values(atLeo).returning();
      const answer = { answerText: 'Ecco', answerAttachments: [detail], answeredAt: days(0) };
      await db.update(submissions).set(answer).where(eq(submissions.projectId, project.id));
      const message = { kind: 'TEXT' as const, side: 'CLIENT' as const, text: 'Ecco', attachments: [detail] };
      const requests = [submission.id, id];
      await db.insert(threadItems).values(requests.map((submissionId) => ({ ...message, submissionId })));
      return requests;
    };
    const declined = await sendToBoth('DECLINED');
    const booked = await sendToBoth('ACCEPTED');

    expect((await remove(browser)).statusCode).toBe(204);
    const photosAt = async ({ browser }: typeof ida, id: string) => {
      const request = (await browser.get(`/studio/requests/${id}`)).json<ArtistRequestDetail>();
      const { items } = (await browser.get(`/studio/requests/${id}/thread`)).json<Thread>();
      const message = items.find(({ text }) => text === 'Ecco');
      return [request.references.map(({ url }) => url), request.answer?.attachments, message?.attachments];
    };
    const none = [[], [], []];
    expect([await photosAt(ida, declined[0]), await photosAt(leo, declined[1])]).toEqual([none, none]);
    expect(await photosAt(ida, booked[0])).toEqual(none);
    expect(await photosAt(leo, booked[1])).toEqual([[body], [detail], [detail]]);
    // The files of photos without a record are deleted.
    expect(await db.$count(projectReferences, eq(projectReferences.url, body))).toBe(1);

    const { id: studioId } = await newStudio(db);
    const desk = await joinStudio(app, db, studioId, 'RECEPTION');
    const { projectId } = (await db.select().from(submissions).where(eq(submissions.id, booked[1])))[0];
    const [{ id }] = await db
      .insert(studioRequests)
      .values({ studioId, projectId, source: 'STUDIO' })
      .returning();
    const atDesk = (await desk.browser.get(`/studios/${studioId}/requests/${id}`)).json();
    expect(atDesk).toMatchObject({ references: [], brief: { references: [] } });
  });

  it('leaves a guest’s project unchanged if the email address was never verified', async () => {
    const { artist } = await signUpArtist('Eva Riva');
    const guest = { contactEmail: 'guest@example.net', sentAsGuest: true };
    const { id, project } = await newRequest(db, artist, guest);
    const { browser, user } = await signUp(app, { email: guest.contactEmail });
    await browser.post('/me/projects/claim', { tokens: [project.publicToken] });
    const stored = async () => (await db.select().from(projects).where(eq(projects.id, project.id)))[0];
    expect((await stored()).ownerId).toBe(user.id);
    expect((await remove(browser)).statusCode).toBe(204);
    expect(await stored()).toEqual(project);
    expect(await stageOfRequest(db, id)).toBe('NEW');
  });

  it('removes an artist’s page for good, and notifies clients with an appointment or an open request', async () => {
    const { browser, user, artist } = await signUpArtist('Rocco Blu');
    const claimed = { slug: artist.slug, displayName: 'Rocco', whereText: 'Roma', artistId: artist.id };
    await db.insert(unclaimedProfiles).values(claimed);
    const client = { personId: user.id, kind: 'BOOKING', clientName: 'Ada' } as const;
    await db.insert(calendarEntries).values([
      { ...client, clientEmail: 'past@example.org', startsAt: days(-2), endsAt: days(-1) },
      { ...client, clientEmail: 'soon@example.org', startsAt: days(1), endsAt: days(2) },
    ]);
    const { user: waiting } = await signUp(app);
    await sendProject(waiting.id, artist.id);
    expect((await remove(browser)).statusCode).toBe(204);
    const [page] = await db.select().from(unclaimedProfiles).where(eq(unclaimedProfiles.slug, artist.slug));
    expect(page).toMatchObject({ artistId: null, hiddenAt: expect.any(String) });
    const isTold = and(
      eq(outbox.template, 'cancelled'),
      sql`${outbox.data} ->> 'reason' = 'ACCOUNT_DELETED'`,
    );
    const told = await db.select().from(outbox).where(isTold);
    expect(told.map(({ toEmail }) => toEmail)).toEqual(['soon@example.org']);
    const refused = await db.select().from(outbox).where(eq(outbox.template, 'artist-gone'));
    expect(new Set(refused.map(({ userId }) => userId))).toEqual(new Set([waiting.id]));
    expect(refused.map(({ replyTo, data }) => [replyTo, data['isPlain']])).toEqual([
      [null, true],
      [null, true],
    ]);

    const free = await signUpArtist('Solo Mio');
    await remove(free.browser);
    expect(await db.$count(pageSlugs, eq(pageSlugs.slug, 'solo-mio'))).toBe(0);
  });

  it('keeps the artist’s messages and the paid deposits visible to clients, with an email address for refunds', async () => {
    const { browser, user, artist } = await signUpArtist('Lea Gatto');
    const { browser: client, user: payer } = await signUp(app);
    const { project, submission } = await sendProject(payer.id, artist.id);
    await db.update(submissions).set({ state: 'ACCEPTED' }).where(eq(submissions.id, submission.id));
    const startsAt = days(3);
    const paid = { personId: user.id, kind: 'BOOKING', depositState: 'PAID_VERIFIED' } as const;
    const calledOff = await newRequest(db, artist, { contactEmail: 'guest@example.org' });
    await silenceForAYear(calledOff.id);
    await db.insert(calendarEntries).values([
      {
        ...{ ...paid, clientUserId: payer.id, submissionId: submission.id, depositCents: 10_000 },
        ...{ startsAt, endsAt: days(4) },
      },
      {
        ...{ personId: user.id, kind: 'BOOKING', submissionId: submission.id, title: 'lupo' },
        ...{ startsAt: days(-9), endsAt: days(-8) },
      },
      {
        ...{ ...paid, status: 'CANCELLED', submissionId: calledOff.id, depositCents: 5000 },
        ...{ startsAt: days(5), endsAt: days(6), cancelledAt: days(-1) },
      },
    ]);

    expect((await remove(browser)).statusCode).toBe(204);
    const mails = await db.select().from(outbox).where(eq(outbox.replyTo, user.email));
    expect(mails.map(({ toEmail, template, data }) => [toEmail, template, data['depositCents']])).toEqual([
      ['anna@example.org', 'cancelled', 10_000],
      ['guest@example.org', 'artist-gone', 5000],
    ]);
    const { lines } = TEMPLATES.cancelled.write(mails[0].data as TemplateData<'cancelled'>);
    expect(lines[1]).toContain('100 €');

    const path = `/me/projects/${project.publicToken}`;
    const { replies } = (await client.get(path)).json<ProjectDetail>();
    expect(replies).toMatchObject([
      {
        state: 'GONE',
        artist: { displayName: 'Lea Gatto' },
        appointment: null,
        lost: { startsAt, paidCents: 10_000 },
      },
    ]);
    const { next, past } = (await client.get('/me/appointments')).json<AppointmentList>();
    expect([next, past]).toMatchObject([
      null,
      [{ title: 'lupo', artist: { displayName: 'Lea Gatto' }, project: { token: project.publicToken } }],
    ]);
    const thread = (await client.get(`${path}/artists/${artist.slug}/thread`)).json<Thread>();
    expect(thread).toMatchObject({
      closed: true,
      items: [{ text: 'Ciao!', mine: false }, { kind: 'CANCELLED' }],
    });
    const [exported] = (await client.get('/me/export')).json().projects;
    expect(exported.formerReplies).toMatchObject([{ state: 'GONE', messages: [{ text: 'Ciao!' }, {}] }]);

    expect((await remove(client)).statusCode).toBe(204);
    expect(await db.$count(keptReplies, eq(keptReplies.projectId, project.id))).toBe(0);
  });

  it('still lets the first artist take back a request that the deleted artist had passed on', async () => {
    const { id: studioId } = await newStudio(db);
    const team = [];
    for (const name of ['Nina Ferri', 'Bruno Sala', 'Carla Neri']) {
      const { browser, user } = await joinStudio(app, db, studioId, 'ARTIST', { name, intent: 'ARTIST' });
      const [artist] = await db.select().from(artists).where(eq(artists.userId, user.id));
      team.push({ browser, artist });
    }
    const [nina, bruno, carla] = team;
    const { id, project } = await newRequest(db, nina.artist);
    const requestAt = async (artistId: string) => {
      const own = and(eq(submissions.projectId, project.id), eq(submissions.artistId, artistId));
      return (await db.select().from(submissions).where(own))[0]?.id;
    };
    await nina.browser.post(`/studio/requests/${id}/pass`, { toArtistId: bruno.artist.id });
    const path = `/studio/requests/${await requestAt(bruno.artist.id)}/pass`;
    await bruno.browser.post(path, { toArtistId: carla.artist.id });
    expect(await requestAt(carla.artist.id)).toBeDefined();

    await remove(bruno.browser);
    expect((await nina.browser.post(`/studio/requests/${id}/reopen`)).statusCode).toBe(200);
    expect(await requestAt(carla.artist.id)).toBeUndefined();
  });

  it('drops the unsent mail about offered dates, but still sends the one about a passed-on request', async () => {
    const { id: studioId } = await newStudio(db);
    const [giver, taker] = [
      await joinStudio(app, db, studioId, 'ARTIST', { intent: 'ARTIST' }),
      await joinStudio(app, db, studioId, 'OWNER', { intent: 'ARTIST' }),
    ];
    const artistOf = async ({ user }: typeof giver) =>
      (await db.select().from(artists).where(eq(artists.userId, user.id)))[0];
    const [artist, colleague] = [await artistOf(giver), await artistOf(taker)];
    const offered = await newRequest(db, artist, { contactEmail: 'offered@example.org' });
    await offerDate(db, artist, offered.id, { startsAt: days(3), durationMin: 60 });
    const passed = await newRequest(db, artist, { contactEmail: 'passed@example.org' });
    await passToColleague(db, artist, passed.id, { toArtistId: colleague.id });

    expect((await remove(giver.browser)).statusCode).toBe(204);
    await withdraw(
      db,
      and(eq(submissions.projectId, passed.project.id), eq(submissions.artistId, colleague.id)),
    );
    const leaving = async (toEmail: string) => {
      const isDue = and(isNull(outbox.droppedAt), lte(outbox.sendAfter, isoNow()));
      const mails = await db
        .select({ template: outbox.template })
        .from(outbox)
        .where(and(eq(outbox.toEmail, toEmail), isDue))
        .orderBy(outbox.createdAt);
      return mails.map(({ template }) => template);
    };
    expect(await leaving('offered@example.org')).toEqual(['artist-gone']);
    expect(await leaving('passed@example.org')).toEqual(['passed']);
    const toTaker = ['email-proof', 'new-request', 'member-left', 'withdrawn'];
    expect(await leaving(taker.user.email)).toEqual(toTaker);
  });

  it('frees the station of an appointment in progress', async () => {
    const { id: studioId } = await newStudio(db, { stationsEnabled: true });
    const [{ id: stationId }] = await db
      .insert(stations)
      .values({ studioId, name: 'P1', position: 0 })
      .returning();
    const [leaver, waiting] = [
      await joinStudio(app, db, studioId, 'ARTIST'),
      await joinStudio(app, db, studioId, 'OWNER'),
    ];
    const booked = { studioId, kind: 'BOOKING', status: 'CONFIRMED', endsAt: days(0.5) } as const;
    const ofWaiting = eq(calendarEntries.personId, waiting.user.id);
    await db.insert(calendarEntries).values([
      { ...booked, personId: leaver.user.id, startsAt: days(-0.1), stationId },
      { ...booked, personId: waiting.user.id, startsAt: days(0.1) },
    ]);
    expect((await remove(leaver.browser)).statusCode).toBe(204);
    expect(await db.select().from(calendarEntries).where(ofWaiting)).toMatchObject([{ stationId }]);
  });

  it('keeps the account closed if the server stops halfway, and is finished by a background job', async () => {
    const { browser, user, artist } = await signUpArtist('Zoe Faro');
    await db.update(artists).set({ published: true }).where(eq(artists.id, artist.id));
    const { browser: payer, user: paying } = await signUp(app);
    const { project, submission } = await sendProject(paying.id, artist.id);
    await db.update(submissions).set({ state: 'ACCEPTED' }).where(eq(submissions.id, submission.id));
    await newRequest(db, artist, { contactEmail: 'waits@example.org' });
    await silenceForAYear((await newRequest(db, artist, { contactEmail: 'forgot@example.org' })).id);
    const booked = { personId: user.id, kind: 'BOOKING', startsAt: days(2), endsAt: days(3) } as const;
    await db.insert(calendarEntries).values([
      { ...booked, clientEmail: 'typed@example.org' },
      {
        ...{
          ...booked,
          startsAt: days(0.5),
          endsAt: days(0.6),
          createdAt: days(-2),
          clientUserId: paying.id,
        },
        ...{ submissionId: submission.id, depositState: 'PAID_VERIFIED', depositCents: 5000 },
        studioId: (await newStudio(db)).id,
      },
    ]);
    const told = async () => {
      const isGone = sql`${outbox.template} = 'artist-gone' OR ${outbox.data} ->> 'reason' = 'ACCOUNT_DELETED'`;
      const mails = await db
        .select()
        .from(outbox)
        .where(and(eq(outbox.channel, 'MAIL'), sql`(${isGone})`, gt(outbox.createdAt, artist.createdAt)));
      return mails.map(({ toEmail, replyTo }) => [toEmail, replyTo]).sort();
    };

    const transaction = db.transaction;
    let begun = 0;
    db.transaction = (...work) => (++begun > 2 ? Promise.reject(new Error('stopped')) : transaction(...work));
    expect((await remove(browser)).statusCode).toBe(204);
    db.transaction = transaction;

    expect(await told()).toEqual([['typed@example.org', null]]);
    const login = { email: user.email, password: PASSWORD, native: false };
    const path = `/me/projects/${project.publicToken}`;
    const message = { text: 'Ci sei?', clientMessageId: crypto.randomUUID() };
    const meanwhile = [
      await browser.get('/me/account'),
      await browser.post('/auth/login', login),
      await payer.get(`/artists/${artist.slug}`),
      await payer.get(`${path}/artists/${artist.slug}/thread`),
      await payer.post(`${path}/artists/${artist.slug}/thread/messages`, message),
    ];
    expect(meanwhile.map(({ statusCode }) => statusCode)).toEqual([401, 401, 404, 200, 404]);
    await expect(newRequest(db, artist)).rejects.toMatchObject({ code: 'TARGET_CLOSED' });
    await findLostPlaces(db);
    await remindOfAppointments(db);
    expect(await db.select().from(outbox).where(eq(outbox.userId, paying.id))).toEqual([]);
    const anew = await signUp(app, { email: user.email });

    await Promise.all([endClosedAccounts(db), endClosedAccounts(db)]);
    expect(await told()).toEqual([
      ['anna@example.org', user.email],
      ['typed@example.org', null],
      ['waits@example.org', null],
    ]);
    expect(await db.$count(users, eq(users.id, user.id))).toBe(0);
    expect((await payer.get(path)).json<ProjectDetail>().replies).toMatchObject([{ state: 'GONE' }]);
    expect((await anew.browser.get('/me/account')).json()).toMatchObject({ email: user.email });
  });

  it('continues when one request fails, then reports it and retries it later', async () => {
    const { browser, user, artist } = await signUpArtist('Iris Mare');
    const contacts = ['fails@example.org', 'goes@example.org'];
    const [failing] = await Promise.all(
      contacts.map((contactEmail) => newRequest(db, artist, { contactEmail })),
    );
    const { id } = failing;
    const kept = { projectId: failing.project.id, artistSlug: artist.slug, messages: [] };
    await db.insert(keptReplies).values({ ...kept, id, reply: {} as Reply });
    const told = async () => {
      const mails = await db.select().from(outbox).where(inArray(outbox.toEmail, contacts));
      return mails.map(({ toEmail }) => toEmail);
    };
    expect((await remove(browser)).statusCode).toBe(204);
    expect(await told()).toEqual(['goes@example.org']);
    await expect(endClosedAccounts(db)).rejects.toMatchObject({
      cause: { message: `Appointment or request ${id} could not be deleted` },
    });
    await db.delete(keptReplies).where(eq(keptReplies.id, id));
    // Meanwhile, a studio's desk has taken up the request again.
    const { id: studioId } = await newStudio(db);
    const atDesk = { studioId, projectId: failing.project.id, source: 'DIRECT', submissionId: id } as const;
    await db.insert(studioRequests).values({ ...atDesk, state: 'ASSIGNED' });
    await endClosedAccounts(db);
    const ofStudio = eq(studioRequests.studioId, studioId);
    expect(await db.select().from(studioRequests).where(ofStudio)).toMatchObject([{ state: 'UNASSIGNED' }]);
    expect((await told()).sort()).toEqual(contacts);
    expect(await db.$count(users, eq(users.id, user.id))).toBe(0);
  });

  describe.skipIf(!process.env['TEST_DATABASE_URL'])('while other requests are in progress', () => {
    const isHeldUp = sql`datname = current_database() AND wait_event_type = 'Lock'`;
    const whenHeldUp = (count: number) =>
      vi.waitFor(async () => {
        const { rows } = await db.execute(sql`SELECT FROM pg_stat_activity WHERE ${isHeldUp}`);
        expect(rows).toHaveLength(count);
      }, 5000);

    /** Deletes the account. A row lock holds up the deletion halfway until `meanwhile` is done. */
    async function removeDuring<Result>(
      { browser, user }: Awaited<ReturnType<typeof signUp>>,
      meanwhile: () => Promise<Result>,
    ) {
      const going = await db.transaction(async (tx) => {
        await tx.select().from(users).where(eq(users.id, user.id)).for('key share');
        const removed = remove(browser);
        await whenHeldUp(1);
        return { removed, result: await meanwhile() };
      });
      expect((await going.removed).statusCode).toBe(204);
      return going.result;
    }

    it('rejects new requests to the artist', async () => {
      const { artist, ...ada } = await signUpArtist('Ada Luna');
      const { sent } = await removeDuring(ada, async () => {
        const sent = newRequest(db, artist).then(
          () => 'sent',
          () => 'refused',
        );
        await whenHeldUp(2);
        return { sent };
      });
      expect(await sent).toBe('refused');
    });

    it('returns requests to the desk of a studio that the person has just joined', async () => {
      const person = await signUp(app);
      const { email } = person.user;
      const { id: studioId } = await newStudio(db);
      const token = 'a token from an email';
      const link = { inviteHash: linkHash(token), inviteExpiresAt: days(1) };
      const [{ id: assigneeId }] = await db
        .insert(studioMembers)
        .values({ ...link, studioId, email, name: 'Anna', role: 'ARTIST', status: 'INVITED' })
        .returning();
      const { id: projectId } = await newProject(db);
      await removeDuring(person, async () => {
        await person.browser.post('/studios/invitations/accept', { token });
        const request = { studioId, projectId, assigneeId, source: 'DIRECT', state: 'ASSIGNED' } as const;
        await db.insert(studioRequests).values(request);
      });
      const ofStudio = eq(studioRequests.studioId, studioId);
      expect(await db.select().from(studioRequests).where(ofStudio)).toMatchObject([{ state: 'UNASSIGNED' }]);
    });
  });

  it('is refused to the last owner of a studio with other members', async () => {
    const owner = await signUp(app);
    const artist = await signUpArtist('Vera Neve');
    const [studio] = await db.insert(studios).values({ slug: 'ago', name: 'Ago', city: 'Roma' }).returning();
    const member = (user: { id: string; email: string }, role: 'OWNER' | 'ARTIST') =>
      ({
        studioId: studio.id,
        userId: user.id,
        email: user.email,
        name: 'N',
        role,
        status: 'ACTIVE',
      }) as const;
    const [, assignee] = await db
      .insert(studioMembers)
      .values([member(owner.user, 'OWNER'), member(artist.user, 'ARTIST')])
      .returning();
    const sent = [
      await sendProject(owner.user.id, artist.artist.id),
      await sendProject(owner.user.id, artist.artist.id),
    ];
    const ofStudio = inArray(
      projects.id,
      sent.map(({ project }) => project.id),
    );
    await db.update(projects).set({ entryMode: 'STUDIO', targetStudioId: studio.id }).where(ofStudio);
    await db.insert(studioRequests).values(
      sent.map(({ project, submission }) => ({
        studioId: studio.id,
        projectId: project.id,
        submissionId: submission.id,
        source: 'STUDIO' as const,
        state: 'ASSIGNED' as const,
        assigneeId: assignee.id,
        assignedAt: days(0),
        assignedByName: 'Vera Neve',
      })),
    );
    // The second appointment has taken place, but was never marked as completed.
    const { id: tattooed } = sent[1].submission;
    await db.update(submissions).set({ state: 'ACCEPTED' }).where(eq(submissions.id, tattooed));
    await db.insert(calendarEntries).values({
      ...{ personId: artist.user.id, kind: 'BOOKING', status: 'CONFIRMED', submissionId: tattooed },
      ...{ startsAt: days(-2), endsAt: days(-1) },
    });

    expect((await remove(owner.browser)).json()).toMatchObject({ code: 'LAST_OWNER', statusCode: 409 });
    expect((await remove(artist.browser)).statusCode).toBe(204);
    const atDesk = await db.select().from(studioRequests).where(eq(studioRequests.studioId, studio.id));
    const left = atDesk.map(({ projectId, state, assignedByName }) => [projectId, [state, assignedByName]]);
    expect(Object.fromEntries(left)).toEqual({
      [sent[0].project.id]: ['UNASSIGNED', null],
      [sent[1].project.id]: ['ARCHIVED', 'Ago'],
    });
    const isReturned = and(eq(outbox.template, 'returned'), eq(outbox.channel, 'MAIL'));
    const told = await db.select().from(outbox).where(isReturned);
    expect(told).toMatchObject([{ data: { studio: 'Ago', artist: 'Vera Neve' } }]);
    expect((await remove(owner.browser)).statusCode).toBe(204);
    const [closed] = await db.select().from(studios).where(eq(studios.id, studio.id));
    expect(closed.closedAt).not.toBeNull();
    expect(await db.$count(users, eq(users.id, owner.user.id))).toBe(0);
  });

  it('closes a studio left without members, and notifies its waiting clients', async () => {
    const studio = await newStudio(db, { name: 'Solo Mio' });
    const { id: assigneeId, ...owner } = await joinStudio(app, db, studio.id, 'OWNER', { intent: 'ARTIST' });
    const [artist] = await db.select().from(artists).where(eq(artists.userId, owner.user.id));
    const guests = ['desk@example.org', 'artist@example.org'];
    const [atDesk, atArtist] = await Promise.all(
      guests.map((contactEmail) => newRequest(db, artist, { contactEmail, entryMode: 'STUDIO' })),
    );
    await db.delete(submissions).where(eq(submissions.id, atDesk.id));
    const inStudio = { studioId: studio.id, source: 'STUDIO' } as const;
    await db.insert(studioRequests).values([
      { ...inStudio, projectId: atDesk.project.id },
      {
        ...inStudio,
        projectId: atArtist.project.id,
        state: 'ASSIGNED',
        assigneeId,
        submissionId: atArtist.id,
      },
    ]);
    expect((await remove(owner.browser)).statusCode).toBe(204);
    const told = await db.select().from(outbox).where(inArray(outbox.toEmail, guests));
    expect(told).toMatchObject(guests.map(() => ({ template: 'declined', data: { artist: 'Solo Mio' } })));
    const projectIds = [atDesk.project.id, atArtist.project.id];
    const statuses = await statusAtStudios(db, projectIds);
    expect(projectIds.map((each) => statuses.get(each)?.declinedByStudio)).toEqual([true, true]);
  });
});
