import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import type { FastifyInstance } from 'fastify';
import { Piscina } from 'piscina';
import { HOUR, MINUTE, SECOND } from './base/clock.ts';
import { describeError } from './base/errors.ts';
import { isThisMachine, network } from './base/limits.ts';
import { sharedFor } from './base/shared-work.ts';
import type { PageRequest } from './draw-page.ts';
import { pageMaker, type Page, type PageSource } from './page.ts';

/** Pages that the browser fills. What is drawn of them reads nothing that could change, unless the query names something. */
const AREA = /^\/(app|artista|studio)(\/[^?]*)?$/;

/** How long somebody waits for a drawing before their browser gets to do it. */
const PATIENCE = 10 * SECOND;

/** A page is the same for everybody, so whoever asks for it within this time gets the same drawing. */
const FRESH = 5 * SECOND;

/** Draws the page at an address for whoever asks from this IP, in threads that end with the server. */
export function startDrawing(
  app: FastifyInstance,
  source: PageSource,
): (ip: string, address: string) => Promise<Page> {
  const makePage = pageMaker(source);
  const emptyPage = readFileSync(join(source.buildFolder, 'browser', 'index.csr.html'), 'utf8');
  // What the browser draws alone. It stands in for a page that could not be drawn here: people see no difference, and
  // search engines come back instead of keeping an empty page.
  const frame = makePage(emptyPage, new Response(null, { status: 503 }));
  const nothing = makePage(emptyPage, new Response(null, { status: 404 }));
  // A drawn page outlives the quick clearing up, and in so small a heap the thorough one follows every few pages. With
  // room for twice what is in use before it, a page costs a tenth less.
  setFlagsFromString('--heap-growing-percent=100');
  const drawing = new Piscina<PageRequest, Page | null>({
    filename: join(import.meta.dirname, 'draw-page.ts'),
    workerData: source,
    minThreads: 1,
    maxThreads: 4,
    idleTimeout: MINUTE,
    // While one page waits for its data, another is drawn.
    concurrentTasksPerWorker: 2,
    maxQueue: 200,
    // Every page leaves much behind at once: with room for it, a twentieth less time goes into clearing up.
    resourceLimits: { maxOldGenerationSizeMb: 256, maxYoungGenerationSizeMb: 96 },
  });
  let closing = false;
  app.addHook('onClose', () => {
    closing = true;
    return drawing.destroy();
  });
  const drawAnew = async (path: string): Promise<Page> => {
    const apiOrigin = app.listeningOrigin.replace(/0\.0\.0\.0|\[::\]/, '127.0.0.1');
    return (await drawing.run({ path, apiOrigin }, { signal: AbortSignal.timeout(PATIENCE) })) ?? nothing;
  };
  const drawArea = sharedFor(HOUR, drawAnew);
  const drawOnce = sharedFor(FRESH, async (path): Promise<Page> => {
    try {
      return await (AREA.test(path) ? drawArea(path) : drawAnew(path));
    } catch (error) {
      // What is being drawn when the server closes ends unfinished: that is no fault.
      if (!closing) app.log.error({ error: describeError(error) }, 'A page could not be drawn');
      return frame;
    }
  });
  return fairly(drawOnce, frame);
}

/** For how many pages one household waits at the same time. */
const MOST_AT_ONCE = 4;

/** Whoever asks for more at once gets the rest as `otherwise`: nobody else waits behind one caller's thousand pages. */
function fairly<Result>(work: (key: string) => Promise<Result>, otherwise: Result) {
  const waiting = new Map<string, number>();
  return async (ip: string, key: string): Promise<Result> => {
    if (isThisMachine(ip)) return work(key);
    const caller = network(ip);
    const others = waiting.get(caller) ?? 0;
    if (others >= MOST_AT_ONCE) return otherwise;
    waiting.set(caller, others + 1);
    try {
      return await work(key);
    } finally {
      const left = (waiting.get(caller) ?? 1) - 1;
      if (left) waiting.set(caller, left);
      else waiting.delete(caller);
    }
  };
}
