import { describe, expect, it } from 'vitest';
import { DAY, fromNow } from '../clock.ts';
import { readWish, type ArtistWork, type Wish } from './score.ts';

const WISH: Wish = {
  zoneSlugs: ['avambraccio-sx'],
  sizeCm: 12,
  styleSlugs: ['fineline'],
  moodSlugs: [],
  budgetBand: 'B300_600',
  timeWindow: 'WITHIN_1_MONTH',
  radiusKm: 50,
  hasExistingTattoo: null,
  title: null,
  conceptText: null,
  notes: null,
  sentAt: null,
};
const NOTHING_ASKED: Wish = {
  ...WISH,
  zoneSlugs: [],
  sizeCm: null,
  styleSlugs: [],
  budgetBand: null,
  timeWindow: null,
  radiusKm: null,
};
const ARTIST: ArtistWork = {
  styleSlugs: ['fineline'],
  secondaryStyleSlugs: ['minimal'],
  shownStyles: [],
  hasHealedPhotos: true,
  shownZones: ['avambraccio-sx'],
  priceMinCents: 20_000,
  minProjectCents: null,
  minSizeCm: null,
  maxSizeCm: 40,
  acceptsCoverUp: true,
  lookingFor: [],
  notAccepting: [],
};
const NEAR_AND_SOON = { distanceKm: 0, availableFrom: fromNow(3 * DAY) };

type Changes = {
  wish?: Partial<Wish>;
  artist?: Partial<ArtistWork>;
  distanceKm?: number | null;
  days?: number | null;
};

function match({ wish, artist, distanceKm = 0, days = 3 }: Changes) {
  const availableFrom = days === null ? null : fromNow(days * DAY);
  return readWish({ ...WISH, ...wish }).matchOf({ ...ARTIST, ...artist }, { distanceKm, availableFrom });
}

const failed = (checks: { code: string; ok: boolean }[]) =>
  checks.flatMap(({ code, ok }) => (ok ? [] : code));

describe('how a client reads an artist', () => {
  it('gives all points to whoever meets everything, and names the proof', () => {
    const { score, fitLabel, checks, reasons } = match({});
    expect([score, fitLabel]).toEqual([100, 'ALTA']);
    expect(checks.map(({ code }) => code)).toEqual(['STYLE', 'ZONE', 'BUDGET', 'DISTANCE', 'AVAILABILITY']);
    expect(reasons).toEqual([{ code: 'HEALED_PROOF' }]);
  });

  it.each<[string, Changes, number, string[]]>([
    ['a style of another family', { wish: { styleSlugs: ['maori'] } }, 65, ['STYLE']],
    ['a second choice of the artist', { wish: { styleSlugs: ['minimal'] } }, 93, []],
    ['one of three styles', { wish: { styleSlugs: ['fineline', 'maori', 'glitch'] } }, 88.3, []],
    ['a zone never shown', { wish: { zoneSlugs: ['sterno'] } }, 85, ['ZONE']],
    ['the other arm', { wish: { zoneSlugs: ['avambraccio-dx'] } }, 100, []],
    ['a portfolio without zones', { artist: { shownZones: [] } }, 92.5, []],
    ['prices above the budget', { artist: { priceMinCents: 70_000 } }, 80, ['BUDGET']],
    ['prices at its upper end', { artist: { minProjectCents: 60_000 } }, 90, []],
    ['the far end of the way', { distanceKm: 50 }, 90.6, ['DISTANCE']],
    ['an unknown distance', { distanceKm: null }, 92.5, []],
    ['dates too late', { days: 62 }, 88.8, ['AVAILABILITY']],
    ['no date at all', { days: null }, 85, ['AVAILABILITY']],
  ])('weighs %s', (_case, changes, score, failures) => {
    const result = match(changes);
    expect([result.score, failed(result.checks)]).toEqual([score, failures]);
  });

  it('counts what nobody asked for as met, without having tested it', () => {
    const { score, checks } = match({
      wish: NOTHING_ASKED,
      artist: { hasHealedPhotos: false },
      distanceKm: null,
    });
    expect([score, checks]).toEqual([100, [{ code: 'AVAILABILITY', ok: true }]]);
  });

  it.each<[number, string, Changes]>([
    [75, 'ALTA', { wish: { styleSlugs: ['maori'] }, artist: { lookingFor: ['Avambracci', 'Maori'] } }],
    [65, 'BUONA', { wish: { styleSlugs: ['maori'] } }],
    [50, 'POSSIBILE', { wish: { styleSlugs: ['maori'], zoneSlugs: ['sterno'] } }],
  ])('calls %i points %s', (score, fitLabel, changes) => {
    expect(match(changes)).toMatchObject({ score, fitLabel });
  });
});

