/** Measures API requests, one after the other. */
import { performance } from 'node:perf_hooks';
import { sql } from 'drizzle-orm';
import type { FastifyInstance } from 'fastify';
import { Sessions } from '../server/auth/sessions.ts';
import type { Settings } from '../server/base/settings.ts';
import type { Database } from '../server/database/connect.ts';
import { slowness } from './pace.ts';

/**
 * Times in milliseconds. `slow` is the 90th percentile, and `bareQuery` the time of a minimal database query for
 * comparison.
 */
export interface Measured {
  readonly name: string;
  readonly median: number;
  readonly slow: number;
  readonly bareQuery: number;
  readonly limit: number;
}

/** Starts a session for the account with this email address. */
export async function signIn(db: Database, settings: Settings, email: string): Promise<string> {
  const { rows } = await db.execute<{ id: string }>(sql`SELECT id FROM users WHERE email = ${email}`);
  const device = { native: true, userAgent: null, ip: '127.0.0.1' };
  return (await new Sessions(db, settings).start(db, rows[0].id, device)).access;
}

export async function get(app: FastifyInstance, path: string, access?: string): Promise<void> {
  const headers = access ? { authorization: `Bearer ${access}` } : {};
  const answer = await app.inject({ url: `/api${path}`, headers });
  if (answer.statusCode !== 200) throw new Error(`${path} returned ${answer.statusCode}: ${answer.body}`);
}

export async function time(tokens: readonly string[], work: (token: string) => Promise<unknown>) {
  const times: number[] = [];
  // Runs everything twice, because the first round only warms up the server.
  for (const token of [...tokens, ...tokens]) {
    const pace = slowness();
    const start = performance.now();
    await work(token);
    times.push((performance.now() - start) / pace);
  }
  const sorted = times.slice(tokens.length).sort((one, other) => one - other);
  const at = (share: number) => Math.round(sorted[Math.floor(sorted.length * share)] * 10) / 10;
  return { median: at(0.5), slow: at(0.9) };
}
