import type { UnavailablePeriod } from '../../../../../contract/calendar.ts';
import type { WorkWindow } from '../../../../../contract/settings.ts';
import { weekdayLongName, weekdayShortName } from '../../../domain/calendar-names.ts';
import { formatDateRange, formatDateRangeLong } from '../../../domain/date-ranges.ts';
import { upperCase } from '../../../domain/platform-formats.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { formatMinutes } from '../../../domain/times.ts';
import { translate } from '../../../domain/translate.ts';
import type { SettingDay, SettingListItem, SettingRow } from '../../../ui/settings-row-model.ts';
import { usualWindow, weekRules } from '../hours/week.ts';
import { noonOf, option, selectRow, type SettingsRowContext } from './row-parts.ts';

const OPENINGS = [480, 540, 600, 660, 720];
const CLOSINGS = [1020, 1080, 1140, 1200, 1260, 1320];

export function availabilityRows({ s, googleLinked, link, tz }: SettingsRowContext): SettingRow[] {
  const { availability } = s;
  const week = weekRules(availability);
  const usual = usualWindow(week, availability.window);
  const time = (minutes: string | number) => formatMinutes(Number(minutes));
  const times = (minutes: readonly number[]) => minutes.map((each) => option(each, time(each)));
  const account = link?.accountEmail;
  return [
    selectRow('open', translate('Apertura'), times(OPENINGS), usual.startMin, time),
    selectRow('close', translate('Chiusura'), times(CLOSINGS), usual.endMin, time),
    {
      kind: 'days',
      id: 'days',
      label: translate('Giorni e orari di lavoro'),
      days: [1, 2, 3, 4, 5, 6, 7].map((weekday) =>
        dayChip(
          weekday,
          week.find((rule) => rule.weekday === weekday),
        ),
      ),
    },
    { kind: 'action', id: 'copyHours', label: translate('Copia questi orari sugli altri giorni') },
    { kind: 'action', id: 'hoursByDay', label: translate('Scegli gli orari giorno per giorno') },
    { kind: 'head', id: 'h-off', label: translate('Periodi non disponibili') },
    {
      kind: 'list',
      id: 'unavailable',
      label: translate('Giorni non disponibili'),
      empty: translate('Nessun periodo'),
      items: availability.unavailable.map((period) => periodItem(period, tz)),
    },
    { kind: 'head', id: 'h-cal', label: translate('Calendario') },
    {
      kind: 'connect',
      id: 'google',
      label: 'Google Calendar',
      linked: googleLinked,
      sub: !googleLinked
        ? translate('Gli impegni di Google bloccano gli slot e i tuoi appuntamenti finiscono anche lì.')
        : account
          ? translate('Collegato come {email}.', { email: account })
          : undefined,
    },
    ...(googleLinked && link
      ? [
          {
            kind: 'toggle' as const,
            id: 'g:pullBusy',
            label: translate('Leggi gli impegni'),
            sub: translate('Gli impegni di Google bloccano gli slot.'),
            on: link.pullBusy,
          },
          {
            kind: 'toggle' as const,
            id: 'g:pushEvents',
            label: translate('Scrivi gli appuntamenti'),
            sub: translate('Ogni appuntamento finisce anche sul tuo Google Calendar.'),
            on: link.pushEvents,
          },
        ]
      : []),
    { kind: 'action', id: 'feed', label: translate('Aggiungi gli appuntamenti ad Apple o Outlook') },
    { kind: 'head', id: 'h-out', label: translate('Fuori dallo studio') },
    {
      kind: 'list',
      id: 'guestSpots',
      label: translate('Guest spot'),
      empty: translate('Nessun guest spot'),
      items: availability.guestSpots.map((spot) => guestSpotItem(spot, tz)),
    },
    {
      kind: 'list',
      id: 'conventions',
      label: translate('Convention'),
      empty: translate('Nessuna convention'),
      items: availability.conventions.map((convention) => conventionItem(convention, tz)),
    },
  ];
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

function periodItem({ id, startsOn, endsOn, note }: UnavailablePeriod, tz?: string): SettingListItem {
  return {
    id,
    what: note?.trim() || translate('Non disponibile'),
    when: formatDateRange(noonOf(startsOn, tz), noonOf(endsOn, tz), tz, { upper: true }),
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
