import { chromium } from '@playwright/test';
import config from '../playwright.config.ts';
import type { Figure } from './figures.ts';

interface Load {
  /** Transferred kilobytes. */
  readonly script: number;
  readonly font: number;
  readonly all: number;
  /** Cumulative layout shift. */
  readonly shift: number;
}

export async function measureFirstLoad(url: string): Promise<Figure[]> {
  const { script, font, shift } = await load(`${url}/accedi`);
  return [
    { what: 'JavaScript of the first visit', measured: script, unit: 'kB', atMost: 130 },
    { what: 'fonts of the first visit', measured: font, unit: 'kB', atMost: 36 },
    { what: 'layout shift', measured: shift, unit: '', atMost: 0 },
  ];
}

/** Measures the page of a sample artist with twelve photos. */
export async function measureArtistPage(url: string): Promise<Figure[]> {
  const { script, all, shift } = await load(`${url}/artisti/irene-bortolan`);
  return [
    { what: 'artist’s page: JavaScript', measured: script, unit: 'kB', atMost: 130 },
    { what: 'artist’s page: everything', measured: all, unit: 'kB', atMost: 400 },
    { what: 'artist’s page: layout shift', measured: shift, unit: '', atMost: 0 },
  ];
}

async function load(address: string): Promise<Load> {
  const browser = await chromium.launch(config.use?.launchOptions);
  const phone = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 3 };
  const page = await browser.newPage(phone);
  const network = await page.context().newCDPSession(page);
  const kinds = new Map<string, string>();
  const bytes = { script: 0, font: 0, all: 0 };
  await network.send('Network.enable');
  network.on('Network.responseReceived', ({ requestId, type }) => kinds.set(requestId, type));
  network.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    if (kinds.get(requestId) === 'Script') bytes.script += encodedDataLength;
    if (kinds.get(requestId) === 'Font') bytes.font += encodedDataLength;
    bytes.all += encodedDataLength;
  });

  const answer = await page.goto(address, { waitUntil: 'networkidle' });
  if (!answer?.ok()) throw new Error(`${address} returned ${answer?.status()}`);
  const shift = await page.evaluate<number>(`new Promise((resolve) => {
    let sum = 0;
    const add = (list) => list.getEntries().forEach((entry) => (sum += entry.value));
    new PerformanceObserver(add).observe({ type: 'layout-shift', buffered: true });
    setTimeout(() => resolve(sum), 300);
  })`);
  await browser.close();
  const kilobytes = (count: number) => Math.round(count / 100) / 10;
  return {
    script: kilobytes(bytes.script),
    font: kilobytes(bytes.font),
    all: kilobytes(bytes.all),
    shift: Math.round(shift * 1000) / 1000,
  };
}
