import type { Station, StationBody } from '../../../../../contract/studio-team.ts';
import { translate } from '../../../domain/translate.ts';

type Named = Pick<Station, 'name'>;

/** "Station 4" after the highest number that a chair's name ends with, or after as many chairs as there are. */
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

export function stationBody({ name, label }: StationForm): StationBody {
  return { name: name.trim(), label: label.trim() || null };
}

export function stationChanged(form: StationForm, station: Pick<Station, 'name' | 'label'>): boolean {
  const [now, before] = [stationBody(form), stationBody(stationForm(station))];
  return now.name !== before.name || now.label !== before.label;
}

const compared = ({ name }: Named) => name.trim().toLocaleLowerCase();

export function stationNameProblem(form: Named, others: readonly Named[]): string | null {
  const name = compared(form);
  if (!name) return translate('Scrivi il nome della postazione.');
  return others.some((other) => compared(other) === name) ? nameTakenText() : null;
}

export const nameTakenText = () => translate('C’è già una postazione con questo nome: scegline un altro.');
