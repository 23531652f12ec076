import { formatUntilDate } from '../dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, type Instant } from '../dates/day-keys.ts';
import { daysBetweenInstants } from '../dates/days-ago.ts';
import { formatTime } from '../dates/times.ts';
import { translate } from '../translate.ts';

/** The flash design that a project is about. */
export interface RequestedFlash {
  readonly title: string;
  readonly holdUntil: Instant | null;
  /** Another client has taken the design. */
  readonly taken: boolean;
}

/** Says how long the design is held for the client who requested it. */
export function flashRequestLine(
  { title, holdUntil, taken }: RequestedFlash,
  now: Instant = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): string {
  if (taken) return translate('Il flash «{title}» l’ha preso un altro cliente.', { title });
  if (!holdUntil || new Date(holdUntil) <= new Date(now)) {
    return translate('Richiesta per il flash «{title}».', { title });
  }
  const days = daysBetweenInstants(now, holdUntil, zone);
  if (days <= 0) {
    const time = formatTime(holdUntil, zone);
    return translate('Il flash «{title}» è tenuto per te fino alle {time}.', { title, time });
  }
  if (days === 1) return translate('Il flash «{title}» è tenuto per te fino a domani.', { title });
  const until = formatUntilDate(holdUntil, zone);
  return translate('Il flash «{title}» è tenuto per te {until}.', { title, until });
}

export function flashWithdrawnText(title: string): string {
  return translate('Hai ritirato la richiesta per «{title}»', { title });
}
