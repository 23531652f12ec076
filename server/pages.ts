import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';
import staticFiles from '@fastify/static';
import type { FastifyInstance } from 'fastify';
import { DAY, SECOND } from './clock.ts';
import { describeError, Refusal } from './errors.ts';
import { announceScripts } from './module-graph.ts';

/** Draws one page of the app; null where no route matches. */
type RenderPage = (request: Request) => Promise<Response | null>;

/** Files whose name changes with their content. */
const HASHED = /-[A-Z0-9]{8}\.(js|css)$/;

/** Addresses that hold a key: no other site may learn them from a link. */
const KEYED = /^\/(accedi|app\/progetti|consenso)\//;

/**
 * The app itself, from the folder of its build: its files, and every other address as a page. Pages that need
 * no session come finished from here, the others as a frame that the browser fills.
 */
export async function servePages(
  app: FastifyInstance,
  { buildFolder, webOrigin }: { buildFolder: string; webOrigin: string },
): Promise<void> {
  const script = join(buildFolder, 'server', 'server.mjs');
  if (!existsSync(script)) throw new Error('The app is not built yet: run "npm start" or "npm run build".');
  const { reqHandler } = (await import(pathToFileURL(script).href)) as { reqHandler: RenderPage };

  await app.register(staticFiles, {
    root: join(buildFolder, 'browser'),
    wildcard: false,
    index: false,
    globIgnore: ['index.csr.html', '**/*.br', '**/*.gz'],
    preCompressed: true,
    cacheControl: false,
    setHeaders: (reply, path) => {
      const file = path.replace(/\.(br|gz)$/, '');
      reply.header('x-content-type-options', 'nosniff');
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

  const { hostname, host } = new URL(webOrigin);
  // What the browser draws alone. It also stands in for a page that could not be drawn here.
  const frame = await readFile(join(buildFolder, 'browser', 'index.csr.html'));
  const announced = announceScripts(join(buildFolder, 'browser'));
  const giveUp = (error: unknown) => {
    app.log.error({ error: describeError(error) }, 'A page could not be drawn');
    return null;
  };
  const draw = sharedFor(FRESH, async (path: string): Promise<Page> => {
    // The page is asked for by its path alone: the host that a visitor names decides nothing.
    const answer = await reqHandler(new Request(new URL(path, 'http://localhost'))).catch(giveUp);
    const html = answer ? Buffer.from(announced(await answer.text())) : frame;
    return {
      status: answer?.status ?? 200,
      location: answer?.headers.get('location') ?? null,
      tag: `"${createHash('sha1').update(html).digest('base64url')}"`,
      html,
      packed: await brotli(html, { params: { [constants.BROTLI_PARAM_QUALITY]: 4 } }),
    };
  });

  app.get('/*', async (request, reply) => {
    if (request.url.startsWith('/api/')) throw new Refusal('NOT_FOUND');
    // The same machine under another name: a browser would take it for another site and refuse to save anything.
    if (hostname === 'localhost' && request.hostname === '127.0.0.1') {
      return reply.redirect(`http://${host}${request.url}`);
    }
    const { status, location, tag, html, packed } = await draw(request.url.replace(/^[/\\]+/, '/'));
    if (location) reply.header('location', location);
    reply
      .code(status)
      .type('text/html; charset=utf-8')
      .header('cache-control', 'no-cache')
      .header('etag', tag)
      .header('vary', 'accept-encoding')
      .header('x-content-type-options', 'nosniff')
      .header('referrer-policy', KEYED.test(request.url) ? 'no-referrer' : 'strict-origin-when-cross-origin');
    if (status === 200 && request.headers['if-none-match'] === tag) return reply.code(304).send();
    const takesPacked = /\bbr\b/.test(request.headers['accept-encoding'] ?? '');
    return takesPacked ? reply.header('content-encoding', 'br').send(packed) : reply.send(html);
  });
}

interface Page {
  readonly status: number;
  readonly location: string | null;
  readonly tag: string;
  readonly html: Buffer;
  readonly packed: Buffer;
}

const brotli = promisify(brotliCompress);

/** A page is the same for everybody, so whoever asks for it within this time gets the same drawing. */
const FRESH = 5 * SECOND;
const KEPT_PAGES = 300;

/** Does the work once for all who ask for the same thing at nearly the same time. */
function sharedFor<Result>(freshMs: number, work: (key: string) => Promise<Result>) {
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
