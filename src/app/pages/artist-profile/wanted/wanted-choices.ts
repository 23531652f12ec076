import { MAX_WANTED_STYLES, MAX_WANTED_ZONES } from '../../../../../contract/limits.ts';
import type { Named } from '../../../../../contract/shared.ts';
import { MOOD_FAMILIES, moodBySlug } from '../../../domain/catalog/moods.ts';
import { moodLabel, styleLabel, zoneLabel } from '../../../domain/brief/stored-names.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { zoneBySlug } from '../../../domain/catalog/body-map.ts';

/** An option in the form for a wanted post. */
export interface FormChip {
  /** Slugs that a tap on the option adds or removes. */
  readonly slugs: readonly string[];
  readonly label: string;
  readonly on: boolean;
  /** True if selecting the option would exceed the maximum. */
  readonly blocked: boolean;
}

const sides = (...names: string[]) => names.flatMap((name) => [`${name}-sx`, `${name}-dx`]);

/** Body areas offered in the form, each with its zones of the body map. */
const WANTED_PLACE_GROUPS: readonly { readonly label: string; readonly slugs: readonly string[] }[] = [
  { label: msg('Braccio'), slugs: ['braccio-sx-intero', 'braccio-dx-intero'] },
  { label: msg('Avambraccio'), slugs: sides('avambraccio') },
  { label: msg('Spalla'), slugs: sides('spalla') },
  { label: msg('Mano'), slugs: sides('mano') },
  { label: msg('Petto'), slugs: ['petto-intero'] },
  { label: msg('Addome'), slugs: ['addome-intero'] },
  { label: msg('Costato'), slugs: sides('costato') },
  { label: msg('Schiena'), slugs: ['schiena-intera'] },
  { label: msg('Collo'), slugs: ['collo-intero'] },
  { label: msg('Gamba'), slugs: ['gamba-sx-intera', 'gamba-dx-intera'] },
  { label: msg('Coscia'), slugs: sides('coscia') },
  { label: msg('Polpaccio'), slugs: sides('polpaccio') },
  { label: msg('Piede'), slugs: sides('piede') },
];
const GROUPED = new Set(WANTED_PLACE_GROUPS.flatMap(({ slugs }) => slugs));

/** Returns the body areas as options. Chosen zones outside these areas follow as options of their own. */
export function placeChips(chosen: readonly string[]): FormChip[] {
  const places = WANTED_PLACE_GROUPS.map(({ label, slugs }) => {
    const on = slugs.some((slug) => chosen.includes(slug));
    const blocked = !on && chosen.length + slugs.length > MAX_WANTED_ZONES;
    return { slugs, label: translate(label), on, blocked };
  });
  const others = chosen.filter((slug) => !GROUPED.has(slug));
  return [
    ...places,
    ...others.map((slug) => {
      const zone = zoneBySlug(slug);
      return { slugs: [slug], label: zone ? zoneLabel(zone) : slug, on: true, blocked: false };
    }),
  ];
}

export function styleChips(styles: readonly Named[], chosen: readonly string[]): FormChip[] {
  return styles.map((style) => {
    const on = chosen.includes(style.slug);
    const blocked = !on && chosen.length >= MAX_WANTED_STYLES;
    return { slugs: [style.slug], label: styleLabel(style), on, blocked };
  });
}

interface MoodFamilyChips {
  readonly id: string;
  readonly name: string;
  /** Number of chosen and allowed moods, such as "1 / 2". */
  readonly rule: string;
  readonly items: readonly FormChip[];
}

const MOODS_PER_FAMILY = 2;

export function moodFamilies(chosen: readonly string[]): MoodFamilyChips[] {
  return MOOD_FAMILIES.map(({ id, name, moods }) => {
    const count = chosen.filter((slug) => moodBySlug(slug)?.familyId === id).length;
    return {
      id,
      name: translate(name),
      rule: `${count} / ${MOODS_PER_FAMILY}`,
      items: moods.map((mood) => {
        const on = chosen.includes(mood.slug);
        const blocked = !on && count >= MOODS_PER_FAMILY;
        return { slugs: [mood.slug], label: moodLabel(mood), on, blocked };
      }),
    };
  });
}

/** Returns the chosen slugs after a tap on an option. */
export function toggled(chosen: readonly string[], { slugs, on, blocked }: FormChip): readonly string[] {
  if (blocked) return chosen;
  const others = chosen.filter((slug) => !slugs.includes(slug));
  return on ? others : [...others, ...slugs];
}
