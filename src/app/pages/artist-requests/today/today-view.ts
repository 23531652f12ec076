/** View model for the artist's home page: its heading, its counters, and where each card leads. */
import type { Params } from '@angular/router';
import type {
  ArtistAction,
  ArtistAttentionCard,
  TodayCounters,
  UnreadConversation,
} from '../../../../../contract/requests.ts';
import { unreadBadgeText } from '../../../domain/artists/badges.ts';
import {
  formatDayMonthLong,
  formatPrepositionDate,
  formatWeekdayDate,
} from '../../../domain/dates/date-texts.ts';
import {
  addDaysToKey,
  dateKeyToInstant,
  type DateKey,
  DEFAULT_TIME_ZONE,
} from '../../../domain/dates/day-keys.ts';
import { projectTitle } from '../../../domain/brief/project-texts.ts';
import { formatShortName, joinParts } from '../../../domain/short-texts.ts';
import { isItalianLocale, msg, translate } from '../../../domain/translate.ts';
import type { AskedRequest } from '../decline-sheet.ts';
import { attentionCount } from '../../../domain/requests/attention-cards.ts';
import { unknownCase } from '../../../domain/cases.ts';

export const BOOKS_OPEN_DAYS = 30;
export const TODAY_EMPTY_TEXT = msg(
  'Niente ha bisogno di te adesso. Le richieste nuove arrivano qui, la più compatibile in cima.',
);

/** "Lunedì 3 maggio" */
export function todayHeading(key: DateKey): string {
  const [year, month, day] = key.split('-').map(Number);
  return year && month && day ? formatWeekdayDate(Date.UTC(year, month - 1, day, 12), 'UTC') : '';
}

export interface CounterTileView {
  readonly n: string;
  readonly label: string;
  readonly tone: 'lime' | 'warn' | 'text';
}

/** The pages that the counters link to. */
export const COUNTER_LINKS: Readonly<Record<CounterTileView['tone'], { link: string; query: Params }>> = {
  lime: { link: '/artista/richieste', query: { stato: 'nuove' } },
  warn: { link: '/artista/richieste', query: { stato: 'in-corso' } },
  text: { link: '/artista/calendario', query: { vista: 'giorno' } },
};

export function todayCounterTiles({
  newRequests,
  inProgress,
  appointmentsToday,
}: TodayCounters): CounterTileView[] {
  return [
    tile(newRequests, 'lime', msg('richiesta nuova'), msg('richieste nuove')),
    tile(inProgress, 'warn', msg('in corso')),
    tile(appointmentsToday, 'text', msg('seduta oggi'), msg('sedute oggi')),
  ];
}

function tile(count: number, tone: CounterTileView['tone'], one: string, many = one): CounterTileView {
  const n = attentionCount(count);
  return { n: String(n), label: translate(n === 1 ? one : many), tone };
}

/** "Marta R. · Avambraccio sx · fineline", with the number of unread messages. */
export function conversationRow({ submissionId, client, unread, ...project }: UnreadConversation) {
  return {
    id: submissionId,
    name: joinParts(formatShortName(client) || translate('Cliente'), projectTitle(project)),
    unread: unreadBadgeText(unread),
  };
}

export type TodayAction =
  | { readonly kind: 'open-request'; readonly submissionId: string }
  | { readonly kind: 'decline'; readonly request: AskedRequest }
  | { readonly kind: 'reshelf-flash'; readonly flashId: string }
  | { readonly kind: 'keep-date'; readonly appointmentId: string }
  | { readonly kind: 'slot'; readonly openSlotId: string; readonly date: DateKey | null }
  | { readonly kind: 'calendar'; readonly date: DateKey | null; readonly appointmentId?: string }
  | { readonly kind: 'open-books' | 'none' };

const NOTHING: TodayAction = { kind: 'none' };

export function resolveAttentionAction(
  { data }: Pick<ArtistAttentionCard, 'data'>,
  action: ArtistAction,
): TodayAction {
  const { submissionId, state, client, flashId, appointmentId, openSlotId, date = null } = data;
  switch (action) {
    case 'OPEN_REQUEST':
      return submissionId ? { kind: 'open-request', submissionId } : NOTHING;
    case 'DECLINE_REQUEST':
      return submissionId && state && client
        ? { kind: 'decline', request: { id: submissionId, state, client } }
        : NOTHING;
    case 'OPEN_BOOKS':
      return { kind: 'open-books' };
    case 'RESHELF_FLASH':
      return flashId ? { kind: 'reshelf-flash', flashId } : NOTHING;
    case 'KEEP_DATE':
      return appointmentId ? { kind: 'keep-date', appointmentId } : NOTHING;
    case 'VIEW_SLOT_CLAIMS':
      return openSlotId ? { kind: 'slot', openSlotId, date } : { kind: 'calendar', date };
    case 'PUBLISH_GUEST_HOURS':
    case 'OPEN_CALENDAR':
      return { kind: 'calendar', date, ...(appointmentId && { appointmentId }) };
    default:
      return unknownCase(action, NOTHING);
  }
}

/** Query parameters that open the calendar at the right place. */
export function calendarQuery(action: TodayAction): {
  slot?: string;
  appuntamento?: string;
  giorno?: DateKey;
} {
  if (action.kind !== 'slot' && action.kind !== 'calendar') return {};
  return {
    ...(action.kind === 'slot' && { slot: action.openSlotId }),
    ...(action.kind === 'calendar' && action.appointmentId && { appuntamento: action.appointmentId }),
    ...(action.date && { giorno: action.date }),
  };
}

/** The last minute of the day that is `days` days after `key`. */
export function booksOpenUntil(key: DateKey, zone = DEFAULT_TIME_ZONE, days = BOOKS_OPEN_DAYS): string {
  return dateKeyToInstant(zone, addDaysToKey(key, days), 23 * 60 + 59).toISOString();
}

/** "Books aperti fino al 2 giugno" */
export function booksOpenedText(until: string, zone = DEFAULT_TIME_ZONE): string {
  const date = isItalianLocale()
    ? formatPrepositionDate('al', until, zone, true)
    : formatDayMonthLong(until, zone);
  return translate('Books aperti fino {date}', { date });
}