describe('the artist’s own words', () => {
  it.each<[string, Partial<Wish>, boolean]>([
    ['Medievale', { moodSlugs: ['medievale'] }, true],
    ['Schiene ornamentali', { zoneSlugs: ['schiena-alta'], styleSlugs: ['ornamentale'] }, true],
    ['Schiene ornamentali', { zoneSlugs: ['schiena-alta'] }, false],
    ['Pezzi grandi', { sizeCm: 30 }, true],
    ['Pezzi grandi', { conceptText: 'Non troppo grande' }, false],
    ['Mano libera', { conceptText: 'Mi piacerebbe disegnato a mano libera' }, true],
    ['Mani', { zoneSlugs: ['mano-dx'] }, true],
    ['Mani', { zoneSlugs: ['polso-sx'] }, false],
    ['Hands', { zoneSlugs: ['mano-dx'] }, true],
    ['Colore', { styleSlugs: ['realismo-a-colori'] }, true],
    ['Colore', { notes: 'senza colore, solo nero' }, false],
    ['Cover-up', { hasExistingTattoo: true }, true],
    ['Nomi', { conceptText: 'Il nome di mia figlia' }, true],
    ['Tatuaggi', { conceptText: 'Un tatuaggio' }, false],
  ])('"%s" for %o: %s', (phrase, answers, isMatched) => {
    const wish = readWish({ ...NOTHING_ASKED, ...answers });
    const fit = wish.requestFit({ ...ARTIST, notAccepting: [phrase] });
    expect(fit.notAcceptingMatch).toBe(isMatched ? phrase : null);
    expect(wish.matchOf({ ...ARTIST, lookingFor: [phrase] }, NEAR_AND_SOON).isWished).toBe(isMatched);
  });

  it('add ten points at most and take thirty', () => {
    const short = { styleSlugs: ['maori'] };
    const points = (artist: Partial<ArtistWork>) => match({ wish: short, artist }).score;
    expect(points({ lookingFor: ['Maori'] })).toBe(70);
    expect(points({ lookingFor: ['Maori', 'Avambracci', 'Braccio sinistro'] })).toBe(75);
    expect(points({ notAccepting: ['Maori', 'Avambracci'] })).toBe(35);
  });

  it('may be a text that names a style', () => {
    const wish = readWish({ ...WISH, moodSlugs: ['botanico'] });
    expect(['Cerco pezzi FINELINE', 'botanico e altro', 'Solo maori', null].map(wish.isNamedIn)).toEqual([
      true,
      true,
      false,
      false,
    ]);
  });
});

describe('how an artist reads a request', () => {
  const fit = (wish: Partial<Wish>, artist: Partial<ArtistWork> = {}, availableFrom?: string | null) =>
    readWish({ ...WISH, ...wish }).requestFit({ ...ARTIST, ...artist }, availableFrom);

  it('tests size, time and an old tattoo as well', () => {
    const best = fit({ hasExistingTattoo: true }, { lookingFor: ['Fineline'] }, fromNow());
    expect(best).toMatchObject({
      fit: 100,
      fitLabel: 'OTTIMO',
      strongSignal: 'Fineline',
      notAcceptingMatch: null,
    });
    expect(best.checks.map(({ code }) => code)).toEqual([
      'STYLE',
      'ZONE',
      'BUDGET',
      'SIZE',
      'TIMING',
      'COVERUP',
    ]);
  });

  it.each<[string, Partial<Wish>, Partial<ArtistWork>, string | null, number, string, string[]]>([
    ['too large a piece', { sizeCm: 50 }, {}, fromNow(), 85, 'OTTIMO', ['SIZE']],
    [
      'an old tattoo',
      { hasExistingTattoo: true },
      { acceptsCoverUp: false },
      fromNow(),
      70,
      'BUONO',
      ['COVERUP'],
    ],
    ['no time', { styleSlugs: ['maori'] }, {}, null, 50, 'POSSIBILE', ['STYLE', 'TIMING']],
    [
      'style, zone and budget',
      { styleSlugs: ['maori'], zoneSlugs: ['sterno'] },
      { priceMinCents: 90_000 },
      fromNow(),
      30,
      'BASSO',
      ['STYLE', 'ZONE', 'BUDGET'],
    ],
  ])('finds fault with %s', (_case, wish, artist, from, points, fitLabel, failures) => {
    const result = fit(wish, artist, from);
    expect([result.fit, result.fitLabel, failed(result.checks)]).toEqual([points, fitLabel, failures]);
  });

  it('leaves the time out once it no longer matters, and counts it from the day of sending', () => {
    expect(fit({}).checks.map(({ code }) => code)).not.toContain('TIMING');
    expect(failed(fit({ sentAt: fromNow(-40 * DAY) }, {}, fromNow()).checks)).toEqual(['TIMING']);
  });
});
