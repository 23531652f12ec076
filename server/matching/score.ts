/**
 * Scores how well a project and an artist fit. `matchOf` is the client's view, `requestFit` that of the artist and
 * the studio's desk. Both share the checks for style, zone and budget.
 */
import type { BriefText, Match } from '../../contract/projects.ts';
import type { ArtistRequestDetail } from '../../contract/requests.ts';
import { ANYWHERE_KM, BUDGET_BANDS, TIMING_DETAILS } from '../../src/app/domain/brief/brief-options.ts';
import { zoneBySlug } from '../../src/app/domain/catalog/body-map.ts';
import { moodBySlug } from '../../src/app/domain/catalog/moods.ts';
import { styleBySlug } from '../../src/app/domain/catalog/styles.ts';
import type { Occasion } from '../artists/next-availability.ts';
import { DAY, isPast } from '../base/clock.ts';
import { projects } from '../database/schema/projects.ts';
import type { ProjectRow } from '../submissions/project-access.ts';
import { prepareBrief } from './wishes.ts';

/** The project columns that scoring needs. No others are loaded, as an artist may have many requests. */
export const WISH = {
  zoneSlugs: projects.zoneSlugs,
  sizeCm: projects.sizeCm,
  sizeByZone: projects.sizeByZone,
  styleSlugs: projects.styleSlugs,
  styleUnsure: projects.styleUnsure,
  moodSlugs: projects.moodSlugs,
  budgetBand: projects.budgetBand,
  timeWindow: projects.timeWindow,
  originCitySlug: projects.originCitySlug,
  radiusKm: projects.radiusKm,
  hasExistingTattoo: projects.hasExistingTattoo,
  title: projects.title,
  conceptText: projects.conceptText,
  notes: projects.notes,
  sentAt: projects.sentAt,
  entryMode: projects.entryMode,
  sourceCopy: projects.sourceCopy,
  targetArtistId: projects.targetArtistId,
};
export type Wish = Pick<ProjectRow, keyof typeof WISH>;

/** The artist's styles, portfolio, prices and settings. */
export interface ArtistWork {
  readonly id: string;
  readonly styleSlugs: readonly string[];
  readonly secondaryStyleSlugs: readonly string[];
  /** One entry per portfolio photo with a style. Repetitions count. */
  readonly shownStyles: readonly string[];
  readonly shownZones: readonly string[];
  readonly hasHealedPhotos: boolean;
  readonly priceMinCents: number;
  readonly minProjectCents: number | null;
  readonly minSizeCm: number | null;
  readonly maxSizeCm: number;
  readonly acceptsCustom: boolean;
  readonly acceptsCoverUp: boolean;
  readonly lookingFor: readonly string[];
  readonly notAccepting: readonly string[];
}

/** When the artist is next available. */
export type NextFree = Pick<Occasion, 'from' | 'isFree'>;

/**
 * Adds the client's distance. Null if unknown. Undefined if the client won't travel that far, or if the artist only
 * does flash designs there and the client wants something else.
 */
export interface PossibleAppointment extends NextFree {
  readonly distanceKm: number | null | undefined;
}

/**
 * Result of one check. `share` is the fraction of the points earned. Without `ok`, neither a tick nor a cross is shown:
 * the client didn't ask for this, or there isn't enough data.
 */
interface Finding {
  readonly share: number;
  readonly ok?: boolean | undefined;
}
const NOT_ASKED: Finding = { share: 1 };
const UNKNOWN: Finding = { share: 0.5 };
const tested = (share: number): Finding => ({ share, ok: share >= 0.5 });

const CLIENT_POINTS = { STYLE: 35, ZONE: 15, BUDGET: 20, DISTANCE: 15, AVAILABILITY: 15 } as const;
const ARTIST_POINTS = { STYLE: 35, ZONE: 15, BUDGET: 20, SIZE: 15, TIMING: 15, COVERUP: 0 } as const;

/** Bonus for each of the artist's `lookingFor` phrases that matches, and the maximum for all of them. */
const WISHED_POINTS = 5;
const MAX_WISHED_POINTS = 10;

/** Penalty for work that the artist refuses or a style they don't do. It prevents a good score whatever else fits. */
const WRONG_WORK_POINTS = 30;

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

