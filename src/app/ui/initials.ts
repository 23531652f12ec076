import { seedHash } from './stock-pictures.ts';

/** Background and text colour of the initials, for avatars without a photo. */
export const AVATAR_PAIRS: readonly (readonly [background: string, foreground: string])[] = [
  ['var(--vl-lime-fill)', 'var(--vl-lime)'],
  ['var(--vl-line-soft)', 'var(--vl-cream-soft)'],
  ['var(--vl-violet-fill)', 'var(--vl-violet)'],
  ['var(--vl-amber-fill)', 'var(--vl-amber)'],
];

/** The first letters of the first two words, or the first two letters of the only one. */
export function initials(name: string): string {
  // Spreading a word keeps emojis whole.
  const [first = [], second] = name
    .trim()
    .split(/\s+/)
    .map((word) => [...word]);
  return (second ? [first[0], second[0]] : first.slice(0, 2)).join('').toUpperCase();
}

export function avatarPairIndex(name: string): number {
  return seedHash(name) % AVATAR_PAIRS.length;
}

/** Both sizes are in pixels. */
export function initialsFontSize(avatarSize: number): number {
  return Math.max(10, Math.round(avatarSize * 0.34));
}
