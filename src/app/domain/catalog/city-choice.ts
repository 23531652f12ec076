import { translate } from '../translate.ts';

/** The city that a list is filtered by. */
export interface CityChoice {
  readonly name: string;
  readonly slug: string;
}

export function isSameCity(name: string, chosen: CityChoice | null): boolean {
  return chosen?.name.toLowerCase() === name.toLowerCase();
}

export function artistCountLabel(count: number): string {
  return count === 1 ? translate('1 tatuatore') : translate('{n} tatuatori', { n: count });
}

export function cityDistanceLabel(km: number | null): string {
  if (km === null) return '—';
  const whole = Math.round(km);
  return whole < 5 ? translate('qui') : `${whole} km`;
}
