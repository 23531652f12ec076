/** How the desk reads who could take a request. The server writes its reasons in Italian, and to the artist. */
import type { AssignCandidate, StudioRequest } from '../../../../../contract/studio-requests.ts';
import { type Badge, type FitGrade, fitBadge } from '../../../domain/badges.ts';
import { MONTHS_LONG_IT, MONTHS_SHORT_IT, monthLongName } from '../../../domain/calendar-names.ts';
import { formatDateRange } from '../../../domain/date-ranges.ts';
import { type FitReason, normalizeFitReasons } from '../../../domain/fit.ts';
import { capitalizeFirst, joinParts } from '../../../domain/short-texts.ts';
import { zoneLabel } from '../../../domain/stored-names.ts';
import { isItalianLocale, msg, translate } from '../../../domain/translate.ts';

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
  const reasons = normalizeFitReasons(checks.map(({ ok, text }) => ({ ok, text: toThirdPerson(text) })));
  return {
    memberId,
    name,
    fit,
    sub: candidateSubLine(candidate),
    badge: fitBadge(fit),
    reasons: reasons
      .map(({ ok, text }) => ({ ok, text: localizeReason(text) }))
      .sort((one, other) => Number(other.ok) - Number(one.ok)),
  };
}

/** The first one who hasn't got it already. */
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
      localizeAvailabilityLabel(availabilityLabel.trim()),
      dates && translate('guest {dates}', { dates }),
      booksStatus && books[booksStatus],
    ),
  );
}

const THIRD_PERSON_REWRITES: readonly (readonly [string, string])[] = [
  ['col tuo portfolio', 'col portfolio'],
  ['dal tuo portfolio', 'dal portfolio'],
  ['stai cercando', 'sta cercando'],
  ['zona nuova per te', 'zona nuova'],
  ['zona che lavori', 'zona che lavora'],
  ['che accetti', 'che accetta'],
  ['le tue tariffe', 'le sue tariffe'],
  ['la tua misura', 'la sua misura'],
  ['hai escluso', 'ha escluso'],
  ['non li fai', 'non li fa'],
];

export function toThirdPerson(reason: string): string {
  return THIRD_PERSON_REWRITES.reduce(
    (text, [said, read]) => text.replace(new RegExp(`(?<!\\p{L})${said}(?!\\p{L})`, 'gu'), read),
    reason,
  );
}

const TRANSLATABLE_REASONS: readonly string[] = [
  msg('Stile coerente col portfolio'),
  msg('Stile lontano dal portfolio'),
  msg('Nessuno stile richiesto: aperto a proposte'),
  msg('Budget compatibile'),
  msg('Budget sotto le sue tariffe'),
  msg('Dimensione che accetta'),
  msg('Nessuna zona indicata: da decidere insieme'),
  msg('Zona che lavora'),
  msg('Zona nuova'),
  msg('Date disponibili'),
  msg('Cliente flessibile sulle date'),
  msg('È un cover-up e non li fa'),
];

const REASON_PATTERNS: readonly { pattern: RegExp; write: (found: string) => string }[] = [
  {
    pattern: /^(\d+) cm: sotto la sua misura minima$/,
    write: (n) => translate('{n} cm: sotto la sua misura minima', { n }),
  },
  {
    pattern: /^(\d+) cm: sopra la sua misura massima$/,
    write: (n) => translate('{n} cm: sopra la sua misura massima', { n }),
  },
  {
    pattern: /^Zona nuova: (.+)$/,
    write: (list) => translate('Zona nuova: {zones}', { zones: list.split(', ').map(zoneLabel).join(', ') }),
  },
  {
    pattern: /^Cliente cerca (.+)$/,
    write: (timing) => translate('Cliente cerca {timing}', { timing: translate(timing) }),
  },
  {
    pattern: /^È tra i lavori che sta cercando: (.+)$/,
    write: (what) => translate('È tra i lavori che sta cercando: {what}', { what }),
  },
  {
    pattern: /^Ha escluso questo tipo di lavoro: (.+)$/,
    write: (what) => translate('Ha escluso questo tipo di lavoro: {what}', { what }),
  },
];

export function localizeReason(text: string): string {
  if (isItalianLocale()) return text;
  if (TRANSLATABLE_REASONS.includes(text)) return translate(text);
  for (const { pattern, write } of REASON_PATTERNS) {
    const found = pattern.exec(text);
    if (found) return write(found[1]);
  }
  return text;
}

const AVAILABILITY_TEXTS: readonly string[] = [
  msg('date su richiesta'),
  msg('nessuna data pubblicata'),
  msg('Nessun profilo Vellora'),
];

export function localizeAvailabilityLabel(text: string): string {
  if (isItalianLocale() || !text) return text;
  const slots = /^(\d+) slot in (\p{L}+)$/u.exec(text);
  const month = MONTHS_LONG_IT.findIndex((name) => name === slots?.[2].toLowerCase());
  if (slots && month >= 0) {
    const words = { n: slots[1], month: monthLongName(month + 1) };
    return slots[1] === '1' ? translate('1 slot in {month}', words) : translate('{n} slot in {month}', words);
  }
  const [, word, dates] = /^(riapre|guest) (.+)$/.exec(text) ?? [];
  if (word === 'riapre') return translate('riapre {date}', { date: localizeDateLabel(dates) });
  if (word === 'guest') return translate('guest {dates}', { dates: localizeDateLabel(dates) });
  return AVAILABILITY_TEXTS.includes(text) ? translate(text) : text;
}

/** "3 apr", "12–15 mar" or "28 mar – 2 apr" */
const DATE_LABEL = /^(\d{1,2})(?: (\p{L}{3}))?(?:( – |–)(\d{1,2}) (\p{L}{3}))?$/u;

export function localizeDateLabel(label: string, now = new Date()): string {
  const found = isItalianLocale() ? null : DATE_LABEL.exec(label.trim());
  if (!found) return label;
  const [, firstDay, firstMonth, dash, lastDay, lastMonth] = found;
  const isRange = dash !== undefined;
  // Across months both days name theirs, within one only the last does.
  if ((firstMonth === undefined) !== (dash === '–')) return label;
  const first = dayOf(firstDay, firstMonth ?? lastMonth, now);
  const last = isRange ? dayOf(lastDay, lastMonth, now) : null;
  if (first === null || (isRange && last === null)) return label;
  return formatDateRange(first, last, 'UTC');
}

/** Noon of the day in this year, or in the next one when that was long ago. */
function dayOf(day: string, monthName: string, now: Date): number | null {
  const month = MONTHS_SHORT_IT.findIndex((name) => name === monthName.toLowerCase());
  if (month < 0) return null;
  const year = now.getUTCFullYear() + (month < now.getUTCMonth() - 6 ? 1 : 0);
  return Date.UTC(year, month, Number(day), 12);
}
