/** Actions that an artist can run on several requests at once, and their texts. */
import type { ArtistRequest, RequestTab } from '../../../../contract/requests.ts';
import { msg, translate } from '../../domain/translate.ts';

export type BulkAction = 'decline' | 'reopen' | 'archive' | 'delete';

interface BulkActionTexts {
  readonly label: string;
  readonly one: string;
  readonly many: string;
  /** The tab that the requests move to. Null if they leave the list. */
  readonly target: RequestTab | null;
}

const BULK_ACTIONS: Readonly<Record<BulkAction, BulkActionTexts>> = {
  decline: {
    label: msg('Declina'),
    one: msg('Richiesta declinata'),
    many: msg('{n} richieste declinate'),
    target: 'declinate',
  },
  reopen: {
    label: msg('Riapri'),
    one: msg('Richiesta riaperta'),
    many: msg('{n} richieste riaperte'),
    target: 'nuove',
  },
  archive: {
    label: msg('Togli dalla lista'),
    one: msg('Tolta dalla lista'),
    many: msg('{n} richieste tolte dalla lista'),
    target: null,
  },
  delete: {
    label: msg('Elimina per sempre'),
    one: msg('Richiesta eliminata'),
    many: msg('{n} richieste eliminate'),
    target: null,
  },
};

/** Actions for the requests of a tab, the main one first. */
export function bulkActionsForTab(tab: RequestTab): BulkAction[] {
  switch (tab) {
    case 'nuove':
    case 'in-corso':
      return ['decline'];
    case 'declinate':
      return ['reopen', 'archive', 'delete'];
    default:
      return ['archive'];
  }
}

export function primaryBulkAction(tab: RequestTab): BulkAction {
  return bulkActionsForTab(tab)[0];
}

export function bulkActionLabel(action: BulkAction): string {
  return translate(BULK_ACTIONS[action].label);
}

export function bulkResultLabel(action: BulkAction, n: number): string {
  const { one, many } = BULK_ACTIONS[action];
  return n === 1 ? translate(one) : translate(many, { n });
}

export function bulkActionTargetTab(action: BulkAction): RequestTab | null {
  return BULK_ACTIONS[action].target;
}

/** Only requests that the artist or the client has closed can be deleted permanently. */
export function allDeclined(requests: readonly ArtistRequest[], ids: readonly string[]): boolean {
  const declined = new Set(requests.filter(({ state }) => state === 'DECLINED').map(({ id }) => id));
  return ids.length > 0 && ids.every((id) => declined.has(id));
}

/**
 * Maximum number of requests to decline at once. Each client gets an email, and the number of emails per
 * artist and hour is limited.
 */
const DECLINED_AT_ONCE = 250;

/** The requests for which the action can succeed. */
export function possibleFor(
  action: BulkAction,
  requests: readonly ArtistRequest[],
  ids: readonly string[],
): string[] {
  const isOut = ({ state, decline }: ArtistRequest) =>
    (action === 'reopen' && (decline?.byClient || decline?.returned)) ||
    // The appointment has to be cancelled first.
    (action === 'decline' && state === 'ACCEPTED');
  const out = new Set(requests.filter(isOut).map(({ id }) => id));
  const possible = ids.filter((id) => !out.has(id));
  return action === 'decline' ? possible.slice(0, DECLINED_AT_ONCE) : possible;
}

export function without(ids: readonly string[], left: readonly string[]): string[] {
  const stay = new Set(left);
  return ids.filter((id) => !stay.has(id));
}

export function toggleId(ids: readonly string[], id: string): string[] {
  return ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id];
}

export function selectAllOrNone(selected: readonly string[], all: readonly string[]): string[] {
  return isAllSelected(selected, all) ? [] : [...all];
}

export function selectAllLabel(selected: readonly string[], all: readonly string[]): string {
  return isAllSelected(selected, all) ? translate('Deseleziona tutte') : translate('Seleziona tutte');
}

function isAllSelected(selected: readonly string[], all: readonly string[]): boolean {
  const chosen = new Set(selected);
  return all.length > 0 && all.every((id) => chosen.has(id));
}

export function selectionCountLabel(n: number): string {
  return n === 1 ? translate('1 selezionata') : translate('{n} selezionate', { n });
}

export function deleteConfirmLabel(n: number): string {
  return n === 1 ? translate('Sì, eliminala') : translate('Sì, eliminale');
}

export function deleteWarningText(n: number): string {
  return n === 1
    ? translate('Sparisce dal tuo elenco e non si recupera. Il cliente vede comunque com’è finita.')
    : translate('Spariscono dal tuo elenco e non si recuperano. I clienti vedono comunque com’è finita.');
}
