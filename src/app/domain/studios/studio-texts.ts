/** Texts about studios, their members and their calendars. */
import type { StudioRole, FreeChair, StudioCounts } from '../../../../contract/studios.ts';
import { parseUrl } from '../contacts/web-link.ts';
import { isDateKey, noonOfKey } from '../dates/calendar-days.ts';
import { WEEKDAYS_LONG_IT, weekdayShortName } from '../dates/calendar-names.ts';
import { formatDateRange } from '../dates/date-ranges.ts';
import { formatDayMonth, formatWeekdayDate } from '../dates/date-texts.ts';
import {
  DEFAULT_TIME_ZONE,
  type DateKey,
  type Instant,
  MINUTE_MS,
  weekdayOf,
  weekdayOfKey,
} from '../dates/day-keys.ts';
import { daysBetweenInstants, formatDaysAgo } from '../dates/days-ago.ts';
import { formatTimeRange } from '../dates/times.ts';
import { upperCase } from '../intl-formats.ts';
import type { LocaleCode } from '../locales.ts';
import { ITALIAN_NUMBER_WORDS } from '../requests/attention-cards.ts';
import { capitalizeFirst, joinParts, joinWithAnd } from '../short-texts.ts';
import { currentLocale, isItalianLocale, translate } from '../translate.ts';
import { ROLE_LABELS } from './studio-options.ts';

/** Feminine number words, for counting requests. */
const COUNT_WORDS: Readonly<Record<LocaleCode, readonly string[]>> = {
  it: ITALIAN_NUMBER_WORDS,
  en: ['Zero', 'One', 'Two', 'Three', 'Four', 'Five', 'Six', 'Seven', 'Eight', 'Nine', 'Ten'],
  es: ['Cero', 'Una', 'Dos', 'Tres', 'Cuatro', 'Cinco', 'Seis', 'Siete', 'Ocho', 'Nueve', 'Diez'],
  fr: ['Zéro', 'Une', 'Deux', 'Trois', 'Quatre', 'Cinq', 'Six', 'Sept', 'Huit', 'Neuf', 'Dix'],
  de: ['Null', 'Eine', 'Zwei', 'Drei', 'Vier', 'Fünf', 'Sechs', 'Sieben', 'Acht', 'Neun', 'Zehn'],
};

export function countWord(count: number): string {
  return COUNT_WORDS[currentLocale()][count] ?? String(count);
}

// People

/** "Guest · 12–15 mar" */
export function studioRoleLabel(
  role: StudioRole,
  stay?: { readonly startsAt: DateKey; readonly endsAt: DateKey } | null,
): string {
  const label = translate(ROLE_LABELS[role] ?? role);
  return role === 'GUEST' && stay ? joinParts(label, dateKeyRangeLabel(stay.startsAt, stay.endsAt)) : label;
}

// Days

export function dateKeyRangeLabel(first: DateKey, last: DateKey): string {
  return formatDateRange(noonOfKey(first), noonOfKey(last), 'UTC');
}

/** "giovedì 12 marzo" */
export function dateKeyLongLabel(key: DateKey): string {
  if (!isDateKey(key)) return '';
  const label = formatWeekdayDate(noonOfKey(key), 'UTC');
  if (!isItalianLocale()) return label;
  const weekday = WEEKDAYS_LONG_IT[weekdayOfKey(key) - 1];
  return label.replace(weekday, weekday.toLowerCase());
}

/** "GIO 12 MAR" */
export function dateKeyUpperLabel(key: DateKey): string {
  if (!isDateKey(key)) return '';
  return `${upperCase(weekdayShortName(weekdayOfKey(key)))} ${formatDayMonth(noonOfKey(key), 'UTC', true)}`;
}

export function studioDateLine(name: string, key: DateKey): string {
  return joinParts(name.trim(), dateKeyLongLabel(key));
}

/** "3 ore fa" */
export function formatAgo(instant: Instant, now: Instant = Date.now(), zone = DEFAULT_TIME_ZONE): string {
  const minutes = Math.floor((new Date(now).getTime() - new Date(instant).getTime()) / MINUTE_MS);
  if (minutes < 1) return translate('adesso');
  if (minutes < 60) return translate('{n} min fa', { n: minutes });
  const hours = Math.floor(minutes / 60);
  if (hours <= 24) return hoursAgo(hours);
  const days = daysBetweenInstants(instant, now, zone);
  if (days <= 0) return hoursAgo(hours);
  return days >= 2 && days <= 9 ? translate('{n} giorni fa', { n: days }) : formatDaysAgo(instant, now, zone);
}

