import { expect, it } from 'vitest';
import { withQuickZone, withZonePicked } from './answer-changes.ts';
import { emptyAnswers } from './brief-answers.ts';

/** Some zones stand in the lists of two regions: what gives way depends on the list that was used. */
it.each([
  ['the wrist, from the front', ['braccio-sx-intero'], 'polso-sx', 'braccio-sx', ['polso-sx']],
  [
    'the wrist, from the side',
    ['braccio-sx-intero'],
    'polso-sx',
    'l-mano-sx',
    ['braccio-sx-intero', 'polso-sx'],
  ],
  [
    'the whole arm',
    ['polso-sx', 'polso-dx'],
    'braccio-sx-intero',
    'braccio-sx',
    ['polso-dx', 'braccio-sx-intero'],
  ],
  ['the calf a second time, from behind', ['polpaccio-sx'], 'polpaccio-sx', 'b-gamba-sx', []],
  [
    'the whole leg, from behind',
    ['polpaccio-sx', 'stinco-sx'],
    'retro-gamba-sx-intera',
    'b-gamba-sx',
    ['stinco-sx', 'retro-gamba-sx-intera'],
  ],
  ['the other temple', ['tempia-sx'], 'tempia-dx', 'testa', ['tempia-sx', 'tempia-dx']],
])('picks %s', (_, chosen, zone, region, zones) => {
  const before = { ...emptyAnswers(), zoneSlugs: chosen };
  expect(withZonePicked(before, zone, region).zoneSlugs).toEqual(zones);
});

it('replaces every zone with a quick one, and the size with one that fits', () => {
  const before = { ...emptyAnswers(), zoneSlugs: ['coscia-sx', 'sterno'], sizeCm: 40 };
  expect(withQuickZone(before, 'collo-intero')).toMatchObject({ zoneSlugs: ['collo-intero'], sizeCm: 9 });
});
