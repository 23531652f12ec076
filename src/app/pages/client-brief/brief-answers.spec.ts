import { describe, expect, it } from 'vitest';
import { zoneCapCm } from '../../domain/zone-sizes.ts';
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
  it('end at three styles and at two moods of a family', () => {
    const full = answers({ styleSlugs: ['fineline', 'dotwork', 'sketch'], moodSlugs: ['dark', 'horror'] });
    expect(withStyleToggled(full, 'maori')).toBe(full);
    expect(withMoodToggled(full, 'sacro')).toBe(full);
    expect(withMoodToggled(full, 'anime').moodSlugs).toEqual(['dark', 'horror', 'anime']);
  });

  it('are either named or unsure', () => {
    const unsure = withUnsureToggled(answers({ styleSlugs: ['fineline'] }));
    expect(unsure).toMatchObject({ styleUnsure: true, styleSlugs: [] });
    expect(withStyleToggled(unsure, 'maori')).toMatchObject({ styleUnsure: false, styleSlugs: ['maori'] });
  });
});

it('drops the photo of a tattoo that isn’t there', () => {
  const photo = { id: 'z', url: '/z', name: 'z', kind: 'ZONE_PHOTO' as const };
  const before = answers({ references: [photo] });
  expect(withExistingTattoo(before, true).references).toEqual([photo]);
  expect(withExistingTattoo(before, false).references).toEqual([]);
});

describe('what is saved', () => {
  it.each([
    ['twins are one tattoo', { zoneSlugs: TWINS, sizeCm: 10 }, { sizeCm: 10, sizeByZone: null }],
    [
      'separate tattoos have a size each, never above what fits',
      { zoneSlugs: STRANGERS, sizeScope: 'SEPARATE' as const, sizeByZone: { 'caviglia-dx': 99 }, sizeCm: 6 },
      {
        sizeCm: zoneCapCm('caviglia-dx'),
        sizeByZone: { 'avambraccio-sx': 6, 'caviglia-dx': zoneCapCm('caviglia-dx') },
      },
    ],
    [
      'a size that nobody chose is one that the wanted post asks for',
      { zoneSlugs: ['coscia-sx'], sizeRange: { sizeMinCm: 30, sizeMaxCm: 100 } },
      { sizeCm: 30 },
    ],
    ['blank texts are nothing', { notes: '  ', conceptText: ' x ' }, { notes: null, conceptText: 'x' }],
    ['an unsure client has no styles', { styleUnsure: true, styleSlugs: ['fineline'] }, { styleSlugs: [] }],
  ])('%s', (_, given, saved) => expect(draftPatch(answers(given))).toMatchObject(saved));

  it('reads back without a window that is no longer offered', () => {
    expect(answersFromProject(fakeProject({ timeWindow: 'WITHIN_6_MONTHS' })).timeWindow).toBeNull();
  });

  it('is worth a project only when something was answered', () => {
    expect(hasAnyAnswer(answers({ notes: ' ', sizeByZone: { nuca: 4 } }))).toBe(false);
    expect(hasAnyAnswer(answers({ hasExistingTattoo: false }))).toBe(true);
    expect(hasAnyAnswer(answers({ radiusKm: 0 }))).toBe(true);
  });
});

describe('what is missing', () => {
  it.each([
    ['flash', ['TIMING'], 'timing'],
    ['wanted', ['TIMING'], 'budget_timing'],
    ['discovery', [], 'summary'],
    ['direct', ['TRAVEL'], 'zone'],
    ['studio', ['SCOPE', 'ZONE'], 'size'],
  ] as const)('in %s, %o is mended at %s', (mode, missing, step) => {
    expect(stepIdAt(mode, stepForMissing(mode, missing))).toBe(step);
  });

  it('is said in one sentence', () => {
    expect(missingText(['ZONE', 'TRAVEL'])).toBe('Manca ancora: la zona, quanto puoi spostarti.');
    expect(missingText([])).toBe('');
  });
});

it.each([
  [2.7, 2],
  [99, 7],
  [-1, 0],
  [Number.NaN, 0],
])('takes %s for step %s', (given, step) => expect(clampStep('discovery', given)).toBe(step));
