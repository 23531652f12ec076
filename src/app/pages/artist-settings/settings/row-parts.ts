/** What the rows of all groups are made of. */
import type { CalendarLink } from '../../../../../contract/calendar.ts';
import type { ArtistSettings } from '../../../../../contract/settings.ts';
import { dateKeyToInstant, DEFAULT_TIME_ZONE, type DateKey, type Instant } from '../../../domain/day-keys.ts';
import type { LocaleCode } from '../../../domain/locales.ts';
import { translate } from '../../../domain/translate.ts';
import type { SegOption } from '../../../ui/seg.ts';
import type { SelectRow } from '../../../ui/settings-row-model.ts';

/** What rows are drawn from, and what a touch of one is read with. */
export interface SettingsRowContext {
  readonly s: ArtistSettings;
  readonly googleLinked: boolean;
  /** Null until it has been read. */
  readonly link: CalendarLink | null;
  readonly tz?: string;
  readonly now?: Instant;
  /** The language that is shown. */
  readonly locale?: LocaleCode;
}

/** Stands for null among the values of a select row. */
export const NONE = 'none';

export const option = (value: string | number, label = String(value)): SegOption<string> => ({
  value: String(value),
  label,
});

export const hoursOption = (n: number) => option(n, translate('{n} ore', { n }));

/** A switch for what follows from a payment: none reaches us before the artist's account is linked. */
export const onPayment = (
  { connected }: ArtistSettings['payments'],
  row: { readonly on: boolean; readonly sub?: string },
) =>
  connected ? row : { on: false, sub: translate('Senza account collegato le segni a mano'), blocked: true };

/** A choice of one value. One that was set elsewhere shows in words of its own. */
export function selectRow(
  id: string,
  label: string,
  options: readonly SegOption<string>[],
  stored: string | number | null,
  othersLabel: (stored: string | number) => string = String,
): SelectRow {
  const value = String(stored ?? NONE);
  const isOffered = options.some((each) => each.value === value);
  const valueLabel = isOffered || stored === null ? undefined : othersLabel(stored);
  return { kind: 'select', id, label, options, value, ...(valueLabel && { valueLabel }) };
}

/** The middle of the day, which lies on that day in the zones around it too. */
export function noonOf(day: DateKey, tz = DEFAULT_TIME_ZONE): Date {
  return dateKeyToInstant(tz, day, 720);
}
