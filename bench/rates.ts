import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import autocannon from 'autocannon';
import { serve } from '../server/serve.ts';
import type { Family } from '../server/services.ts';
import { readSettings } from '../server/settings.ts';
import type { Figure } from './figures.ts';

const SECONDS = 4;

/**
 * A server to measure on, with one call that answers a constant. Without a database of its own it is full of sample
 * people, otherwise empty.
 */
export async function openServer(databaseUrl?: string) {
  const dataDir = mkdtempSync(join(tmpdir(), 'vellora-bench-'));
  const env = { DATA_DIR: dataDir, DATABASE_URL: databaseUrl, HOST: '127.0.0.1', PORT: '3977' };
  const settings = readSettings({ ...env, RATE_LIMITS: 'off', LOG_LEVEL: 'warn' });
  const constant: Family = async (app) => {
    app.get('/constant', async () => ({ refreshable: true }));
  };
  const server = await serve(settings, { moreFamilies: [constant] });
  return {
    url: server.url,
    close: async () => {
      await server.close();
      rmSync(dataDir, { recursive: true, force: true });
    },
  };
}

/** Visitors ask from a thread of their own. Each "[<id>]" in the path becomes another text every time. */
async function perSecond(url: string, path: string, cookie = '', connections = 50): Promise<number> {
  const load = {
    url,
    connections,
    workers: 1,
    requests: [{ path, headers: { cookie } }],
    idReplacement: true,
  };
  await autocannon({ ...load, duration: 1 });
  const { requests, non2xx, errors } = await autocannon({ ...load, duration: SECONDS });
  if (non2xx || errors) throw new Error(`${path}: ${non2xx} refusals, ${errors} errors`);
  return Math.round(requests.average);
}

export const newAccount = (intent: 'ARTIST' | 'CLIENT') => ({
  name: 'Prova',
  email: `${randomUUID()}@example.org`,
  password: randomUUID(),
  intent,
  native: false,
});

export async function measureRates(url: string): Promise<Figure[]> {
  const answer = await fetch(`${url}/api/auth/register`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(newAccount('CLIENT')),
  });
  const cookie = answer.headers
    .getSetCookie()
    .map((each) => each.split(';')[0])
    .join('; ');

  const constant = await perSecond(url, '/api/constant');
  const session = await perSecond(url, '/api/auth/session', cookie);
  const shared = await perSecond(url, '/accedi');
  const [drawn, meanwhile] = await Promise.all([
    perSecond(url, '/accedi?da=/[<id>]', '', 16),
    perSecond(url, '/api/auth/session', cookie),
  ]);
  const share = (part: number, whole: number) => Math.round((100 * part) / whole);
  return [
    { what: 'a constant answer', measured: constant, unit: '/s' },
    { what: 'GET /auth/session, signed in', measured: session, unit: '/s' },
    { what: '… of the constant', measured: share(session, constant), unit: '%', atLeast: 33 },
    { what: 'the same page', measured: shared, unit: '/s', atLeast: 300 },
    { what: 'different pages', measured: drawn, unit: '/s', atLeast: 300 },
    { what: 'sessions while they are drawn', measured: share(meanwhile, session), unit: '%', atLeast: 50 },
  ];
}
