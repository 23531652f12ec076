/** Ways for an artist to share their income with the studio. */
import type { WorkSplit, WorkSplitKind } from '../../../../contract/studio-team.ts';
import { formatPercent } from '../intl-formats.ts';
import { formatMoney } from '../money.ts';
import { msg } from '../translate.ts';

interface SplitKindDef {
  readonly label: string;
  /** Percentages, or amounts in whole euros. */
  readonly steps: readonly number[];
  /** Default until the user chooses a value. */
  readonly usual: number;
  readonly unit: string;
  readonly note: string;
}

export const WORK_SPLIT_KINDS: Readonly<Record<WorkSplitKind, SplitKindDef>> = {
  PERCENT: {
    label: msg('Percentuale'),
    steps: [30, 40, 50, 60],
    usual: 50,
    unit: msg('allo studio, il resto all’artista'),
    note: msg('Si applica al prezzo della seduta, materiali compresi.'),
  },
  CHAIR_RENT: {
    label: msg('Affitto poltrona'),
    steps: [120, 160, 200, 250],
    usual: 160,
    unit: msg('a settimana, incassi all’artista'),
    note: msg('Quota fissa indipendente da quanto lavora.'),
  },
  FLAT_PER_SESSION: {
    label: msg('Fisso a seduta'),
    steps: [20, 30, 40, 60],
    usual: 30,
    unit: msg('a seduta, allo studio'),
    note: msg('Indipendente dal prezzo: utile per chi fa sedute lunghe.'),
  },
};

export interface SplitForm {
  readonly kind: WorkSplitKind;
  readonly value: number | null;
}

export function shownSplitValue({ kind, value }: SplitForm): number {
  const { steps, usual } = WORK_SPLIT_KINDS[kind];
  return value !== null && steps.includes(value) ? value : usual;
}

export function splitValueLabel(kind: WorkSplitKind, value: number): string {
  return kind === 'PERCENT' ? formatPercent(value) : formatMoney(value * 100);
}

export function splitBody(form: SplitForm): WorkSplit {
  return { splitKind: form.kind, splitValue: shownSplitValue(form) };
}
