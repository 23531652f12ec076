import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { brotliCompressSync, constants } from 'node:zlib';
import type { Site } from '../../contract/site.ts';
import { policyHash } from '../base/html.ts';

/** A rendered page, ready to send. */
export interface Page {
  readonly status: number;
  readonly location: string | null;
  readonly tag: string;
  /** The Content Security Policy. */
  readonly policy: string;
  readonly html: Uint8Array;
  /** `html`, compressed with Brotli. */
  readonly packed: Uint8Array;
}

/** The build of the app, and the site that it is served for. */
export interface PageSource {
  readonly buildFolder: string;
  /** Included in every page, because the build doesn't know it. */
  readonly site: Site;
}

const IMPORTED = /(?:from|import)\s*"\.\/([\w-]+\.js)"/g;
const NAMED = /(?:<link rel="modulepreload" href|<script src)="([\w-]+\.js)"/g;
/** Inline scripts, except those that only hold data. */
const INLINE_SCRIPTS = /<script(?: type="text\/javascript")?(?: id="[\w-]+")?>([^]*?)<\/script>/g;
const LINKS = /<link rel="modulepreload" [^>]*>\n?/g;
const FONTS = /<link rel="preload" [^>]*as="font"[^>]*>/g;

/** Element that marks the pages of signed-in areas. They show nothing until their scripts have loaded. */
const NAVIGATION = 'vl-area-navigation';

/** Element of the marketplace's home page. */
const HOME = 'vl-page-home';

/**
 * Returns a function that completes a rendered page. It preloads every script that the page's first scripts
 * import. Otherwise the browser finds them one after another, and each round trip can cost a phone most of a
 * second.
 */
export function pageMaker({ buildFolder, site }: PageSource) {
  const folder = join(buildFolder, 'browser');
  const scripts = readdirSync(folder)
    .filter((name) => name.endsWith('.js'))
    .map((name) => ({ name, code: readFileSync(join(folder, name), 'utf8') }));
  const imports = new Map(scripts.map(({ name, code }) => [name, namesIn(code, IMPORTED)]));
  const scriptsWith = (element: string) =>
    scripts.filter(({ code }) => code.includes(element)).map(({ name }) => name);
  const navigation = scriptsWith(NAVIGATION);
  const home = scriptsWith(HOME);
  const facts = `<script>const VELLORA_SITE = ${JSON.stringify(site).replaceAll('<', '\\u003c')};</script>`;

  return (rendered: string, { status, headers }: Response): Page => {
    const isArea = rendered.includes(`<${NAVIGATION}`);
    // The build lists a page's scripts by URL, and `PREREGISTRATION=off` changes the URL of the home page.
    const listed = rendered.includes(`<${HOME}`) ? home : namesIn(rendered, NAMED);
    // Iterating over a Set includes items that are added during the loop.
    const needed = new Set([...listed, ...(isArea ? navigation : [])]);
    for (const script of needed) for (const other of imports.get(script) ?? []) needed.add(other);
    const links = [...needed].map((script) => `<link rel="modulepreload" href="${script}">`).join('');
    // Public pages load images and fonts before scripts.
    const place = isArea ? '<link rel="icon"' : '</body>';
    const page = isArea ? rendered.replace(FONTS, '') : rendered;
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

/** Allows only the site's own scripts and the inline ones that the page was rendered with. */
const policyOf = (page: string) =>
  [
    ['script-src', `'self'`, ...namesIn(page, INLINE_SCRIPTS).map(policyHash)].join(' '),
    `base-uri 'self'`,
    `object-src 'none'`,
    `frame-ancestors 'self'`,
  ].join('; ');
