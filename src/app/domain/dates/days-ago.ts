import { relativeTimeFormat } from '../intl-formats.ts';
import { isItalianLocale, translate } from '../translate.ts';
import { daysBetweenKeys, DEFAULT_TIME_ZONE, toDateKey, type Instant } from './day-keys.ts';

/** Counts calendar days in the time zone, not periods of 24 hours. */
export function daysBetweenInstants(from: Instant, to: Instant, zone = DEFAULT_TIME_ZONE): number {
  return daysBetweenKeys(toDateKey(zone, from), toDateKey(zone, to));
}

export function formatDaysAgo(instant: Instant, now: Instant = Date.now(), zone = DEFAULT_TIME_ZONE): string {
  const days = Math.max(0, daysBetweenInstants(instant, now, zone));
  return isItalianLocale() ? daysAgoInItalian(days) : daysAgoElsewhere(days);
}

function daysAgoInItalian(days: number): string {
  if (days === 0) return 'oggi';
  if (days === 1) return 'ieri';
  if (days < 7) return `${days} giorni fa`;
  if (days < 14) return 'la settimana scorsa';
  if (days < 60) return `${Math.floor(days / 7)} settimane fa`;
  return `${Math.floor(days / 30)} mesi fa`;
}

function daysAgoElsewhere(days: number): string {
  const inWords = relativeTimeFormat({ numeric: 'auto' });
  if (days < 7) return inWords.format(-days, 'day');
  if (days < 60) return inWords.format(-Math.floor(days / 7), 'week');
  return relativeTimeFormat({ numeric: 'always' }).format(-Math.floor(days / 30), 'month');
}

export function waitingDaysText(
  instant: Instant,
  now: Instant = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): string {
  const days = Math.max(0, daysBetweenInstants(instant, now, zone));
  if (days === 0) return translate('in attesa da oggi');
  return days === 1 ? translate('in attesa da 1 giorno') : translate('in attesa da {n} giorni', { n: days });
}
