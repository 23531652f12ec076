import type { WantedBody, WantedPatch } from '../../../../../contract/artist-work.ts';
import type { WantedPost } from '../../../../../contract/discovery.ts';
import {
  CITY_MAX,
  MAX_WANTED_STYLES,
  MAX_WANTED_ZONES,
  WANTED_MAX_SESSIONS,
  WANTED_NOTE_MAX,
  WANTED_TEXT_MAX,
  WANTED_TITLE_MAX,
} from '../../../../../contract/limits.ts';
import { changedFields } from '../../../domain/changes.ts';
import { toDateKey } from '../../../domain/dates/day-keys.ts';
import { stillMissing } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';
import { endOfDay, parseSizeCm } from '../../artist-work/work-fields.ts';

export interface WantedDraft {
  readonly title: string;
  readonly description: string;
  readonly zoneSlugs: readonly string[];
  readonly sizeMin: string;
  /** Empty if there is no maximum. */
  readonly sizeMax: string;
  readonly styleSlugs: readonly string[];
  readonly moodSlugs: readonly string[];
  readonly sessions: number;
  readonly reducedRate: boolean;
  readonly priceNote: string;
  readonly city: string;
  /** Last day on the board; empty for no end date. */
  readonly until: string;
}

const EMPTY_DRAFT: WantedDraft = {
  title: '',
  description: '',
  zoneSlugs: [],
  sizeMin: '',
  sizeMax: '',
  styleSlugs: [],
  moodSlugs: [],
  sessions: 1,
  reducedRate: false,
  priceNote: '',
  city: '',
  until: '',
};

const SIZE_MAX_CM = 300;

const slugsOf = (items: readonly { readonly slug: string }[]) => items.map(({ slug }) => slug);
const distinct = (slugs: readonly string[]) => [...new Set(slugs)];
/**
 * Every post is stored with a maximum size. If that is at least twice the minimum, it stands for "no maximum",
 * and the form leaves the field empty.
 */
const isOpenSize = (min: number, max: number) => max !== min && max >= 2 * min;

export function wantedDraftFromPost(post: WantedPost | null, zone: string): WantedDraft {
  if (!post) return EMPTY_DRAFT;
  const { sizeMinCm, sizeMaxCm } = post;
  return {
    title: post.title,
    description: post.description ?? '',
    zoneSlugs: distinct(slugsOf([...post.places, ...post.zones])),
    sizeMin: String(sizeMinCm),
    sizeMax: isOpenSize(sizeMinCm, sizeMaxCm) ? '' : String(sizeMaxCm),
    styleSlugs: slugsOf(post.styles),
    moodSlugs: slugsOf(post.moods),
    sessions: clampSessions(post.sessions ?? 1),
    reducedRate: post.reducedRate,
    priceNote: post.priceNote ?? '',
    city: post.city ?? '',
    until: post.expiresAt ? toDateKey(zone, post.expiresAt) : '',
  };
}

/** Invalid fields of a draft, with the messages about them. Empty fields don't count as invalid. */
export interface WantedFaults {
  readonly sizeMin: boolean;
  readonly sizeMax: boolean;
  readonly until: boolean;
  readonly texts: readonly string[];
}

export function wantedFaults(draft: WantedDraft, zone: string, now = Date.now()): WantedFaults {
  const [min, max] = [draft.sizeMin, draft.sizeMax].map(parseSizeCm);
  const isMinWrong = draft.sizeMin.trim() !== '' && min === null;
  const isMaxWrong = draft.sizeMax.trim() !== '' && max === null;
  const isOrderWrong = min !== null && max !== null && max < min;
  // A year typed as "27" arrives as "0027", so the date counts as past.
  const isOver = /^\d{4}-\d\d-\d\d$/.test(draft.until) && draft.until < toDateKey(zone, now);
  return {
    sizeMin: isMinWrong || isOrderWrong,
    sizeMax: isMaxWrong || isOrderWrong,
    until: isOver,
    texts: [
      isMinWrong || isMaxWrong ? translate('La misura va in centimetri interi, per esempio 12.') : '',
      isOrderWrong ? translate('La misura massima è più piccola della minima.') : '',
      isOver ? translate('La data di fine è già passata: scegline una da oggi in poi.') : '',
    ].filter(Boolean),
  };
}

/** Returns one line about what is missing or invalid, or an empty string if the draft can be sent. */
export function wantedFootLine(draft: WantedDraft, zone: string, now = Date.now()): string {
  const missing = [
    ...(draft.title.trim() ? [] : [translate('il titolo')]),
    ...(draft.sizeMin.trim() ? [] : [translate('la misura')]),
  ];
  return [...(missing.length ? [stillMissing(missing)] : []), ...wantedFaults(draft, zone, now).texts].join(
    ' ',
  );
}

/** Returns null if anything is missing or invalid. `base` is the post being edited. */
export function wantedBodyFromDraft(
  draft: WantedDraft,
  { zone, base = null, now = Date.now() }: { zone: string; base?: WantedPost | null; now?: number },
): WantedBody | null {
  return wantedFootLine(draft, zone, now) ? null : bodyOf(draft, zone, base);
}

/** Returns the fields that the edited draft changes. */
export function wantedPatch(post: WantedPost, body: WantedBody, zone: string): WantedPatch {
  return changedFields(bodyOf(wantedDraftFromPost(post, zone), zone, post), body);
}

function bodyOf(draft: WantedDraft, zone: string, base: WantedPost | null): WantedBody {
  const sizeMinCm = parseSizeCm(draft.sizeMin) ?? 0;
  return {
    title: draft.title.trim().slice(0, WANTED_TITLE_MAX),
    description: draft.description.trim().slice(0, WANTED_TEXT_MAX),
    zoneSlugs: distinct(draft.zoneSlugs).slice(0, MAX_WANTED_ZONES),
    sizeMinCm,
    sizeMaxCm: parseSizeCm(draft.sizeMax) ?? openSizeMax(sizeMinCm, base),
    styleSlugs: distinct(draft.styleSlugs).slice(0, MAX_WANTED_STYLES),
    moodSlugs: distinct(draft.moodSlugs),
    sessions: clampSessions(draft.sessions),
    reducedRate: draft.reducedRate,
    priceNote: draft.priceNote.trim().slice(0, WANTED_NOTE_MAX) || null,
    city: draft.city.trim().slice(0, CITY_MAX) || null,
    expiresAt: endOfDay(zone, draft.until),
  };
}

/**
 * Returns the maximum to store if the field is empty. Keeps the stored one if it still means "no maximum".
 */
function openSizeMax(min: number, base: WantedPost | null): number {
  const stored = base?.sizeMaxCm ?? 0;
  return stored >= 2 * min ? stored : Math.min(SIZE_MAX_CM, 2 * min);
}

function clampSessions(sessions: number): number {
  return Math.min(Math.max(Math.round(sessions), 1), WANTED_MAX_SESSIONS);
}
