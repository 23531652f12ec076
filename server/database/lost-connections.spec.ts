import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { connect as dial, createServer, type AddressInfo, type Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { eq, sql } from 'drizzle-orm';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { isoNow } from '../base/clock.ts';
import { withPgClient } from '../testing.ts';
import { type Connection, connectToServer } from './connect.ts';
import { rateCounters } from './schema/accounts.ts';

const server = process.env['TEST_DATABASE_URL'];

/**
 * A proxy in front of the database. It can close all connections, or drop their data without either side
 * noticing.
 */
async function openRoad(address: URL) {
  const travellers = new Set<Socket>();
  let silent = false;
  const road = createServer((near) => {
    const far = dial(Number(address.port), address.hostname);
    for (const [from, to] of [
      [near, far],
      [far, near],
    ]) {
      travellers.add(from);
      from.on('data', (data) => silent || to.write(data));
      from.on('close', () => silent || to.destroy());
      from.on('error', () => undefined);
    }
  });
  const open = async (port = 0) => {
    road.listen(port, '127.0.0.1');
    await once(road, 'listening');
    return (road.address() as AddressInfo).port;
  };
  const port = await open();
  const through = new URL(address);
  through.host = `127.0.0.1:${port}`;
  return {
    url: through.href,
    cut() {
      for (const traveller of travellers) traveller.destroy();
      travellers.clear();
    },
    silence(on: boolean) {
      silent = on;
      travellers.clear();
    },
    close: () => void road.close(),
    open: () => open(port),
  };
}

describe.skipIf(!server)('an unresponsive database', { timeout: 60_000 }, () => {
  let road: Awaited<ReturnType<typeof openRoad>>;
  let connection: Connection;
  beforeAll(async () => {
    road = await openRoad(new URL(String(server)));
    connection = await connectToServer(road.url);
  });
  afterAll(async () => {
    await connection.close();
    road.cut();
    road.close();
  });

  const ask = () => connection.db.execute(sql`SELECT pg_sleep(0.002)`);
  const begin = () => connection.db.transaction((tx) => tx.execute(sql`SELECT pg_sleep(0.002)`));

  /** Sends queries from fifty callers until `until` resolves. Counts the successes and the failures. */
  async function load(until: Promise<unknown>): Promise<{ good: number; failed: number }> {
    const count = { good: 0, failed: 0 };
    let over = false;
    const caller = async (call: () => Promise<unknown>) => {
      while (!over)
        await call().then(
          () => count.good++,
          () => count.failed++,
        );
    };
    const callers = Array.from({ length: 50 }, (_, index) => caller(index % 2 ? ask : begin));
    await until;
    over = true;
    await Promise.all(callers);
    return count;
  }

  it('loses only the queries in flight', async () => {
    const cuts = async () => {
      for (let cut = 0; cut < 10; cut++) {
        await wait(200);
        road.cut();
      }
    };
    expect((await load(cuts())).failed).toBeGreaterThan(40);
    expect(await load(wait(500))).toMatchObject({ failed: 0 });
  });

  it('doesn’t prevent later jobs', async () => {
    await expect(connection.alone(async () => road.cut())).rejects.toThrow();
    let runs = 0;
    await connection.alone(async () => void runs++);
    expect(runs).toBe(1);
  });

  it('is waited for at startup', async () => {
    const log = vi.spyOn(console, 'log').mockImplementation(() => undefined);
    road.close();
    const starting = connectToServer(road.url);
    const waiting = `Waiting for the database ${new URL(road.url).host}/postgres (ECONNREFUSED)`;
    await vi.waitFor(() => expect(log).toHaveBeenCalledWith(waiting));
    await road.open();
    await (await starting).close();
  });

  it('stores nothing from statements that have timed out, and doesn’t keep their connections', async () => {
    const { db } = connection;
    const key = randomUUID();
    await db.insert(rateCounters).values({ key, windowStart: isoNow() });
    const raise = () =>
      db
        .update(rateCounters)
        .set({ hits: 2 })
        .where(eq(rateCounters.key, key))
        .then(
          () => 'stored',
          () => 'failed',
        );
    const kept = await withPgClient(String(server), async (client) => {
      await client.query('BEGIN; LOCK TABLE rate_counters');
      const answers = await Promise.all(Array.from({ length: 20 }, raise));
      expect(new Set(answers)).toEqual(new Set(['failed']));
      const { rows } = await client.query(
        'SELECT count(*) FROM pg_stat_activity WHERE datname = current_database() AND wait_event_type = $1',
        ['Lock'],
      );
      return rows[0].count;
    });
    expect(kept).toBe(0);
    const [{ hits }] = await db.select().from(rateCounters).where(eq(rateCounters.key, key));
    expect(hits).toBe(1);
  });

  it('is detected even if the network reports no error', async () => {
    const silence = async () => {
      await wait(100);
      road.silence(true);
      await wait(1000);
      road.silence(false);
      await wait(12_000);
    };
    await load(silence());
    expect(await load(wait(500))).toMatchObject({ failed: 0 });
  });
});
