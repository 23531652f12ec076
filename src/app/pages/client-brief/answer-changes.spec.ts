import { expect, it } from 'vitest';
import { withOnlyZone, withoutZones, withSize, withZonePicked } from './answer-changes.ts';
import { type BriefAnswers, draftPatch, emptyAnswers } from './brief-answers.ts';

/**
 * Some zones are listed under two regions. Which of the chosen zones are replaced depends on the region that
 * is open.
 */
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
])('updates the chosen zones when the client picks %s', (_, chosen, zone, region, zones) => {
  const before = { ...emptyAnswers(), zoneSlugs: chosen };
  expect(withZonePicked(before, zone, region).zoneSlugs).toEqual(zones);
});

it('replaces all chosen zones with a quick zone', () => {
  const before = { ...emptyAnswers(), zoneSlugs: ['coscia-sx', 'sterno'] };
  expect(withOnlyZone(before, 'collo-intero').zoneSlugs).toEqual(['collo-intero']);
});

const pick = (answers: BriefAnswers, ...zones: string[]) =>
  zones.reduce((picked, zone) => withZonePicked(picked, zone, 'braccio-sx'), answers);

it.each([
  ['follows the zones until the client chooses a size', (arm: BriefAnswers) => pick(arm, 'gomito-sx'), 33],
  ['is reset with the zones', (arm: BriefAnswers) => withoutZones(pick(arm, 'gomito-sx')), 33],
  ['stays as the client chose it', (arm: BriefAnswers) => withSize(arm, 9), 9],
  ['stays if the client’s choice equals the default', (arm: BriefAnswers) => withSize(arm, 17), 17],
  [
    'is restored after a zone that was too small for it',
    (arm: BriefAnswers) => withOnlyZone(withSize(arm, 28), 'gomito-sx'),
    28,
  ],
])('the size %s', (_, change, sizeCm) => {
  const forearm = pick(emptyAnswers(), 'avambraccio-sx');
  expect(draftPatch(pick(change(forearm), 'braccio-sx-intero')).sizeCm).toBe(sizeCm);
});

it('keeps the size of a flash design even if it is too large for the zone', () => {
  const design = { ...emptyAnswers(), sizeCm: 18, hasFixedSize: true };
  expect(draftPatch(pick(design, 'sterno')).sizeCm).toBe(18);
});
