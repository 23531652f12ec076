import { imageThumb } from '../domain/pictures/image-sizes.ts';

/**
 * Drawings for records without an image, with the width in pixels of the full-size file. Each one also exists in widths
 * of 320 and 160 pixels.
 */
export const STOCK_IMAGES = {
  'corpse-bride': 494,
  'eye-rose-bw': 534,
  'hannya-bw': 480,
  'hannya-red': 538,
  kitsune: 484,
  'lettering-chest': 548,
  'mermaid-rose': 504,
  'panther-arm': 522,
  'panther-roses': 532,
  'shark-anchor': 492,
  'sleeve-japanese-bw': 500,
  'sleeve-red-black': 490,
  'tiger-hourglass': 486,
  'studio-sofa': 490,
  'studio-tavolo': 506,
  'studio-vetrina': 546,
} as const;

export type StockKey = keyof typeof STOCK_IMAGES;

/**
 * Styles that clients often confuse. For each of them, there is an image of the same rose in that style, in three
 * widths.
 */
const STYLES_WITH_ROSE = [
  'blackwork',
  'black-and-grey',
  'dotwork',
  'fineline',
  'traditional',
  'neo-traditional',
  'realismo',
  'illustrativo',
  'ornamentale',
  'trash-polka',
  'acquerello',
] as const;

export type RoseKey = `style-${(typeof STYLES_WITH_ROSE)[number]}`;

const ROSE_WIDTH = 640;

/** Style names from a record, as a joined string or a list. */
export type StyleText = string | readonly string[] | null | undefined;

export const BANNER_PHOTO_KEYS: readonly StockKey[] = [
  'panther-arm',
  'tiger-hourglass',
  'hannya-red',
  'hannya-bw',
  'kitsune',
  'sleeve-red-black',
  'shark-anchor',
  'lettering-chest',
  'eye-rose-bw',
  'mermaid-rose',
  'sleeve-japanese-bw',
  'corpse-bride',
  'panther-roses',
];

export const STUDIO_PHOTO_KEYS: readonly StockKey[] = ['studio-sofa', 'studio-vetrina', 'studio-tavolo'];

/** Drawings by words in the style names. The first match applies. */
const STYLE_FAMILIES: readonly { readonly words: readonly string[]; readonly keys: readonly StockKey[] }[] = [
  { words: ['letter'], keys: ['lettering-chest', 'panther-roses'] },
  {
    words: ['traditional', 'nautico', 'siciliano', 'chicano', 'neo-trad'],
    keys: ['panther-arm', 'shark-anchor', 'panther-roses', 'mermaid-rose'],
  },
  {
    words: ['colore', 'acquerello', 'illustrativo', 'floreale'],
    keys: ['tiger-hourglass', 'kitsune', 'hannya-red', 'sleeve-red-black'],
  },
  {
    words: [
      'fineline',
      'minimal',
      'handpoke',
      'botanico',
      'single',
      'micro',
      'sketch',
      'realismo',
      'ritratto',
      'grey',
    ],
    keys: ['eye-rose-bw', 'corpse-bride', 'mermaid-rose'],
  },
];
const OTHER_STYLES: readonly StockKey[] = ['sleeve-japanese-bw', 'hannya-bw', 'eye-rose-bw'];

export function roseKey(styleSlug: string | null | undefined): RoseKey | undefined {
  const slug = STYLES_WITH_ROSE.find((known) => known === styleSlug);
  return slug && `style-${slug}`;
}

export function stockImageUrl(key: StockKey | RoseKey): string {
  return `/img/${key}.webp`;
}

export function stockThumbUrl(key: StockKey | RoseKey): string {
  return `/img/${key}-160.webp`;
}

export function stockSrcset(key: StockKey | RoseKey): string {
  const width = key in STOCK_IMAGES ? STOCK_IMAGES[key as StockKey] : ROSE_WIDTH;
  return `/img/${key}-320.webp 320w, ${stockImageUrl(key)} ${width}w`;
}

/** Returns the key of the drawing at this path, whatever its width. */
export function stockKeyOf(path: string | null | undefined): StockKey | undefined {
  const name = /^\/img\/([a-z-]+?)(?:-320|-160)?\.webp$/.exec(path ?? '')?.[1];
  return name && Object.hasOwn(STOCK_IMAGES, name) ? (name as StockKey) : undefined;
}

/** Returns the URL of the smallest file, for uploaded images and stock drawings. */
export function thumbOf(url: string | null | undefined): string | null | undefined {
  const key = stockKeyOf(url);
  return key ? stockThumbUrl(key) : imageThumb(url);
}

/** Images with their main subject near the top. */
const HIGH_UP: readonly (StockKey | RoseKey | undefined)[] = [
  'panther-arm',
  'panther-roses',
  'studio-vetrina',
  'tiger-hourglass',
];

/** Returns the CSS `object-position` that keeps the main subject visible when the image is cropped. */
export function stockFocus(key: StockKey | RoseKey | undefined): string {
  return HIGH_UP.includes(key) ? '50% 22%' : '50% 38%';
}

/** Returns a number from 0 to 99990, which is the same on the server and in every browser. */
export function seedHash(seed: string | null | undefined): number {
  const text = seed ?? '';
  let hash = 0;
  for (let index = 0; index < text.length; index += 1) {
    hash = (hash * 31 + text.charCodeAt(index)) % 99_991;
  }
  return hash;
}

export function fallbackPhotoKey(seed: string | null | undefined, styles: StyleText = ''): StockKey {
  const text = [styles ?? ''].flat().join(' ').toLowerCase();
  const family = STYLE_FAMILIES.find(({ words }) => words.some((word) => text.includes(word)));
  return pick(family?.keys ?? OTHER_STYLES, seed);
}

export function fallbackPhotoUrl(seed: string | null | undefined, styles: StyleText = ''): string {
  return stockImageUrl(fallbackPhotoKey(seed, styles));
}

export function bannerPhotoKey(seed: string | null | undefined): StockKey {
  return pick(BANNER_PHOTO_KEYS, seed);
}

export function studioPhotoKey(seed: string | null | undefined): StockKey {
  return pick(STUDIO_PHOTO_KEYS, seed);
}

function pick(keys: readonly StockKey[], seed: string | null | undefined): StockKey {
  return keys[seedHash(seed) % keys.length];
}
