import { existsSync, readFileSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import staticFiles from '@fastify/static';
import type { FastifyInstance } from 'fastify';
import { Piscina } from 'piscina';
import { DAY, HOUR, MINUTE, SECOND } from './clock.ts';
import type { PageRequest } from './draw-page.ts';
import { describeError, Refusal } from './errors.ts';
import { isThisMachine, network } from './limits.ts';
import { takesPacked } from './packing.ts';
import { pageMaker, type Page, type PageSource } from './page.ts';

/** Files whose name changes with their content. */
const HASHED = /-[\w-]{8}\.(js|css)$/;

/** Addresses that hold a key: no other site may learn them from a link. */
const KEYED = /^\/(accedi|app\/progetti|consenso)\//;

/** Pages that the browser fills. What is drawn of them reads nothing that could change, unless the query names something. */
const AREA = /^\/(app|artista|studio)(\/[^?]*)?$/;

/**
 * What pages read of an address's query. The rest, such as the mark that a social network adds to its links, would
 * only keep people from sharing a drawing.
 */
const QUERY_KEYS = [
  ...['da', 'ritorno', 'returnTo', 'registrati', 'errore', 'token'],
  ...['stile', 'citta', 'disponibilita', 'src'],
  ...['artista', 'wanted', 'flash', 'studio'],
];

/** A server keeps to the build it began with, whatever is built beside it. */
export function newestBuild(): string {
  const builds = join(import.meta.dirname, '..', 'dist');
  const newest = join(builds, 'newest');
  if (!existsSync(newest)) throw new Error('The app is not built yet: run "npm start" or "npm run build".');
  return join(builds, readFileSync(newest, 'utf8'));
}

/**
 * The app itself, from the folder of its build: its files, and every other address as a page. Pages that need
 * no session come finished from here, the others as a frame that the browser fills.
 */
export async function servePages(app: FastifyInstance, source: PageSource): Promise<void> {
  const browserFolder = join(source.buildFolder, 'browser');
  await app.register(staticFiles, {
    root: browserFolder,
    wildcard: false,
    // An operator's files for links that open in the apps stand in `.well-known/`.
    serveDotFiles: true,
    dotfiles: 'allow',
    index: false,
    globIgnore: ['index.csr.html', '**/*.br', '**/*.gz'],
    preCompressed: true,
    cacheControl: false,
    // The tag says as much in fewer words.
    lastModified: false,
    acceptRanges: false,
    setHeaders: (reply, path) => {
      const file = path.replace(/\.(br|gz)$/, '');
      reply.header('x-content-type-options', 'nosniff');
      if (file.endsWith('/apple-app-site-association')) reply.header('content-type', 'application/json');
      reply.header(
        'cache-control',
        HASHED.test(file)
          ? `public, max-age=${(365 * DAY) / SECOND}, immutable`
          : /\.(webp|png|svg|jpg|woff2)$/.test(file)
            ? `public, max-age=${(7 * DAY) / SECOND}`
            : 'no-cache',
      );
    },
  });

  const { hostname, host } = new URL(source.site.webOrigin);
  const makePage = pageMaker(source);
  const emptyPage = readFileSync(join(browserFolder, 'index.csr.html'), 'utf8');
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
  const draw = fairly(drawOnce, frame);

  app.get('/*', async (request, reply) => {
    if (request.url.startsWith('/api/')) throw new Refusal('NOT_FOUND');
    // The same machine under another name: a browser would take it for another site and refuse to save anything.
    if (hostname === 'localhost' && request.hostname === '127.0.0.1') {
      return reply.redirect(`http://${host}${request.url}`);
    }
    const { status, location, tag, policy, html, packed } = await draw(request.ip, drawnAddress(request.url));
    if (location) reply.header('location', withQueryOf(request.url, location));
    reply
      .code(status)
      .type('text/html; charset=utf-8')
      .header('cache-control', 'no-cache')
      .header('etag', tag)
      .header('content-security-policy', policy)
      .header('vary', 'accept-encoding')
      .header('x-content-type-options', 'nosniff')
      .header('referrer-policy', KEYED.test(request.url) ? 'no-referrer' : 'strict-origin-when-cross-origin');
    if (status === 200 && request.headers['if-none-match'] === tag) return reply.code(304).send();
    return takesPacked(request) ? reply.header('content-encoding', 'br').send(packed) : reply.send(html);
  });
}

/**
 * An address as it can be read. One that was cut inside a "%" code leads nowhere, which is for a page to say: the API
 * refuses it.
 */
export function readableUrl({ url = '/' }: IncomingMessage): string {
  const [path] = url.split('?', 1);
  if (!path.includes('%') || path.startsWith('/api/')) return url;
  try {
    decodeURIComponent(path);
    return url;
  } catch {
    return path.replaceAll('%', '%25') + url.slice(path.length);
  }
}

const parseAddress = (url: string) => new URL(url.replace(/^[/\\]+/, '/'), 'http://localhost');

/** Where a page has moved to, with all that was asked of it: the drawing knows only a part of that. */
function withQueryOf(url: string, location: string): string {
  const { pathname, searchParams } = parseAddress(location);
  for (const [key, value] of parseAddress(url).searchParams) searchParams.set(key, value);
  return searchParams.size ? `${pathname}?${searchParams}` : pathname;
}

/** The part of an address that decides what its page looks like. */
function drawnAddress(url: string): string {
  const { pathname, searchParams } = parseAddress(url);
  const query = new URLSearchParams([...searchParams].filter(([key]) => QUERY_KEYS.includes(key)));
  return query.size ? `${pathname}?${query}` : pathname;
}

/** How long somebody waits for a drawing before their browser gets to do it. */
const PATIENCE = 10 * SECOND;

/** A page is the same for everybody, so whoever asks for it within this time gets the same drawing. */
const FRESH = 5 * SECOND;
const KEPT_PAGES = 300;

/** Does the work once for all who ask for the same thing at nearly the same time. */
export function sharedFor<Result>(freshMs: number, work: (key: string) => Promise<Result>) {
  const kept = new Map<string, { at: number; result: Promise<Result> }>();
  return (key: string): Promise<Result> => {
    const known = kept.get(key);
    if (known && Date.now() - known.at < freshMs) return known.result;
    const result = work(key);
    kept.delete(key);
    kept.set(key, { at: Date.now(), result });
    result.catch(() => kept.delete(key));
    const [oldest] = kept.keys();
    if (kept.size > KEPT_PAGES && oldest !== undefined) kept.delete(oldest);
    return result;
  };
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
