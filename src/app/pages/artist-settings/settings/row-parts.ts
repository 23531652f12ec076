/** Building blocks for the rows of all settings groups. */
import type { CalendarLink } from '../../../../../contract/calendar.ts';
import type { ArtistSettings } from '../../../../../contract/settings.ts';
import type { Instant } from '../../../domain/dates/day-keys.ts';
import type { LocaleCode } from '../../../domain/locales.ts';
import { translate } from '../../../domain/translate.ts';
import type { SegOption } from '../../../ui/seg.ts';
import type { ListSettingRow, SettingRow, SettingRowChange } from '../../../ui/settings-row-model.ts';
import { sheetIntent, type SettingsIntent, type SettingsSheetKind } from './intents.ts';

export interface SettingsRowContext {
  readonly s: ArtistSettings;
  /** Null until the link to Google Calendar has loaded. */
  readonly link: CalendarLink | null;
  readonly tz?: string;
  readonly now?: Instant;
  /** The current language of the app. Takes precedence over the one stored in the account. */
  readonly locale?: LocaleCode;
}

/** Kinds of change that each kind of row can emit. */
interface Touches {
  readonly action: 'action';
  readonly danger: 'danger';
  readonly big: 'big';
  readonly toggle: 'toggle';
  readonly timing: 'toggle' | 'timing';
  readonly select: 'select';
  readonly seg: 'seg';
  readonly money: 'money';
  readonly chips: 'chip-add' | 'chip-remove';
  readonly req: 'req';
  readonly days: 'day' | 'day-hours';
  readonly connect: 'connect';
  readonly list: 'list-add' | 'list-edit';
  readonly range: 'range';
}

type Touchable<Kind extends keyof Touches> = Extract<SettingRow, { kind: Kind }> & {
  /** Returns the intent for a change of this row, or null if nothing changes. */
  readonly asks: (touch: SettingRowChange & { kind: Touches[Kind] }) => SettingsIntent | null;
};

/** A settings row: what it shows, and what a change of it does. */
export type SettingsRow =
  | { [Kind in keyof Touches]: Touchable<Kind> }[keyof Touches]
  | Extract<SettingRow, { kind: 'head' | 'text' }>;

/** Option that stands for null in a select row. */
export const NONE = 'none';

export const numberOrNull = (value: string) => (value === NONE ? null : Number(value));

export const option = (value: string | number, label = String(value)): SegOption<string> => ({
  value: String(value),
  label,
});

export const hoursOption = (n: number) => option(n, translate('{n} ore', { n }));

/**
 * Returns a switch that depends on online payments. It is off and blocked until the artist has linked a
 * payment account.
 */
export const onPayment = (
  { connected }: ArtistSettings['payments'],
  row: { readonly on: boolean; readonly sub?: string },
) =>
  connected ? row : { on: false, sub: translate('Senza account collegato le segni a mano'), blocked: true };

/**
 * Returns a row for choosing one value. `othersLabel` returns the label of a stored value that isn't among
 * the options.
 */
export function selectRow(
  id: string,
  label: string,
  options: readonly SegOption<string>[],
  stored: string | number | null,
  choose: (value: string) => SettingsIntent | null,
  othersLabel: (stored: string | number) => string = String,
): Touchable<'select'> {
  const value = String(stored ?? NONE);
  const isOffered = options.some((each) => each.value === value);
  const valueLabel = isOffered || stored === null ? undefined : othersLabel(stored);
  return {
    kind: 'select',
    id,
    label,
    options,
    value,
    ...(valueLabel && { valueLabel }),
    asks: (touch) => choose(touch.value),
  };
}

/** Returns a row with a list whose entries are added and edited in a sheet. */
export function listRow(sheet: SettingsSheetKind, row: Omit<ListSettingRow, 'kind'>): Touchable<'list'> {
  return {
    kind: 'list',
    ...row,
    asks: (touch) => sheetIntent(sheet, row.id, touch.kind === 'list-edit' ? touch.item : undefined),
  };
}
