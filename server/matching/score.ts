/**
 * How well a project and an artist fit each other. The client reads it from one side (`matchOf`), the artist
 * from the other (`requestFit`); both weigh the same findings.
 */
import type { Match } from '../../contract/projects.ts';
import type { ArtistRequestDetail } from '../../contract/requests.ts';
import { zoneBySlug } from '../../src/app/domain/body-map.ts';
import { BUDGET_BANDS, TIMING_DETAILS } from '../../src/app/domain/brief-options.ts';
import { moodBySlug } from '../../src/app/domain/moods.ts';
import { styleBySlug } from '../../src/app/domain/styles.ts';
import { DAY } from '../clock.ts';
import type { ProjectRow } from '../projects/access.ts';
import { phraseFinder } from './wishes.ts';

/** What a client asks for. A row of `projects` is one. */
export type Wish = Pick<
  ProjectRow,
  | 'zoneSlugs'
  | 'sizeCm'
  | 'styleSlugs'
  | 'moodSlugs'
  | 'budgetBand'
  | 'timeWindow'
  | 'radiusKm'
  | 'hasExistingTattoo'
  | 'title'
  | 'conceptText'
  | 'notes'
  | 'sentAt'
>;

/** What an artist does, shows and takes. */
export interface ArtistWork {
  readonly styleSlugs: readonly string[];
  readonly secondaryStyleSlugs: readonly string[];
  /** Styles and zones of the pictures in the portfolio. */
  readonly shownStyles: readonly string[];
  readonly shownZones: readonly string[];
  readonly hasHealedPhotos: boolean;
  readonly priceMinCents: number;
  readonly minProjectCents: number | null;
  readonly minSizeCm: number | null;
  readonly maxSizeCm: number;
  readonly acceptsCoverUp: boolean;
  readonly lookingFor: readonly string[];
  readonly notAccepting: readonly string[];
}

/** From when on one can sit with the artist. Null: no such moment is known. */
type AvailableFrom = string | null;

/**
 * One thing that was looked at: `share` is the part of its points that it earns. What nobody asked for is met
 * without having been tested; what nothing is known about earns half.
 */
interface Finding {
  readonly share: number;
  readonly ok?: boolean;
}
const NOT_ASKED: Finding = { share: 1 };
const UNKNOWN: Finding = { share: 0.5 };
const tested = (share: number): Finding => ({ share, ok: share >= 0.5 });

const CLIENT_POINTS = { STYLE: 35, ZONE: 15, BUDGET: 20, DISTANCE: 15, AVAILABILITY: 15 } as const;
const ARTIST_POINTS = { STYLE: 35, ZONE: 15, BUDGET: 20, SIZE: 15, TIMING: 15, COVERUP: 0 } as const;

/** What the artist's own words change. */
const WISHED_POINTS = 5;
const MAX_WISHED_POINTS = 10;
const REFUSED_POINTS = 30;

type FitOf<Code extends string> = {
  readonly score: number;
  readonly checks: { code: Code; ok: boolean }[];
};

function weigh<Code extends string>(
  points: Readonly<Record<Code, number>>,
  findings: Readonly<Record<Code, Finding>>,
  bonus: number,
): FitOf<Code> {
  const codes = Object.keys(points) as Code[];
  const total = codes.reduce((sum, code) => sum + points[code] * findings[code].share, bonus);
  return {
    score: Math.round(Math.min(100, Math.max(0, total)) * 10) / 10,
    checks: codes.flatMap((code) => {
      const { ok } = findings[code];
      return ok === undefined ? [] : [{ code, ok }];
    }),
  };
}

/** Reads a project once, to hold many artists against it. */
export function readWish(wish: Wish) {
  const { sizeCm } = wish;
  const isCoverUp = wish.hasExistingTattoo === true;
  const find = phraseFinder({
    zoneSlugs: wish.zoneSlugs,
    styleSlugs: wish.styleSlugs,
    moodSlugs: wish.moodSlugs,
    sizeCm,
    isCoverUp,
    texts: [wish.title, wish.conceptText, wish.notes],
  });

  function ownWords(work: ArtistWork) {
    const wished = find(work.lookingFor);
    const refused = find(work.notAccepting);
    const isRefused = refused.length > 0 || (isCoverUp && !work.acceptsCoverUp);
    const bonus = Math.min(MAX_WISHED_POINTS, wished.length * WISHED_POINTS);
    return { wished, refused, bonus: bonus - (isRefused ? REFUSED_POINTS : 0) };
  }
  const common = (work: ArtistWork) => ({
    STYLE: styleFinding(wish.styleSlugs, work),
    ZONE: zoneFinding(wish.zoneSlugs, work.shownZones),
    BUDGET: budgetFinding(wish.budgetBand, work),
  });

  const names = [...wish.styleSlugs.map(styleBySlug), ...wish.moodSlugs.map(moodBySlug)];

  return {
    /** Whether a text of the artist names a style or mood that the client chose. */
    isNamedIn(text: string | null): boolean {
      const read = text?.toLowerCase() ?? '';
      return names.some((value) => value && read.includes(value.name.toLowerCase()));
    },

    /** How the client reads it. Without a known distance that is left open. */
    matchOf(
      work: ArtistWork,
      { distanceKm, availableFrom }: { distanceKm: number | null; availableFrom: AvailableFrom },
    ): Pick<Match, 'score' | 'fitLabel' | 'checks' | 'reasons'> & { isWished: boolean } {
      const { wished, bonus } = ownWords(work);
      const findings = {
        ...common(work),
        DISTANCE: distanceFinding(wish.radiusKm, distanceKm),
        AVAILABILITY: timeFinding(wish, availableFrom),
      };
      const { score, checks } = weigh(CLIENT_POINTS, findings, bonus);
      return {
        score,
        fitLabel: score >= 75 ? 'ALTA' : score >= 55 ? 'BUONA' : 'POSSIBILE',
        checks,
        reasons: work.hasHealedPhotos ? [{ code: 'HEALED_PROOF' }] : [],
        isWished: wished.length > 0,
      };
    },

    /** How the artist reads it. Without `availableFrom` the time is left open: it no longer matters. */
    requestFit(
      work: ArtistWork,
      availableFrom?: AvailableFrom,
    ): Pick<ArtistRequestDetail, 'fit' | 'fitLabel' | 'checks' | 'strongSignal' | 'notAcceptingMatch'> {
      const { wished, refused, bonus } = ownWords(work);
      const findings = {
        ...common(work),
        SIZE: sizeFinding(sizeCm, work),
        TIMING: availableFrom === undefined ? NOT_ASKED : timeFinding(wish, availableFrom),
        COVERUP: isCoverUp ? tested(work.acceptsCoverUp ? 1 : 0) : NOT_ASKED,
      };
      const { score: fit, checks } = weigh(ARTIST_POINTS, findings, bonus);
      return {
        fit,
        fitLabel: fit >= 80 ? 'OTTIMO' : fit >= 60 ? 'BUONO' : fit >= 40 ? 'POSSIBILE' : 'BASSO',
        checks,
        strongSignal: wished[0] ?? null,
        notAcceptingMatch: refused[0] ?? null,
      };
    },
  };
}

