import type { BudgetBand as BudgetBandId, TimeWindow } from '../../../../contract/shared.ts';
import { msg } from '../translate.ts';

export interface BudgetBand {
  readonly id: BudgetBandId;
  readonly label: string;
  /** `minCents` and `maxCents` are null if the band has no limit on that side. */
  readonly minCents: number | null;
  readonly maxCents: number | null;
}

export const BUDGET_BANDS: readonly BudgetBand[] = [
  { id: 'UPTO_300', label: msg('Fino a 300 €'), minCents: null, maxCents: 30_000 },
  { id: 'B300_600', label: msg('300 – 600 €'), minCents: 30_000, maxCents: 60_000 },
  { id: 'B600_1200', label: msg('600 – 1200 €'), minCents: 60_000, maxCents: 120_000 },
  { id: 'OVER_1200', label: msg('Oltre 1200 €'), minCents: 120_000, maxCents: null },
  { id: 'UNKNOWN', label: msg('Non lo so ancora'), minCents: null, maxCents: null },
];

export interface Timing {
  readonly id: TimeWindow;
  readonly label: string;
  /** How many days ahead to look for free dates. */
  readonly days: number;
}

/** Time windows that clients can choose. */
export const TIMINGS: readonly Timing[] = [
  { id: 'ASAP', label: msg('Appena possibile'), days: 45 },
  { id: 'WITHIN_1_MONTH', label: msg('Entro 1 mese'), days: 31 },
  { id: 'WITHIN_3_MONTHS', label: msg('Entro 3 mesi'), days: 92 },
  { id: 'FLEXIBLE', label: msg('Nessuna fretta'), days: 730 },
];

/** Returns null for a stored window that clients can no longer choose. */
export function offeredWindow(window: TimeWindow | null): TimeWindow | null {
  return TIMINGS.some(({ id }) => id === window) ? window : null;
}

export interface TimingDetail {
  readonly label: string;
  readonly note: string;
  readonly days: number;
}

/** All time windows that a brief can contain, including one that clients can no longer choose. */
export const TIMING_DETAILS: Readonly<Record<TimeWindow, TimingDetail>> = {
  ASAP: { label: msg('Il prima possibile'), note: msg("anche liste d'attesa"), days: 45 },
  WITHIN_1_MONTH: { label: msg('Entro 1 mese'), note: msg('a breve'), days: 31 },
  WITHIN_3_MONTHS: { label: msg('Entro 3 mesi'), note: msg('consigliato'), days: 92 },
  WITHIN_6_MONTHS: { label: msg('Entro 6 mesi'), note: msg('più artisti disponibili'), days: 183 },
  FLEXIBLE: { label: msg('Sono flessibile'), note: msg('nessun vincolo'), days: 730 },
};

/**
 * Returns the option shown in the brief, or the entry in `TIMING_DETAILS` if clients can no longer choose this window.
 */
export function timingOf(window: TimeWindow): Timing | TimingDetail {
  return TIMINGS.find(({ id }) => id === window) ?? TIMING_DETAILS[window];
}

export interface RadiusOption {
  readonly id: 'CITY' | 'KM50' | 'KM150' | 'ITALY';
  readonly label: string;
  readonly km: 0 | 50 | 150 | 1200;
}

/** From this radius on, distance doesn't matter. */
export const ANYWHERE_KM = 1200;

export const RADIUS_OPTIONS: readonly RadiusOption[] = [
  { id: 'CITY', label: msg('Solo la mia città'), km: 0 },
  { id: 'KM50', label: msg('Fino a 50 km'), km: 50 },
  { id: 'KM150', label: msg('Fino a 150 km'), km: 150 },
  { id: 'ITALY', label: msg('Ovunque in Italia'), km: ANYWHERE_KM },
];

export interface WeekdayOption {
  /** 1 (Monday) to 7 (Sunday) */
  readonly day: number;
  readonly label: string;
}

export const WEEKDAY_OPTIONS: readonly WeekdayOption[] = [
  { day: 1, label: msg('Lun') },
  { day: 2, label: msg('Mar') },
  { day: 3, label: msg('Mer') },
  { day: 4, label: msg('Gio') },
  { day: 5, label: msg('Ven') },
  { day: 6, label: msg('Sab') },
  { day: 7, label: msg('Dom') },
];
