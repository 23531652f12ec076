import type { CalendarLink, UnavailablePeriod } from '../../../../../contract/calendar.ts';
import type { WorkWindow } from '../../../../../contract/settings.ts';
import { noonOfKey } from '../../../domain/dates/calendar-days.ts';
import { weekdayLongName, weekdayShortName } from '../../../domain/dates/calendar-names.ts';
import { formatDateRange, formatDateRangeLong } from '../../../domain/dates/date-ranges.ts';
import { formatDateTime } from '../../../domain/dates/date-texts.ts';
import { WEEKDAYS } from '../../../domain/dates/day-keys.ts';
import { formatMinutes } from '../../../domain/dates/times.ts';
import { upperCase } from '../../../domain/intl-formats.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';
import type { SettingDay, SettingListItem } from '../../../ui/settings-row-model.ts';
import { copyHoursIntent, dayIntent, usualHoursIntent } from '../hours/week-intents.ts';
import { usualWindow, weekRules } from '../hours/week.ts';
import { actionIntent, sheetIntent } from './intents.ts';
import { listRow, option, selectRow, type SettingsRow, type SettingsRowContext } from './row-parts.ts';

const OPENINGS = [480, 540, 600, 660, 720];
const CLOSINGS = [1020, 1080, 1140, 1200, 1260, 1320];

export function availabilityRows({ s, link, tz }: SettingsRowContext): SettingsRow[] {
  const { availability } = s;
  const week = weekRules(availability);
  const usual = usualWindow(week, availability.window);
  const time = (minutes: string | number) => formatMinutes(Number(minutes));
  const times = (minutes: readonly number[]) => minutes.map((each) => option(each, time(each)));
  return [
    selectRow(
      'open',
      translate('Apertura'),
      times(OPENINGS),
      usual.startMin,
      (value) => usualHoursIntent(s, { startMin: Number(value) }),
      time,
    ),
    selectRow(
      'close',
      translate('Chiusura'),
      times(CLOSINGS),
      usual.endMin,
      (value) => usualHoursIntent(s, { endMin: Number(value) }),
      time,
    ),
    {
      kind: 'days',
      id: 'days',
      label: translate('Giorni e orari di lavoro'),
      days: WEEKDAYS.map((weekday) =>
        dayChip(
          weekday,
          week.find((rule) => rule.weekday === weekday),
        ),
      ),
      asks: (touch) =>
        touch.kind === 'day' ? dayIntent(s, touch.day, touch.value) : sheetIntent('hours', 'days', touch.day),
    },
    {
      kind: 'action',
      id: 'copyHours',
      label: translate('Copia questi orari sugli altri giorni'),
      asks: () => copyHoursIntent(s),
    },
    {
      kind: 'action',
      id: 'hoursByDay',
      label: translate('Scegli gli orari giorno per giorno'),
      asks: () => sheetIntent('hours', 'days'),
    },
    { kind: 'head', id: 'h-off', label: translate('Periodi non disponibili') },
    listRow('period', {
      id: 'unavailable',
      label: translate('Giorni non disponibili'),
      empty: translate('Nessun periodo'),
      items: availability.unavailable.map(periodItem),
    }),
    { kind: 'head', id: 'h-cal', label: translate('Calendario') },
    ...googleRows(link, tz),
    {
      kind: 'action',
      id: 'feed',
      label: translate('Aggiungi gli appuntamenti ad Apple o Outlook'),
      asks: () => sheetIntent('feed', 'feed'),
    },
    { kind: 'head', id: 'h-out', label: translate('Fuori dallo studio') },
    listRow('window', {
      id: 'guestSpots',
      label: translate('Guest spot'),
      empty: translate('Nessun guest spot'),
      items: availability.guestSpots.map((spot) => guestSpotItem(spot, tz)),
    }),
    listRow('window', {
      id: 'conventions',
      label: translate('Convention'),
      empty: translate('Nessuna convention'),
      items: availability.conventions.map((convention) => conventionItem(convention, tz)),
    }),
  ];
}

