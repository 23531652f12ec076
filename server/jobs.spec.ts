import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fastify } from 'fastify';
import { describe, expect, it, vi } from 'vitest';
import { DAY, fromNow } from './clock.ts';
import { mediaFiles, outbox, rateCounters, users } from './database/schema/accounts.ts';
import { artists, pageSlugs, portfolioItems } from './database/schema/artists.ts';
import { projects, submissions } from './database/schema/projects.ts';
import { jobRunner, type Job } from './jobs.ts';
import { openTestDatabase, testSettings } from './testing.ts';

const connection = await openTestDatabase();
const { db } = connection;
const settings = testSettings();
const { log } = fastify();

describe('the jobs', () => {
  it('run when their time has come, also beside one that fails', async () => {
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

  it('write to nobody at night', async () => {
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

  it('delete what nobody needs any more, and nothing else', async () => {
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
      const picture = {
        kind: 'portfolio',
        contentType: 'image/webp',
        bytes: 0,
        width: 1,
        height: 1,
      } as const;
      await db.insert(mediaFiles).values({ ...picture, path, createdAt });
    };
    for (const name of ['answered', 'shown', 'unused']) await upload(name, fromNow(-2 * DAY));
    await upload('new', fromNow());
    await db.insert(rateCounters).values([
      { key: 'old', windowStart: fromNow(-2 * DAY) },
      { key: 'new', windowStart: fromNow() },
    ]);
    const mail = { channel: 'MAIL', template: 'reset', toEmail: 'ada@example.org' } as const;
    const longAgo = fromNow(-100 * DAY);
    await db.insert(outbox).values([
      { ...mail, dedupeKey: 'old', createdAt: longAgo, sentAt: longAgo },
      { ...mail, dedupeKey: 'waiting', createdAt: longAgo },
      { ...mail, dedupeKey: 'new', sentAt: fromNow() },
      { ...mail, dedupeKey: 'refused', data: { token: 'a' }, droppedAt: fromNow(-29 * DAY) },
      { ...mail, dedupeKey: 'refused long ago', data: { token: 'b' }, droppedAt: fromNow(-31 * DAY) },
    ]);

    await jobRunner(connection, settings, log)();
    const pictures = await db.select({ path: mediaFiles.path }).from(mediaFiles).orderBy(mediaFiles.path);
    expect(pictures.map(({ path }) => path)).toEqual([
      '/media/answered.webp',
      '/media/new.webp',
      '/media/shown.webp',
    ]);
    const left = pictures.map(({ path }) => existsSync(join(settings.dataDir, path)));
    expect(left).toEqual([true, true, true]);
    expect(existsSync(join(settings.dataDir, 'media/unused.webp'))).toBe(false);
    expect(await db.select({ key: rateCounters.key }).from(rateCounters)).toEqual([{ key: 'new' }]);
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
});