/** The least that a piece costs with the artist; 0 when nothing is known. */
function lowestPriceCents(work: Pick<ArtistWork, 'priceMinCents' | 'minProjectCents'>): number {
  return Math.max(work.priceMinCents, work.minProjectCents ?? 0);
}

/** One shared style is a fit already, and each further one makes it better. */
function styleFinding(wished: readonly string[], work: ArtistWork): Finding {
  if (!wished.length) return NOT_ASKED;
  const nearness = wished.map((slug) => styleNearness(slug, work));
  return tested((Math.max(...nearness) + mean(nearness)) / 2);
}

function styleNearness(slug: string, work: ArtistWork): number {
  if (work.styleSlugs.includes(slug)) return 1;
  if (work.secondaryStyleSlugs.includes(slug) || work.shownStyles.includes(slug)) return 0.8;
  const family = styleBySlug(slug)?.familyId;
  return work.styleSlugs.some((own) => styleBySlug(own)?.familyId === family) ? 0.3 : 0;
}

function zoneFinding(wished: readonly string[], shown: readonly string[]): Finding {
  if (!wished.length) return NOT_ASKED;
  if (!shown.length) return UNKNOWN;
  return tested(mean(wished.map((slug) => Math.max(...shown.map((other) => zoneNearness(slug, other))))));
}

/** The left arm shows what the right one will look like, and its other parts nearly do. */
function zoneNearness(slug: string, otherSlug: string): number {
  if (slug === otherSlug) return 1;
  const zone = zoneBySlug(slug);
  const other = zoneBySlug(otherSlug);
  if (!zone || !other) return 0;
  if (zone.pairSlug === otherSlug) return 1;
  const twin = other.pairSlug ? zoneBySlug(other.pairSlug) : undefined;
  const regions = [...other.regionIds, ...(twin?.regionIds ?? [])];
  return zone.regionIds.some((region) => regions.includes(region)) ? 0.6 : 0;
}

/** The more of the client's band lies above the artist's lowest price, the better. */
function budgetFinding(bandId: Wish['budgetBand'], work: ArtistWork): Finding {
  const band = BUDGET_BANDS.find(({ id }) => id === bandId);
  const lowest = lowestPriceCents(work);
  if (!band || band.id === 'UNKNOWN' || lowest === 0) return NOT_ASKED;
  const from = band.minCents ?? 0;
  if (lowest <= from || band.maxCents === null) return tested(1);
  if (lowest > band.maxCents) return tested(0);
  return tested(0.5 + (band.maxCents - lowest) / (band.maxCents - from) / 2);
}

function sizeFinding(sizeCm: number | null, { minSizeCm, maxSizeCm }: ArtistWork): Finding {
  if (sizeCm === null || (minSizeCm === null && maxSizeCm === 300)) return NOT_ASKED;
  return tested(sizeCm >= (minSizeCm ?? 0) && sizeCm <= maxSizeCm ? 1 : 0);
}

/** Near is better, and the last fifth of the way counts as far. */
function distanceFinding(radiusKm: number | null, distanceKm: number | null): Finding {
  if (radiusKm === null) return NOT_ASKED;
  if (distanceKm === null) return UNKNOWN;
  if (distanceKm === 0) return tested(1);
  return tested(Math.max(0, 1 - distanceKm / (1.6 * radiusKm)));
}

/** A client who named no time is in no hurry. Twice the time asked for is half as good as just too late. */
function timeFinding({ timeWindow, sentAt }: Wish, availableFrom: AvailableFrom): Finding {
  if (availableFrom === null) return tested(0);
  const asked = TIMING_DETAILS[timeWindow ?? 'FLEXIBLE'].days * DAY;
  const wait = Date.parse(availableFrom) - (sentAt ? Date.parse(sentAt) : Date.now());
  return wait <= asked ? tested(1) : { share: (0.5 * asked) / wait, ok: false };
}

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