const hoursAgo = (n: number) => (n === 1 ? translate('1 ora fa') : translate('{n} ore fa', { n }));

// Stations

/** "ST 2" for "Postazione 2" */
export function stationShortName(name: string | null | undefined): string {
  const text = name?.trim() ?? '';
  const number = /\d+$/.exec(text);
  return number ? `ST ${number[0]}` : text;
}

/** "POSTAZIONE 2 · GIO 14:00 – 18:00" */
export function freeChairHeading(
  { stationName, startsAt, endsAt }: FreeChair,
  zone = DEFAULT_TIME_ZONE,
): string {
  const weekday = upperCase(weekdayShortName(weekdayOf(zone, startsAt)));
  return joinParts(
    stationName.toLocaleUpperCase('it'),
    `${weekday} ${formatTimeRange(startsAt, endsAt, zone)}`,
  );
}

export function freeChairText({ candidates, obviousRequests }: FreeChair): string {
  const who = joinWithAnd(candidates.map(({ name }) => name.trim()).filter(Boolean));
  const count = Math.max(0, Math.round(obviousRequests));
  const sentences = [
    !who
      ? translate('Nessuno ha ancora un lavoro che ci stia.')
      : candidates.length === 1
        ? translate('{who} potrebbe riempirla.', { who })
        : translate('{who} potrebbero riempirla.', { who }),
    count === 1 && translate('Una richiesta ha già una casa ovvia.'),
    count > 1 && translate('{n} richieste hanno già una casa ovvia.', { n: countWord(count) }),
  ];
  return sentences.filter(Boolean).join(' ');
}

// One-line summaries

const artistsCountText = (n: number) => (n === 1 ? translate('1 artista') : translate('{n} artisti', { n }));
const chairsCountText = (n: number) => (n === 1 ? translate('1 sedia') : translate('{n} sedie', { n }));

export function teamSummary({ artists, managers, guests, reception }: StudioCounts): string {
  return joinParts(
    artistsCountText(artists),
    managers > 0 ? (managers === 1 ? translate('1 manager') : translate('{n} manager', { n: managers })) : '',
    guests > 0 ? (guests === 1 ? translate('1 guest') : translate('{n} guest', { n: guests })) : '',
    reception > 0
      ? reception === 1
        ? translate('1 reception')
        : translate('{n} reception', { n: reception })
      : '',
  );
}

export function stationsSummary(chairs: number, areOn: boolean): string {
  if (areOn) return chairs > 0 ? chairsCountText(chairs) : translate('Nessuna sedia');
  return chairs > 0
    ? translate('Spente · {chairs}', { chairs: chairsCountText(chairs) })
    : translate('Spente: la prima sedia le accende');
}

export function guestsSummary({ guestsInProgress: now, guestsUpcoming: next }: StudioCounts): string {
  if (now <= 0 && next <= 0) return translate('Nessun guest in arrivo');
  return translate('{now} in corso · {next} in arrivo', { now, next });
}

export function consentsSummary({ consentsToPrint, consentsToSend, consentsToSign }: StudioCounts): string {
  const toSign = consentsToSign > 0 ? translate('{n} da firmare', { n: consentsToSign }) : '';
  const toPrint = consentsToPrint > 0 ? translate('{n} da stampare', { n: consentsToPrint }) : '';
  const toSend =
    consentsToSend > 0
      ? consentsToSend === 1
        ? translate('1 questionario vuoto')
        : translate('{n} questionari vuoti', { n: consentsToSend })
      : '';
  return joinParts(toSign, toPrint, toSend) || translate('Nessun modulo in sospeso');
}

export function studioRequestsLine(artists: number, takesRequests: boolean): string {
  const requests = takesRequests
    ? translate('richieste generiche attive')
    : translate('richieste generiche spente');
  return artists > 0 ? joinParts(artistsCountText(artists), requests) : capitalizeFirst(requests);
}

/** "vellora.it/studi/ago-nero" */
export function publicStudioLinkText(origin: string, slug: string): string {
  const host = parseUrl(origin)?.host ?? origin.replace(/^https?:\/\//, '').replace(/\/+$/, '');
  return `${host}/studi/${slug}`;
}
