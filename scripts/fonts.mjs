// Creates the two text fonts in public/fonts from their npm packages. They only contain the characters of our five
// languages and the weights that the stylesheet uses, so that both together stay below 36 kB.
//
// The third font, vellora-signs.woff2, holds our own arrows, ticks and triangles. To change it, open it in a font editor.
import { copyFile, mkdir, readFile, writeFile } from 'node:fs/promises';
import subsetFont from 'subset-font';

const root = new URL('..', import.meta.url);
const target = new URL('public/fonts/', root);

const range = (from, to) =>
  Array.from({ length: to - from + 1 }, (_, index) => String.fromCodePoint(from + index)).join('');
const textLetters = range(0x20, 0x7e) + range(0xa0, 0xff) + 'ŒœŠšŽžŸıƒ‐–—‘’‚“”„•…‹›€™−×';
const headingLetters = textLetters.replace(/[¢-¦¨-ª¬-¯²-¶¸-º¼-¾Ððþÿ^`{|}~\\ıƒ‐™]/gu, '');

/** Font features that our texts need: ligatures, kerning, lining and tabular figures, and bold currency signs. */
const features = ['ccmp', 'kern', 'liga', 'lnum', 'rvrn', 'tnum'];

const fonts = [
  {
    source: 'node_modules/@fontsource-variable/archivo/files/archivo-latin-wght-normal.woff2',
    license: 'node_modules/@fontsource-variable/archivo/LICENSE',
    name: 'archivo-latin',
    letters: textLetters,
    options: { variationAxes: { wght: { min: 400, max: 700 } } },
  },
  {
    source: 'node_modules/@fontsource/grenze/files/grenze-latin-600-normal.woff2',
    license: 'node_modules/@fontsource/grenze/LICENSE',
    name: 'grenze-600-latin',
    letters: headingLetters,
    options: {},
  },
];

await mkdir(target, { recursive: true });
for (const { source, license, name, letters, options } of fonts) {
  const font = await subsetFont(await readFile(new URL(source, root)), letters, {
    targetFormat: 'woff2',
    keepFeatures: features,
    ...options,
  });
  await writeFile(new URL(`${name}.woff2`, target), font);
  await copyFile(new URL(license, root), new URL(`${name}.LICENSE.txt`, target));
  console.log(`${name}: ${font.length} bytes`);
}
