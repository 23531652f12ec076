import { describe, expect, it } from 'vitest';
import {
  artistFitReasons,
  clientFitReasons,
  fitReasonsFromScore,
  formatFitPercent,
  formatFitTag,
  normalizeFitReasons,
  splitTopReasons,
} from './fit.ts';

describe('fit reasons for clients', () => {
  it('have a fixed order, and omit a zone that doesn’t fit', () => {
    const reasons = clientFitReasons([
      { code: 'AVAILABILITY', ok: true },
      { code: 'ZONE', ok: false },
      { code: 'SIZE', ok: true },
      { code: 'STYLE', ok: false },
    ]);
    expect(reasons).toEqual([
      { ok: false, label: 'Stile', text: 'Stile lontano dal suo portfolio' },
      { ok: true, label: 'Disponibilità', text: 'Ha date compatibili con i tuoi tempi' },
    ]);
    expect(clientFitReasons(null)).toEqual([]);
  });

  it('can be estimated from a score', () => {
    const fits = (score: number) => fitReasonsFromScore(score).map(({ ok }) => ok);
    expect(fits(55)).toEqual([false, true, true, false, false]);
    expect(fits(70)).toEqual([true, true, true, true, true]);
    expect(fits(NaN)).toEqual([false, true, false, false, false]);
  });
});

describe('fit reasons for artists', () => {
  it('keep the server’s order', () => {
    expect(
      artistFitReasons([
        { code: 'TIMING', ok: false },
        { code: 'STYLE', ok: true },
        { code: 'ALTRO', ok: true },
      ]),
    ).toEqual([
      { ok: false, text: 'Books chiusi per i suoi tempi' },
      { ok: true, text: 'Stile coerente col tuo portfolio' },
      { ok: true, text: '' },
    ]);
    expect(normalizeFitReasons([{ ok: true, text: ' è libera lunedì' }])[0].text).toBe('È libera lunedì');
  });
});

it('scores stay between 0 and 100 percent', () => {
  expect([99.6, -3, 100.4, NaN, 84.5].map(formatFitPercent)).toEqual(['100%', '0%', '100%', '0%', '85%']);
  expect(formatFitTag(85)).toBe('85% FIT');
});

it.each([
  [3, [3, 2]],
  [0, [0, 5]],
  [-1, [0, 5]],
])('separates the top %i reasons from the others', (count, lengths) => {
  const { top, rest } = splitTopReasons([1, 2, 3, 4, 5], count);
  expect([top.length, rest.length]).toEqual(lengths);
});
