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
  /** Server settings that this test file overrides. */
  settings: Partial<Settings>;
  dataDir: string;
  /** Server with a database of its own, shared by all tests of one worker. */
  server: RunningServer;
}

interface Mailboxes {
  /** Returns the emails sent to this address so far, oldest first. */
  mailsTo: (address: string) => string[];
  /** Returns the link in each email sent to this address, oldest first. */
  mailedLinks: (address: string) => string[];
}

/** Test with a browser and a complete server, whose database can be read directly. */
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

/**
 * Returns the projects whose tokens this page's device has stored. The database may contain those of other
 * tests.
 */
export async function projectsOf(page: Page, { db }: RunningServer) {
  const tokens = await page.evaluate(() => localStorage.getItem('vellora.project.tokens'));
  return db
    .select()
    .from(projects)
    .where(inArray(projects.publicToken, JSON.parse(tokens ?? '[]')));
}

/** Runs the accessibility check on the main content. */
export async function expectNoBarriers(page: Page): Promise<void> {
  // Waits for animations, because text may have too little contrast during a colour change or a fade-in.
  await page.evaluate(async () => {
    await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)));
    // Endless and scroll-driven animations never finish.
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
