import { CHIP_MAX_COUNT, CHIP_MAX_LENGTH } from '../../../../../contract/limits.ts';
import { msg, translate } from '../../../domain/translate.ts';

export type ChipField = 'lookingFor' | 'notAccepting';

export const CHIP_TITLES: Readonly<Record<ChipField, string>> = {
  lookingFor: msg('Mi interessa tatuare'),
  notAccepting: msg('Non accetto'),
};

const CHIP_SUGGESTIONS: Readonly<Record<ChipField, readonly string[]>> = {
  lookingFor: [
    msg('Pezzi grandi'),
    msg('Schiene ornamentali'),
    msg('Medievale'),
    msg('Mano libera'),
    msg('Sedute lunghe'),
    msg('Dotwork'),
  ],
  notAccepting: [
    msg('Nomi'),
    msg('Ritratti realistici'),
    msg('Cover-up'),
    msg('Mani'),
    msg('Viso'),
    msg('Colore'),
  ],
};

const folded = (text: string) => text.trim().toLowerCase();

/** Returns the suggestions that aren't in the list yet, neither in Italian nor in the current language. */
export function chipSuggestions(field: ChipField, list: readonly string[]): string[] {
  const known = list.map(folded);
  return CHIP_SUGGESTIONS[field]
    .filter((text) => ![text, translate(text)].some((name) => known.includes(folded(name))))
    .map((text) => translate(text));
}

/**
 * Returns the list with a new entry. Returns the same list if the entry is empty or a duplicate, or if the
 * list is full.
 */
export function withChip(list: readonly string[], typed: string): readonly string[] {
  const text = typed.trim().slice(0, CHIP_MAX_LENGTH);
  const isKnown = list.some((entry) => folded(entry) === folded(text));
  return !text || isKnown || list.length >= CHIP_MAX_COUNT ? list : [...list, text];
}
