/** Measures how much processor time responses take. Requests per second would say more about the machine. */
import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import '@angular/compiler';
import { Component, enableProdMode } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { provideServerRendering, renderApplication } from '@angular/platform-server';
import { readSettings } from '../server/base/settings.ts';
import { serve } from '../server/serve.ts';
import type { Figure } from './figures.ts';

/** Odd, so that the median is one of the results. */
const ROUNDS = 5;

/** Starts a server to measure. With a `databaseUrl` the server starts empty, otherwise with sample data. */
export async function openServer(databaseUrl?: string) {
  const dataDir = mkdtempSync(join(tmpdir(), 'vellora-bench-'));
  const env = { DATA_DIR: dataDir, DATABASE_URL: databaseUrl, HOST: '127.0.0.1', PORT: '3977' };
  const settings = readSettings({ ...env, RATE_LIMITS: 'off', LOG_LEVEL: 'warn' });
  const server = await serve(settings);
  return {
    url: server.url,
    close: async () => {
      await server.close();
      rmSync(dataDir, { recursive: true, force: true });
    },
  };
}

export const newAccount = (intent: 'ARTIST' | 'CLIENT') => ({
  name: 'Prova',
  email: `${randomUUID()}@example.org`,
  password: randomUUID(),
  intent,
  native: false,
});

/** Processor time per response, in microseconds. */
interface Cost {
  readonly all: number;
  /** Time spent in the main thread, which handles all requests. */
  readonly answering: number;
}

async function costOf(times: number, work: () => Promise<unknown>): Promise<Cost> {
  const [all, answering] = [process.cpuUsage(), process.threadCpuUsage()];
  await work();
  const sum = ({ user, system }: NodeJS.CpuUsage) => (user + system) / times;
  return { all: sum(process.cpuUsage(all)), answering: sum(process.threadCpuUsage(answering)) };
}

/** Requests `address` the given number of times. Each "[<id>]" in it is replaced by a different text every time. */
const visits = (times: number, address: string, cookie = '') =>
  costOf(times, async () => {
    const visitors = join(import.meta.dirname, 'visitors.ts');
    await promisify(execFile)(process.execPath, [visitors, address, String(times), cookie]);
  });

/**
 * Renders an empty page with the framework alone. The cost of our pages is compared with it, so that the result hardly
 * depends on the machine.
 */
const emptyPages = (times: number) =>
  costOf(times, async () => {
    const Empty = Component({ selector: 'app-root', template: '' })(class {});
    const page = { document: '<app-root></app-root>', url: 'http://localhost', allowedHosts: ['localhost'] };
    const providers = [provideServerRendering()];
    for (let count = 0; count < times; count++) {
      await renderApplication((context) => bootstrapApplication(Empty, { providers }, context), page);
    }
  });

export async function measureCosts(url: string): Promise<Figure[]> {
  enableProdMode();
  const answer = await fetch(`${url}/api/auth/register`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(newAccount('CLIENT')),
  });
  const cookie = answer.headers
    .getSetCookie()
    .map((each) => each.split(';')[0])
    .join('; ');

  const rounds: Record<'session' | 'known' | 'drawn' | 'answering', number>[] = [];
  for (let round = 0; round <= ROUNDS; round++) {
    // Without a cookie, this endpoint returns a constant.
    const constant = await visits(5000, `${url}/api/auth/session`);
    const session = await visits(5000, `${url}/api/auth/session`, cookie);
    const known = await visits(5000, `${url}/accedi`);
    // Empty pages take so little time that a few hundred would mostly measure background noise.
    const empty = await emptyPages(3000);
    const drawn = await visits(300, `${url}/accedi?da=/[<id>]`);
    rounds.push({
      session: session.all / constant.all,
      known: known.all / constant.all,
      drawn: drawn.all / empty.all,
      answering: (100 * drawn.answering) / drawn.all,
    });
  }
  // Ignores the first round, which only warms up the server.
  const median = (kind: keyof (typeof rounds)[number]) => {
    const sorted = rounds.slice(1).map((round) => round[kind]);
    return Math.round(sorted.sort((one, other) => one - other)[(ROUNDS - 1) / 2] * 10) / 10;
  };
  return [
    {
      what: 'GET /auth/session, relative to a constant response',
      measured: median('session'),
      unit: '×',
      atMost: 3,
    },
    { what: 'cached page, relative to a constant response', measured: median('known'), unit: '×', atMost: 4 },
    { what: 'rendered page, relative to an empty page', measured: median('drawn'), unit: '×', atMost: 65 },
    { what: 'rendered page: share of the main thread', measured: median('answering'), unit: '%', atMost: 10 },
  ];
}
