import { formatDayMonthLong } from '../../../domain/dates.ts';
import { DEFAULT_TIME_ZONE, toDateKey, type DateKey } from '../../../domain/day-keys.ts';
import { translate } from '../../../domain/translate.ts';
import { BOOKS_STATE_HELP, type SelectRow, type SettingRow } from '../../../ui/settings-row-model.ts';
import { NONE, noonOf, option, selectRow, type SettingsRowContext } from './row-parts.ts';

/** Months and days on which books usually end, or open again. */
const UNTIL_DAYS = ['12-31', '01-31', '02-28'];
const OPENING_DAYS = ['12-01', '01-01', '02-01'];

/** The value that opens a calendar. */
export const PICK = 'pick';

export function booksRows(context: SettingsRowContext): SettingRow[] {
  const { books } = context.s;
  const isOpen = books.status === 'OPEN';
  const { requestLimit, autoCloseHorizonDays } = books;
  return [
    {
      kind: 'big',
      id: 'booksStatus',
      label: translate('Stato dei books'),
      options: [option('OPEN', translate('Aperti')), option('CLOSED', translate('Chiusi'))],
      value: isOpen ? 'OPEN' : 'CLOSED',
      sub: BOOKS_STATE_HELP[isOpen ? 'Aperti' : 'Chiusi'] ?? '',
    },
    dateRow(context, {
      id: 'until',
      label: translate('Accetta richieste fino al'),
      none: translate('Nessuna data'),
      usual: UNTIL_DAYS,
      stored: books.until,
    }),
    selectRow(
      'requestLimit',
      translate('Limite richieste'),
      [option(NONE, translate('Nessun limite')), option(10), option(20), option(30)],
      requestLimit,
    ),
    {
      kind: 'toggle',
      id: 'closeAtLimit',
      label: translate('Chiudi al limite'),
      sub: translate('Attivo solo se hai messo un limite'),
      on: books.closeAtLimit,
      ...(requestLimit === null && { blocked: true }),
    },
    {
      kind: 'toggle',
      id: 'autoCloseWhenFull',
      label: translate('Chiudi i books quando il calendario è pieno'),
      sub: translate('Si chiudono da soli quando nei prossimi {n} giorni non resta un’ora libera.', {
        n: autoCloseHorizonDays || 30,
      }),
      on: books.autoCloseWhenFull,
    },
    dateRow(context, {
      id: 'nextOpening',
      label: translate('Prossima apertura'),
      none: translate('Non programmata'),
      usual: OPENING_DAYS,
      stored: books.nextOpeningAt,
    }),
    {
      kind: 'toggle',
      id: 'flashWhenClosed',
      label: translate('Flash prenotabili con i books chiusi'),
      on: books.flashWhenBooksClosed,
    },
    {
      kind: 'toggle',
      id: 'notifyFollowers',
      label: translate('Avvisa chi ti segue alla riapertura'),
      sub: translate('Solo chi ha scelto di seguirti'),
      on: books.notifyFollowers,
    },
  ];
}

interface DateRow {
  readonly id: string;
  readonly label: string;
  readonly none: string;
  /** The days that are offered, as "month-day". */
  readonly usual: readonly string[];
  readonly stored: string | null;
}

/** A choice of days: the usual ones as they come next, and among them the one that is set. */
function dateRow(
  { tz = DEFAULT_TIME_ZONE, now = Date.now() }: SettingsRowContext,
  { id, label, none, usual, stored }: DateRow,
): SelectRow {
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
      ...days.map((day) => option(day, formatDayMonthLong(noonOf(day, tz), tz))),
      option(PICK, translate('Scegli un giorno')),
    ],
    value: chosen ?? NONE,
  };
}

/** This year's, or next year's once it has come. */
function nextDay(monthAndDay: string, today: DateKey): DateKey {
  const year = Number(today.slice(0, 4));
  const thisYear = `${year}-${monthAndDay}`;
  return thisYear > today ? thisYear : `${year + 1}-${monthAndDay}`;
}
