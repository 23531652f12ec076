import { existsSync, readFileSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import staticFiles from '@fastify/static';
import type { FastifyInstance } from 'fastify';
import { DAY, SECOND } from './base/clock.ts';
import { Refusal } from './base/errors.ts';
import { startDrawing } from './drawings.ts';
import { takesPacked } from './packing.ts';
import type { PageSource } from './page.ts';

/** Files whose name changes with their content. */
const HASHED = /-[\w-]{8}\.(js|css)$/;

/** Addresses that hold a key: no other site may learn them from a link. */
const KEYED = /^\/(accedi|app\/progetti|consenso)\//;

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
  await app.register(staticFiles, {
    root: join(source.buildFolder, 'browser'),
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
  const draw = startDrawing(app, source);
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
