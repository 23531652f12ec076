import { spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import fs, { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { count, desc, eq, inArray, sql } from 'drizzle-orm';
import { afterAll, describe, expect, it, vi } from 'vitest';
import { violatedConstraint } from '../base/errors.ts';
import { openTestDatabase } from '../testing.ts';
import { connect, connectToServer, vacuum } from './connect.ts';
import { idempotencyKeys, users } from './schema/accounts.ts';
import { pageSlugs } from './schema/artists.ts';
import { calendarEntries, unavailablePeriods } from './schema/calendar.ts';
import { projects, projectReferences } from './schema/projects.ts';

const { db } = await openTestDatabase();

const person = async (email: string) => {
  const [{ id }] = await db.insert(users).values({ email, name: 'Ada' }).returning();
  return id;
};

describe('stored data', () => {
  it('is read back unchanged', async () => {
    const project = {
      publicToken: 'token',
      zoneSlugs: ['collo, "dietro"', '{}', 'NULL', ''],
      prefDays: [1, 7],
      sizeByZone: { collo: 12 },
      sentAt: '2026-03-29T01:59:59.999Z',
      status: 'SENT',
    } as const;
    const [stored] = await db
      .insert(projects)
      .values({ ...project, zoneSlugs: [...project.zoneSlugs], prefDays: [...project.prefDays] })
      .returning();
    expect(stored).toMatchObject(project);
    expect(stored.createdAt).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/);

    const reference = { projectId: stored.id, url: '/img/a.webp', kind: 'REFERENCE' } as const;
    const rows = await db.insert(projectReferences).values([reference, reference]).returning();
    expect(rows[1].position).toBe(Number(rows[0].position) + 1);

    const day = { personId: await person('days@example.org'), startsOn: '2026-03-29', endsOn: '2026-03-30' };
    expect((await db.insert(unavailablePeriods).values(day).returning())[0]).toMatchObject(day);
  });
});

it('reuses the space of deleted rows', async () => {
  const sizeAfterUse = async () => {
    const rows = Array.from({ length: 300 }, () => ({ key: randomUUID(), body: 'x'.repeat(1000) }));
    await db.insert(idempotencyKeys).values(rows);
    await db.delete(idempotencyKeys);
    await vacuum(db);
    return (await db.execute(sql`SELECT pg_relation_size('answers')`)).rows;
  };
  const size = await sizeAfterUse();
  expect(await sizeAfterUse()).toEqual(size);
});

describe('a calendar', () => {
  it('can’t hold overlapping entries', async () => {
    const personId = await person('calendar@example.org');
    const enter = (from: string, to: string, more: Partial<typeof calendarEntries.$inferInsert> = {}) =>
      db.insert(calendarEntries).values({
        personId,
        kind: 'BOOKING',
        startsAt: `2026-05-04T${from}:00.000Z`,
        endsAt: `2026-05-04T${to}:00.000Z`,
        ...more,
      });
    await enter('08:00', '10:00');
    await enter('10:00', '11:00', { kind: 'BLOCK' });
    await enter('09:00', '12:00', { status: 'CANCELLED' });
    await enter('09:00', '12:00', { forced: true });
    await enter('08:00', '10:00', { personId: await person('other@example.org') });
    const clash = await enter('09:59', '10:30').then(() => null, violatedConstraint);
    expect(clash).toBe('person_free');
  });
});

describe('a transaction', () => {
  it('is retried when a row that it refers to has just been deleted', async () => {
    // The first id stands for a user who was deleted a moment ago. The retry finds the second one.
    const found = [randomUUID(), await person('there@example.org')];
    const days = { startsOn: '2026-05-04', endsOn: '2026-05-05' };
    await db.transaction(async (tx) => {
      const [personId] = found.splice(0, 1);
      await tx.insert(unavailablePeriods).values({ personId, ...days });
    });
    expect(found).toEqual([]);
    const lost = db.transaction((tx) =>
      tx.insert(unavailablePeriods).values({ personId: randomUUID(), ...days }),
    );
    expect(await lost.then(() => null, violatedConstraint)).toBe('unavailable_periods_person_id_fkey');
  });

  it('succeeds after a deadlock', async () => {
    const people = [await person('one@example.org'), await person('two@example.org')];
    const rename = (ids: string[], name: string) =>
      db.transaction(async (tx) => {
        for (const id of ids) {
          await tx.update(users).set({ name }).where(eq(users.id, id));
          await wait(50);
        }
      });
    await Promise.all([rename(people, 'Eva'), rename(people.toReversed(), 'Ida')]);
    const names = await db.select({ name: users.name }).from(users).where(inArray(users.id, people));
    expect(names[0]).toEqual(names[1]);
  });

  it('succeeds after a deadlock even if it is a single statement', async () => {
    const people = [await person('first@example.org'), await person('second@example.org')];
    const isOneOf = inArray(users.id, people);
    const renamed = db.transaction(async (tx) => {
      for (const id of people) {
        await tx.update(users).set({ name: 'Eva' }).where(eq(users.id, id));
        await wait(200);
      }
    });
    await wait(100);
    // This statement has locked the second row and waits for the first one. It started waiting before the
    // transaction did, so PostgreSQL cancels this one.
    const names = db.select({ name: users.name }).from(users).where(isOneOf).orderBy(desc(users.email));
    expect(await names.for('update')).toEqual([{ name: 'Eva' }, { name: 'Eva' }]);
    await renamed;
  });
});

describe('the embedded database', () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'vellora-'));
  afterAll(() => rmSync(dataDir, { recursive: true, force: true }));

  it('keeps every acknowledged write when its process is killed', { timeout: 60_000 }, async () => {
    // The embedded database never lets the event loop run, so the script waits until each line is written.
    // Otherwise a slow reader would get no more lines once the pipe is full.
    const script = `
      import { connect } from '${join(import.meta.dirname, 'connect.ts')}';
      import { pageSlugs } from '${join(import.meta.dirname, 'schema/artists.ts')}';
      const { db } = await connect({ databaseUrl: null, dataDir: '${dataDir}' });
      for (let number = 1; ; number++) {
        await db.insert(pageSlugs).values({ slug: 'page-' + number });
        await new Promise((done) => process.stdout.write(number + '\\n', done));
      }`;
    const writer = spawn(process.execPath, ['--input-type=module', '-e', script], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const ended = once(writer, 'exit');
    let acknowledged = 0;
    for await (const text of writer.stdout) {
      acknowledged = Number(String(text).trim().split('\n').at(-1));
      if (acknowledged > 200) break;
    }
    writer.kill('SIGKILL');
    await ended;
    expect(acknowledged).toBeGreaterThan(200);

    const { db: reopened, close } = await connect({ databaseUrl: null, dataDir });
    const [{ kept }] = await reopened.select({ kept: count() }).from(pageSlugs);
    expect(kept).toBeGreaterThanOrEqual(acknowledged);

    await expect(connect({ databaseUrl: null, dataDir })).rejects.toThrow('already uses the data folder');
    await close();
  });

  it('isn’t opened on a disk that is nearly full', async () => {
    const disk = vi.spyOn(fs, 'statfsSync');
    const openWith = async (roomMb: number) => {
      disk.mockReturnValue({ ...fs.statfsSync(dataDir), blocks: 1000, bavail: roomMb, bsize: 2 ** 20 });
      syncBuiltinESMExports();
      await (await connect({ databaseUrl: null, dataDir })).close();
    };
    await expect(openWith(100)).rejects.toThrow('100 are left');
    await openWith(200);
    disk.mockRestore();
    syncBuiltinESMExports();
  });

  it('says to which user its files must belong if it can’t be opened', async () => {
    // A folder in place of this file fails like a file that belongs to another user, also for root.
    const lock = join(dataDir, 'db/postmaster.pid');
    rmSync(lock, { force: true });
    mkdirSync(lock);
    await expect(connect({ databaseUrl: null, dataDir })).rejects.toThrow('belong to the user');
    rmSync(lock, { recursive: true });
  });

  it('rejects queries that bypass the open transaction, instead of waiting forever', async () => {
    const { db: embedded, close } = await connect({ databaseUrl: null, dataDir });
    const nested = embedded.transaction(async (tx) => {
      await tx.insert(pageSlugs).values({ slug: 'inside' });
      await embedded.select().from(pageSlugs);
    });
    await expect(nested).rejects.toThrow('Failed query');
    expect(await embedded.select().from(pageSlugs).where(eq(pageSlugs.slug, 'inside'))).toEqual([]);
    await close();
  });
});

const server = process.env['TEST_DATABASE_URL'];

it.skipIf(!server)('names DATABASE_URL when the database server refuses the connection', async () => {
  const nowhere = new URL('/nowhere', server);
  await expect(connectToServer(nowhere.href)).rejects.toThrow('DATABASE_URL');
});
