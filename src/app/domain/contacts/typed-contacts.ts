/** Validates a studio's contact details, both in the form and on the server. */

const INSTAGRAM_LINK = /^(https?:\/\/)?(www\.|m\.)?(instagram\.com|instagr\.am)(\/+|$)/i;
/** First path segments of Instagram URLs that aren't profile names. */
const INSTAGRAM_RESERVED_PATHS: readonly string[] = [
  'p',
  'reel',
  'reels',
  'tv',
  'explore',
  'accounts',
  'direct',
];

/** Returns the handle from "@nome" or from a profile URL. Empty if nothing was typed, null if the text is invalid. */
export function normalizeInstagram(typed: string): string | null {
  const text = typed.trim();
  if (!text) return '';
  const link = INSTAGRAM_LINK.exec(text);
  const name = link ? profileIn(text.slice(link[0].length)) : text;
  const handle = name.replace(/^@+/, '').toLowerCase();
  return /^[a-z0-9._]{1,30}$/.test(handle) ? handle : null;
}

function profileIn(path: string): string {
  const [first = '', second = ''] = path
    .replace(/[?#].*/s, '')
    .split('/')
    .filter(Boolean);
  const page = first.toLowerCase();
  if (INSTAGRAM_RESERVED_PATHS.includes(page)) return '';
  return page === 'stories' ? second : first;
}

/** Accepts 6 to 20 digits with common separators: "+39 (02) 12-34.56". */
export function isValidPhone(typed: string): boolean {
  const digits = typed.replace(/\D/g, '').length;
  return /^\+?[\d\s()./-]+$/.test(typed.trim()) && digits >= 6 && digits <= 20;
}

const LETTER = 'a-z\\u00a1-\\uffff';
const LABEL = `[${LETTER}0-9]([${LETTER}0-9-]*[${LETTER}0-9])?`;
const WEBSITE = new RegExp(`^(https?://)?(${LABEL}\\.)+[${LETTER}]{2,}(:\\d{2,5})?([/?#]\\S*)?$`, 'i');

/** Accepts "studio.it", with or without a protocol and a path. */
export function isValidWebsite(typed: string): boolean {
  return WEBSITE.test(typed.trim());
}
