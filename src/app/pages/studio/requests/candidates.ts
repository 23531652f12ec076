/** View model for the members who could take a request. */
import type { AssignCandidate, StudioRequest } from '../../../../../contract/studio-requests.ts';
import { type Badge, type FitGrade, fitBadge } from '../../../domain/artists/badges.ts';
import { timingLabel, zoneLabel } from '../../../domain/brief/stored-names.ts';
import { MONTHS_LONG_IT, MONTHS_SHORT_IT, monthLongName } from '../../../domain/dates/calendar-names.ts';
import { formatDateRange } from '../../../domain/dates/date-ranges.ts';
import {
  CANDIDATE_REASONS,
  CANDIDATE_TIMES,
  readSentence,
} from '../../../domain/requests/candidate-sentences.ts';
import { type FitReason, normalizeFitReasons } from '../../../domain/requests/fit.ts';
import { capitalizeFirst, joinParts } from '../../../domain/short-texts.ts';
import { isItalianLocale, translate } from '../../../domain/translate.ts';

export interface AssignCandidateView {
  readonly memberId: string;
  readonly name: string;
  readonly sub: string;
  readonly fit: FitGrade;
  readonly badge: Badge;
  readonly reasons: readonly FitReason[];
}

export const FIT_GRADE_RANK: Readonly<Record<FitGrade, number>> = { EXCELLENT: 0, GOOD: 1, LOW: 2 };

export function sortAssignCandidates(candidates: readonly AssignCandidate[]): AssignCandidateView[] {
  return candidates
    .map(assignCandidateView)
    .sort((one, other) => FIT_GRADE_RANK[one.fit] - FIT_GRADE_RANK[other.fit] || 0);
}

export function assignCandidateView(candidate: AssignCandidate): AssignCandidateView {
  const { memberId, name, fit, checks } = candidate;
  const reasons = checks.map(({ ok, text }) => ({ ok, text: readSentence(CANDIDATE_REASONS, text, wordOf) }));
  return {
    memberId,
    name,
    fit,
    sub: candidateSubLine(candidate),
    badge: fitBadge(fit),
    reasons: normalizeFitReasons(reasons).sort((one, other) => Number(other.ok) - Number(one.ok)),
  };
}

/** The first candidate who doesn't have the request yet. If there is none, the member who has it. */
export function defaultCandidateId(
  candidates: readonly AssignCandidateView[],
  { state, assignee }: Pick<StudioRequest, 'state' | 'assignee'>,
): string | null {
  const current = state === 'ASSIGNED' ? assignee?.id : undefined;
  const other = candidates.find(({ memberId }) => memberId !== current);
  return (other ?? candidates.at(0))?.memberId ?? null;
}

function candidateSubLine({ booksStatus, availabilityLabel, guestDatesLabel }: AssignCandidate): string {
  if (booksStatus === 'CLOSED') return translate('Books chiusi');
  const dates = guestDatesLabel && localizeDateLabel(guestDatesLabel);
  const books = { OPEN: translate('books aperti'), SOON: translate('books in apertura') };
  return capitalizeFirst(
    joinParts(
      readSentence(CANDIDATE_TIMES, availabilityLabel, wordOf),
      dates && translate('guest {dates}', { dates }),
      booksStatus && books[booksStatus],
    ),
  );
}

/** Translates the value of a placeholder in a sentence from the server. */
function wordOf(place: string, value: string): string {
  switch (place) {
    case 'zones':
      return value.split(', ').map(zoneLabel).join(', ');
    case 'reason':
      return translate(value);
    case 'timing':
      return timingLabel(value);
    case 'month':
      return monthLongName(MONTHS_LONG_IT.findIndex((name) => name === value) + 1);
    case 'date':
      return localizeDateLabel(value);
    default:
      return value;
  }
}

/** "3 apr", "12–15 mar" or "28 mar – 2 apr" */
const DATE_LABEL = /^(\d{1,2})(?: (\p{L}{3}))?(?:( – |–)(\d{1,2}) (\p{L}{3}))?$/u;

export function localizeDateLabel(label: string, now = new Date()): string {
  const found = isItalianLocale() ? null : DATE_LABEL.exec(label.trim());
  if (!found) return label;
  const [, firstDay, firstMonth, dash, lastDay, lastMonth] = found;
  const isRange = dash !== undefined;
  // If a range spans two months, both days name their month. Otherwise, only the last day does.
  if ((firstMonth === undefined) !== (dash === '–')) return label;
  const first = dayOf(firstDay, firstMonth ?? lastMonth, now);
  const last = isRange ? dayOf(lastDay, lastMonth, now) : null;
  if (first === null || (isRange && last === null)) return label;
  return formatDateRange(first, last, 'UTC');
}

/** Noon on this day of the current year, or of the next one if the month is more than half a year ago. */
function dayOf(day: string, monthName: string, now: Date): number | null {
  const month = MONTHS_SHORT_IT.findIndex((name) => name === monthName.toLowerCase());
  if (month < 0) return null;
  const year = now.getUTCFullYear() + (month < now.getUTCMonth() - 6 ? 1 : 0);
  return Date.UTC(year, month, Number(day), 12);
}
