import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import fastify from 'fastify';
import { afterAll, expect, it } from 'vitest';
import { answerError } from './errors.ts';
import { servePages } from './pages.ts';

const FRAME = 'the frame';

/** Stands for the built app: draws the address it is asked for. */
const DRAWING = `export async function reqHandler({ url }) {
  const { hostname, pathname } = new URL(url);
  if (pathname === '/broken') throw new Error('a fault of the page');
  if (pathname === '/unmatched') return null;
  if (pathname === '/old') return new Response(null, { status: 301, headers: { location: '/new' } });
  if (pathname === '/scripts') return new Response('<body><link rel="modulepreload" href="a.js"></body>');
  return new Response(hostname + pathname, { status: pathname === '/gone' ? 404 : 200 });
}`;

const buildFolder = mkdtempSync(join(tmpdir(), 'vellora-pages-'));
for (const folder of ['browser', 'server']) mkdirSync(join(buildFolder, folder));
writeFileSync(join(buildFolder, 'browser', 'index.csr.html'), FRAME);
writeFileSync(join(buildFolder, 'server', 'server.mjs'), DRAWING);
writeFileSync(join(buildFolder, 'browser', 'a.js'), 'import{b}from"./b.js";const later=()=>import("./d.js")');
writeFileSync(join(buildFolder, 'browser', 'b.js'), 'import"./c.js";import{a}from"./a.js"');

const app = fastify();
app.setErrorHandler(answerError);
await servePages(app, { buildFolder, webOrigin: 'https://vellora.example' });

afterAll(async () => {
  await app.close();
  rmSync(buildFolder, { recursive: true });
});

it.each([
  ['/artisti', 200, 'localhost/artisti'],
  ['//evil.example/x', 200, 'localhost/evil.example/x'],
  ['/gone', 404, 'localhost/gone'],
  ['/old', 301, ''],
  ['/unmatched', 200, FRAME],
  ['/broken', 200, FRAME],
  ['/api/nothing', 404, expect.stringContaining('"NOT_FOUND"')],
])('%s is answered with %i', async (url, status, body) => {
  const answer = await app.inject({ url, headers: { host: 'evil.example' } });
  expect([answer.statusCode, answer.body]).toEqual([status, body]);
  expect(answer.headers.location).toBe(status === 301 ? '/new' : undefined);
});

it('names every script that a page will ask for', async () => {
  const { body } = await app.inject('/scripts');
  expect([...body.matchAll(/href="(.*?)"/g)].map(([, script]) => script)).toEqual(['a.js', 'b.js', 'c.js']);
});
