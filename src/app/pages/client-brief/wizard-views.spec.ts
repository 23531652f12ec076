import { describe, expect, it } from 'vitest';
import type { BriefSizes } from '../../domain/brief/brief-sizes.ts';
import { inCatalogue } from '../../domain/translate.ts';
import { HOME_STEPS } from '../website/home-data.ts';
import {
  type BodyMapState,
  openMapRegion,
  regionHotspots,
  toggleAllZones,
  zoneListPanel,
  zoneScopeNote,
} from './body-map-view.ts';
import { type BriefAnswers, emptyAnswers } from './brief-answers.ts';
import { stepsOf } from './brief-steps.ts';
import { grownReferenceSlots, referenceGrid } from './reference-grid.ts';
import { buildSizeRows, previewBox } from './size-rows.ts';
import { briefStyleGroups } from './style-groups.ts';
import { styleCta, styleInfoCard } from './style-info.ts';
import { briefSummaryRows } from './summary-rows.ts';
import { contextErrorText, targetWarnings, titlePlaceholder } from './wizard-texts.ts';

const answers = (changes: Partial<BriefAnswers>): BriefAnswers => ({ ...emptyAnswers(), ...changes });

describe('the body map', () => {
  it('opens the region with a chosen zone again', () => {
    const marks = (chosen: string[]) =>
      regionHotspots('FRONT', 'collo', chosen).filter(({ mark }) => mark !== 'none');
    expect(marks([]).map(({ id, mark }) => [id, mark])).toEqual([['collo', 'active']]);
    expect(marks(['avambraccio-sx']).map(({ mark }) => mark)).toEqual(['active', 'selected']);
    const panel = zoneListPanel('FRONT', null, false, ['avambraccio-sx']);
    expect([panel.open, panel.groups[0].region.id]).toEqual([true, 'braccio-sx']);
    expect(zoneListPanel('FRONT', null, false, []).open).toBe(false);
  });

  it('shows either one region or all zones', () => {
    const start: BodyMapState = { view: 'FRONT', mapRegion: 'collo', allZones: false };
    const all = toggleAllZones(start);
    expect(all).toMatchObject({ mapRegion: null, allZones: true });
    expect(toggleAllZones(all)).toMatchObject({ mapRegion: null, allZones: false });
    expect(openMapRegion(all, 'petto')).toMatchObject({ mapRegion: 'petto', allZones: false });
  });

  it.each([
    [['avambraccio-sx', 'avambraccio-dx'], 'specchiato'],
    [['avambraccio-sx', 'ginocchio-dx'], 'due progetti'],
    [['avambraccio-sx'], ''],
  ])('explains the choice of %o: "%s"', (chosen, note) =>
    expect(zoneScopeNote('FRONT', chosen)).toContain(note),
  );
});

describe('sizes', () => {
  it('can’t be set until the client has said whether several zones are one tattoo', () => {
    const zoneSlugs = ['avambraccio-sx', 'caviglia-dx'];
    expect(buildSizeRows(answers({ zoneSlugs }))).toEqual([]);
    const rows = buildSizeRows(answers({ zoneSlugs, sizeScope: 'SEPARATE', sizeCm: 5 }), 'caviglia-dx');
    expect(rows.map(({ zone, expanded }) => [zone, expanded])).toEqual([
      ['avambraccio-sx', false],
      ['caviglia-dx', true],
    ]);
    const [one] = buildSizeRows(answers({ zoneSlugs, sizeScope: 'ONE', sizeCm: 5 }));
    expect(one).toMatchObject({ zone: null, combined: true, label: 'Avambraccio sx + Caviglia dx' });
  });

  it('are drawn no larger than their zone and never too small to see', () => {
    const full = previewBox(99, 'avambraccio-sx');
    expect(full).toMatchObject({ cover: 100, box: { heightPx: 104 } });
    expect(full.fitNote).toContain('Più lungo che largo');
    expect(previewBox(1, 'schiena-intera')).toMatchObject({ cover: 2, box: { widthPx: 5, heightPx: 5 } });
  });
});

describe('styles', () => {
  it('are limited to three in each family until it is expanded', () => {
    const [family] = briefStyleGroups('', [], {});
    expect([family.items.length, family.moreLabel]).toEqual([3, 'Mostra altri 3']);
    const [open] = briefStyleGroups('', [], { [family.id]: true });
    expect([open.items.length, open.moreLabel]).toEqual([6, 'Mostra meno']);
  });

  it('are found by name, and blocked once three are chosen', () => {
    const groups = briefStyleGroups(' FINE ', ['maori', 'dotwork', 'sketch'], {});
    expect(groups.flatMap(({ items }) => items)).toMatchObject([{ slug: 'fineline', blocked: true }]);
    expect(styleCta({ styleSlugs: ['maori', 'dotwork', 'sketch'] }, 'fineline').action).toBe('blocked');
  });

  it('credit the artists of their examples', () => {
    const artist = { slug: 'noa', displayName: 'Noa' };
    const card = styleInfoCard('fineline', [], { items: [{ imageUrl: '/a.webp', artist }] });
    expect(card.shots.map(({ credit }) => credit?.name)).toEqual(['Noa', undefined, undefined]);
    expect(card.creditNote).toContain('consenso');
    expect(styleInfoCard('fineline', [], { items: [] }).creditNote).toContain('illustrativi');
    expect(styleInfoCard('fineline', []).creditNote).toBe('');
  });
});

