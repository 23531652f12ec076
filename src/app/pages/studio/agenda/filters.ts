/** Filters the agenda by artist and station. */
import type { StudioCalendar } from '../../../../../contract/studio-agenda.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';

interface FilterOption {
  readonly id: string;
  readonly label: string;
}

/** The selected artist and station. Null means all. */
export interface AgendaFilters {
  readonly memberId: string | null;
  readonly stationId: string | null;
}

export function agendaArtists(calendar: StudioCalendar | null): FilterOption[] {
  return (calendar?.columns ?? [])
    .filter(({ bookable }) => bookable)
    .map(({ memberId, name }) => ({ id: memberId, label: name }));
}

/** The bookable artists who match the filter, with their busy times. */
export function agendaPeople(
  calendar: StudioCalendar,
  { memberId }: AgendaFilters,
): StudioCalendar['columns'] {
  return calendar.columns.filter((each) => each.bookable && (memberId ?? each.memberId) === each.memberId);
}

export function bookableStations(calendar: StudioCalendar | null): StudioCalendar['stations'] {
  if (!calendar?.stationsEnabled) return [];
  return calendar.stations.filter(({ active }) => active).sort((one, other) => one.position - other.position);
}

export function stationOptions(calendar: StudioCalendar | null): FilterOption[] {
  return bookableStations(calendar).map(({ id, name }) => ({ id, label: name }));
}

/** Reads the filters from the URL. Ignores ids that don't belong to a bookable artist or station. */
export function agendaFilters(
  calendar: StudioCalendar | null,
  artist: string | undefined,
  station: string | undefined,
): AgendaFilters {
  const known = (options: readonly FilterOption[], id: string | undefined) =>
    options.find((option) => option.id === id)?.id ?? null;
  return {
    memberId: known(agendaArtists(calendar), artist),
    stationId: known(stationOptions(calendar), station),
  };
}

export const isFiltered = (filters: AgendaFilters): boolean =>
  Object.values(filters).some((id) => id !== null);

export function filterLabel(
  { memberId, stationId }: AgendaFilters,
  artists: readonly FilterOption[],
  stations: readonly FilterOption[],
): string {
  const artist = artists.find(({ id }) => id === memberId);
  const station = stations.find(({ id }) => id === stationId);
  return joinParts(artist?.label, station?.label) || translate('Filtri');
}
