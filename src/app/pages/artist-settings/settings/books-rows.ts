import type { ArtistSettings } from '../../../../../contract/settings.ts';
import type { BooksStatus } from '../../../../../contract/shared.ts';
import { withMember } from '../../../domain/changes.ts';
import { noonOfKey } from '../../../domain/dates/calendar-days.ts';
import { formatDayMonthLong } from '../../../domain/dates/date-texts.ts';
import {
  dateKeyToInstant,
  DEFAULT_TIME_ZONE,
  toDateKey,
  type DateKey,
} from '../../../domain/dates/day-keys.ts';
import { translate } from '../../../domain/translate.ts';
import { BOOKS_STATE_HELP } from '../../../ui/settings-row-model.ts';
import { patch, saveFields, saveIntent, saveList, sheetIntent, type SettingsIntent } from './intents.ts';
import {
  NONE,
  numberOrNull,
  option,
  selectRow,
  type SettingsRow,
  type SettingsRowContext,
} from './row-parts.ts';

/** Common last days and opening days of the books, as "MM-DD". */
const UNTIL_DAYS = ['12-31', '01-31', '02-28'];
const OPENING_DAYS = ['12-01', '01-01', '02-01'];

/** Option that opens the date picker. */
const PICK = 'pick';

export function booksRows(context: SettingsRowContext): SettingsRow[] {
  const { books, notifications } = context.s;
  const isOpen = books.status === 'OPEN';
  const shownStatus = isOpen ? 'OPEN' : 'CLOSED';
  const { requestLimit, autoCloseHorizonDays } = books;
  return [
    {
      kind: 'big',
      id: 'booksStatus',
      label: translate('Stato dei books'),
      options: [option('OPEN', translate('Aperti')), option('CLOSED', translate('Chiusi'))],
      value: shownStatus,
      sub: BOOKS_STATE_HELP[isOpen ? 'Aperti' : 'Chiusi'] ?? '',
      asks: ({ value }) =>
        value === shownStatus ? null : statusIntent(value === 'OPEN' ? 'OPEN' : 'CLOSED'),
    },
    dateRow(context, {
      id: 'until',
      label: translate('Accetta richieste fino al'),
      none: translate('Nessuna data'),
      usual: UNTIL_DAYS,
      stored: books.until,
      minute: 1439,
      save: (until) => saveFields('books', { until }),
    }),
    selectRow(
      'requestLimit',
      translate('Limite richieste'),
      [option(NONE, translate('Nessun limite')), option(10), option(20), option(30)],
      requestLimit,
      (value) => limitIntent(numberOrNull(value)),
    ),
    {
      kind: 'toggle',
      id: 'closeAtLimit',
      label: translate('Chiudi al limite'),
      sub: translate('Attivo solo se hai messo un limite'),
      on: books.closeAtLimit,
      ...(requestLimit === null && { blocked: true }),
      asks: ({ value }) => saveFields('books', { closeAtLimit: value }),
    },
    {
      kind: 'toggle',
      id: 'autoCloseWhenFull',
      label: translate('Chiudi i books quando il calendario è pieno'),
      sub: translate('Si chiudono da soli quando nei prossimi {n} giorni non resta un’ora libera.', {
        n: autoCloseHorizonDays || 30,
      }),
      on: books.autoCloseWhenFull,
      asks: ({ value }) => saveFields('books', { autoCloseWhenFull: value }),
    },
    dateRow(context, {
      id: 'nextOpening',
      label: translate('Prossima apertura'),
      none: translate('Non programmata'),
      usual: OPENING_DAYS,
      stored: books.nextOpeningAt,
      minute: 0,
      save: openingIntent,
    }),
    {
      kind: 'toggle',
      id: 'flashWhenClosed',
      label: translate('Flash prenotabili con i books chiusi'),
      on: books.flashWhenBooksClosed,
      asks: ({ value }) => saveFields('books', { flashWhenBooksClosed: value }),
    },
    {
      kind: 'toggle',
      id: 'notifyFollowers',
      label: translate('Avvisa chi ti segue alla riapertura'),
      sub: translate('Solo chi ha scelto di seguirti'),
      on: books.notifyFollowers,
      asks: ({ value }) => {
        const { smartRulesOff } = notifications;
        const rules = withMember(smartRulesOff, 'BOOKS_OPENING', !value);
        const save = saveList('notifications', 'smartRulesOff', smartRulesOff, rules);
        const apply = (settings: ArtistSettings) =>
          patch('books', { notifyFollowers: value })(save.apply(settings));
        return { ...save, apply };
      },
    },
  ];
}

function statusIntent(status: 'OPEN' | 'CLOSED') {
  return saveIntent('books', { status }, (settings) => {
    const { nextOpeningAt } = settings.books;
    const isPlanned = nextOpeningAt !== null && Date.parse(nextOpeningAt) > Date.now();
    return patch('books', { status: status === 'CLOSED' && isPlanned ? 'SOON' : status })(settings);
  });
}

function limitIntent(requestLimit: number | null) {
  return saveIntent('books', { requestLimit }, (settings) => {
    const closeAtLimit = settings.books.closeAtLimit && requestLimit !== null;
    return patch('books', { requestLimit, closeAtLimit })(settings);
  });
}

function openingIntent(nextOpeningAt: string | null) {
  return saveIntent('books', { nextOpeningAt }, (settings) => {
    const closed: BooksStatus = nextOpeningAt ? 'SOON' : 'CLOSED';
    const status = settings.books.status === 'OPEN' ? 'OPEN' : closed;
    return patch('books', { nextOpeningAt, status })(settings);
  });
}

interface DateRow {
  readonly id: string;
  readonly label: string;
  readonly none: string;
  /** Suggested days, as "MM-DD". */
  readonly usual: readonly string[];
  readonly stored: string | null;
  /** Minute of the chosen day to store: 0 for its start, 1439 for its end. */
  readonly minute: number;
  readonly save: (instant: string | null) => SettingsIntent;
}

/**
 * Returns a row for choosing a date. It offers the next occurrence of each suggested day, and the stored
 * date.
 */
function dateRow(
  { tz = DEFAULT_TIME_ZONE, now = Date.now() }: SettingsRowContext,
  { id, label, none, usual, stored, minute, save }: DateRow,
): SettingsRow {
  const today = toDateKey(tz, now);
  const chosen = stored && toDateKey(tz, stored);
  const days = usual.map((day) => nextDay(day, today));
  if (chosen && !days.includes(chosen)) {
    const later = days.findIndex((day) => day > chosen);
    days.splice(later < 0 ? days.length : later, 0, chosen);
  }
  return {
    kind: 'select',
    id,
    label,
    options: [
      option(NONE, none),
      ...days.map((day) => option(day, formatDayMonthLong(noonOfKey(day), 'UTC'))),
      option(PICK, translate('Scegli un giorno')),
    ],
    value: chosen ?? NONE,
    asks: ({ value }) => {
      if (value === PICK) return sheetIntent('date', id);
      return save(value === NONE ? null : dateKeyToInstant(tz, value, minute).toISOString());
    },
  };
}

/** Returns the next date after today with this month and day ("MM-DD"). */
function nextDay(monthAndDay: string, today: DateKey): DateKey {
  const year = Number(today.slice(0, 4));
  const thisYear = `${year}-${monthAndDay}`;
  return thisYear > today ? thisYear : `${year + 1}-${monthAndDay}`;
}