describe('reference images', () => {
  const image = (id: string) => ({ id, url: id, name: id, kind: 'REFERENCE' as const });

  it.each([
    [null, 0, 'single', 1, false],
    [null, 2, 'grid', 2, true],
    [3, 1, 'grid', 3, true],
    [null, 5, 'grid', 5, false],
  ] as const)(
    'with %s opened slots and %s images use the layout "%s" with %s slots',
    (slots, count, mode, tiles, canAdd) => {
      const grid = referenceGrid(slots, ['a', 'b', 'c', 'd', 'e'].slice(0, count).map(image));
      expect([grid.mode, grid.tiles.length, grid.canAdd]).toEqual([mode, tiles, canAdd]);
    },
  );

  it('get one more slot at a time, up to five', () => {
    expect([grownReferenceSlots(null, 0), grownReferenceSlots(2, 4), grownReferenceSlots(5, 1)]).toEqual([
      2, 5, 5,
    ]);
  });
});

describe('the review step', () => {
  const others: Omit<BriefAnswers, keyof BriefSizes | 'styleUnsure' | 'title'> = {
    styleSlugs: ['fineline'],
    moodSlugs: ['dark'],
    budgetBand: 'B300_600',
    timeWindow: 'WITHIN_3_MONTHS',
    prefDays: [2],
    prefTime: 'AFTERNOON',
    radiusKm: 50,
    hasExistingTattoo: true,
    conceptText: 'Un lupo',
    notes: 'Sul lato',
    references: [{ id: 'r', url: '/r', name: 'r', kind: 'REFERENCE' }],
  };
  it.each(Object.entries(others))('shows %s', (field, value) => {
    const rows = (changes: Partial<BriefAnswers>) => briefSummaryRows('discovery', answers(changes), '');
    expect(rows({ [field]: value })).not.toEqual(rows({}));
  });

  it('lists every answer, even those that this kind of brief doesn’t ask for', () => {
    const brief = answers({
      zoneSlugs: ['avambraccio-sx'],
      sizeCm: 22,
      styleSlugs: ['fineline'],
      moodSlugs: ['dark'],
      budgetBand: 'B300_600',
      timeWindow: 'WITHIN_3_MONTHS',
      radiusKm: 50,
    });
    expect(briefSummaryRows('discovery', brief, '').map(({ label, value }) => `${label}: ${value}`)).toEqual([
      'ZONA: Avambraccio sx · 22 cm',
      'STILE: Fineline / Dark',
      'LA TUA FASCIA: 300 – 600 €',
      'QUANDO: Entro 3 mesi',
      'DISTANZA: Fino a 50 km',
      'REFERENCE: Niente aggiunto',
    ]);
    const rows = briefSummaryRows('flash', { ...brief, conceptText: 'Un lupo' }, 'Noa');
    expect(rows.map(({ label, editStep }) => [label, editStep])).toEqual([
      ['A CHI VA', null],
      ['ZONA', 0],
      ['STILE', null],
      ['LA TUA FASCIA', null],
      ['QUANDO', 1],
      ['DISTANZA', null],
      ['PROGETTO', null],
      ['REFERENCE', 2],
    ]);
  });

  it.each([
    ['flash', 'QUANDO', 'Da scegliere', 'missing'],
    ['discovery', 'QUANDO', 'Nessuna fretta', 'soft'],
    ['discovery', 'ZONA', 'Da scegliere', 'missing'],
    ['direct', 'A CHI VA', 'Noa', 'normal'],
    ['direct', 'PROGETTO', 'Non descritto', 'soft'],
  ] as const)('in a %s brief shows an empty %s as "%s"', (mode, label, value, tone) => {
    const row = briefSummaryRows(mode, emptyAnswers(), 'Noa').find((shown) => shown.label === label);
    expect(row).toMatchObject({ value, tone });
  });
});

it.each([
  ['flash', 'CLOSED', 'books chiusi'],
  ['flash', 'NETWORK', 'caricare il flash'],
  ['wanted', 'UNAVAILABLE', 'non è più attivo'],
  ['direct', 'UNAVAILABLE', 'non è ancora su Vellora'],
  ['direct', 'NOT_FOUND', 'non esiste più'],
] as const)('for a %s brief explains the error %s', (kind, error, text) => {
  expect(contextErrorText(kind, error)).toContain(text);
});

it('the wizard has as many steps as the home page promises', () => {
  const promised = ['Sei', 'Sette', 'Otto', 'Nove'][stepsOf('discovery').length - 6];
  expect(HOME_STEPS[0].d).toContain(`${promised} passi`);
});

it('proposes a title based on the answers so far', () => {
  const brief = answers({ zoneSlugs: ['nuca'], styleSlugs: ['fineline'] });
  expect(titlePlaceholder('discovery', brief, null)).toBe('Nuca · fineline');
  expect(titlePlaceholder('wanted', emptyAnswers(), null)).toBe('Risposta a un Wanted');
});

it('names the work that an artist refuses in the client’s language', () => {
  const artist = {
    id: 'a1',
    slug: 'noa',
    name: 'Noa',
    photoUrl: null,
    booksStatus: null,
    notAccepting: ['Viso', 'Ufo'],
  };
  const french = { locale: 'fr', messages: new Map([['Viso', 'Visage']]) } as const;
  const warnings = () => targetWarnings(artist, emptyAnswers(), 'direct');
  expect(inCatalogue(french, warnings)).toEqual(['Noa non prende: Visage, Ufo.']);
});
