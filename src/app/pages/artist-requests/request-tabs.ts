/** The four tabs of the artist's request list, one for each stage of a request. */
import type { RequestCounts, RequestTab } from '../../../../contract/requests.ts';
import { DOT_SEPARATOR } from '../../domain/short-texts.ts';
import { msg, translate } from '../../domain/translate.ts';

export interface RequestTabRow {
  readonly id: RequestTab;
  readonly label: string;
}

export const REQUEST_TABS: readonly RequestTabRow[] = [
  { id: 'nuove', label: msg('Nuove') },
  { id: 'in-corso', label: msg('In corso') },
  { id: 'prenotate', label: msg('Prenotate') },
  { id: 'declinate', label: msg('Declinate') },
];

export const EMPTY_TAB_TEXTS: Readonly<Record<RequestTab, string>> = {
  nuove: msg(
    'Nessuna richiesta nuova. Quando un cliente ti sceglie la trovi qui, la più compatibile in cima.',
  ),
  'in-corso': msg(
    'Niente in corso. Qui finiscono le richieste a cui hai mandato una proposta o chiesto un dettaglio.',
  ),
  prenotate: msg(
    'Nessuna prenotazione. Quando un cliente sceglie una delle tue date, la richiesta passa qui.',
  ),
  declinate: msg('Nessuna richiesta declinata. Se ne declini una, resta qui e puoi riaprirla.'),
};

const COUNT_FIELDS: Readonly<Record<RequestTab, keyof RequestCounts>> = {
  nuove: 'nuove',
  'in-corso': 'inCorso',
  prenotate: 'prenotate',
  declinate: 'declinate',
};

export function isRequestTab(text: unknown): text is RequestTab {
  return REQUEST_TABS.some(({ id }) => id === text);
}

export function tabCount(counts: RequestCounts | null, tab: RequestTab): number {
  return counts?.[COUNT_FIELDS[tab]] ?? 0;
}

/** "Nuove · 3" */
export function tabChipLabel(label: string, count: number): string {
  return count > 0 ? translate(label) + DOT_SEPARATOR + count : translate(label);
}

/**
 * Returns the counts after `n` requests have moved from one tab to another. If `to` is null, they have left the
 * list.
 */
export function shiftTabCounts(
  counts: RequestCounts,
  from: RequestTab | null,
  to: RequestTab | null,
  n = 1,
): RequestCounts {
  const shifted = { ...counts };
  if (from) shifted[COUNT_FIELDS[from]] = Math.max(0, tabCount(counts, from) - n);
  if (to) shifted[COUNT_FIELDS[to]] += n;
  return shifted;
}
