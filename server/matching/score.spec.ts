import { describe, expect, it } from 'vitest';
import { DAY, isoNow } from '../base/clock.ts';
import { prepareWish, type ArtistWork, type Wish } from './score.ts';

const WISH: Wish = {
  entryMode: 'DISCOVERY',
  originCitySlug: null,
  targetArtistId: null,
  sourceCopy: null,
  zoneSlugs: ['avambraccio-sx'],
  sizeCm: 12,
  sizeByZone: null,
  styleSlugs: ['fineline'],
  styleUnsure: false,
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
const FOREARMS = ['avambraccio-sx', 'avambraccio-dx'];
const ARTIST: ArtistWork = {
  id: 'nina',
  styleSlugs: ['fineline'],
  secondaryStyleSlugs: ['minimal'],
  shownStyles: ['fineline', 'fineline'],
  hasHealedPhotos: true,
  shownZones: FOREARMS,
  priceMinCents: 20_000,
  minProjectCents: null,
  minSizeCm: null,
  maxSizeCm: 40,
  acceptsCustom: true,
  acceptsCoverUp: true,
  lookingFor: [],
  notAccepting: [],
};

/** An opening in `days` days: a free date or, if `isFree` is false, one that still has to be arranged. */
const day = (days: number | null, isFree = true) => ({
  from: days === null ? null : isoNow(days * DAY),
  isFree,
});

type Changes = {
  wish?: Partial<Wish>;
  artist?: Partial<ArtistWork>;
  distanceKm?: number | null;
  time?: ReturnType<typeof day>;
};

function match({ wish, artist, distanceKm = 0, time = day(3) }: Changes) {
  return prepareWish({ ...WISH, ...wish }).matchOf({ ...ARTIST, ...artist }, { distanceKm, ...time });
}

const images = (wished: number, others: number) => [
  ...Array<string>(wished).fill('giapponese'),
  ...Array<string>(others).fill('lettering'),
];
const failed = (checks: { code: string; ok: boolean }[]) =>
  checks.flatMap(({ code, ok }) => (ok ? [] : code));

describe('the match shown to the client', () => {
  it('scores 100 for an artist who fits in every way, and mentions healed photos', () => {
    const { score, fitLabel, checks, reasons } = match({});
    expect([score, fitLabel]).toEqual([100, 'ALTA']);
    expect(checks.map(({ code }) => code)).toEqual(['STYLE', 'ZONE', 'BUDGET', 'DISTANCE', 'AVAILABILITY']);
    expect(reasons).toEqual([{ code: 'HEALED_PROOF' }]);
  });

  it.each<[string, Changes, number, string[]]>([
    ['a style of another family', { wish: { styleSlugs: ['maori'] } }, 35, ['STYLE']],
    ['a style that no photo shows', { artist: { shownStyles: ['minimal'] } }, 96.5, []],
    ['a secondary style of the artist', { wish: { styleSlugs: ['minimal'] } }, 89.5, []],
    ['one matching style out of three', { wish: { styleSlugs: ['fineline', 'maori', 'glitch'] } }, 88.3, []],
    ['a zone that no photo shows', { wish: { zoneSlugs: ['sterno'] } }, 85, ['ZONE']],
    ['photos of the other arm', { artist: { shownZones: ['avambraccio-dx', 'avambraccio-dx'] } }, 100, []],
    ['prices above the budget', { artist: { priceMinCents: 70_000 } }, 80, ['BUDGET']],
    ['prices at the upper end of the budget', { artist: { minProjectCents: 60_000 } }, 90, []],
    ['a distance at the limit of the radius', { distanceKm: 50 }, 90.6, ['DISTANCE']],
    ['a client who travels all over Italy', { wish: { radiusKm: 1200 }, distanceKm: 960 }, 85, []],
    ['dates that are too late', { time: day(62) }, 88.8, ['AVAILABILITY']],
    ['books that open too late', { time: day(62, false) }, 88.8, ['AVAILABILITY']],
    ['closed books', { time: day(null) }, 85, ['AVAILABILITY']],
  ])('has the right score and failed checks for %s', (_case, changes, score, failures) => {
    const result = match(changes);
    expect([result.score, failed(result.checks)]).toEqual([score, failures]);
  });

  it.each<[string, Changes, string, number]>([
    [
      'an artist without styles',
      { artist: { styleSlugs: [], secondaryStyleSlugs: [], shownStyles: [] } },
      'STYLE',
      82.5,
    ],
    ['a portfolio without zones', { artist: { shownZones: [] } }, 'ZONE', 92.5],
    ['a single photo of the zone', { artist: { shownZones: ['avambraccio-sx'] } }, 'ZONE', 97],
    ['photos of a neighbouring zone', { wish: { zoneSlugs: ['mano-sx'] } }, 'ZONE', 94],
    ['an unknown distance', { distanceKm: null }, 'DISTANCE', 92.5],
    ['dates to be agreed on', { time: day(0, false) }, 'AVAILABILITY', 92.5],
    ['books that open in time', { time: day(9, false) }, 'AVAILABILITY', 92.5],
  ])('shows neither a tick nor a cross for %s', (_case, changes, code, score) => {
    const { checks, ...result } = match(changes);
    expect(result.score).toBe(score);
    expect(checks.map((check) => check.code)).not.toContain(code);
  });

  it.each<[string, string[], boolean]>([
    ['one of three photos', images(1, 2), false],
    ['two of eight photos', images(2, 6), true],
    ['two of nine photos', images(2, 7), false],
  ])('counts a style as shown only if enough photos have it: %s', (_case, shownStyles, isShown) => {
    const { checks } = match({ wish: { styleSlugs: ['giapponese'] }, artist: { shownStyles } });
    expect(checks[0]).toEqual({ code: 'STYLE', ok: isShown });
  });

  it('gives full points for questions that the client left open, without a tick', () => {
    const { score, checks } = match({
      wish: NOTHING_ASKED,
      artist: { hasHealedPhotos: false },
      distanceKm: null,
    });
    expect([score, checks]).toEqual([100, [{ code: 'AVAILABILITY', ok: true }]]);
  });

  it.each<[number, string, Changes]>([
    [75, 'ALTA', { wish: { zoneSlugs: ['sterno'] }, artist: { minProjectCents: 60_000 } }],
    [65, 'BUONA', { wish: { zoneSlugs: ['sterno'] }, artist: { priceMinCents: 70_000 } }],
    [45.5, 'POSSIBILE', { wish: { styleSlugs: ['sketch'] }, artist: { styleSlugs: ['dotwork'] } }],
    [35, 'POSSIBILE', { wish: { styleSlugs: ['maori'] }, artist: { lookingFor: ['Maori', 'Avambracci'] } }],
  ])('labels a score of %i as %s', (score, fitLabel, changes) => {
    expect(match(changes)).toMatchObject({ score, fitLabel });
  });
});
describe('an artist’s phrases for wanted and refused work', () => {
  it.each<[string, Partial<Wish>, 'no' | 'maybe' | 'certainly']>([
    ['Medievale', { moodSlugs: ['medievale'] }, 'maybe'],
    ['Schiene ornamentali', { zoneSlugs: ['schiena-alta'], styleSlugs: ['ornamentale'] }, 'certainly'],
    ['Schiene ornamentali', { zoneSlugs: ['schiena-alta'] }, 'no'],
    ['Pezzi grandi', { sizeCm: 30 }, 'certainly'],
    ['Pezzi piccoli', { sizeCm: 30, sizeByZone: { 'polso-sx': 4, 'schiena-alta': 30 } }, 'certainly'],
    ['Pezzi grandi', { conceptText: 'Non troppo grande' }, 'no'],
    ['Mano libera', { conceptText: 'Mi piacerebbe disegnato a mano libera' }, 'maybe'],
    ['Mani', { zoneSlugs: ['avambraccio-dx', 'mano-dx'] }, 'certainly'],
    ['Mani', { zoneSlugs: ['polso-sx'] }, 'no'],
    ['Hands', { zoneSlugs: ['mano-dx'] }, 'certainly'],
    ['Viso, mani e collo', { zoneSlugs: ['mano-dx'] }, 'certainly'],
    ['Colore', { styleSlugs: ['realismo-a-colori'] }, 'certainly'],
    ['Colore', { styleSlugs: ['realismo-a-colori', 'fineline'] }, 'maybe'],
    ['Colore', { notes: 'senza colore, solo nero' }, 'no'],
    ['Cover-up', { hasExistingTattoo: true }, 'certainly'],
    ['Nomi', { conceptText: 'Il nome di mia figlia' }, 'maybe'],
    ['Tatuaggi', { conceptText: 'Un tatuaggio' }, 'no'],
  ])('match "%s" against the brief %o: %s', (phrase, answers, isMatched) => {
    const wish = prepareWish({ ...NOTHING_ASKED, ...answers });
    const artist = { ...ARTIST, styleSlugs: answers.styleSlugs ?? [], notAccepting: [phrase] };
    expect(wish.requestFit(artist).notAcceptingMatch).toBe(isMatched === 'no' ? null : phrase);
    expect(wish.isRefused(artist)).toBe(isMatched === 'certainly');
    const wanted = { ...artist, lookingFor: [phrase], notAccepting: [] };
    expect(wish.requestFit(wanted).strongSignal).toBe(isMatched === 'no' ? null : phrase);
  });

  it('add at most 10 points to the score, or subtract 30', () => {
    const points = (artist: Partial<ArtistWork>) => match({ wish: { zoneSlugs: ['sterno'] }, artist }).score;
    expect(points({ lookingFor: ['Fineline'] })).toBe(90);
    expect(points({ lookingFor: ['Fineline', 'Sterno', 'Petto'] })).toBe(95);
    expect(points({ notAccepting: ['Fineline', 'Sterno'] })).toBe(55);
  });

  it('also recognise a style or mood in a longer text', () => {
    const wish = prepareWish({ ...WISH, moodSlugs: ['botanico'] });
    expect(['Cerco pezzi FINELINE', 'botanico e altro', 'Solo maori', null].map(wish.isNamedIn)).toEqual([
      true,
      true,
      false,
      false,
    ]);
  });
});

describe('the match shown to the artist', () => {
  const fit = (wish: Partial<Wish>, artist: Partial<ArtistWork> = {}, time?: ReturnType<typeof day>) =>
    prepareWish({ ...WISH, ...wish }).requestFit({ ...ARTIST, ...artist }, time);

  it('also checks size, timing and cover-up', () => {
    const best = fit({ hasExistingTattoo: true }, { lookingFor: ['Fineline'] }, day(0));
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

  const SEPARATE = { sizeCm: 30, sizeByZone: { 'polso-sx': 4, 'schiena-alta': 30 } };

  it.each<[string, Partial<Wish>, Partial<ArtistWork>, ReturnType<typeof day>, number, string, string[]]>([
    ['a piece that is too large', { sizeCm: 50 }, {}, day(0), 55, 'POSSIBILE', ['SIZE']],
    ['several pieces, one of them too small', SEPARATE, { minSizeCm: 8 }, day(0), 55, 'POSSIBILE', ['SIZE']],
    ['an artist without free dates', {}, {}, day(null), 85, 'OTTIMO', ['TIMING']],
    ['a style that the artist doesn’t do', { styleSlugs: ['maori'] }, {}, day(0), 35, 'BASSO', ['STYLE']],
    [
      'a cover-up that the artist doesn’t accept',
      { hasExistingTattoo: true },
      { acceptsCoverUp: false },
      day(0),
      70,
      'BUONO',
      ['COVERUP'],
    ],
  ])('fails the check for %s', (_case, wish, artist, time, points, fitLabel, failures) => {
    const result = fit(wish, artist, time);
    expect([result.fit, result.fitLabel, failed(result.checks)]).toEqual([points, fitLabel, failures]);
  });

  it.each<[string, Partial<Wish>, number]>([
    ['no style, budget or size', { styleSlugs: [], budgetBand: null, sizeCm: null }, 65],
    ['a budget that the client doesn’t know yet', { budgetBand: 'UNKNOWN' }, 90],
    ['any style and any date', { styleSlugs: [], styleUnsure: true, timeWindow: null }, 100],
    [
      'no style or budget, but the client chose this artist',
      { styleSlugs: [], budgetBand: null, targetArtistId: ARTIST.id },
      100,
    ],
  ])('gives half the points for what the client hasn’t said: %s', (_case, wish, points) => {
    expect(fit(wish, {}, day(0)).fit).toBe(points);
  });

  it('ignores style, size and budget if the request is for the artist’s own design', () => {
    const sourceCopy: Wish['sourceCopy'] = {
      kind: 'FLASH',
      id: 'drago',
      title: 'Drago',
      styles: [],
      sizeMinCm: 50,
      sizeMaxCm: 50,
      priceCents: 9000,
      places: [],
      reducedRate: false,
      sessions: null,
      priceNote: null,
    };
    const idea = { styleSlugs: ['realismo-a-colori'], sizeCm: 50, budgetBand: null };
    const design = { ...idea, sourceCopy, targetArtistId: ARTIST.id };
    const artist = { notAccepting: ['Colore', 'Mani'] };
    expect(fit(design, artist)).toMatchObject({ fit: 100, notAcceptingMatch: null });
    expect(fit({ ...design, zoneSlugs: ['mano-sx'] }, artist).notAcceptingMatch).toBe('Mani');
    expect(failed(fit(design, { ...artist, id: 'colleague' }).checks)).toEqual(['STYLE', 'SIZE']);
  });

  it('measures timing from the day the request was sent, and skips it once it no longer matters', () => {
    const timing = (...given: Parameters<typeof fit>) =>
      fit(...given).checks.find(({ code }) => code === 'TIMING')?.ok;
    expect(timing({})).toBeUndefined();
    expect(timing({ sentAt: isoNow(-20 * DAY) }, {}, day(20))).toBe(false);
    expect(timing({ sentAt: isoNow(-40 * DAY) }, {}, day(0))).toBeUndefined();
    expect(timing({ sentAt: isoNow(-40 * DAY) }, {}, day(null))).toBe(false);
  });
});
