import { type BriefMode, clampStep, stepsOf } from './brief-steps.ts';

export interface StepMark {
  readonly index: number;
  readonly label: string;
  readonly state: 'past' | 'current' | 'future';
}

export function stepStrip(mode: BriefMode, step: number): StepMark[] {
  const current = clampStep(mode, step);
  return stepsOf(mode).map((_, index) => ({
    index,
    label: String(index + 1),
    state: index === current ? 'current' : index < current ? 'past' : 'future',
  }));
}
