/** Parts of sentences that the request list, the request page and the conversation share. */
import type { ArtistRequest } from '../../../../contract/requests.ts';
import type { AskPreset, DeclineReason, TimeWindow } from '../../../../contract/shared.ts';
import { daysBetweenInstants, formatDaysAgo } from '../../domain/dates/days-ago.ts';
import { DEFAULT_TIME_ZONE, type Instant, MINUTE_MS } from '../../domain/dates/day-keys.ts';
import { formatMoneyRange } from '../../domain/money.ts';
import { relativeTimeFormat } from '../../domain/intl-formats.ts';
import { isItalianLocale, msg, translate } from '../../domain/translate.ts';

export const ASK_PRESET_PHRASES: Readonly<Record<AskPreset, string>> = {
  ZONE_PHOTO: msg('foto della zona'),
  MORE_REFERENCES: msg('un’altra reference'),
  CLARIFY: msg('un chiarimento sul progetto'),
  CUSTOM: msg('un dettaglio'),
};

const TIMING_PHRASES: Readonly<Record<TimeWindow, string>> = {
  ASAP: msg('appena possibile'),
  WITHIN_1_MONTH: msg('entro 1 mese'),
  WITHIN_3_MONTHS: msg('entro 3 mesi'),
  WITHIN_6_MONTHS: msg('entro 6 mesi'),
  FLEXIBLE: msg('nessuna fretta'),
};

const DECLINE_PHRASES: Readonly<Record<DeclineReason, string>> = {
  STYLE: msg('non è il mio stile'),
  TOO_SMALL: msg('progetto troppo piccolo'),
  TOO_BIG: msg('progetto troppo grande'),
  BUDGET: msg('budget troppo basso'),
  BOOKS_FULL: msg('agenda piena'),
  ZONE: msg('zona che non lavoro'),
  NO_SLOT: msg('non ho disponibilità in queste date'),
  NO_COVERUP: msg('non faccio cover-up'),
  SIZE: msg('dimensione fuori scala'),
  OTHER: msg('altro'),
};

/** Returns the information that the artist asked for, such as "foto della zona". */
export function askPresetPhrase(preset: AskPreset | null | undefined): string {
  return translate(ASK_PRESET_PHRASES[preset ?? 'CUSTOM'] ?? ASK_PRESET_PHRASES.CUSTOM);
}

export function timingPhrase(window: TimeWindow | null): string {
  return phraseOf(TIMING_PHRASES, window);
}

export function declineReasonPhrase(reason: DeclineReason | null): string {
  return phraseOf(DECLINE_PHRASES, reason);
}

function phraseOf<Id extends string>(phrases: Readonly<Record<Id, string>>, id: Id | null): string {
  return id && phrases[id] ? translate(phrases[id]) : '';
}

export function requestBudgetText(budget: ArtistRequest['budget']): string {
  return formatMoneyRange(budget?.minCents, budget?.maxCents) || translate('budget da valutare');
}

/** How long ago a request arrived: "un’ora fa" if it was today, otherwise in whole days, such as "ieri". */
export function receivedAgoText(
  instant: Instant,
  now: Instant = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): string {
  if (daysBetweenInstants(instant, now, zone) > 0) return formatDaysAgo(instant, now, zone);
  const minutes = Math.floor((new Date(now).getTime() - new Date(instant).getTime()) / MINUTE_MS);
  return isItalianLocale() ? minutesAgoInItalian(minutes) : minutesAgoElsewhere(minutes);
}

function minutesAgoInItalian(minutes: number): string {
  if (minutes < 1) return 'adesso';
  if (minutes === 1) return 'un minuto fa';
  if (minutes < 60) return `${minutes} minuti fa`;
  const hours = Math.floor(minutes / 60);
  return hours === 1 ? 'un’ora fa' : `${hours} ore fa`;
}

function minutesAgoElsewhere(minutes: number): string {
  const inWords = relativeTimeFormat({ numeric: 'auto' });
  if (minutes < 1) return inWords.format(0, 'second');
  if (minutes < 60) return inWords.format(-minutes, 'minute');
  return inWords.format(-Math.floor(minutes / 60), 'hour');
}
