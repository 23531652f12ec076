import type { Station, StationPatch } from '../../../../../contract/studio-team.ts';
import { changedFields } from '../../../domain/changes.ts';
import { translate } from '../../../domain/translate.ts';

type Named = Pick<Station, 'name'>;

/**
 * Suggests a name such as "Station 4". Continues from the highest number in use, or from the number of stations
 * if that is higher.
 */
export function nextStationName(stations: readonly Named[]): string {
  const numbers = stations.map(({ name }) => Number(/(\d+)\s*$/.exec(name)?.[1] ?? 0));
  return `Station ${Math.max(stations.length, ...numbers) + 1}`;
}

export interface StationForm {
  readonly name: string;
  readonly label: string;
}

export function stationForm({ name, label }: Pick<Station, 'name' | 'label'>): StationForm {
  return { name, label: label ?? '' };
}

/** Returns only the fields that were changed. Whitespace around a text isn't a change. */
export function stationPatch(form: StationForm, station: Pick<Station, 'name' | 'label'>): StationPatch {
  const [before, after] = [stationForm(station), form].map(({ name, label }) => ({
    name: name.trim(),
    label: label.trim() || null,
  }));
  return changedFields(before, after);
}

const compared = ({ name }: Named) => name.trim().toLocaleLowerCase();

export function stationNameProblem(form: Named, others: readonly Named[]): string | null {
  const name = compared(form);
  if (!name) return translate('Scrivi il nome della postazione.');
  return others.some((other) => compared(other) === name) ? nameTakenText() : null;
}

export const nameTakenText = () => translate('C’è già una postazione con questo nome: scegline un altro.');
