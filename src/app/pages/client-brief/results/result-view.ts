/** Cards, filters and texts for the artists that match a brief. */
import type { Match } from '../../../../../contract/projects.ts';
import type { BooksStatus } from '../../../../../contract/shared.ts';
import { type AvailabilityHint, formatAvailabilityHint } from '../../../domain/artists/availability.ts';
import {
  budgetBandLabel,
  moodSlugLabel,
  styleSlugLabel,
  timeWindowLabel,
  travelRadiusLabel,
  zoneListLabel,
} from '../../../domain/brief/brief-labels.ts';
import { sizesText } from '../../../domain/brief/brief-sizes.ts';
import { DEFAULT_TIME_ZONE } from '../../../domain/dates/day-keys.ts';
import { formatKmUpper } from '../../../domain/measures.ts';
import type { CompatibilityLevel } from '../../../domain/requests/fit.ts';
import { joinParts, withinLine } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import type { BriefAnswers } from '../brief-answers.ts';

/**
 * Alert for the opening of the artist's books: `none` if it isn't offered, `off` if it can be set, `on` if it
 * is set.
 */
export type NotifyState = 'none' | 'off' | 'on';

export interface ResultView {
  readonly id: string;
  readonly slug: string;
  readonly name: string;
  readonly photoUrl: string | null;
  readonly books: BooksStatus | null;
  readonly fitLabel: CompatibilityLevel;
  /** The distance, or the city if the distance is unknown. */
  readonly place: string;
  readonly next: string;
  /** Says how to book even though the books are closed. Empty if that isn't possible. */
  readonly note: string;
  readonly notify: NotifyState;
}

/** `alerted` contains the ids of artists for whom an alert was set on this page. */
export function resultView(match: Match, alerted: ReadonlySet<string>): ResultView {
  const { artist, fitLabel, city, distanceKm, next, alertActive } = match;
  return {
    id: artist.id,
    slug: artist.slug,
    name: artist.displayName,
    photoUrl: artist.photoUrl,
    books: artist.booksStatus,
    fitLabel,
    place: distanceKm === null ? (city ?? '') : formatKmUpper(distanceKm),
    next: formatAvailabilityHint(next, DEFAULT_TIME_ZONE, true),
    note: closedBooksNote(artist.booksStatus, next),
    notify: notifyState(artist.booksStatus, alertActive || alerted.has(artist.id)),
  };
}

export function notifyState(books: BooksStatus | null, isAlerted: boolean): NotifyState {
  if (books !== 'CLOSED' && books !== 'SOON') return 'none';
  return isAlerted ? 'on' : 'off';
}

export function closedBooksNote(books: BooksStatus | null, hint: AvailabilityHint | null): string {
  if (books !== 'CLOSED' || !hint) return '';
  const slots = hint.slotsFree ?? 0;
  if (hint.kind === 'GUEST_SPOT') {
    if (slots === 1) return translate('I books sono chiusi, ma durante il guest spot c’è 1 slot.');
    return slots > 1
      ? translate('I books sono chiusi, ma durante il guest spot ci sono {n} slot.', { n: slots })
      : translate('I books sono chiusi, ma durante il guest spot si può prenotare.');
  }
  if (hint.kind !== 'CONVENTION') return '';
  if (slots === 1) return translate('I books sono chiusi, ma alla convention c’è 1 slot.');
  return slots > 1
    ? translate('I books sono chiusi, ma alla convention ci sono {n} slot.', { n: slots })
    : translate('I books sono chiusi, ma alla convention si può prenotare.');
}

// Filters

export type ResultFilter = 'open' | 'near' | 'flash' | 'healed';

export interface FilterChip {
  readonly id: ResultFilter;
  readonly label: string;
  readonly selected: boolean;
}

interface FilterRule {
  readonly id: ResultFilter;
  readonly label: string;
  readonly passes: (match: Match, nearKm: number) => boolean;
}

const RESULT_FILTERS: readonly FilterRule[] = [
  { id: 'open', label: msg('Books aperti'), passes: ({ artist }) => artist.booksStatus === 'OPEN' },
  {
    id: 'near',
    label: msg('Vicino'),
    passes: ({ distanceKm }, nearKm) => distanceKm !== null && distanceKm <= nearKm,
  },
  { id: 'flash', label: msg('Con flash'), passes: ({ flashCount }) => flashCount > 0 },
  {
    id: 'healed',
    label: msg('Guariti'),
    passes: ({ reasons }) => reasons.some(({ code }) => code === 'HEALED_PROOF'),
  },
];

const NEAR_MAX_KM = 50;
/** For clients who don't want to travel beyond their own city. */
const NEAR_ZERO_RADIUS_KM = 15;

export function nearLimitKm(radiusKm: number | null): number {
  if (radiusKm === 0) return NEAR_ZERO_RADIUS_KM;
  return radiusKm !== null && radiusKm > 0 ? Math.min(radiusKm, NEAR_MAX_KM) : NEAR_MAX_KM;
}

export function filterMatches(
  matches: readonly Match[],
  filters: ReadonlySet<ResultFilter>,
  radiusKm: number | null,
): readonly Match[] {
  const rules = RESULT_FILTERS.filter(({ id }) => filters.has(id));
  const nearKm = nearLimitKm(radiusKm);
  return matches.filter((match) => rules.every(({ passes }) => passes(match, nearKm)));
}

/** Leaves out filters that would keep all artists or none, unless they are selected. */
export function visibleFilterChips(
  matches: readonly Match[],
  filters: ReadonlySet<ResultFilter>,
  radiusKm: number | null,
): FilterChip[] {
  const nearKm = nearLimitKm(radiusKm);
  return RESULT_FILTERS.flatMap(({ id, label, passes }) => {
    const selected = filters.has(id);
    const count = matches.filter((match) => passes(match, nearKm)).length;
    const tellsApart = count > 0 && count < matches.length;
    return selected || tellsApart ? { id, label: translate(label), selected } : [];
  });
}

// Texts

/** Returns the whole brief in one line: "Avambraccio sx · 22 cm · Fineline · entro 3 mesi". */
export function briefLine(answers: BriefAnswers): string {
  const { zoneSlugs, styleSlugs, styleUnsure, moodSlugs, budgetBand, timeWindow, radiusKm } = answers;
  const isUnsure = !styleSlugs.length && styleUnsure;
  return joinParts(
    zoneListLabel(zoneSlugs),
    sizesText(answers),
    isUnsure ? translate('stile da definire') : joinParts(...styleSlugs.map(styleSlugLabel)),
    joinParts(...moodSlugs.map(moodSlugLabel)),
    budgetBand === 'UNKNOWN' ? '' : budgetBandLabel(budgetBand),
    withinLine(timeWindowLabel(timeWindow)),
    withinLine(travelRadiusLabel(radiusKm)),
  );
}

export function sendCtaLabel(count: number): string {
  if (count <= 0) return translate('Seleziona almeno un artista');
  return count === 1
    ? translate('Invia questo progetto a {n} artista', { n: count })
    : translate('Invia questo progetto a {n} artisti', { n: count });
}

export function sendButtonLabel(count: number): string {
  return count <= 1
    ? translate('Invia a {n} artista', { n: 1 })
    : translate('Invia a {n} artisti', { n: count });
}