/** The size of each piece that the client wants. */
export function sizesOf({ sizeCm, sizeByZone }: Pick<Wish, 'sizeCm' | 'sizeByZone'>): number[] {
  const separate = Object.values(sizeByZone ?? {});
  if (separate.length) return separate;
  return sizeCm === null ? [] : [sizeCm];
}

/** Prepares a project for scoring against many artists. */
export function prepareWish(wish: Wish) {
  const isCoverUp = wish.hasExistingTattoo === true;
  const { title, conceptText, notes } = wish;
  const written: Readonly<Record<'title' | BriefText, string | null>> = { title, conceptText, notes };
  const texts = Object.values(written);
  const ask = (styleSlugs: string[], moodSlugs: string[], sizesCm: number[]) => {
    const { zoneSlugs } = wish;
    const brief = prepareBrief({ zoneSlugs, styleSlugs, moodSlugs, sizesCm, isCoverUp, texts });
    return { styleSlugs, sizesCm, brief };
  };
  const everything = { ...ask(wish.styleSlugs, wish.moodSlugs, sizesOf(wish)), isCustom: true };
  /**
   * Used for the artist whose flash design or wanted post the client requests. Style, moods and size aren't checked
   * then, because the artist has set them.
   */
  const ownIdea = wish.sourceCopy && { ...ask([], [], []), isCustom: false };
  const askedOf = ({ id }: ArtistWork) => (id === wish.targetArtistId && ownIdea) || everything;

  /**
   * Whether the artist's settings rule out this work for certain. Ignores the client's free text, which may be
   * misread.
   */
  function isRefused(work: ArtistWork): boolean {
    const { sizesCm, brief, isCustom } = askedOf(work);
    return (
      (isCustom && !work.acceptsCustom) ||
      (isCoverUp && !work.acceptsCoverUp) ||
      refusedSize(sizesCm, work) !== undefined ||
      brief.ruleOut(work.notAccepting)
    );
  }

  /**
   * The checks that both views share. `unsaid` is the result for questions that the client left open. Clients who chose
   * this artist aren't asked for a style or budget.
   */
  function compare(work: ArtistWork, unsaid: Finding) {
    const { styleSlugs, brief } = askedOf(work);
    const optional = work.id === wish.targetArtistId ? NOT_ASKED : unsaid;
    const STYLE = styleFinding(styleSlugs, work, wish.styleUnsure ? NOT_ASKED : optional);
    const isWrongStyle = STYLE.ok === false;
    const wished = everything.brief.matched(work.lookingFor);
    const refused = brief.matched(work.notAccepting);
    const gain = isWrongStyle ? 0 : Math.min(MAX_WISHED_POINTS, wished.length * WISHED_POINTS);
    const losses = [isWrongStyle, refused.length > 0 || isRefused(work)].filter(Boolean);
    return {
      wished,
      refused,
      bonus: gain - losses.length * WRONG_WORK_POINTS,
      findings: {
        STYLE,
        ZONE: zoneFinding(wish.zoneSlugs, work.shownZones, unsaid),
        BUDGET: budgetFinding(wish.budgetBand, work, optional),
      },
    };
  }

  const names = [...wish.styleSlugs.map(styleBySlug), ...wish.moodSlugs.map(moodBySlug)];

  return {
    isRefused,
    ruleOut: everything.brief.ruleOut,

    /** Whether a text by the artist mentions a style or mood that the client chose. */
    isNamedIn(text: string | null): boolean {
      const read = text?.toLowerCase() ?? '';
      return names.some((value) => value && read.includes(value.name.toLowerCase()));
    },

    /** The match as shown to the client. Nothing that the client left open counts against an artist. */
    matchOf(
      work: ArtistWork,
      appointment: PossibleAppointment,
    ): Pick<Match, 'score' | 'fitLabel' | 'checks' | 'reasons'> & { isWished: boolean } {
      const { wished, bonus, findings } = compare(work, NOT_ASKED);
      const { score, checks } = weigh(
        CLIENT_POINTS,
        { ...findings, ...appointmentFindings(wish, appointment) },
        bonus,
      );
      return {
        score,
        fitLabel: score >= 75 ? 'ALTA' : score >= 55 ? 'BUONA' : 'POSSIBILE',
        checks,
        reasons: work.hasHealedPhotos ? [{ code: 'HEALED_PROOF' }] : [],
        isWished: wished.length > 0,
      };
    },

    /**
     * The match as shown to the artist. Questions that the client left open earn half the points, so that a request
     * without details doesn't come first. Leave out `time` once timing no longer matters.
     */
    requestFit(
      work: ArtistWork,
      time?: NextFree,
    ): Pick<ArtistRequestDetail, 'fit' | 'fitLabel' | 'checks' | 'strongSignal' | 'notAcceptingMatch'> {
      const { wished, refused, bonus, findings } = compare(work, UNKNOWN);
      const { sizesCm, isCustom } = askedOf(work);
      const ownFindings = {
        SIZE: isCustom ? sizeFinding(sizesCm, work) : NOT_ASKED,
        TIMING: time ? timeFinding(wish, time) : NOT_ASKED,
        COVERUP: isCoverUp ? tested(work.acceptsCoverUp ? 1 : 0) : NOT_ASKED,
      };
      const { score: fit, checks } = weigh(ARTIST_POINTS, { ...findings, ...ownFindings }, bonus);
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

export type PreparedWish = ReturnType<typeof prepareWish>;

const appointmentFindings = (wish: Wish, appointment: PossibleAppointment) => ({
  DISTANCE: distanceFinding(wish.radiusKm, appointment.distanceKm),
  AVAILABILITY: timeFinding(wish, appointment),
});

/** Points for a place and time, to compare the artist's openings. -1 if `distanceKm` is undefined. */
export function appointmentPoints(wish: Wish, appointment: PossibleAppointment): number {
  if (appointment.distanceKm === undefined) return -1;
  const { DISTANCE, AVAILABILITY } = appointmentFindings(wish, appointment);
  return CLIENT_POINTS.DISTANCE * DISTANCE.share + CLIENT_POINTS.AVAILABILITY * AVAILABILITY.share;
}

/** The artist's lowest price for a piece, or 0 if unknown. */
function lowestPriceCents(work: Pick<ArtistWork, 'priceMinCents' | 'minProjectCents'>): number {
  return Math.max(work.priceMinCents, work.minProjectCents ?? 0);
}

/** One shared style is enough to pass. Each further one raises the score. */
function styleFinding(wished: readonly string[], work: ArtistWork, unsaid: Finding): Finding {
  if (!wished.length) return unsaid;
  const { styleSlugs, secondaryStyleSlugs, shownStyles } = work;
  if (![...styleSlugs, ...secondaryStyleSlugs, ...shownStyles].length) return UNKNOWN;
  const nearness = wished.map((slug) => styleNearness(slug, work));
  const nearest = Math.max(...nearness);
  return { share: (nearest + mean(nearness)) / 2, ok: nearest > RELATED };
}

/** Score for a style of the same family, which isn't enough to pass. */
const RELATED = 0.3;

/**
 * Returns how well the artist covers a style, from 0 to 1. Styles that the portfolio confirms score slightly higher.
 */
function styleNearness(slug: string, work: ArtistWork): number {
  const proof = isShown(slug, work.shownStyles) ? 0.1 : 0;
  if (work.styleSlugs.includes(slug)) return 0.9 + proof;
  if (work.secondaryStyleSlugs.includes(slug)) return 0.7 + proof;
  if (proof) return 0.6;
  const family = styleBySlug(slug)?.familyId;
  return work.styleSlugs.some((own) => styleBySlug(own)?.familyId === family) ? RELATED : 0;
}

/** Whether the portfolio shows this style regularly: in at least two photos, and in a quarter of all. */
function isShown(slug: string, shown: readonly string[]): boolean {
  const images = shown.filter((other) => other === slug).length;
  return images >= 2 && images >= shown.length / 4;
}

/** Two photos of a zone are enough to pass. A single photo, or photos of nearby zones, neither pass nor fail. */
function zoneFinding(wished: readonly string[], shown: readonly string[], unsaid: Finding): Finding {
  if (!wished.length) return unsaid;
  if (!shown.length) return UNKNOWN;
  const shares = wished.map((slug) => {
    const images = shown.filter((other) => isSameZone(slug, other)).length;
    if (images) return images > 1 ? 1 : 0.8;
    return shown.some((other) => isNearby(slug, other)) ? 0.6 : 0;
  });
  const isRegular = shares.every((share) => share === 1);
  const isNew = shares.every((share) => share === 0);
  return { share: mean(shares), ok: isRegular || (isNew ? false : undefined) };
}

/** Left and right count as the same zone. */
const isSameZone = (slug: string, other: string) => slug === other || zoneBySlug(slug)?.pairSlug === other;

/** Whether both zones are in the same region of the body, on either side. */
function isNearby(slug: string, otherSlug: string): boolean {
  const other = zoneBySlug(otherSlug);
  const twin = other?.pairSlug ? zoneBySlug(other.pairSlug) : undefined;
  const regions = [...(other?.regionIds ?? []), ...(twin?.regionIds ?? [])];
  return zoneBySlug(slug)?.regionIds.some((region) => regions.includes(region)) ?? false;
}

/** The more of the client's budget range lies above the artist's lowest price, the higher the score. */
function budgetFinding(bandId: Wish['budgetBand'], work: ArtistWork, unsaid: Finding): Finding {
  const band = BUDGET_BANDS.find(({ id }) => id === bandId);
  const lowest = lowestPriceCents(work);
  if (lowest === 0) return NOT_ASKED;
  if (!band || band.id === 'UNKNOWN') return unsaid;
  const from = band.minCents ?? 0;
  if (lowest <= from || band.maxCents === null) return tested(1);
  if (lowest > band.maxCents) return tested(0);
  return tested(0.5 + (band.maxCents - lowest) / (band.maxCents - from) / 2);
}

/** Returns the first size that is too small or too large for the artist. */
export function refusedSize(
  sizesCm: readonly number[],
  { minSizeCm, maxSizeCm }: Pick<ArtistWork, 'minSizeCm' | 'maxSizeCm'>,
): number | undefined {
  return sizesCm.find((cm) => cm < (minSizeCm ?? 0) || cm > maxSizeCm);
}

function sizeFinding(sizesCm: readonly number[], work: ArtistWork): Finding {
  if (work.minSizeCm === null && work.maxSizeCm === 300) return NOT_ASKED;
  if (!sizesCm.length) return UNKNOWN;
  return tested(refusedSize(sizesCm, work) === undefined ? 1 : 0);
}

/** Cap on the client's radius when scoring distances. */
const FAR_KM = 400;

/**
 * The nearer, the higher the score. The last fifth of the client's radius fails the check, unless the client would
 * travel anywhere.
 */
function distanceFinding(radiusKm: number | null, distanceKm: PossibleAppointment['distanceKm']): Finding {
  if (radiusKm === null) return NOT_ASKED;
  if (distanceKm === undefined) return tested(0);
  if (distanceKm === null) return UNKNOWN;
  if (distanceKm === 0) return tested(1);
  const share = Math.max(0, 1 - distanceKm / (1.6 * Math.min(radiusKm, FAR_KM)));
  return { share, ok: radiusKm >= ANYWHERE_KM || share >= 0.5 };
}

/**
 * Scores how soon the artist is available:
 * - A client who gave no time frame is flexible.
 * - A date that is too late earns half the points at most, and fewer the later it is.
 * - A date that still has to be arranged earns half the points, and neither passes nor fails.
 * - Once the client's time frame has passed, a late date no longer fails the check.
 */
function timeFinding({ timeWindow, sentAt }: Wish, { from, isFree }: NextFree): Finding {
  if (from === null) return tested(0);
  const asked = TIMING_DETAILS[timeWindow ?? 'FLEXIBLE'].days * DAY;
  const wait = Date.parse(from) - (sentAt ? Date.parse(sentAt) : Date.now());
  const isOver = sentAt !== null && isPast(sentAt, asked);
  if (wait > asked) return { share: (0.5 * asked) / wait, ok: isOver ? undefined : false };
  return isFree ? tested(1) : UNKNOWN;
}

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
