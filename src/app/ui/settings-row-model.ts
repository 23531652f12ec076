import { weekdayLongName, weekdayShortName } from '../domain/dates/calendar-names.ts';
import { WEEKDAYS } from '../domain/dates/day-keys.ts';
import { upperCase } from '../domain/intl-formats.ts';
import { translate } from '../domain/translate.ts';
import type { SegOption } from './seg.ts';

interface RowOf<Kind extends string> {
  readonly kind: Kind;
  /** Unique within the list. */
  readonly id: string;
  readonly label: string;
}

interface Choice {
  readonly options: readonly SegOption<string>[];
  readonly value: string | null;
}

export interface SettingDay {
  /** Weekday, from "1" (Monday) to "7" (Sunday). */
  readonly id: string;
  readonly name: string;
  /** Accessible name of the day's switch. */
  readonly fullName?: string;
  readonly hours: string;
  readonly on: boolean;
  /** If set, the hours are a button with this accessible name. */
  readonly editLabel?: string;
}

export interface SettingListItem {
  readonly id: string;
  readonly what: string;
  readonly when: string;
}

export type HeadRow = RowOf<'head'>;
export type ActionRow = RowOf<'action'>;
export type DangerRow = RowOf<'danger'> & { readonly sub?: string };
export type BigRow = RowOf<'big'> & Choice & { readonly sub: string };
export type ToggleSettingRow = RowOf<'toggle'> & {
  readonly on: boolean;
  readonly sub?: string;
  readonly blocked?: boolean;
};
export type TimingRow = RowOf<'timing'> & Choice & { readonly on: boolean; readonly blocked?: boolean };
export type SelectRow = RowOf<'select'> & Choice & { readonly valueLabel?: string };
export type SegRow = RowOf<'seg'> & Choice;
/** An amount in whole euros. */
export type MoneyRow = RowOf<'money'> & {
  readonly value: number;
  readonly min?: number;
  readonly max?: number;
  readonly step?: number;
  readonly format?: (value: number) => string;
};
export type ChipsRow = RowOf<'chips'> & {
  readonly items: readonly SegOption<string>[];
  readonly sub?: string;
  readonly addLabel?: string;
};
export type RequiredRow = RowOf<'req'> & { readonly required: boolean };
export type DaysRow = RowOf<'days'> & { readonly days: readonly SettingDay[] };
export type ConnectRow = RowOf<'connect'> & {
  readonly linked: boolean;
  readonly disabled?: boolean;
  readonly status?: string;
  readonly sub?: string;
};
export type ListSettingRow = RowOf<'list'> & {
  readonly items: readonly SettingListItem[];
  /** Text to show if there are no items. */
  readonly empty: string;
  /** There is never more than one item. */
  readonly single?: boolean;
};
export type TextRow = RowOf<'text'> & { readonly value: string };
export type RangeRow = RowOf<'range'> & { readonly value: string };

export type SettingRow =
  | HeadRow
  | ActionRow
  | DangerRow
  | BigRow
  | ToggleSettingRow
  | TimingRow
  | SelectRow
  | SegRow
  | MoneyRow
  | ChipsRow
  | RequiredRow
  | DaysRow
  | ConnectRow
  | ListSettingRow
  | TextRow
  | RangeRow;

export type SettingRowKind = SettingRow['kind'];

export type SettingRowChange =
  | { readonly kind: 'action' | 'danger' | 'chip-add' | 'list-add' | 'range'; readonly id: string }
  | {
      readonly kind: 'big' | 'timing' | 'select' | 'seg' | 'chip-remove';
      readonly id: string;
      readonly value: string;
    }
  | { readonly kind: 'toggle' | 'req'; readonly id: string; readonly value: boolean }
  | { readonly kind: 'money'; readonly id: string; readonly value: number }
  | { readonly kind: 'day'; readonly id: string; readonly day: string; readonly value: boolean }
  | { readonly kind: 'day-hours'; readonly id: string; readonly day: string }
  | { readonly kind: 'connect'; readonly id: string; readonly linked: boolean }
  | { readonly kind: 'list-edit'; readonly id: string; readonly item: string };

export interface SettingRowError {
  /** Id of the row that has the error. */
  readonly id: string;
  readonly text: string;
  readonly retry: boolean;
}

/** Help texts for artists about open and closed books, by the Italian name of the state. */
export const BOOKS_STATE_HELP: Readonly<Partial<Record<string, string>>> = {
  get Aperti() {
    return translate('Chiunque può mandarti un progetto.');
  },
  get Chiusi() {
    return translate('Chi ti sceglie può scriverti lo stesso. Il profilo mostra quando riapri.');
  },
};

/**
 * Applies the user's change to a switch, a segmented control or a stepper. Other kinds of rows only change when the
 * parent passes new ones.
 */
export function touchedRow(row: SettingRow, change: SettingRowChange): SettingRow {
  if (row.id !== change.id) return row;
  switch (change.kind) {
    case 'toggle':
      return row.kind === 'toggle' || row.kind === 'timing' ? { ...row, on: change.value } : row;
    case 'big':
    case 'timing':
    case 'seg':
      return row.kind === change.kind ? { ...row, value: change.value } : row;
    case 'money':
      return row.kind === 'money' ? { ...row, value: change.value } : row;
    case 'req':
      return row.kind === 'req' ? { ...row, required: change.value } : row;
    case 'day': {
      const { day: id, value: on } = change;
      return row.kind === 'days'
        ? { ...row, days: row.days.map((day) => (day.id === id ? { ...day, on } : day)) }
        : row;
    }
    default:
      return row;
  }
}

/** The value shown on a closed select row. In capitals, unless `valueLabel` is set. */
export function selectText({ options, value, valueLabel }: SelectRow): string {
  return valueLabel ?? upperCase(options.find((option) => option.value === value)?.label ?? value ?? '');
}

export function connectStatus({ linked, status }: ConnectRow): string {
  return status ?? (linked ? translate('COLLEGATO') : translate('NON COLLEGATO'));
}

export function connectAction({ linked }: ConnectRow): string {
  return linked ? translate('Gestisci') : translate('Collega{_verbo}', { _verbo: '' });
}

/** Rows for a week whose open days all have the same hours. */
export function weekDayRows(openDays: readonly number[], from: string, to: string): SettingDay[] {
  return WEEKDAYS.map((weekday) => {
    const on = openDays.includes(weekday);
    return {
      id: String(weekday),
      name: upperCase(weekdayShortName(weekday)),
      fullName: weekdayLongName(weekday),
      hours: on ? `${from} – ${to}` : translate('Chiuso'),
      on,
    };
  });
}
