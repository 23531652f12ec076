import { describe, expect, it } from 'vitest';
import {
  ARTIST_ONBOARDING_STEPS,
  clampStep,
  nextWizardStep,
  STUDIO_CREATION_STEPS,
  wizardStepAt,
} from './wizard-steps.ts';

describe('a wizard', () => {
  it.each([
    [5, 7, 4],
    [5, -2, 0],
    [5, 2.7, 2],
    [5, -0.5, 0],
    [0, 3, 0],
    [-1, 0, 0],
  ])('with %i steps limits the index %d to %i', (count, step, shown) => {
    expect(clampStep(count, step)).toBe(shown);
  });

  it.each([
    [5, 4, 4],
    [4, 1, 2],
    [0, 0, 0],
  ])('with %i steps continues from index %i to %i', (count, index, next) => {
    expect(nextWizardStep(count, index)).toBe(next);
  });

  it('has the texts and the position of each step', () => {
    expect(wizardStepAt(STUDIO_CREATION_STEPS, 9)).toMatchObject({
      title: 'Tutto pronto',
      index: 3,
      count: 4,
      isLast: true,
    });
    expect(wizardStepAt(ARTIST_ONBOARDING_STEPS, 3)).toMatchObject({
      title: 'Come ti trovano',
      skippable: true,
      isLast: false,
    });
  });
});
