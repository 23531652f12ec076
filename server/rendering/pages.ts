import { existsSync, readFileSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import staticFiles from '@fastify/static';
import type { FastifyInstance } from 'fastify';
import { DAY, SECOND } from '../base/clock.ts';
import { HttpError } from '../base/errors.ts';
import { acceptsBrotli } from '../http/compression.ts';
import type { PageSource } from './page.ts';
import { startRenderer } from './ssr.ts';

/** Files with a content hash in their name. */
const HASHED = /-[\w-]{8}\.(js|css)$/;

/** URLs that contain a secret token, which must not reach other sites in the `Referer` header. */
const KEYED = /^\/(accedi|app\/progetti|consenso)\//;

/**
 * Query parameters that pages read while the server renders them. Others, such as tracking parameters, are
 * dropped, so that visitors can share a rendered page.
 */
const QUERY_KEYS = [
  ...['da', 'ritorno', 'returnTo', 'registrati', 'errore', 'token'],
  ...['stile', 'citta', 'disponibilita', 'src'],
  ...['artista', 'wanted', 'flash', 'studio'],
];

/** Returns the folder of the latest build. A running server keeps the build that it started with. */
export function newestBuild(): string {
  const builds = join(import.meta.dirname, '../..', 'dist');
  const newest = join(builds, 'newest');
  if (!existsSync(newest)) throw new Error('The app is not built yet: run "npm start" or "npm run build".');
  return join(builds, readFileSync(newest, 'utf8'));
}

/**
 * Serves the app from its build folder: static files, and a page for every other URL. Pages that need no
 * session are rendered completely; the others are a frame that the browser fills.
 */
export async function servePages(app: FastifyInstance, source: PageSource): Promise<void> {
  await app.register(staticFiles, {
    root: join(source.buildFolder, 'browser'),
    wildcard: false,
    // `.well-known/` holds the operator's files for links that open in the native apps.
    serveDotFiles: true,
    dotfiles: 'allow',
    index: false,
    globIgnore: ['index.csr.html', '**/*.br', '**/*.gz'],
    preCompressed: true,
    cacheControl: false,
    // The `ETag` header makes `Last-Modified` redundant.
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
  const render = startRenderer(app, source);
  app.get('/*', async (request, reply) => {
    if (request.url.startsWith('/api/')) throw new HttpError('NOT_FOUND');
    // Redirect 127.0.0.1 to localhost: it is another origin, and the API refuses to write for other origins.
    if (hostname === 'localhost' && request.hostname === '127.0.0.1') {
      return reply.redirect(`http://${host}${request.url}`);
    }
    // Once the marketplace is open, QR codes from trade fairs lead to the sign-up for artists.
    if (!source.site.preregistration && request.url.startsWith('/?src=')) {
      return reply.redirect('/accedi?registrati=artista');
    }
    const { status, location, tag, policy, html, packed } = await render(
      request.ip,
      renderedUrl(request.url),
    );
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
    return acceptsBrotli(request) ? reply.header('content-encoding', 'br').send(packed) : reply.send(html);
  });
}

/**
 * Returns a URL that can be decoded. If the URL of a page was cut off inside a percent-encoded character,
 * escapes every "%", so that the app can show its "not found" page. URLs of the API stay as they are, and are
 * refused.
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

const parsePath = (url: string) => new URL(url.replace(/^[/\\]+/, '/'), 'http://localhost');

/**
 * The URL that a page has moved to, with the whole query of the request. The renderer sees only the
 * parameters in `QUERY_KEYS`.
 */
function withQueryOf(url: string, location: string): string {
  const { pathname, searchParams } = parsePath(location);
  for (const [key, value] of parsePath(url).searchParams) searchParams.set(key, value);
  return searchParams.size ? `${pathname}?${searchParams}` : pathname;
}

/** The part of a URL that affects how its page is rendered. */
function renderedUrl(url: string): string {
  const { pathname, searchParams } = parsePath(url);
  const query = new URLSearchParams([...searchParams].filter(([key]) => QUERY_KEYS.includes(key)));
  return query.size ? `${pathname}?${query}` : pathname;
}
