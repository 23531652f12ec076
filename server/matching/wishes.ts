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
import { catalogueOf } from '../base/translations.ts';

/** What a client asks for, as far as words can describe it. */
interface DescribedWork {
  readonly zoneSlugs: readonly string[];
  readonly styleSlugs: readonly string[];
  readonly moodSlugs: readonly string[];
  /** Of each piece. */
  readonly sizesCm: readonly number[];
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

/** What stands between the parts of a list. */
const LISTED = /[,;/+&]|\s(?:e|ed|o|and|or|y|et|ou|und|oder)\s/i;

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
  const namesIn = (entries: [string, Set<string>][]) => new Set(entries.flatMap(([, names]) => [...names]));
  const entries = [...words];
  return {
    words,
    all: namesIn(entries),
    places: namesIn(entries.filter(([key]) => key.startsWith('zone '))),
  };
});

/** Holds the phrases of many artists against one brief. */
export function readBrief(work: DescribedWork) {
  const { words, all } = vocabulary();
  const namedBy = (keys: readonly string[]) => (word: string) =>
    keys.some((key) => words.get(key)?.has(word));
  const { styleSlugs, moodSlugs, sizesCm } = work;
  const fixed = [
    ...work.zoneSlugs.map((slug) => `zone ${slug}`),
    ...(sizesCm.some((cm) => cm >= LARGE_CM) ? ['large'] : []),
    ...(sizesCm.some((cm) => cm <= SMALL_CM) ? ['small'] : []),
    ...(work.isCoverUp ? ['cover-up'] : []),
  ];
  const styles = styleSlugs.map((slug) => `style ${slug}`);
  const isChosen = namedBy([...fixed, ...styles, ...moodSlugs.map((slug) => `mood ${slug}`)]);
  /** Any of the chosen styles will do. */
  const ways = (styles.length ? styles : ['']).map((style) => namedBy([...fixed, style]));
  const text = foldAccents(work.texts.filter(Boolean).join('\n'));
  const written = once(() => stems(text));
  /** "A mano libera" is one thing, which neither of its words says. */
  const isQuoted = (phrase: string) => /\s/.test(phrase) && text.includes(foldAccents(phrase));

  const read = (phrase: string) => {
    const things = thingsIn(phrase);
    const isSaid = (isMet: (word: string) => boolean) => things.some((thing) => thing.every(isMet));
    return {
      /**
       * A word that the catalogue knows counts only when the client chose it, since "senza colore" doesn't ask for
       * colour; any other is looked for in what the client wrote.
       */
      isMatched:
        isQuoted(phrase.trim()) ||
        isSaid((word) => isChosen(word) || (!all.has(word) && written().has(word))),
      closedWays: ways.filter(isSaid),
    };
  };
  /** Artists use the same few phrases. */
  const readings = new Map<string, ReturnType<typeof read>>();
  const readOnce = (phrase: string) => {
    const reading = readings.get(phrase) ?? read(phrase);
    readings.set(phrase, reading);
    return reading;
  };

  return {
    /** The phrases that the brief matches. */
    matched: (phrases: readonly string[]): string[] => phrases.filter((phrase) => readOnce(phrase).isMatched),

    /** Whether they leave no way to do the work, whatever the client meant by the written words. */
    ruleOut(phrases: readonly string[]): boolean {
      const closed = new Set(phrases.flatMap((phrase) => readOnce(phrase).closedWays));
      return closed.size === ways.length;
    },
  };
}

/** What a phrase names, as the words of each thing. "Mani e viso" are two places, "bianco e nero" is one thing. */
function thingsIn(phrase: string): string[][] {
  const { places } = vocabulary();
  const parts = phrase.split(LISTED).map((part) => [...stems(part)].filter((word) => !FILLERS.has(word)));
  const isList = parts.every((part) => part.length && part.every((word) => places.has(word)));
  return (isList ? parts : [parts.flat()]).filter(({ length }) => length);
}

/** The words of a text without what changes with number and gender. Short ones say nothing. */
function stems(text: string): Set<string> {
  const words = foldAccents(text).match(/[\p{L}]{3,}/gu) ?? [];
  return new Set(words.map((word) => word.slice(0, 3) + word.slice(3).replace(/[aeious]+$/, '')));
}
