import { numberFormat } from './intl-formats.ts';
import { isItalianLocale, translate } from './translate.ts';

/** "2,5 km". No decimals from 10 km on. */
export function formatDistance(km: number): string {
  return `${km < 10 ? formatDecimal(km) : Math.round(km)} km`;
}

export function formatKmUpper(km: number): string {
  return `${Math.round(km)} KM`;
}

export function formatCm(cm: number): string {
  return `${cm} cm`;
}

export function formatHours(hours: number): string {
  return hours === 1 ? translate('1 ora') : translate('{n} ore', { n: formatDecimal(hours) });
}

export function formatFreeHours(minutes: number): string {
  const hours = minutes / 60;
  return hours === 1 ? translate('1 ora libera') : translate('{n} ore libere', { n: formatDecimal(hours) });
}

/** "2h 30m", "2h" or "30m" */
export function formatDuration(minutes: number): string {
  const whole = Math.max(0, Math.round(minutes));
  const hours = Math.floor(whole / 60);
  const rest = whole % 60;
  if (!hours) return `${rest}m`;
  return rest ? `${hours}h ${rest}m` : `${hours}h`;
}

/** "48 h", or "3 giorni" for whole days from 72 hours on. */
export function formatHoursOrDays(hours: number): string {
  return hours >= 72 && hours % 24 === 0 ? translate('{n} giorni', { n: hours / 24 }) : `${hours} h`;
}

/** Rounds to at most one decimal. */
export function formatDecimal(value: number): string {
  const rounded = Math.round(value * 10) / 10;
  return isItalianLocale()
    ? String(rounded).replace('.', ',')
    : numberFormat({ maximumFractionDigits: 1 }).format(rounded);
}
