import type { Station } from '../../../../../contract/studio-team.ts';
import { type Badge, stationBadge } from '../../../domain/artists/badges.ts';
import { weekdayLongName } from '../../../domain/dates/calendar-names.ts';
import { type DateKey, daysBetweenKeys, weekdayOfKey } from '../../../domain/dates/day-keys.ts';
import { currentLocale, currentLocaleTag, translate } from '../../../domain/translate.ts';

export interface StationRow {
  readonly id: string;
  readonly name: string;
  readonly label: string | null;
  /** Who uses the station, or when it is free. May be empty. */
  readonly who: string;
  readonly badge: Badge;
  readonly isBlocked: boolean;
}

export function stationRows(stations: readonly Station[], today: DateKey): StationRow[] {
  return stations.map((station) => ({
    id: station.id,
    name: station.name,
    label: station.label,
    who: stationWhoText(station, today),
    badge: stationBadge(station.state),
    isBlocked: station.state === 'BLOCKED',
  }));
}

type Chair = Pick<Station, 'state' | 'habitualMembers' | 'habitualMember' | 'occupants' | 'nextFreeDate'>;

/** Says who usually works at the station. If nobody does, says who uses it today or when it is free. */
export function stationWhoText(station: Chair, today: DateKey): string {
  const { state, occupants, nextFreeDate } = station;
  if (state === 'BLOCKED') return translate('Non disponibile');
  const regulars = regularsOf(station);
  if (regulars.length === 1) return translate('{name} · abituale', { name: regulars[0] });
  if (regulars.length) return regulars.join(', ');
  if (occupants.length) return occupants.join(', ');
  if (state === 'FREE') return translate('Libera tutto il giorno');
  if (!nextFreeDate || daysBetweenKeys(today, nextFreeDate) <= 0) return '';
  return translate('Libera da {day}', { day: weekdayInSentence(nextFreeDate) });
}

function regularsOf({
  habitualMembers,
  habitualMember,
}: Pick<Station, 'habitualMembers' | 'habitualMember'>): string[] {
  const members = habitualMembers.length || !habitualMember ? habitualMembers : [habitualMember];
  return members.map(({ name }) => name);
}

function weekdayInSentence(day: DateKey): string {
  const name = weekdayLongName(weekdayOfKey(day));
  return ['en', 'de'].includes(currentLocale()) ? name : name.toLocaleLowerCase(currentLocaleTag());
}

/** Explains what happens when the station is removed. */
export function stationRemovalNote(
  station: Pick<Station, 'name' | 'habitualMembers' | 'habitualMember'>,
): string {
  const regulars = regularsOf(station);
  const who = new Intl.ListFormat(currentLocaleTag()).format(regulars);
  return [
    translate(
      'Le prenotazioni già fissate su {name} restano in agenda, senza sedia, e i guest assegnati qui tornano «Da assegnare».',
      { name: station.name },
    ),
    regulars.length === 1 && translate('{who} la perde come postazione abituale.', { who }),
    regulars.length > 1 && translate('{who} la perdono come postazione abituale.', { who }),
    translate('Non si recupera.'),
  ]
    .filter(Boolean)
    .join(' ');
}
