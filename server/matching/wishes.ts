/**
 * Artists write down in their own words what they would like to tattoo and what they never take: "Schiene
 * ornamentali", "Cover-up", "Mani". This module finds those that a brief matches.
 */
import { BODY_ZONES, regionById } from '../../src/app/domain/body-map.ts';
import { LOCALES } from '../../src/app/domain/locales.ts';
import { MOODS } from '../../src/app/domain/moods.ts';
import { once } from '../../src/app/domain/once.ts';
import { foldAccents } from '../../src/app/domain/slug.ts';
import { STYLE_FAMILIES, STYLES } from '../../src/app/domain/styles.ts';
import { catalogueOf } from '../translations.ts';

/** What a client asks for, as far as words can describe it. */
interface DescribedWork {
  readonly zoneSlugs: readonly string[];
  readonly styleSlugs: readonly string[];
  readonly moodSlugs: readonly string[];
  /** The largest piece. */
  readonly sizeCm: number | null;
  readonly isCoverUp: boolean;
  /** What the client wrote. */
  readonly texts: readonly (string | null)[];
}

const LARGE_CM = 25;
const SMALL_CM = 7;
const LARGE =
  'grandi large big grandes grands große lunghe long largas longues lange sedute sessions sesiones séances sitzungen';
const SMALL = 'piccoli small tiny pequeños petits kleine';
const COVER_UP = 'cover coverup coperture tapados recouvrement überdeckung';

/** Families whose name says how all of their styles look. */
const TELLING_FAMILIES = new Set(['nero-e-grigio', 'colori-e-pittorico']);

/** Words that any piece of work could be called. */
const FILLERS = stems(
  'tatuaggi tattoos pezzi pieces piezas pièces lavori works progetti projects stile style con per dei del della the and with und mit les des los las',
);

/** The words that the catalogue has for each of its values, in all languages. */
const vocabulary = once(() => {
  const words = new Map<string, Set<string>>();
  const learn = (key: string, ...names: string[]) => words.set(key, stems(names.join(' ')));
  const everywhere = (name: string) =>
    [name, ...LOCALES.map((locale) => catalogueOf(locale).messages.get(name) ?? '')].join(' ');

  for (const { slug, name, regionId } of BODY_ZONES) {
    learn(`zone ${slug}`, everywhere(name), everywhere(regionById(regionId)?.name ?? ''));
  }
  for (const { slug, label, legacySlugs, familyId } of STYLES) {
    const family = TELLING_FAMILIES.has(familyId) ? STYLE_FAMILIES.find(({ id }) => id === familyId) : null;
    learn(`style ${slug}`, ...Object.values(label), ...legacySlugs, family ? everywhere(family.name) : '');
  }
  for (const { slug, label } of MOODS) learn(`mood ${slug}`, ...Object.values(label));
  learn('large', LARGE);
  learn('small', SMALL);
  learn('cover-up', COVER_UP);
  return { words, all: new Set([...words.values()].flatMap((each) => [...each])) };
});

/**
 * Answers which of the artist's phrases the brief matches: each of its words describes the work. A word that
 * the catalogue knows counts only when the client chose it, since "senza colore" doesn't ask for colour; any
 * other is looked for in what the client wrote.
 */
export function phraseFinder(work: DescribedWork): (phrases: readonly string[]) => string[] {
  const { words, all } = vocabulary();
  const keys = [
    ...work.zoneSlugs.map((slug) => `zone ${slug}`),
    ...work.styleSlugs.map((slug) => `style ${slug}`),
    ...work.moodSlugs.map((slug) => `mood ${slug}`),
    ...(work.sizeCm !== null && work.sizeCm >= LARGE_CM ? ['large'] : []),
    ...(work.sizeCm !== null && work.sizeCm <= SMALL_CM ? ['small'] : []),
    ...(work.isCoverUp ? ['cover-up'] : []),
  ];
  const chosen = new Set(keys.flatMap((key) => [...(words.get(key) ?? [])]));
  const text = foldAccents(work.texts.filter(Boolean).join('\n'));
  const written = stems(text);
  /** "A mano libera" is one thing, which neither of its words says. */
  const isQuoted = (phrase: string) => /\s/.test(phrase) && text.includes(foldAccents(phrase));

  return (phrases) =>
    phrases.filter((phrase) => {
      if (isQuoted(phrase.trim())) return true;
      const asked = [...stems(phrase)].filter((word) => !FILLERS.has(word));
      if (!asked.length) return false;
      return asked.every((word) => chosen.has(word) || (!all.has(word) && written.has(word)));
    });
}

/** The words of a text without what changes with number and gender. Short ones say nothing. */
function stems(text: string): Set<string> {
  const words = foldAccents(text).match(/[\p{L}]{3,}/gu) ?? [];
  return new Set(words.map((word) => word.slice(0, 3) + word.slice(3).replace(/[aeious]+$/, '')));
}
