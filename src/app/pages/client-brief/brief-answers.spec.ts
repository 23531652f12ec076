import { describe, expect, it } from 'vitest';
import { zoneCapCm } from '../../domain/catalog/zone-sizes.ts';
import {
  withExistingTattoo,
  withMoodToggled,
  withStyleToggled,
  withUnsureToggled,
} from './answer-changes.ts';
import {
  answersFromProject,
  type BriefAnswers,
  draftPatch,
  emptyAnswers,
  hasAnyAnswer,
} from './brief-answers.ts';
import { missingText, stepForMissing } from './brief-missing.ts';
import { clampStep, stepIdAt } from './brief-steps.ts';
import { fakeProject } from './fake-project.ts';

const answers = (changes: Partial<BriefAnswers>): BriefAnswers => ({ ...emptyAnswers(), ...changes });

const TWINS = ['avambraccio-sx', 'avambraccio-dx'];
const STRANGERS = ['avambraccio-sx', 'caviglia-dx'];

describe('styles and moods', () => {
  it('are limited to three styles, and to two moods of each family', () => {
    const full = answers({ styleSlugs: ['fineline', 'dotwork', 'sketch'], moodSlugs: ['dark', 'horror'] });
    expect(withStyleToggled(full, 'maori')).toBe(full);
    expect(withMoodToggled(full, 'sacro')).toBe(full);
    expect(withMoodToggled(full, 'anime').moodSlugs).toEqual(['dark', 'horror', 'anime']);
  });

  it('can’t include both a style and "not sure"', () => {
    const unsure = withUnsureToggled(answers({ styleSlugs: ['fineline'] }));
    expect(unsure).toMatchObject({ styleUnsure: true, styleSlugs: [] });
    expect(withStyleToggled(unsure, 'maori')).toMatchObject({ styleUnsure: false, styleSlugs: ['maori'] });
  });
});

it('removes the photo of an existing tattoo if the client says that there is none', () => {
  const photo = { id: 'z', url: '/z', name: 'z', kind: 'ZONE_PHOTO' as const };
  const before = answers({ references: [photo] });
  expect(withExistingTattoo(before, true).references).toEqual([photo]);
  expect(withExistingTattoo(before, false).references).toEqual([]);
});

describe('the saved draft', () => {
  it.each([
    [
      'the same zone on both sides is one tattoo',
      { zoneSlugs: TWINS, sizeCm: 10 },
      { sizeCm: 10, sizeByZone: null },
    ],
    [
      'separate tattoos have their own sizes, limited by their zones',
      { zoneSlugs: STRANGERS, sizeScope: 'SEPARATE' as const, sizeByZone: { 'caviglia-dx': 99 }, sizeCm: 6 },
      {
        sizeCm: zoneCapCm('caviglia-dx'),
        sizeByZone: { 'avambraccio-sx': 6, 'caviglia-dx': zoneCapCm('caviglia-dx') },
      },
    ],
    [
      'the default size is within the range of the wanted post',
      { zoneSlugs: ['coscia-sx'], sizeRange: { sizeMinCm: 30, sizeMaxCm: 100 } },
      { sizeCm: 30 },
    ],
    ['blank texts are saved as null', { notes: '  ', conceptText: ' x ' }, { notes: null, conceptText: 'x' }],
    ['an unsure client has no styles', { styleUnsure: true, styleSlugs: ['fineline'] }, { styleSlugs: [] }],
  ])('follows the rule: %s', (_, given, saved) => expect(draftPatch(answers(given))).toMatchObject(saved));

  it('is loaded without a time window that is no longer offered', () => {
    expect(answersFromProject(fakeProject({ timeWindow: 'WITHIN_6_MONTHS' })).timeWindow).toBeNull();
  });

  it('counts as empty until the client has answered something', () => {
    expect(hasAnyAnswer(answers({ notes: ' ', sizeByZone: { nuca: 4 } }))).toBe(false);
    expect(hasAnyAnswer(answers({ hasExistingTattoo: false }))).toBe(true);
    expect(hasAnyAnswer(answers({ radiusKm: 0 }))).toBe(true);
  });
});

describe('missing answers', () => {
  it.each([
    ['flash', ['TIMING'], 'timing'],
    ['wanted', ['TIMING'], 'budget_timing'],
    ['discovery', [], 'summary'],
    ['direct', ['TRAVEL'], 'zone'],
    ['studio', ['SCOPE', 'ZONE'], 'size'],
  ] as const)('in a %s brief: %o leads to the step %s', (mode, missing, step) => {
    expect(stepIdAt(mode, stepForMissing(mode, missing))).toBe(step);
  });

  it('are listed in one sentence', () => {
    expect(missingText(['ZONE', 'TRAVEL'])).toBe('Manca ancora: la zona, quanto puoi spostarti.');
    expect(missingText([])).toBe('');
  });
});

it.each([
  [2.7, 2],
  [99, 7],
  [-1, 0],
  [Number.NaN, 0],
])('replaces the invalid step %s with %s', (given, step) => expect(clampStep('discovery', given)).toBe(step));
