import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { AxeBuilder } from '@axe-core/playwright';
import { expect, test as base, type Page } from '@playwright/test';
import { inArray } from 'drizzle-orm';
import { readSettings, type Settings } from '../server/base/settings.ts';
import { projects } from '../server/database/schema/projects.ts';
import { serve, type RunningServer } from '../server/serve.ts';

export { expect };

interface World {
  /** What this file's server does differently. */
  settings: Partial<Settings>;
  dataDir: string;
  /** The product on a database of its own, shared by the journeys of one worker. */
  server: RunningServer;
}

interface Mailboxes {
  /** The texts that were mailed to an address so far, oldest first. */
  mailsTo: (address: string) => string[];
  /** What was mailed to an address so far, oldest first: the link of each mail. */
  mailedLinks: (address: string) => string[];
}

/** A journey: a browser and the whole server behind it, whose database can be read directly. */
export const test = base.extend<Mailboxes, World>({
  settings: [{}, { scope: 'worker', option: true }],
  dataDir: [
    async ({}, use) => {
      const folder = mkdtempSync(join(tmpdir(), 'vellora-journey-'));
      await use(folder);
      rmSync(folder, { recursive: true, force: true });
    },
    { scope: 'worker' },
  ],
  server: [
    async ({ settings, dataDir }, use) => {
      const place = { DATA_DIR: dataDir, HOST: '127.0.0.1', PORT: String(await freePort()) };
      const defaults = readSettings({ ...place, LOG_LEVEL: 'error', SAMPLE_DATA: 'off', RATE_LIMITS: 'off' });
      const server = await serve({ ...defaults, ...settings });
      await use(server);
      await server.close();
    },
    { scope: 'worker' },
  ],
  baseURL: async ({ server }, use) => use(server.url),
  mailsTo: async ({ dataDir }, use) => use((address) => mailsIn(join(dataDir, 'mail'), address)),
  mailedLinks: async ({ mailsTo }, use) =>
    use((address) => mailsTo(address).map((mail) => mail.match(/^http\S+/m)?.[0] ?? '')),
});

function mailsIn(folder: string, address: string): string[] {
  if (!existsSync(folder)) return [];
  return readdirSync(folder)
    .sort()
    .map((file) => readFileSync(join(folder, file), 'utf8'))
    .filter((mail) => mail.includes(`\nTo: ${address}`))
    .map((mail) => mail.replace(/=\r?\n/g, '').replaceAll('=3D', '='));
}

async function freePort(): Promise<number> {
  const probe = createServer().listen(0, '127.0.0.1');
  await once(probe, 'listening');
  const { port } = probe.address() as AddressInfo;
  probe.close();
  await once(probe, 'close');
  return port;
}

/** What this page's device has begun or sent, as it is stored. Other journeys may use the same database. */
export async function projectsOf(page: Page, { db }: RunningServer) {
  const tokens = await page.evaluate(() => localStorage.getItem('vellora.project.tokens'));
  return db
    .select()
    .from(projects)
    .where(inArray(projects.publicToken, JSON.parse(tokens ?? '[]')));
}

/** Nothing on the page keeps somebody out who hears it, or works it with a keyboard. */
export async function expectNoBarriers(page: Page): Promise<void> {
  // Halfway from one colour to another, or on a sheet that still fades in, a text may be too faint.
  await page.evaluate(async () => {
    await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)));
    // What turns for ever, or follows the scrolling, never finishes.
    const changes = document
      .getAnimations()
      .filter(
        ({ effect, timeline }) =>
          timeline === document.timeline && effect?.getComputedTiming().endTime !== Infinity,
      );
    await Promise.allSettled(changes.map(({ finished }) => finished));
  });
  const { violations } = await new AxeBuilder({ page }).include('main').analyze();
  expect(violations.map(({ id, nodes }) => [id, nodes.map((node) => node.html)])).toEqual([]);
}
