import { chromium } from '@playwright/test';
import config from '../playwright.config.ts';
import type { Figure } from './figures.ts';

interface Load {
  script: number;
  font: number;
  shift: number;
}

/** What a first visit brings over the wire, and how far the page jumps while it arrives. */
export async function measureFirstLoad(url: string): Promise<Figure[]> {
  const browser = await chromium.launch(config.use?.launchOptions);
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  const load: Load = { script: 0, font: 0, shift: 0 };
  const network = await page.context().newCDPSession(page);
  const kinds = new Map<string, string>();
  await network.send('Network.enable');
  network.on('Network.responseReceived', ({ requestId, type }) => kinds.set(requestId, type));
  network.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    if (kinds.get(requestId) === 'Script') load.script += encodedDataLength;
    if (kinds.get(requestId) === 'Font') load.font += encodedDataLength;
  });

  await page.goto(`${url}/accedi`, { waitUntil: 'networkidle' });
  load.shift = await page.evaluate<number>(`new Promise((resolve) => {
    let sum = 0;
    const add = (list) => list.getEntries().forEach((entry) => (sum += entry.value));
    new PerformanceObserver(add).observe({ type: 'layout-shift', buffered: true });
    setTimeout(() => resolve(sum), 300);
  })`);
  await browser.close();
  const kilobytes = (bytes: number) => Math.round(bytes / 100) / 10;
  return [
    { what: 'JavaScript of the first visit', measured: kilobytes(load.script), unit: 'kB', atMost: 130 },
    { what: 'fonts of the first visit', measured: kilobytes(load.font), unit: 'kB', atMost: 40 },
    { what: 'layout shift', measured: Math.round(load.shift * 1000) / 1000, unit: '', atMost: 0 },
  ];
}
