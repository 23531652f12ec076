/**
 * Matches a brief against the phrases in which artists describe the work that they want or refuse, such as "Schiene
 * ornamentali", "Cover-up" or "Mani".
 */
import { BODY_ZONES, regionById } from '../../src/app/domain/catalog/body-map.ts';
import { MOODS } from '../../src/app/domain/catalog/moods.ts';
import { STYLE_FAMILIES, STYLES } from '../../src/app/domain/catalog/styles.ts';
import { lazy } from '../../src/app/domain/lazy.ts';
import { LOCALES } from '../../src/app/domain/locales.ts';
import { foldAccents } from '../../src/app/domain/slug.ts';
import { catalogueOf } from '../base/translations.ts';

/** The parts of a brief that are matched against an artist's phrases, such as "Cover-up". */
interface DescribedWork {
  readonly zoneSlugs: readonly string[];
  readonly styleSlugs: readonly string[];
  readonly moodSlugs: readonly string[];
  /** One size per piece. */
  readonly sizesCm: readonly number[];
  readonly isCoverUp: boolean;
  /** The client's free text. */
  readonly texts: readonly (string | null)[];
}

const LARGE_CM = 25;
const SMALL_CM = 7;
const LARGE =
  'grandi large big grandes grands große lunghe long largas longues lange sedute sessions sesiones séances sitzungen';
const SMALL = 'piccoli small tiny pequeños petits kleine';
const COVER_UP = 'cover coverup coperture tapados recouvrement überdeckung';

/** Style families whose name describes every style in them. */
const TELLING_FAMILIES = new Set(['nero-e-grigio', 'colori-e-pittorico']);

/** Words to ignore, because they fit any tattoo. */
const FILLERS = stems(
  'tatuaggi tattoos pezzi pieces piezas pièces lavori works progetti projects stile style con per dei del della the and with und mit les des los las',
);

/** Separators between the items of a list. */
const LISTED = /[,;/+&]|\s(?:e|ed|o|and|or|y|et|ou|und|oder)\s/i;

/** The words for each zone, style and mood of the catalogue, in all languages. */
const vocabulary = lazy(() => {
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

/** Prepares a brief for matching against the phrases of many artists. */
export function prepareBrief(work: DescribedWork) {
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
  /** One matcher per chosen style, since the client accepts any of them. */
  const ways = (styles.length ? styles : ['']).map((style) => namedBy([...fixed, style]));
  const text = foldAccents(work.texts.filter(Boolean).join('\n'));
  const written = lazy(() => stems(text));
  /** Whether the client's text contains the whole phrase. "A mano libera" (freehand) means nothing word by word. */
  const isQuoted = (phrase: string) => /\s/.test(phrase) && text.includes(foldAccents(phrase));

  const read = (phrase: string) => {
    const things = thingsIn(phrase);
    const isSaid = (isMet: (word: string) => boolean) => things.some((thing) => thing.every(isMet));
    return {
      /**
       * Words from the catalogue count only if the client chose that style, mood or zone: a client who writes
       * "senza colore" (without colour) doesn't want colour. Other words are looked up in the client's free
       * text.
       */
      isMatched:
        isQuoted(phrase.trim()) ||
        isSaid((word) => isChosen(word) || (!all.has(word) && written().has(word))),
      closedWays: ways.filter(isSaid),
    };
  };
  /** Cache, since many artists use the same phrases. */
  const readings = new Map<string, ReturnType<typeof read>>();
  const readOnce = (phrase: string) => {
    const reading = readings.get(phrase) ?? read(phrase);
    readings.set(phrase, reading);
    return reading;
  };

  return {
    /** Returns the phrases that match the brief. */
    matched: (phrases: readonly string[]): string[] => phrases.filter((phrase) => readOnce(phrase).isMatched),

    /**
     * Whether these phrases rule out every style that the client chose. Ignores the client's free text, which may be
     * misread.
     */
    ruleOut(phrases: readonly string[]): boolean {
      const closed = new Set(phrases.flatMap((phrase) => readOnce(phrase).closedWays));
      return closed.size === ways.length;
    },
  };
}

/**
 * Splits a phrase into the things it names, each as a list of words. "Mani e viso" names two zones, "bianco e nero" a
 * single style.
 */
function thingsIn(phrase: string): string[][] {
  const { places } = vocabulary();
  const parts = phrase.split(LISTED).map((part) => [...stems(part)].filter((word) => !FILLERS.has(word)));
  const isList = parts.every((part) => part.length && part.every((word) => places.has(word)));
  return (isList ? parts : [parts.flat()]).filter(({ length }) => length);
}

/** Returns the words of a text without plural and gender endings. Skips words of fewer than three letters. */
function stems(text: string): Set<string> {
  const words = foldAccents(text).match(/[\p{L}]{3,}/gu) ?? [];
  return new Set(words.map((word) => word.slice(0, 3) + word.slice(3).replace(/[aeious]+$/, '')));
}