/** Returns no rows until the link has loaded, or if the server doesn't support Google Calendar. */
function googleRows(link: CalendarLink | null, tz?: string): SettingsRow[] {
  if (!link?.connected && !link?.ended && !link?.googleAvailable) return [];
  const { connected, ended, pullBusy, pushEvents } = link;
  const account: SettingsRow = {
    kind: 'connect',
    id: 'google',
    label: 'Google Calendar',
    linked: connected,
    status: ended ? translate('INTERROTTO') : undefined,
    sub: googleText(link, tz),
    asks: ({ linked }) =>
      linked || ended ? sheetIntent('google', 'google') : actionIntent('google-connect'),
  };
  if (!connected) return [account];
  return [
    account,
    {
      kind: 'toggle',
      id: 'g:pullBusy',
      label: translate('Leggi gli impegni'),
      sub: translate('Gli impegni di Google bloccano gli slot.'),
      on: pullBusy,
      asks: ({ value }) => ({ type: 'link', body: { pullBusy: value } }),
    },
    {
      kind: 'toggle',
      id: 'g:pushEvents',
      label: translate('Scrivi gli appuntamenti'),
      sub: translate('Ogni appuntamento finisce anche sul tuo Google Calendar.'),
      on: pushEvents,
      asks: ({ value }) => ({ type: 'link', body: { pushEvents: value } }),
    },
  ];
}

function googleText(link: CalendarLink, tz?: string): string | undefined {
  const { connected, ended, accountEmail: email } = link;
  if (ended) return endedLinkText(link, tz);
  if (connected) return email ? translate('Collegato come {email}.', { email }) : undefined;
  return translate('Gli impegni di Google bloccano gli slot e i tuoi appuntamenti finiscono anche lì.');
}

/** Explains that Google has ended our access to the calendar, and when it was last read. */
export function endedLinkText({ lastSyncAt }: Pick<CalendarLink, 'lastSyncAt'>, tz?: string): string {
  const when = lastSyncAt && translate('Ultima lettura {when}.', { when: formatDateTime(lastSyncAt, tz) });
  const text = translate('Google non ci fa più entrare: i nuovi impegni non bloccano gli slot.');
  return when ? `${text} ${when}` : text;
}

function dayChip(weekday: number, hours?: { startMin: number; endMin: number }): SettingDay {
  const day = weekdayLongName(weekday);
  return {
    id: String(weekday),
    name: upperCase(weekdayShortName(weekday)),
    fullName: day,
    hours: hours ? `${formatMinutes(hours.startMin)} – ${formatMinutes(hours.endMin)}` : translate('Chiuso'),
    on: hours !== undefined,
    editLabel: translate('{day}: cambia gli orari', { day }),
  };
}

function periodItem({ id, startsOn, endsOn, note }: UnavailablePeriod): SettingListItem {
  return {
    id,
    what: note?.trim() || translate('Non disponibile'),
    when: formatDateRange(noonOfKey(startsOn), noonOfKey(endsOn), 'UTC', { upper: true }),
  };
}

function guestSpotItem(spot: WorkWindow, tz?: string): SettingListItem {
  const { id, title, city, venue, startsAt, endsAt, dateLabel = '' } = spot;
  return {
    id,
    what: joinParts(city, venue) || title,
    when: startsAt ? formatDateRange(startsAt, endsAt, tz, { upper: true }) : dateLabel,
  };
}

function conventionItem(convention: WorkWindow, tz?: string): SettingListItem {
  const { id, title, startsAt, endsAt, dateLabel, walkIns, flashOnly } = convention;
  return {
    id,
    what: title,
    when: joinParts(
      startsAt ? formatDateRangeLong(startsAt, endsAt ?? startsAt, tz) : dateLabel,
      walkIns ? translate('walk-in') : null,
      flashOnly ? translate('solo flash') : null,
    ),
  };
}
