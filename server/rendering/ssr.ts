import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import type { FastifyInstance } from 'fastify';
import { Piscina } from 'piscina';
import { cachedFor } from '../base/cached-for.ts';
import { HOUR, MINUTE, SECOND } from '../base/clock.ts';
import { describeError } from '../base/errors.ts';
import { isThisMachine, network } from '../base/rate-limits.ts';
import { pageMaker, type Page, type PageSource } from './page.ts';
import type { PageRequest } from './ssr-worker.ts';

/**
 * Signed-in areas, whose content the browser renders. Without a query, the part rendered by the server never
 * changes.
 */
const AREA = /^\/(app|artista|studio)(\/[^?]*)?$/;

/** Timeout for rendering a page on the server. After it, the browser renders the page itself. */
const RENDER_TIMEOUT = 10 * SECOND;

/** How long a rendered page is reused. It is the same for every visitor. */
const CACHE_TIME = 5 * SECOND;

/**
 * Starts the worker threads that render pages, and ends them with the server. Returns a function that renders
 * the page at a URL for a client's IP address.
 */
export function startRenderer(
  app: FastifyInstance,
  source: PageSource,
): (ip: string, url: string) => Promise<Page> {
  const makePage = pageMaker(source);
  const emptyPage = readFileSync(join(source.buildFolder, 'browser', 'index.csr.html'), 'utf8');
  // Empty page that the browser renders itself, sent when rendering on the server fails. Visitors see no
  // difference. The status 503 makes search engines come back instead of indexing an empty page.
  const frame = makePage(emptyPage, new Response(null, { status: 503 }));
  const nothing = makePage(emptyPage, new Response(null, { status: 404 }));
  // Rendered pages survive minor garbage collection, and in such a small heap they cause a major one every
  // few pages. Letting the heap double before each major collection makes rendering 10% cheaper.
  setFlagsFromString('--heap-growing-percent=100');
  const renderer = new Piscina<PageRequest, Page | null>({
    filename: join(import.meta.dirname, 'ssr-worker.ts'),
    workerData: source,
    minThreads: 1,
    maxThreads: 4,
    idleTimeout: MINUTE,
    // Render another page while one waits for its data.
    concurrentTasksPerWorker: 2,
    maxQueue: 200,
    // Rendering creates a lot of short-lived garbage: a larger young generation saves 5% of the time.
    resourceLimits: { maxOldGenerationSizeMb: 256, maxYoungGenerationSizeMb: 96 },
  });
  let closing = false;
  app.addHook('onClose', () => {
    closing = true;
    return renderer.destroy();
  });
  const renderAnew = async (path: string): Promise<Page> => {
    const apiOrigin = app.listeningOrigin.replace(/0\.0\.0\.0|\[::\]/, '127.0.0.1');
    return (
      (await renderer.run({ path, apiOrigin }, { signal: AbortSignal.timeout(RENDER_TIMEOUT) })) ?? nothing
    );
  };
  const renderArea = cachedFor(HOUR, renderAnew);
  const renderOnce = cachedFor(CACHE_TIME, async (path): Promise<Page> => {
    try {
      return await (AREA.test(path) ? renderArea(path) : renderAnew(path));
    } catch (error) {
      // Closing the server aborts pages that are being rendered: that isn't an error.
      if (!closing) app.log.error({ error: describeError(error) }, 'A page could not be rendered');
      return frame;
    }
  });
  return limitPerNetwork(renderOnce, frame);
}

/** Maximum number of pages rendered at the same time for one client network. */
const MAX_PARALLEL_PER_NETWORK = 4;

/**
 * Limits concurrent calls per client network. Calls above the limit return `otherwise` at once, so that one
 * client's thousand requests don't delay everybody else's.
 */
function limitPerNetwork<Result>(work: (key: string) => Promise<Result>, otherwise: Result) {
  const waiting = new Map<string, number>();
  return async (ip: string, key: string): Promise<Result> => {
    if (isThisMachine(ip)) return work(key);
    const caller = network(ip);
    const others = waiting.get(caller) ?? 0;
    if (others >= MAX_PARALLEL_PER_NETWORK) return otherwise;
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
