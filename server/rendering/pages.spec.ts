import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import fastify from 'fastify';
import { afterAll, expect, it } from 'vitest';
import { errorHandler } from '../base/errors.ts';
import { readableUrl, servePages } from './pages.ts';

const FRAME = 'the frame';

/** Fake server bundle of the app. It renders the requested URL as text. */
const DRAWING = `let drawn = 0;
export async function reqHandler({ url }, { apiOrigin }) {
  const { host, pathname, search } = new URL(url);
  if (pathname === '/broken') throw new Error('a fault of the page');
  if (pathname === '/hungry') for (const eaten = []; ; ) eaten.push(Array(1e6).fill(drawn));
  if (pathname === '/unmatched') return null;
  if (pathname === '/old') return new Response(null, { status: 301, headers: { location: '/new' } });
  if (pathname === '/site') return new Response('<head></head>' + VELLORA_SITE.webOrigin);
  if (pathname === '/api-of') return new Response(apiOrigin);
  if (pathname === '/count') return new Response(String(++drawn));
  if (pathname === '/inline') return new Response('<script>a()</script><script type="application/json">{}</script>');
  const link = '<link rel="modulepreload" href="a.js">';
  if (pathname === '/scripts') return new Response('<body>' + link + '</body>');
  if (pathname === '/home') return new Response('<body>' + link + '<vl-page-home></vl-page-home></body>');
  return new Response(host + pathname + search, { status: pathname === '/gone' ? 404 : 200 });
}`;

const buildFolder = mkdtempSync(join(tmpdir(), 'vellora-pages-'));
for (const folder of ['browser', 'server']) mkdirSync(join(buildFolder, folder));
writeFileSync(join(buildFolder, 'browser', 'index.csr.html'), FRAME);
writeFileSync(join(buildFolder, 'server', 'server.mjs'), DRAWING);
writeFileSync(join(buildFolder, 'browser', 'a.js'), 'import{b}from"./b.js";const later=()=>import("./d.js")');
writeFileSync(join(buildFolder, 'browser', 'b.js'), 'import"./c.js";import{a}from"./a.js"');
writeFileSync(join(buildFolder, 'browser', 'home.js'), 'import"./c.js";const selector="vl-page-home"');

mkdirSync(join(buildFolder, 'browser', '.well-known'));
writeFileSync(join(buildFolder, 'browser', '.well-known', 'apple-app-site-association'), '{"applinks":{}}');

const app = fastify({ rewriteUrl: readableUrl });
app.setErrorHandler(errorHandler);
const operator = { name: 'Vellora </script>', address: '', email: '' };
const site = {
  webOrigin: 'https://vellora.example',
  apiOrigin: 'https://vellora.example',
  demoMode: true,
  preregistration: true,
  google: false,
  testApp: false,
  push: false,
  operator,
};
await servePages(app, { buildFolder, site });
const address = await app.listen({ host: '127.0.0.1', port: 0 });

afterAll(async () => {
  await app.close();
  rmSync(buildFolder, { recursive: true });
});

it.each([
  ['/artisti', 200, 'localhost/artisti'],
  ['/artisti?stile=lettering&fbclid=x&da=%2Fapp', 200, 'localhost/artisti?stile=lettering&da=%2Fapp'],
  ['//evil.example/x', 200, 'localhost/evil.example/x'],
  ['/caff%C3?stile=%C3%A8', 200, 'localhost/caff%25C3?stile=%C3%A8'],
  ['/gone', 404, 'localhost/gone'],
  ['/old?lang=en', 301, ''],
  ['/unmatched', 404, FRAME],
  ['/broken', 503, FRAME],
  ['/api-of', 200, address],
  ['/api/nothing', 404, expect.stringContaining('"NOT_FOUND"')],
])('%s returns %i', async (url, status, body) => {
  const answer = await app.inject({ url, headers: { host: 'evil.example' } });
  expect([answer.statusCode, answer.body]).toEqual([status, body]);
  expect(answer.headers.location).toBe(status === 301 ? '/new?lang=en' : undefined);
});

it('renders a page once for URLs that differ only in tracking parameters', async () => {
  const visits = ['/count', '/count?fbclid=1', '/count?utm_source=a&fbclid=2'].map((url) => app.inject(url));
  expect((await Promise.all(visits)).map(({ body }) => body)).toEqual(['1', '1', '1']);
});

it('renders pages for others while one client requests many', async () => {
  const visit = (url: string, remoteAddress: string) => app.inject({ url, remoteAddress });
  const flood = Array.from({ length: 50 }, (_, page) => visit(`/flood/${page}`, '203.0.113.7'));
  expect((await visit('/calm', '203.0.113.8')).body).toBe('localhost/calm');
  const drawn = (await Promise.all(flood)).filter(({ body }) => body !== FRAME);
  expect(drawn).toHaveLength(4);
  expect((await visit('/flood/49', '203.0.113.7')).body).toBe('localhost/flood/49');
});

it('keeps rendering after a page has run out of memory', async () => {
  expect((await app.inject('/hungry')).body).toBe(FRAME);
  expect((await app.inject('/after')).body).toBe('localhost/after');
});

it('serves apple-app-site-association as JSON', async () => {
  const { statusCode, headers, body } = await app.inject('/.well-known/apple-app-site-association');
  expect([statusCode, headers['content-type'], body]).toEqual([200, 'application/json', '{"applinks":{}}']);
});

it('includes the site’s settings in a page', async () => {
  const { body } = await app.inject('/site');
  const [, facts, drawn] =
    body.match(/^<head><script>const VELLORA_SITE = (.*);<\/script><\/head>(.*)$/) ?? [];
  expect([JSON.parse(facts), drawn]).toEqual([site, 'https://vellora.example']);
});

it('allows only the site’s own scripts and the inline ones that a page was rendered with', async () => {
  const policy = (await app.inject('/inline')).headers['content-security-policy'];
  const hash = createHash('sha256').update('a()').digest('base64');
  expect(policy).toContain(`script-src 'self' 'sha256-${hash}';`);
});

it.each([
  ['/scripts', 'every script that a page needs, once', ['a.js', 'b.js', 'c.js']],
  ['/home', 'the home page’s own scripts at any URL', ['home.js', 'c.js']],
])('%s preloads %s', async (url, _, expected) => {
  const { body } = await app.inject(url);
  expect([...body.matchAll(/href="(.*?)"/g)].map(([, script]) => script)).toEqual(expected);
});
