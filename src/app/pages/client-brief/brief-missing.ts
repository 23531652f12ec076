import type { MissingItem } from '../../../../contract/shared.ts';
import { missingItems } from '../../domain/brief/brief-missing.ts';
import { msg, translate } from '../../domain/translate.ts';
import type { BriefAnswers } from './brief-answers.ts';
import { type BriefMode, type BriefStep, ENTRY_MODE_OF, stepIndexOf } from './brief-steps.ts';

/** How a missing answer is described to the client, and where it can be given. */
interface MissingPart {
  readonly words: string;
  /** The steps that ask for it. Each mode has at most one of them. */
  readonly steps: readonly BriefStep[];
}

const ITEMS: Readonly<Record<MissingItem, MissingPart>> = {
  ZONE: { words: msg('la zona'), steps: ['zone'] },
  SCOPE: { words: msg('se è un unico tatuaggio'), steps: ['size'] },
  TRAVEL: { words: msg('quanto puoi spostarti'), steps: ['travel'] },
  TIMING: { words: msg('quando sei disponibile'), steps: ['timing', 'budget_timing'] },
};

/** Returns what is missing before a brief in this mode can be sent. */
export function missingIn(mode: BriefMode, answers: BriefAnswers): MissingItem[] {
  return missingItems({ ...answers, entryMode: ENTRY_MODE_OF[mode] });
}

export function missingText(items: readonly MissingItem[]): string {
  const words = items.flatMap((item) => (ITEMS[item] ? translate(ITEMS[item].words) : []));
  return words.length ? translate('Manca ancora: {items}.', { items: words.join(', ') }) : '';
}

/** Returns the step that asks for the first missing item, or the summary if nothing is missing. */
export function stepForMissing(mode: BriefMode, items: readonly MissingItem[]): number {
  const steps = items.length ? (ITEMS[items[0]]?.steps ?? []) : (['summary'] as const);
  return Math.max(0, stepIndexOf(mode, ...steps));
}
