import type { FlashStatus } from '../../../../contract/discovery.ts';
import { formatUntilDate } from '../dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, type Instant } from '../dates/day-keys.ts';
import { daysBetweenInstants } from '../dates/days-ago.ts';
import { formatTime } from '../dates/times.ts';
import { translate } from '../translate.ts';

/** The fields that determine how long a design is available or reserved. */
export interface FlashHold {
  readonly status: FlashStatus;
  /** False while the artist doesn't take new work. */
  readonly requestable?: boolean | null;
  readonly availableUntil?: Instant | null;
  readonly reservedUntil?: Instant | null;
}

export function flashHoldText(
  { status, requestable, availableUntil, reservedUntil }: FlashHold,
  now: Instant = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): string {
  if (status === 'AVAILABLE') {
    if (requestable === false) return translate('books chiusi');
    return availableUntil ? formatUntilDate(availableUntil, zone) : '';
  }
  if (status !== 'RESERVED' || !reservedUntil || new Date(reservedUntil) <= new Date(now)) return '';
  const days = daysBetweenInstants(now, reservedUntil, zone);
  if (days <= 0) return translate('tenuta fino alle {time}', { time: formatTime(reservedUntil, zone) });
  if (days === 1) return translate('tenuta fino a domani');
  return translate('tenuta {until}', { until: formatUntilDate(reservedUntil, zone) });
}

/** Whether the design's last day has passed. After that, only its artist sees it. */
export function isFlashExpired({ status, availableUntil }: FlashHold, now: Instant = Date.now()): boolean {
  return status === 'AVAILABLE' && !!availableUntil && new Date(availableUntil) <= new Date(now);
}

/** Actions of the artist who owns the design, followed by those of clients. */
export type FlashAction =
  | 'RESERVE'
  | 'SELL'
  | 'ARCHIVE'
  | 'RESTORE'
  | 'REQUEST'
  | 'WATCHING'
  | 'NOTIFY_BOOKS'
  | 'MINE'
  | 'NOTIFY'
  | 'SIMILAR';

export interface FlashActionButton {
  readonly label: string;
  readonly action: FlashAction;
  readonly primary: boolean;
}

export interface FlashActionOptions {
  readonly requestable?: boolean | null;
  /** The client has asked to be notified when the design becomes available. */
  readonly watching?: boolean;
  /** The design is reserved for the client's own request. */
  readonly mine?: boolean;
}

export function flashAction(
  status: FlashStatus,
  viewer: 'client' | 'artist' = 'client',
  options: FlashActionOptions = {},
): FlashActionButton {
  return viewer === 'artist' ? ownerAction(status) : clientAction(status, options);
}

function ownerAction(status: FlashStatus): FlashActionButton {
  switch (status) {
    case 'AVAILABLE':
      return quiet(translate('Riserva'), 'RESERVE');
    case 'RESERVED':
      return quiet(translate('Vendi'), 'SELL');
    case 'SOLD':
      return quiet(translate('Archivia'), 'ARCHIVE');
    default:
      return quiet(translate('Ripristina'), 'RESTORE');
  }
}

function clientAction(
  status: FlashStatus,
  { requestable, watching, mine }: FlashActionOptions,
): FlashActionButton {
  if (status === 'AVAILABLE' && requestable !== false) {
    return { label: translate('Riserva'), action: 'REQUEST', primary: true };
  }
  if (status !== 'AVAILABLE' && status !== 'RESERVED') return quiet(translate('Vedi simili'), 'SIMILAR');
  if (status === 'RESERVED' && mine) return quiet(translate('Vedi la richiesta'), 'MINE');
  if (watching) return quiet(translate('Avviso attivo'), 'WATCHING');
  return quiet(translate('Avvisami'), status === 'AVAILABLE' ? 'NOTIFY_BOOKS' : 'NOTIFY');
}

function quiet(label: string, action: FlashAction): FlashActionButton {
  return { label, action, primary: false };
}
