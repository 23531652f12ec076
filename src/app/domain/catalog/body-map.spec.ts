import { describe, expect, it } from 'vitest';
import { BODY_REGIONS, BODY_ZONES, findZone, isZonePair, wholeRegionZones, zoneBySlug } from './body-map.ts';
import { figureZone, FIGURE_ZONES, zoneLabelIn } from './figure-zones.ts';
import { PLACE_NAMES } from './place-names.ts';
import { zonePreviewShape } from './zone-shapes.ts';
import {
  clampSizeCm,
  selectionCapCm,
  sizePresetName,
  sizePresets,
  sizeStepCm,
  zoneCapCm,
} from './zone-sizes.ts';

describe('the body map', () => {
  it('contains each zone once, even if two regions list it', () => {
    expect([BODY_REGIONS.length, BODY_ZONES.length]).toEqual([34, 131]);
    expect(new Set(BODY_ZONES.map(({ slug }) => slug)).size).toBe(131);
    expect(new Set(BODY_REGIONS.map(({ id }) => id)).size).toBe(34);
    expect(BODY_ZONES.filter(({ regionIds }) => regionIds.length === 2)).toHaveLength(16);
    const wrist = zoneBySlug('polso-sx');
    expect(wrist).toMatchObject({ capCm: 8, regionId: 'braccio-sx', viewId: 'FRONT' });
    expect(wrist?.regionIds).toEqual(['braccio-sx', 'l-mano-sx']);
    expect(BODY_REGIONS.find(({ id }) => id === 'l-mano-sx')?.zones[0]).toBe(wrist);
  });

  it('pairs each left zone with the right one, and vice versa', () => {
    expect(isZonePair('polso-sx', 'polso-dx')).toBe(true);
    expect(isZonePair('braccio-sx-di-lato-intero', 'braccio-dx-di-lato-intero')).toBe(true);
    expect(isZonePair('sterno', 'sterno')).toBe(false);
    const sided = BODY_ZONES.filter(({ name }) => / (sx|dx)\b/.test(name));
    expect(sided.filter(({ slug, pairSlug }) => !pairSlug || !isZonePair(pairSlug, slug))).toEqual([]);
  });

  it('lists the zones that cover a whole region', () => {
    const front = wholeRegionZones('FRONT').map(({ name }) => name);
    expect(front).toHaveLength(9);
    expect(front.slice(-2)).toEqual(['Gamba sx intera', 'Gamba dx intera']);
    expect(wholeRegionZones('LEFT').map(({ name }) => name)).toEqual([
      'Lato testa sx intero',
      'Costato sx intero',
      'Braccio sx di lato intero',
      'Esterno gamba sx intera',
    ]);
    expect(wholeRegionZones('TOP')).toEqual([]);
  });

  it('finds a zone by its slug or its stored name', () => {
    expect(findZone('Braccio sx intero')).toBe(findZone('braccio-sx-intero'));
    expect(findZone('Braccio')).toBeUndefined();
  });

  it('has a name without the side for every zone', () => {
    const bases = BODY_ZONES.map(({ name }) => name.replace(/ (sx|dx)$/, ''));
    const unknown = bases.filter(
      (base) => !PLACE_NAMES.has(base) && !findZone(base) && !/ (sx|dx)\b/.test(base),
    );
    expect(unknown).toEqual([]);
  });
});

describe('sizes', () => {
  it.each([
    [5, 3, { Piccolo: 3, Grande: 5 }],
    [8, 3, { Piccolo: 3, Grande: 7 }],
    [10, 3, { Piccolo: 3, Medio: 6, Grande: 9 }],
    [45, 4, { Piccolo: 11, Medio: 25, Grande: 41 }],
    [75, 6, { Piccolo: 19, Medio: 41, Grande: 68 }],
  ])('on a zone of up to %i cm start at %i cm and have the presets %o', (cap, step, presets) => {
    expect(sizeStepCm(cap)).toBe(step);
    expect(Object.fromEntries(sizePresets(cap))).toEqual(presets);
  });

  it('are limited by the smallest selected zone', () => {
    expect(selectionCapCm(['Braccio sx intero', 'polso-sx'])).toBe(8);
    expect([selectionCapCm([]), zoneCapCm('altrove')]).toEqual([45, 45]);
    expect([null, 9, 8, 2].map((size) => clampSizeCm(size, 8))).toEqual([4, 4, 8, 2]);
    expect([sizePresetName(8, 4), sizePresetName(8, 7)]).toEqual(['Personalizzato', 'Grande']);
  });
});

it.each([
  ['Braccio sx intero', { L: 60, W: 18, r: '999px' }],
  ['testa-intera', { L: 20, W: 16, r: '46% 46% 40% 40%' }],
  ['Spalle intere', { L: 44, W: 23, r: '999px' }],
  ['Schiena intera', { L: 60, W: 48, r: '20px' }],
  ['altrove', { L: 45, W: 23, r: '999px' }],
])('the size preview of %s has the shape %o', (zone, shape) => {
  expect(zonePreviewShape(zone)).toEqual(shape);
});

describe('the zones of the figure', () => {
  it('get their position and size from their region', () => {
    expect(FIGURE_ZONES.find(({ slug }) => slug === 'spalle-intere')).toMatchObject({
      side: 'BACK',
      box: [73, 47, 114, 37, 4],
      spanCm: [23, 44],
    });
    expect(figureZone({ ...BODY_ZONES[0], regionId: 'altrove' }).box).toEqual([0, 0, 0, 0, 4]);
  });

  it.each([
    ['dita-dx', 'mano'],
    ['polso-sx', 'mano'],
    ['gomito-sx', 'braccio'],
    ['tendine-sx', 'piede'],
    ['lato-caviglia-dx', 'piede'],
    ['costato-sx', 'torace'],
    ['costato-sx-intero', 'fianco'],
    ['glutei-interi', 'schiena'],
  ])('include %s in the group %s', (slug, group) => {
    expect(FIGURE_ZONES.find((zone) => zone.slug === slug)?.group).toBe(group);
  });

  it('keep their Italian name in every language', () => {
    expect([zoneLabelIn('coscia-sx', 'en'), zoneLabelIn('altrove', 'en')]).toEqual(['Coscia sx', 'altrove']);
  });
});
