import { chromium, type Page } from '@playwright/test';
import config from '../playwright.config.ts';
import type { Figure } from './figures.ts';
import { takeTime } from './pace.ts';

const ROUNDS = 5;

/** How many milliseconds the emulated phone takes for `takeTime`. The same on every machine. */
const PHONE = 46;

interface Visit {
  readonly path: string;
  /** Name of the button that is tapped as soon as it is visible. */
  readonly button: string;
  /** Selector of what appears after the tap. */
  readonly answer: string;
}

const BRIEF = { path: '/app/progetti/brief', button: 'Continua', answer: 'vl-style-picker' };
const SIGN_IN = { path: '/accedi', button: 'Crea un account', answer: '#repeat' };

/** Measures the first seconds of a new visitor with a slow phone and a slow connection. */
export async function measureSlowPhone(url: string): Promise<Figure[]> {
  const brief = await median(BRIEF, url);
  const signIn = await median(SIGN_IN, url);
  const unit = 'ms';
  return [
    { what: 'slow phone, brief: first content', measured: brief.content, unit, atMost: 1000 },
    { what: 'slow phone, brief: first response to a tap', measured: brief.answered, unit, atMost: 2400 },
    { what: 'slow phone, sign-in: first content', measured: signIn.content, unit },
    { what: 'slow phone, sign-in: first response to a tap', measured: signIn.answered, unit },
  ];
}

async function median(visit: Visit, url: string) {
  const times = [];
  for (let round = 0; round < ROUNDS; round++) times.push(await timesOf(visit, url));
  const middle = (values: number[]) =>
    Math.round(values.sort((one, other) => one - other)[Math.floor(ROUNDS / 2)]);
  return {
    content: middle(times.map(({ content }) => content)),
    answered: middle(times.map(({ answered }) => answered)),
  };
}

/** Opens a page in a new browser, throttled to the speed of a slow phone. */
export async function openSlowPhone(): Promise<Page> {
  const browser = await chromium.launch(config.use?.launchOptions);
  const viewport = { width: 390, height: 844 };
  const page = await browser.newPage({ viewport, hasTouch: true, isMobile: true, locale: 'it-IT' });
  const phone = await page.context().newCDPSession(page);
  const rate = Math.max(1, PHONE / (await page.evaluate(takeTime, 5)));
  await phone.send('Emulation.setCPUThrottlingRate', { rate });
  await phone.send('Network.enable');
  // 1.6 Mbit/s down, half of that up.
  const line = { latency: 300, downloadThroughput: 200_000, uploadThroughput: 100_000 };
  await phone.send('Network.emulateNetworkConditions', { offline: false, ...line });
  return page;
}

async function timesOf({ path, button, answer }: Visit, url: string) {
  const page = await openSlowPhone();
  // The page records this itself, because querying it from here takes a slow phone another third of a second.
  await page.addInitScript((answer) => {
    new MutationObserver((_, observer) => {
      if (!document.querySelector(answer)) return;
      observer.disconnect();
      requestAnimationFrame(() => performance.mark('answered'));
    }).observe(document, { subtree: true, childList: true });
  }, answer);
  await page.goto(url + path, { waitUntil: 'commit' });
  await page.locator('button', { hasText: button }).tap();
  await page.locator(answer).waitFor();
  const times = await page.evaluate(() => ({
    answered: performance.getEntriesByName('answered')[0].startTime,
    content: performance.getEntriesByName('first-contentful-paint')[0].startTime,
  }));
  await page.context().browser()?.close();
  return times;
}
