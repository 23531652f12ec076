import { expect, it } from 'vitest';
import type { Brief } from '../../../../contract/projects.ts';
import { briefRows } from './brief-rows.ts';
import { EMPTY_BRIEF } from './fake-brief.ts';

const rowsOf = (changes: Partial<Brief>) =>
  Object.fromEntries(briefRows({ ...EMPTY_BRIEF, ...changes }).map(({ key, value }) => [key, value]));
const zone = (slug: string, name: string) => ({ slug, name, regionId: '' });
const reference = { id: 'r', url: '/r.webp', name: 'r', kind: 'REFERENCE' } as const;

it('shows placeholders for the main questions of an empty brief', () => {
  expect(rowsOf({})).toEqual({
    ZONA: 'Non specificata',
    STILE: 'Non specificato',
    BUDGET: 'Da valutare',
    QUANDO: 'Nessuna fretta',
  });
});

it('shows all answers of a brief', () => {
  const brief: Partial<Brief> = {
    zones: [zone('avambraccio-sx', 'Avambraccio sx'), zone('caviglia-dx', 'Caviglia dx')],
    sizeScope: 'SEPARATE',
    sizeByZone: { 'avambraccio-sx': 12, 'caviglia-dx': 5 },
    styles: [{ slug: 'fineline', name: 'Fineline' }],
    moods: [{ slug: 'surreale', name: 'Surreale' }],
    budgetBand: 'B300_600',
    timeWindow: 'WITHIN_6_MONTHS',
    prefDays: [2, 4],
    prefTime: 'AFTERNOON',
    radiusKm: 50,
    conceptText: ' Un lupo ',
    notes: ' ',
    hasExistingTattoo: false,
    references: [reference, { ...reference, kind: 'ZONE_PHOTO' }],
  };
  expect(rowsOf(brief)).toEqual({
    ZONA: 'Avambraccio sx + Caviglia dx · 12 cm / 5 cm',
    STILE: 'Fineline',
    ATMOSFERA: 'Surreale',
    BUDGET: '300 – 600 €',
    QUANDO: 'Entro 6 mesi · Mar, Gio · pomeriggio',
    DISTANZA: 'Fino a 50 km',
    PROGETTO: 'Un lupo',
    REFERENCE: '2 immagini',
    COPERTURA: 'Nessun cover-up',
  });
  expect(rowsOf({ ...brief, entryMode: 'DIRECT', styleUnsure: true, sizeScope: null })).toMatchObject({
    ZONA: 'Avambraccio sx + Caviglia dx',
    STILE: 'Non specificato',
    DISTANZA: 'Fino a 50 km',
  });
});

it.each<[Partial<Brief>, string]>([
  [{ budgetBand: 'UNKNOWN', budget: { minCents: 10_000, maxCents: 20_000 } }, 'Da valutare'],
  [{ budget: { minCents: null, maxCents: 30_000 } }, 'Fino a 300 €'],
])('shows the budget of %o as "%s"', (brief, text) => expect(rowsOf(brief)['BUDGET']).toBe(text));
