import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { brotliCompressSync, constants } from 'node:zlib';
import type { Site } from '../contract/site.ts';
import { policyHash } from './base/html.ts';

/** A page of the app as it goes out. */
export interface Page {
  readonly status: number;
  readonly location: string | null;
  readonly tag: string;
  /** What a browser may run in it. */
  readonly policy: string;
  readonly html: Uint8Array;
  /** The same through Brotli. */
  readonly packed: Uint8Array;
}

/** Which build of the app, for which site. */
export interface PageSource {
  readonly buildFolder: string;
  /** No build knows it, so every page brings it along. */
  readonly site: Site;
}

const IMPORTED = /(?:from|import)\s*"\.\/([\w-]+\.js)"/g;
const NAMED = /(?:<link rel="modulepreload" href|<script src)="([\w-]+\.js)"/g;
/** Without those that only carry data. */
const INLINE_SCRIPTS = /<script(?: type="text\/javascript")?(?: id="[\w-]+")?>([^]*?)<\/script>/g;
const LINKS = /<link rel="modulepreload" [^>]*>\n?/g;
const FONTS = /<link rel="preload" [^>]*as="font"[^>]*>/g;

/** Stands in every signed-in area, around a page that nothing can be seen of before its scripts have come. */
const NAVIGATION = 'vl-area-navigation';

/**
 * Completes what the app has drawn. A page names every script that its first ones will ask for: a browser finds
 * them out one by one otherwise, and each round costs a phone far from the server a good part of a second.
 */
export function pageMaker({ buildFolder, site }: PageSource) {
  const folder = join(buildFolder, 'browser');
  const scripts = readdirSync(folder)
    .filter((name) => name.endsWith('.js'))
    .map((name) => ({ name, code: readFileSync(join(folder, name), 'utf8') }));
  const imports = new Map(scripts.map(({ name, code }) => [name, namesIn(code, IMPORTED)]));
  const navigation = scripts.filter(({ code }) => code.includes(NAVIGATION)).map(({ name }) => name);
  const facts = `<script>const VELLORA_SITE = ${JSON.stringify(site).replaceAll('<', '\\u003c')};</script>`;

  return (drawn: string, { status, headers } = new Response()): Page => {
    const isArea = drawn.includes(`<${NAVIGATION}`);
    // A set goes on to what is added while it is walked.
    const needed = new Set([...namesIn(drawn, NAMED), ...(isArea ? navigation : [])]);
    for (const script of needed) for (const other of imports.get(script) ?? []) needed.add(other);
    const links = [...needed].map((script) => `<link rel="modulepreload" href="${script}">`).join('');
    // Elsewhere pictures and fonts go first.
    const place = isArea ? '<link rel="icon"' : '</body>';
    const page = isArea ? drawn.replace(FONTS, '') : drawn;
    const text = page
      .replace(LINKS, '')
      .replace('</head>', `${facts}</head>`)
      .replace(place, links + place);
    const html = Buffer.from(text);
    return {
      status,
      location: headers.get('location'),
      tag: `"${createHash('sha1').update(html).digest('base64url')}"`,
      policy: policyOf(text),
      html,
      packed: brotliCompressSync(html, { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } }),
    };
  };
}

const namesIn = (text: string, pattern: RegExp) => [...text.matchAll(pattern)].map(([, name]) => name);

/** The site's own scripts and those that the page came with, whatever somebody brings into it later. */
const policyOf = (page: string) =>
  [
    ['script-src', `'self'`, ...namesIn(page, INLINE_SCRIPTS).map(policyHash)].join(' '),
    `base-uri 'self'`,
    `object-src 'none'`,
    `frame-ancestors 'self'`,
  ].join('; ');
