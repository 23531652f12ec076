import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import autocannon from 'autocannon';
import { serve } from '../server/serve.ts';
import type { Family } from '../server/services.ts';
import { readSettings } from '../server/settings.ts';

const SECONDS = 4;

/** The server that the rates and the first load are measured on, with one call that answers a constant. */
export async function openServer(databaseUrl: string) {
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

async function perSecond(url: string, headers: Record<string, string> = {}): Promise<number> {
  const load = { url, headers, connections: 50, workers: 1 };
  await autocannon({ ...load, duration: 1 });
  const { requests, non2xx, errors } = await autocannon({ ...load, duration: SECONDS });
  if (non2xx || errors) throw new Error(`${url}: ${non2xx} refusals, ${errors} errors`);
  return Math.round(requests.average);
}

export async function measureRates(url: string) {
  const answer = await fetch(`${url}/api/auth/register`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({
      name: 'Prova',
      email: `${randomUUID()}@example.org`,
      password: randomUUID(),
      intent: 'CLIENT',
      native: false,
    }),
  });
  const cookie = answer.headers
    .getSetCookie()
    .map((each) => each.split(';')[0])
    .join('; ');

  const constant = await perSecond(`${url}/api/constant`);
  const session = await perSecond(`${url}/api/auth/session`, { cookie });
  const page = await perSecond(`${url}/accedi`);
  const drawings = await drawnPerSecond(url);
  return [
    { what: 'a constant answer', measured: `${constant}/s`, wanted: '' },
    {
      what: 'GET /auth/session, signed in',
      measured: `${session}/s, ${Math.round((100 * session) / constant)} % of the constant`,
      wanted: 'at least 33 %',
    },
    { what: 'a page from the server', measured: `${page}/s`, wanted: 'at least 300/s' },
    { what: 'the same, drawn anew each time', measured: `${drawings}/s`, wanted: '' },
  ];
}

/** Each address is a page of its own for the server, so that none is taken from those it keeps. */
async function drawnPerSecond(url: string): Promise<number> {
  const start = performance.now();
  let drawn = 0;
  const visit = async () => {
    while (performance.now() - start < SECONDS * 1000) {
      const page = await fetch(`${url}/accedi?x=${randomUUID()}`);
      await page.arrayBuffer();
      drawn++;
    }
  };
  await Promise.all(Array.from({ length: 8 }, visit));
  return Math.round(drawn / SECONDS);
}
