import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const IMPORTED = /(?:from|import)\s*"\.\/([\w-]+\.js)"/g;
const ANNOUNCED = /<link rel="modulepreload" href="([\w-]+\.js)">/g;

/**
 * Lets a page name every script that its first ones will ask for. A browser finds them out one by one otherwise,
 * and each round costs a phone far from the server a good part of a second.
 */
export function announceScripts(folder: string): (html: string) => string {
  const scripts = readdirSync(folder).filter((name) => name.endsWith('.js'));
  const imports = new Map(
    scripts.map((name) => [name, namesIn(readFileSync(join(folder, name), 'utf8'), IMPORTED)]),
  );

  return (html) => {
    const named = namesIn(html, ANNOUNCED);
    // A set goes on to what is added while it is walked.
    const needed = new Set(named);
    for (const script of needed) for (const other of imports.get(script) ?? []) needed.add(other);
    const links = [...needed]
      .filter((script) => !named.includes(script) && !html.includes(`src="${script}"`))
      .map((script) => `<link rel="modulepreload" href="${script}">`);
    return html.replace('</body>', `${links.join('')}</body>`);
  };
}

const namesIn = (text: string, pattern: RegExp) => [...text.matchAll(pattern)].map(([, name]) => name);
