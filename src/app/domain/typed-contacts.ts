/** How a studio is reached, checked the same way while it is typed and when it arrives. */

const INSTAGRAM_LINK = /^(https?:\/\/)?(www\.|m\.)?(instagram\.com|instagr\.am)(\/+|$)/i;
/** What stands there instead of a name on the address of a post or another page. */
const INSTAGRAM_RESERVED_PATHS: readonly string[] = [
  'p',
  'reel',
  'reels',
  'tv',
  'explore',
  'accounts',
  'direct',
];

/** The bare handle of "@nome" or a profile's link, empty when nothing is typed. Null when it is neither. */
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

/** "+39 (02) 12-34.56": 6 to 20 digits, written the way people write them. */
export function isValidPhone(typed: string): boolean {
  const digits = typed.replace(/\D/g, '').length;
  return /^\+?[\d\s()./-]+$/.test(typed.trim()) && digits >= 6 && digits <= 20;
}

const LETTER = 'a-z\\u00a1-\\uffff';
const LABEL = `[${LETTER}0-9]([${LETTER}0-9-]*[${LETTER}0-9])?`;
const WEBSITE = new RegExp(`^(https?://)?(${LABEL}\\.)+[${LETTER}]{2,}(:\\d{2,5})?([/?#]\\S*)?$`, 'i');

/** "studio.it", with or without what stands before and after it in a browser. */
export function isValidWebsite(typed: string): boolean {
  return WEBSITE.test(typed.trim());
}
