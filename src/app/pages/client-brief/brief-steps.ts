import type { EntryMode } from '../../../../contract/projects.ts';
import type { BriefEntry } from '../../domain/brief/brief-entry.ts';
import { msg, translate } from '../../domain/translate.ts';

export type BriefMode = BriefEntry['mode'];

export const ENTRY_MODE_OF: Readonly<Record<BriefMode, EntryMode>> = {
  discovery: 'DISCOVERY',
  direct: 'DIRECT',
  wanted: 'WANTED',
  flash: 'FLASH',
  studio: 'STUDIO',
};

export function modeFromEntryMode(entryMode: string | null | undefined): BriefMode {
  const modes = Object.keys(ENTRY_MODE_OF) as BriefMode[];
  return modes.find((mode) => ENTRY_MODE_OF[mode] === entryMode) ?? 'discovery';
}

export type BriefStep =
  | 'zone'
  | 'style'
  | 'size'
  | 'budget'
  | 'timing'
  | 'travel'
  | 'budget_timing'
  | 'concept'
  | 'refs'
  | 'summary';

const BRIEF_STEPS: Readonly<Record<BriefMode, readonly BriefStep[]>> = {
  discovery: ['zone', 'style', 'size', 'budget', 'timing', 'travel', 'refs', 'summary'],
  direct: ['zone', 'size', 'concept', 'timing', 'refs', 'summary'],
  wanted: ['zone', 'size', 'budget_timing', 'refs', 'summary'],
  flash: ['zone', 'timing', 'refs', 'summary'],
  studio: ['zone', 'style', 'size', 'budget', 'timing', 'refs', 'summary'],
};

const BRIEF_STEP_TITLES: Readonly<Record<BriefStep, string>> = {
  zone: msg('Dove vuoi tatuarlo?'),
  style: msg('In che stile?'),
  size: msg('Quanto grande lo immagini?'),
  budget: msg('Che budget hai?'),
  timing: msg('Quando vorresti farlo?'),
  travel: msg('Quanto sei disposto a spostarti?'),
  budget_timing: msg('Budget e tempistiche'),
  concept: msg('Raccontami cosa hai in mente'),
  refs: msg('Reference e note'),
  summary: msg('Controlla e invia'),
};

/** The mode may come from the device's storage, and be unknown to this version of the app. */
export function stepsOf(mode: BriefMode): readonly BriefStep[] {
  return BRIEF_STEPS[mode] ?? BRIEF_STEPS.discovery;
}

export function clampStep(mode: BriefMode, step: number): number {
  const index = Number.isFinite(step) ? Math.floor(step) : 0;
  return Math.min(Math.max(index, 0), stepsOf(mode).length - 1);
}

export function stepIdAt(mode: BriefMode, step: number): BriefStep {
  return stepsOf(mode)[clampStep(mode, step)];
}

/** Returns the index of the first of these steps that the mode has, or -1. */
export function stepIndexOf(mode: BriefMode, ...wanted: readonly BriefStep[]): number {
  const steps = stepsOf(mode);
  const found = wanted.find((step) => steps.includes(step));
  return found ? steps.indexOf(found) : -1;
}

export function stepTitle(step: BriefStep): string {
  return translate(BRIEF_STEP_TITLES[step]);
}
