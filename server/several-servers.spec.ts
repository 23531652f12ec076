import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isNotNull, sql } from 'drizzle-orm';
import sharp from 'sharp';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { buildApp } from './app.ts';
import type { Settings } from './base/settings.ts';
import { connect, type Database } from './database/connect.ts';
import { outbox } from './database/schema/accounts.ts';
import { startWorkers } from './jobs/workers.ts';
import { enqueueMail } from './outbox/enqueue.ts';
import { openTestDatabase, testSettings } from './testing.ts';
import { Browser, signUp } from './testing/people.ts';

const server = process.env['TEST_DATABASE_URL'];
const { db } = await openTestDatabase();
const settings = testSettings();

async function start(settings: Settings) {
  const connection = await connect(settings);
  const app = await buildApp({ settings, db: connection.db });
  return {
    app,
    alone: connection.alone,
    buildIndexes: connection.buildIndexes,
    work: () => startWorkers(connection, settings, app.log),
    close: () => app.close().then(connection.close),
  };
}

describe.skipIf(!server)('two servers that share a database, a data folder and a secret', () => {
  let one: Awaited<ReturnType<typeof start>>;
  let other: typeof one;
  let shared: Settings;
  beforeAll(async () => {
    const { rows } = await db.execute<{ name: string }>(sql`SELECT current_database() AS name`);
    shared = { ...settings, databaseUrl: new URL(rows[0].name, server).href };
    [one, other] = await Promise.all([start(shared), start(shared)]);
  });
  afterAll(() => Promise.all([one.close(), other.close()]));

  it('send each email once', async () => {
    const mails = 50;
    for (let count = 1; count <= mails; count++) {
      const to = { email: `guest${count}@example.org`, locale: 'it' } as const;
      await enqueueMail(db, { template: 'reset', to, data: { token: 'secret' } });
    }
    const workers = [one.work(), other.work()];
    await vi.waitFor(
      async () => expect(await db.$count(outbox, isNotNull(outbox.sentAt))).toBe(mails),
      10_000,
    );
    await Promise.all(workers.map((each) => each.stop()));

    expect(readdirSync(join(settings.dataDir, 'mail'))).toHaveLength(mails);
    expect(await db.selectDistinct({ attempts: outbox.attempts }).from(outbox)).toEqual([{ attempts: 1 }]);
  });

  it('don’t run jobs of the same kind at the same time', async () => {
    const runs: string[] = [];
    const job = (name: string) => async () => {
      runs.push(name);
      await wait(200);
    };
    const works = [
      one.alone(job('one')),
      other.alone(job('other')),
      other.alone(job('calendars'), 'calendars'),
    ];
    await Promise.all(works);
    expect(runs).toHaveLength(2);
    expect(runs).toContain('calendars');
  });

  it('respond before an update’s indexes are built, and finish an index that a stopped server has begun', async () => {
    const file = '0111_news_by_their_cause.sql';
    await db.execute(sql`DROP INDEX outbox_news`);
    await db.execute(sql`DELETE FROM migrations WHERE name = ${file}`);
    const index = sql`SELECT indisvalid AS valid FROM pg_index WHERE indexrelid = to_regclass('outbox_news')`;
    const found = async () => (await db.execute(index)).rows;
    const backup = async (tx: Database) => {
      await tx.execute(sql`SELECT FROM outbox, migrations`);
      const updated = await start(shared);
      const workers = updated.work();
      await vi.waitFor(async () => expect(await found()).toEqual([{ valid: false }]));
      await other.buildIndexes();
      await workers.stop();
      await updated.close();
      expect(await found()).toEqual([{ valid: false }]);
    };
    await db.transaction(backup, { isolationLevel: 'repeatable read' });
    await vi.waitFor(async () => expect(await found()).toEqual([{ valid: true }]));
    await vi.waitFor(async () => {
      await other.buildIndexes();
      expect((await db.execute(sql`SELECT FROM migrations WHERE name = ${file}`)).rows).toHaveLength(1);
    });
  });

  it('share sessions', async () => {
    const { browser } = await signUp(one.app);
    const elsewhere = new Browser(other.app);
    for (const [name, value] of browser.cookies) elsewhere.cookies.set(name, value);
    expect((await elsewhere.get('/me/account')).statusCode).toBe(200);
    await browser.post('/auth/logout');
    expect((await elsewhere.get('/me/account')).statusCode).toBe(401);
  });

  it('serve the same images', async () => {
    const red = { width: 40, height: 30, channels: 3, background: 'red' } as const;
    const photo = await sharp({ create: red }).png().toBuffer();
    const form = new FormData();
    form.set('file', new Blob([new Uint8Array(photo)]), 'photo.png');
    const { url } = (await new Browser(one.app).call('POST', '/media/upload?kind=reference', form)).json();
    expect((await other.app.inject(new URL(url).pathname)).statusCode).toBe(200);
  });
});
