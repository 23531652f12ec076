import type { MissingItem } from '../../../../contract/shared.ts';
import { msg, translate } from '../../domain/translate.ts';
import type { BriefAnswers } from './brief-answers.ts';
import { scopeSettled } from '../../domain/brief-sizes.ts';
import { type BriefMode, type BriefStep, stepIndexOf } from './brief-steps.ts';

interface MissingRule {
  readonly words: string;
  /** The steps that can mend it; a mode has one of them at most. */
  readonly steps: readonly BriefStep[];
  readonly isMissing: (mode: BriefMode, answers: BriefAnswers) => boolean;
}

const RULES: Readonly<Record<MissingItem, MissingRule>> = {
  ZONE: {
    words: msg('la zona'),
    steps: ['zone'],
    isMissing: (_, { zoneSlugs }) => zoneSlugs.length === 0,
  },
  SCOPE: {
    words: msg('se è un unico tatuaggio'),
    steps: ['size'],
    isMissing: (_, answers) => !scopeSettled(answers),
  },
  TRAVEL: {
    words: msg('quanto puoi spostarti'),
    steps: ['travel'],
    isMissing: (mode, { radiusKm }) => mode === 'discovery' && radiusKm === null,
  },
  TIMING: {
    words: msg('quando sei disponibile'),
    steps: ['timing', 'budget_timing'],
    isMissing: (mode, { timeWindow }) => mode === 'flash' && timeWindow === null,
  },
};

/** What a brief lacks before it can be sent, in the order in which the client is asked for it. */
export function missingItems(mode: BriefMode, answers: BriefAnswers): MissingItem[] {
  const items = Object.keys(RULES) as MissingItem[];
  return items.filter((item) => RULES[item].isMissing(mode, answers));
}

export function missingText(items: readonly MissingItem[]): string {
  const words = items.flatMap((item) => (RULES[item] ? translate(RULES[item].words) : []));
  return words.length ? translate('Manca ancora: {items}.', { items: words.join(', ') }) : '';
}

/** Where the client mends the first of these items; with nothing missing, the last look before sending. */
export function stepForMissing(mode: BriefMode, items: readonly MissingItem[]): number {
  const steps = items.length ? (RULES[items[0]]?.steps ?? []) : (['summary'] as const);
  return Math.max(0, stepIndexOf(mode, ...steps));
}
