/**
 * Records store zones, styles, moods and timings as Italian names. These functions translate them into the current
 * language. Unknown names stay as they are.
 */
import { BODY_ZONES, zoneByName, zoneBySlug } from '../catalog/body-map.ts';
import { moodBySlug, MOODS } from '../catalog/moods.ts';
import { findStyle, STYLES } from '../catalog/styles.ts';
import { lazy } from '../lazy.ts';
import { withinLine } from '../short-texts.ts';
import { currentLocale, currentLocaleTag, isItalianLocale, translate } from '../translate.ts';
import { TIMING_DETAILS, TIMINGS } from './brief-options.ts';

export type StoredName = string | { readonly name?: string | null; readonly slug?: string | null };

const zonesByComparedName = /* @__PURE__ */ lazy(() => byComparedName(BODY_ZONES));
const stylesByComparedName = /* @__PURE__ */ lazy(() => byComparedName(STYLES));
const moodsByComparedName = /* @__PURE__ */ lazy(() => byComparedName(MOODS));

export function zoneLabel(stored: StoredName): string {
  const { text, slug } = read(stored);
  if (staysAsStored(text)) return text;
  const zone = zoneBySlug(slug) ?? zoneByName(text) ?? zonesByComparedName().get(comparedName(text));
  return zone ? inCaseOf(text, zone.name, translate(zone.name)) : text;
}

export function styleLabel(stored: StoredName): string {
  const { text, slug } = read(stored);
  if (staysAsStored(text)) return text;
  const style = findStyle(slug) ?? stylesByComparedName().get(comparedName(text));
  return style ? inCaseOf(text, style.name, style.label[currentLocale()]) : text;
}

export function moodLabel(stored: StoredName): string {
  const { text, slug } = read(stored);
  if (staysAsStored(text)) return text;
  const mood = moodBySlug(slug) ?? moodsByComparedName().get(comparedName(text));
  return mood ? mood.label[currentLocale()] : text;
}

/** For records that store a timing as its Italian label. */
export function timingLabel(stored: string | null | undefined): string {
  const text = stored ?? '';
  if (staysAsStored(text)) return text;
  const timings = [...TIMINGS, ...Object.values(TIMING_DETAILS)];
  const timing = timings.find(({ label }) => comparedName(label) === comparedName(text));
  if (!timing) return text;
  const label = translate(timing.label);
  const first = text.charAt(0);
  return first === first.toLowerCase() && first !== first.toUpperCase() ? withinLine(label) : label;
}

/**
 * Lower-cases a label for use within a sentence. Keeps German capitals, and those of English words such as "Japanese".
 */
export function midSentenceLabel(label: string): string {
  const locale = currentLocale();
  if (locale === 'de') return label;
  const lower = label.toLocaleLowerCase(currentLocaleTag());
  return locale === 'en'
    ? lower.replace(
        /\b(?:japanese|chicano|polynesian|maori)\b/g,
        (word) => word.charAt(0).toUpperCase() + word.slice(1),
      )
    : lower;
}

function read(stored: StoredName): { text: string; slug: string } {
  return typeof stored === 'string'
    ? { text: stored, slug: '' }
    : { text: stored.name ?? '', slug: stored.slug ?? '' };
}

function staysAsStored(text: string): boolean {
  return isItalianLocale() || !text.trim();
}

/** A name stored in lower case was part of a sentence, so its translation is lower-cased too. */
function inCaseOf(text: string, name: string, label: string): string {
  return text !== name && text === text.toLocaleLowerCase('it') ? midSentenceLabel(label) : label;
}

function comparedName(name: string): string {
  return name.trim().toLocaleLowerCase('it');
}

function byComparedName<T extends { readonly name: string }>(items: readonly T[]): Map<string, T> {
  return new Map(items.map((item) => [comparedName(item.name), item]));
}
