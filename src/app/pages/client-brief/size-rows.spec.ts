import { expect, it } from 'vitest';
import { emptyAnswers } from './brief-answers.ts';
import { buildSizeRows } from './size-rows.ts';

const rowsOf = (zoneSlugs: string[], sizeCm: number | null = null) =>
  buildSizeRows({ ...emptyAnswers(), zoneSlugs, sizeCm });

it.each([
  [['braccio-sx-intero'], 'Medio · 33 cm', [5, 60], [15, 33, 54]],
  [['dita-sx'], 'Piccolo · 3 cm', [3, 5], [3, 5]],
  [['gomito-sx'], 'Medio · 6 cm', [3, 10], [3, 6, 9]],
  [['polso-sx', 'polso-dx'], 'Personalizzato · 4 cm', [3, 8], [3, 7]],
  [['coscia-sx', 'polso-sx'], undefined, undefined, undefined],
])('for %o offers sizes with the default "%s"', (zones, state, bounds, presets) => {
  const [row] = rowsOf(zones);
  expect(row?.presetState).toBe(state);
  expect(row && [row.min, row.max]).toEqual(bounds);
  expect(row?.presets.map(({ cm }) => cm)).toEqual(presets);
});

it.each([
  [['gomito-sx'], 9, 'Copre circa il 90% della zona', ''],
  [['coscia-sx'], 30, 'Copre circa il 75% della zona', 'Più lungo che largo: la zona è larga circa 21 cm.'],
  [['polso-sx', 'polso-dx'], 8, 'Occupa circa il 57% dell’area selezionata', ''],
])('draws %o at %s cm to scale', (zones, cm, cover, note) => {
  const [row] = rowsOf(zones, cm);
  expect([row.coverLabel, row.fitNote]).toEqual([cover, note]);
  const [shape] = row.shapes;
  expect(row.box.heightPx / shape.heightPx).toBeCloseTo(cm / row.max, 1);
});
