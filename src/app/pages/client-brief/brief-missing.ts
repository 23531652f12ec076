import type { MissingItem } from '../../../../contract/shared.ts';
import { msg, translate } from '../../domain/translate.ts';
import { type BriefMode, type BriefStep, stepIndexOf } from './brief-steps.ts';

/** How the client reads of something that a brief lacks. */
interface MissingPart {
  readonly words: string;
  /** The steps that can mend it; a mode has one of them at most. */
  readonly steps: readonly BriefStep[];
}

const ITEMS: Readonly<Record<MissingItem, MissingPart>> = {
  ZONE: { words: msg('la zona'), steps: ['zone'] },
  SCOPE: { words: msg('se è un unico tatuaggio'), steps: ['size'] },
  TRAVEL: { words: msg('quanto puoi spostarti'), steps: ['travel'] },
  TIMING: { words: msg('quando sei disponibile'), steps: ['timing', 'budget_timing'] },
};

export function missingText(items: readonly MissingItem[]): string {
  const words = items.flatMap((item) => (ITEMS[item] ? translate(ITEMS[item].words) : []));
  return words.length ? translate('Manca ancora: {items}.', { items: words.join(', ') }) : '';
}

/** Where the client mends the first of these items; with nothing missing, the last look before sending. */
export function stepForMissing(mode: BriefMode, items: readonly MissingItem[]): number {
  const steps = items.length ? (ITEMS[items[0]]?.steps ?? []) : (['summary'] as const);
  return Math.max(0, stepIndexOf(mode, ...steps));
}
