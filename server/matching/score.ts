/**
 * How well a project and an artist fit each other. The client reads it from one side (`matchOf`), the artist and
 * the studio's desk from the other (`requestFit`); all weigh the same findings.
 */
import type { BriefText, Match } from '../../contract/projects.ts';
import type { ArtistRequestDetail } from '../../contract/requests.ts';
import { zoneBySlug } from '../../src/app/domain/body-map.ts';
import { ANYWHERE_KM, BUDGET_BANDS, TIMING_DETAILS } from '../../src/app/domain/brief-options.ts';
import { moodBySlug } from '../../src/app/domain/moods.ts';
import { styleBySlug } from '../../src/app/domain/styles.ts';
import type { Occasion } from '../artists/next-availability.ts';
import { DAY, isPast } from '../base/clock.ts';
import { projects } from '../database/schema/projects.ts';
import type { ProjectRow } from '../exchange/project-access.ts';
import { readBrief } from './wishes.ts';

/** The columns that say what a client asks for: an artist's many requests are compared by nothing else. */
export const WISH = {
  zoneSlugs: projects.zoneSlugs,
  sizeCm: projects.sizeCm,
  sizeByZone: projects.sizeByZone,
  styleSlugs: projects.styleSlugs,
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
/** A row of `projects` is one. */
export type Wish = Pick<ProjectRow, keyof typeof WISH>;

/** What an artist does, shows and takes. */
export interface ArtistWork {
  readonly id: string;
  readonly styleSlugs: readonly string[];
  readonly secondaryStyleSlugs: readonly string[];
  /** Of each picture in the portfolio that names one. */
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

/** When one can sit with the artist. */
export type Time = Pick<Occasion, 'from' | 'isFree'>;

/** The same, and how far one goes there. Null: nobody knows. Undefined: further than the client goes. */
export interface Meeting extends Time {
  readonly distanceKm: number | null | undefined;
}

/**
 * One thing that was looked at: `share` is the part of its points that it earns. Without `ok` nothing is said about
 * it: nobody asked for it, or nobody can know.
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

/** What the artist's own words change. */
const WISHED_POINTS = 5;
const MAX_WISHED_POINTS = 10;

/** Work that the artist refuses, or doesn't do, is no good match whatever else fits. */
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

/** Reads a project once, to hold many artists against it. */
export function readWish(wish: Wish) {
  const isCoverUp = wish.hasExistingTattoo === true;
  const { title, conceptText, notes } = wish;
  const written: Readonly<Record<'title' | BriefText, string | null>> = { title, conceptText, notes };
  const texts = Object.values(written);
  const ask = (styleSlugs: string[], moodSlugs: string[], sizesCm: number[]) => {
    const { zoneSlugs } = wish;
    const brief = readBrief({ zoneSlugs, styleSlugs, moodSlugs, sizesCm, isCoverUp, texts });
    return { styleSlugs, sizesCm, brief };
  };
  const everything = { ...ask(wish.styleSlugs, wish.moodSlugs, sizesOf(wish)), isCustom: true };
  /** An artist's own design or wanted post: what it fixes suits that artist by itself. */
  const ownIdea = wish.sourceCopy && { ...ask([], [], []), isCustom: false };
  const askedOf = ({ id }: ArtistWork) => (id === wish.targetArtistId && ownIdea) || everything;

  /** Whether the artist's settings rule the work out, whatever the client meant by the written words. */
  function isRefused(work: ArtistWork): boolean {
    const { sizesCm, brief, isCustom } = askedOf(work);
    return (
      (isCustom && !work.acceptsCustom) ||
      (isCoverUp && !work.acceptsCoverUp) ||
      refusedSize(sizesCm, work) !== undefined ||
      brief.ruleOut(work.notAccepting)
    );
  }

  /** What both sides read alike. */
  function compare(work: ArtistWork) {
    const { styleSlugs, brief } = askedOf(work);
    const STYLE = styleFinding(styleSlugs, work);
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
        ZONE: zoneFinding(wish.zoneSlugs, work.shownZones),
        BUDGET: budgetFinding(wish.budgetBand, work),
      },
    };
  }

  const names = [...wish.styleSlugs.map(styleBySlug), ...wish.moodSlugs.map(moodBySlug)];

  return {
    isRefused,
    ruleOut: everything.brief.ruleOut,

    /** Whether a text of the artist names a style or mood that the client chose. */
    isNamedIn(text: string | null): boolean {
      const read = text?.toLowerCase() ?? '';
      return names.some((value) => value && read.includes(value.name.toLowerCase()));
    },

    /** How the client reads it. */
    matchOf(
      work: ArtistWork,
      meeting: Meeting,
    ): Pick<Match, 'score' | 'fitLabel' | 'checks' | 'reasons'> & { isWished: boolean } {
      const { wished, bonus, findings } = compare(work);
      const { score, checks } = weigh(
        CLIENT_POINTS,
        { ...findings, ...meetingFindings(wish, meeting) },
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

    /** How the artist reads it. Without a time that is left open: it no longer matters. */
    requestFit(
      work: ArtistWork,
      time?: Time,
    ): Pick<ArtistRequestDetail, 'fit' | 'fitLabel' | 'checks' | 'strongSignal' | 'notAcceptingMatch'> {
      const { wished, refused, bonus, findings } = compare(work);
      const ownFindings = {
        SIZE: sizeFinding(askedOf(work).sizesCm, work),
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

export type ReadWish = ReturnType<typeof readWish>;

const meetingFindings = (wish: Wish, meeting: Meeting) => ({
  DISTANCE: distanceFinding(wish.radiusKm, meeting.distanceKm),
  AVAILABILITY: timeFinding(wish, meeting),
});

/** What a place and a time are worth to the client. The worst is a place to which they don't go. */
export function meetingPoints(wish: Wish, meeting: Meeting): number {
  if (meeting.distanceKm === undefined) return -1;
  const { DISTANCE, AVAILABILITY } = meetingFindings(wish, meeting);
  return CLIENT_POINTS.DISTANCE * DISTANCE.share + CLIENT_POINTS.AVAILABILITY * AVAILABILITY.share;
}

/** The least that a piece costs with the artist; 0 when nothing is known. */
function lowestPriceCents(work: Pick<ArtistWork, 'priceMinCents' | 'minProjectCents'>): number {
  return Math.max(work.priceMinCents, work.minProjectCents ?? 0);
}

/** One shared style is a fit already, and each further one makes it better. */
function styleFinding(wished: readonly string[], work: ArtistWork): Finding {
  if (!wished.length) return NOT_ASKED;
  const { styleSlugs, secondaryStyleSlugs, shownStyles } = work;
  if (![...styleSlugs, ...secondaryStyleSlugs, ...shownStyles].length) return UNKNOWN;
  const nearness = wished.map((slug) => styleNearness(slug, work));
  const nearest = Math.max(...nearness);
  return { share: (nearest + mean(nearness)) / 2, ok: nearest > RELATED };
}

/** A style of the same family is another one all the same. */
const RELATED = 0.3;

/** What pictures prove counts a little more than what is only said. */
function styleNearness(slug: string, work: ArtistWork): number {
  const proof = isShown(slug, work.shownStyles) ? 0.1 : 0;
  if (work.styleSlugs.includes(slug)) return 0.9 + proof;
  if (work.secondaryStyleSlugs.includes(slug)) return 0.7 + proof;
  if (proof) return 0.6;
  const family = styleBySlug(slug)?.familyId;
  return work.styleSlugs.some((own) => styleBySlug(own)?.familyId === family) ? RELATED : 0;
}

/** Whether pictures show more than an exception: two of them at least, and a quarter of all. */
function isShown(slug: string, shown: readonly string[]): boolean {
  const pictures = shown.filter((other) => other === slug).length;
  return pictures >= 2 && pictures >= shown.length / 4;
}

/** What somebody tattoos regularly is on two pictures. One, or those of a part nearby, say neither yes nor no. */
function zoneFinding(wished: readonly string[], shown: readonly string[]): Finding {
  if (!wished.length) return NOT_ASKED;
  if (!shown.length) return UNKNOWN;
  const shares = wished.map((slug) => {
    const pictures = shown.filter((other) => isSameZone(slug, other)).length;
    if (pictures) return pictures > 1 ? 1 : 0.8;
    return shown.some((other) => isNearby(slug, other)) ? 0.6 : 0;
  });
  const isRegular = shares.every((share) => share === 1);
  const isNew = shares.every((share) => share === 0);
  return { share: mean(shares), ok: isRegular || (isNew ? false : undefined) };
}

/** The left arm shows what the right one will look like. */
const isSameZone = (slug: string, other: string) => slug === other || zoneBySlug(slug)?.pairSlug === other;

/** In the same part of the body, on whichever side. */
function isNearby(slug: string, otherSlug: string): boolean {
  const other = zoneBySlug(otherSlug);
  const twin = other?.pairSlug ? zoneBySlug(other.pairSlug) : undefined;
  const regions = [...(other?.regionIds ?? []), ...(twin?.regionIds ?? [])];
  return zoneBySlug(slug)?.regionIds.some((region) => regions.includes(region)) ?? false;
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

/** The first piece that is too small or too large for the artist. */
export function refusedSize(
  sizesCm: readonly number[],
  { minSizeCm, maxSizeCm }: Pick<ArtistWork, 'minSizeCm' | 'maxSizeCm'>,
): number | undefined {
  return sizesCm.find((cm) => cm < (minSizeCm ?? 0) || cm > maxSizeCm);
}

function sizeFinding(sizesCm: readonly number[], work: ArtistWork): Finding {
  if (!sizesCm.length || (work.minSizeCm === null && work.maxSizeCm === 300)) return NOT_ASKED;
  return tested(refusedSize(sizesCm, work) === undefined ? 1 : 0);
}

/** Beyond that, every way is equally long. */
const FAR_KM = 400;

/** Near is better, and the last fifth of the way counts as far, unless the client would go anywhere. */
function distanceFinding(radiusKm: number | null, distanceKm: Meeting['distanceKm']): Finding {
  if (radiusKm === null) return NOT_ASKED;
  if (distanceKm === undefined) return tested(0);
  if (distanceKm === null) return UNKNOWN;
  if (distanceKm === 0) return tested(1);
  const share = Math.max(0, 1 - distanceKm / (1.6 * Math.min(radiusKm, FAR_KM)));
  return { share, ok: radiusKm >= ANYWHERE_KM || share >= 0.5 };
}

/**
 * A client who named no time is in no hurry. Twice the time asked for is half as good as just too late, and a date
 * that has yet to be found half as good as one that is free. Once the time asked for has passed, no date says anything
 * about the artist.
 */
function timeFinding({ timeWindow, sentAt }: Wish, { from, isFree }: Time): Finding {
  if (from === null) return tested(0);
  const asked = TIMING_DETAILS[timeWindow ?? 'FLEXIBLE'].days * DAY;
  const wait = Date.parse(from) - (sentAt ? Date.parse(sentAt) : Date.now());
  const isOver = sentAt !== null && isPast(sentAt, asked);
  if (wait > asked) return { share: (0.5 * asked) / wait, ok: isOver ? undefined : false };
  return isFree ? tested(1) : UNKNOWN;
}

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
