import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { eq, sql } from 'drizzle-orm';
import { fastify } from 'fastify';
import { describe, expect, it, vi } from 'vitest';
import { DAY, HOUR, isoNow } from '../base/clock.ts';
import { mediaFiles, outbox, rateCounters, users } from '../database/schema/accounts.ts';
import { alertEvents, alertRules, preregistrations } from '../database/schema/alerts.ts';
import {
  artists,
  pageSlugs,
  portfolioItems,
  profileClaims,
  unclaimedProfiles,
  waitlistEntries,
} from '../database/schema/artists.ts';
import { calendarEntries, openSlotClaims, openSlots } from '../database/schema/calendar.ts';
import { projects, studioRequests, submissions } from '../database/schema/projects.ts';
import { studioGuests, studioMembers } from '../database/schema/studios.ts';
import { openTestDatabase, testSettings } from '../testing.ts';
import { newStudio } from '../testing/studios.ts';
import { newArtist, newProject, newRequest } from '../testing/submissions.ts';
import { jobRunner, JOBS, THOROUGH_JOBS, type Job } from './jobs.ts';

const connection = await openTestDatabase();
const { db } = connection;
const settings = testSettings();
const { log } = fastify();

describe('the jobs', () => {
  it('run when due, even if another job fails', async () => {
    const runs: string[] = [];
    const jobs: Job[] = [
      { name: 'broken', run: () => Promise.reject(new Error('no')) },
      { name: 'always', run: async () => runs.push('always') },
      { name: 'daily', every: DAY, run: async () => runs.push('daily') },
    ];
    const run = jobRunner(connection, settings, log, jobs);
    await run();
    await run();
    expect(runs).toEqual(['always', 'daily', 'always']);
  });

  it('are retried within 15 minutes of a failure, and log an incident once an hour', async () => {
    const fatal = vi.spyOn(log, 'fatal').mockReturnValue();
    let tries = 0;
    const daily = {
      name: 'daily',
      every: DAY,
      run: async () => {
        tries++;
        if (tries < 10) throw new Error('no');
      },
    };
    const run = jobRunner(connection, settings, log, [daily]);
    vi.useFakeTimers({ toFake: ['Date'] });
    for (let minute = 0; minute < 300; minute += 5) {
      vi.setSystemTime(Date.parse('2027-07-01T07:00:00.000Z') + minute * 60_000);
      await run();
    }
    vi.useRealTimers();
    expect(tries).toBe(10);
    expect(fatal.mock.calls.map(([, text]) => text)).toEqual(
      [3, 7].map((times) => `INCIDENT: job "daily" has failed ${times} times since 2027-07-01T07:00:00.000Z`),
    );
  });

  it('keep running when the clock is set back', async () => {
    const often = { name: 'often', run: vi.fn() };
    const run = jobRunner(connection, settings, log, [often]);
    vi.useFakeTimers({ toFake: ['Date'] });
    await run();
    vi.setSystemTime(Date.now() - HOUR);
    await run();
    vi.useRealTimers();
    expect(often.run).toHaveBeenCalledTimes(2);
  });

  it('don’t notify anybody at night', async () => {
    const runs: string[] = [];
    const run = jobRunner(connection, settings, log, [
      { name: 'reminder', byDay: true, run: async () => runs.push(new Date().toISOString()) },
    ]);
    vi.useFakeTimers({ toFake: ['Date'] });
    for (const hour of ['02:00', '06:59', '07:00', '18:59', '19:00']) {
      vi.setSystemTime(`2027-07-01T${hour}:00.000Z`);
      await run();
    }
    vi.useRealTimers();
    expect(runs).toEqual(['2027-07-01T07:00:00.000Z', '2027-07-01T18:59:00.000Z']);
  });

  it('delete expired data and unused images, and nothing else', async () => {
    const [user] = await db.insert(users).values({ email: 'a@example.org', name: 'Ada' }).returning();
    await db.insert(pageSlugs).values({ slug: 'ada' });
    const [artist] = await db
      .insert(artists)
      .values({ userId: user.id, slug: 'ada', displayName: 'Ada' })
      .returning();
    const [project] = await db.insert(projects).values({ publicToken: 'token' }).returning();
    const answerAttachments = ['/media/answered.webp'];
    await db.insert(submissions).values({ projectId: project.id, artistId: artist.id, answerAttachments });
    await db.insert(portfolioItems).values({ artistId: artist.id, imageUrl: '/media/shown.webp' });

    mkdirSync(join(settings.dataDir, 'media'));
    const upload = async (name: string, createdAt: string) => {
      const path = `/media/${name}.webp`;
      writeFileSync(join(settings.dataDir, path), '');
      const image = {
        kind: 'portfolio',
        contentType: 'image/webp',
        bytes: 0,
        width: 1,
        height: 1,
      } as const;
      await db.insert(mediaFiles).values({ ...image, path, createdAt, checkedAt: createdAt });
    };
    for (const name of ['answered', 'shown', 'unused']) await upload(name, isoNow(-2 * DAY));
    await upload('new', isoNow());
    await db.insert(rateCounters).values([
      { key: 'old', windowStart: isoNow(-2 * DAY) },
      { key: 'new', windowStart: isoNow() },
    ]);
    const news = { userId: user.id, kind: 'NEW_FLASH' } as const;
    await db.insert(alertEvents).values([
      { ...news, cause: 'old', occurredAt: isoNow(-366 * DAY) },
      { ...news, cause: 'new', occurredAt: isoNow(-364 * DAY) },
    ]);
    const mail = { channel: 'MAIL', template: 'reset', toEmail: 'ada@example.org' } as const;
    const longAgo = isoNow(-100 * DAY);
    await db.insert(outbox).values([
      { ...mail, dedupeKey: 'old', createdAt: longAgo, sentAt: longAgo },
      { ...mail, dedupeKey: 'stuck', createdAt: longAgo },
      { ...mail, dedupeKey: 'waiting' },
      { ...mail, dedupeKey: 'new', sentAt: isoNow() },
      { ...mail, dedupeKey: 'refused', data: { token: 'a' }, droppedAt: isoNow(-29 * DAY) },
      { ...mail, dedupeKey: 'refused long ago', data: { token: 'b' }, droppedAt: isoNow(-31 * DAY) },
    ]);

    for (const jobs of [JOBS, THOROUGH_JOBS]) await jobRunner(connection, settings, log, jobs)();
    const images = await db.select({ path: mediaFiles.path }).from(mediaFiles).orderBy(mediaFiles.path);
    expect(images.map(({ path }) => path)).toEqual([
      '/media/answered.webp',
      '/media/new.webp',
      '/media/shown.webp',
    ]);
    const left = images.map(({ path }) => existsSync(join(settings.dataDir, path)));
    expect(left).toEqual([true, true, true]);
    expect(existsSync(join(settings.dataDir, 'media/unused.webp'))).toBe(false);
    expect(await db.select({ key: rateCounters.key }).from(rateCounters)).toEqual([{ key: 'new' }]);
    expect(await db.select({ cause: alertEvents.cause }).from(alertEvents)).toEqual([{ cause: 'new' }]);
    const mails = await db
      .select({ key: outbox.dedupeKey, data: outbox.data })
      .from(outbox)
      .orderBy(outbox.dedupeKey);
    expect(mails).toEqual([
      { key: 'new', data: {} },
      { key: 'refused', data: { token: 'a' } },
      { key: 'refused long ago', data: {} },
      { key: 'waiting', data: {} },
    ]);
  });

  it('write only rows that have changed', async () => {
    const image = { path: '/media/logo.webp', kind: 'logo', contentType: 'image/webp' } as const;
    await db.insert(mediaFiles).values({ ...image, bytes: 0, width: 1, height: 1, shownAs: image.path });
    const { id } = await newArtist(db);
    await db.update(artists).set({ logoUrl: image.path }).where(eq(artists.id, id));
    const rowsAt = async (time: string) => {
      vi.setSystemTime(time);
      for (const jobs of [JOBS, THOROUGH_JOBS]) await jobRunner(connection, settings, log, jobs)();
      return (await db.execute(sql`SELECT ctid FROM artists UNION ALL SELECT ctid FROM media_files`)).rows;
    };
    vi.useFakeTimers({ toFake: ['Date'] });
    const rows = await rowsAt('2027-07-01T10:05:00.000Z');
    expect(await rowsAt('2027-07-01T12:05:00.000Z')).toEqual(rows);
    vi.useRealTimers();
  });

  it('delete data abandoned by people without an account', async () => {
    const artist = await newArtist(db);
    const ofArtist = { artistId: artist.id };
    const days = (count: number) => isoNow(count * DAY);
    const { id: ownerId } = (
      await db
        .insert(users)
        .values({ email: 'leo@example.org', name: 'Leo', emailProvenAt: days(-999) })
        .returning()
    )[0];
    const draft = { status: 'DRAFT', sentAt: null } as const;
    await newProject(db, { ...draft, title: 'old', changedAt: days(-181) });
    await newProject(db, { ...draft, title: 'kept: fresh', changedAt: days(-179) });
    await newProject(db, { ...draft, title: 'kept: of an account', changedAt: days(-999), ownerId });
    await newProject(db, { title: 'kept: sent', changedAt: days(-999) });
    const gone = { contactName: null, contactEmail: null };
    await newProject(db, { ...gone, title: 'nobody’s' });
    await newRequest(db, artist, { ...gone, title: 'kept: at an artist' });
    await newProject(db, { title: 'at nobody for years', sentAt: days(-731) });
    for (const closedAt of [-731, -729]) {
      const closed = await newStudio(db, { closedAt: days(closedAt) });
      const project = await newProject(db, {
        ...gone,
        title: `${closedAt < -730 ? '' : 'kept: '}at a closed desk`,
      });
      await db
        .insert(studioRequests)
        .values({ studioId: closed.id, projectId: project.id, source: 'STUDIO' });
    }

    const endedAt = async (day: number) => {
      const time = { startsAt: days(day - 1), endsAt: days(day) };
      const [{ id }] = await db
        .insert(openSlots)
        .values({ ...ofArtist, ...time })
        .returning();
      await db.insert(openSlotClaims).values({ openSlotId: id, name: 'Ada', email: `${-day}@example.org` });
    };
    for (const day of [-31, -29]) await endedAt(day);
    const studio = await newStudio(db);
    const invited = { studioId: studio.id, role: 'ARTIST', status: 'INVITED', name: 'Ada' } as const;
    await db.insert(studioMembers).values([
      { ...invited, email: '31@example.org', inviteExpiresAt: days(-31) },
      { ...invited, email: '29@example.org', inviteExpiresAt: days(-29) },
    ]);
    const stay = (day: number) => ({ startsAt: days(day - 1), endsAt: days(day) });
    await db.insert(studioGuests).values([
      { studioId: studio.id, name: 'Luka', email: 'old@example.org', ...stay(-731) },
      { studioId: studio.id, name: 'Luka', email: 'new@example.org', ...stay(-729) },
    ]);
    await db.insert(waitlistEntries).values([
      { ...ofArtist, name: 'Ada', email: 'guest@example.org', createdAt: days(-731) },
      { ...ofArtist, name: 'Ada', email: 'new@example.org', createdAt: days(-729) },
      { ...ofArtist, name: 'Leo', email: 'leo@example.org', createdAt: days(-999), userId: ownerId },
    ]);
    await db.insert(pageSlugs).values({ slug: 'ines' });
    await db.insert(unclaimedProfiles).values({ slug: 'ines', displayName: 'Ines', whereText: 'Roma' });
    const claim = { unclaimedSlug: 'ines', instagram: 'ines', createdAt: days(-999) };
    await db.insert(profileClaims).values([
      { ...claim, email: 'decided@example.org', status: 'REJECTED', reviewedAt: days(-366) },
      { ...claim, email: 'forgotten@example.org', changedAt: days(-731) },
      { ...claim, email: 'pending@example.org', changedAt: days(-729) },
    ]);
    const registered = { tokenHash: 'x', phone: '3', city: 'Roma', privacyAt: days(-999) };
    await db.insert(preregistrations).values([
      { ...registered, name: 'Bot', email: 'bot@example.org', createdAt: days(-366), trapped: true },
      { ...registered, name: 'Eva', email: 'eva@example.org', changedAt: days(-731) },
      { ...registered, name: 'Ada', email: 'ada@example.org', changedAt: days(-729) },
    ]);
    const alert = { kind: 'ARTIST_BOOKS', target: artist.id } as const;
    await db.insert(alertRules).values([
      { ...alert, email: 'fired@example.org', activeSince: days(-731), active: false },
      { ...alert, email: 'waiting@example.org', activeSince: days(-729) },
      { ...alert, userId: ownerId, activeSince: days(-999) },
    ]);
    const session = (clientEmail: string, day: number) => ({
      ...{ personId: artist.userId, kind: 'BOOKING' as const, clientName: 'Ada', clientPhone: clientEmail },
      ...{ clientEmail, startsAt: days(day - 0.1), endsAt: days(day) },
    });
    await db
      .insert(calendarEntries)
      .values([
        ...[session('once@example.org', -731), session('recent@example.org', -729)],
        ...[session('regular@example.org', -999), session('regular@example.org', -9)],
        session('leo@example.org', -998),
      ]);

    await jobRunner(connection, settings, log, THOROUGH_JOBS)();
    const titles = await db.select({ title: projects.title }).from(projects).orderBy(projects.title);
    expect(titles.flatMap(({ title }) => title ?? [])).toEqual([
      ...['kept: at a closed desk', 'kept: at an artist', 'kept: fresh', 'kept: of an account', 'kept: sent'],
    ]);
    const left = [];
    for (const table of [openSlotClaims, studioMembers, waitlistEntries, profileClaims, preregistrations]) {
      const rows = await db.select({ email: table.email }).from(table).orderBy(table.email);
      left.push(rows.map(({ email }) => email.replace('@example.org', '')));
    }
    expect(left).toEqual([['29'], ['29'], ['leo', 'new'], ['pending'], ['ada']]);
    const alerts = await db.select({ email: alertRules.email }).from(alertRules).orderBy(alertRules.email);
    expect(alerts).toEqual([{ email: 'waiting@example.org' }, { email: null }]);
    const guests = await db.select().from(studioGuests).orderBy(studioGuests.endsAt);
    expect(guests.map(({ email }) => email)).toEqual([null, 'new@example.org']);
    const { clientEmail, clientPhone, startsAt } = calendarEntries;
    const sessions = await db.select({ clientEmail, clientPhone }).from(calendarEntries).orderBy(startsAt);
    expect(sessions.map((each) => [each.clientEmail, each.clientPhone])).toEqual([
      ...['regular', 'leo'].map((name) => [`${name}@example.org`, `${name}@example.org`]),
      [null, null],
      ...['recent', 'regular'].map((name) => [`${name}@example.org`, `${name}@example.org`]),
    ]);
  });
});
