import type { StudioRequestCounts, StudioRequestState } from '../../../../../contract/studio-requests.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';

export interface StudioRequestTab {
  readonly state: StudioRequestState;
  readonly label: string;
  /** Value for the URL. */
  readonly slug: string;
  /** Label of the button on a card. */
  readonly cta: string;
}

export const STUDIO_REQUEST_TABS: readonly StudioRequestTab[] = [
  { state: 'UNASSIGNED', label: msg('Da assegnare'), slug: 'da-assegnare', cta: msg('Assegna') },
  { state: 'ASSIGNED', label: msg('Assegnate'), slug: 'assegnate', cta: msg('Cambia artista') },
  { state: 'ARCHIVED', label: msg('Chiuse'), slug: 'chiuse', cta: msg('Riapri') },
];

export const EMPTY_STUDIO_TAB_TEXTS: Readonly<Record<StudioRequestState, string>> = {
  UNASSIGNED: msg(
    'Nessuna richiesta da assegnare. Quando un cliente scrive allo studio senza scegliere un artista, arriva qui.',
  ),
  ASSIGNED: msg('Nessuna richiesta assegnata per ora.'),
  ARCHIVED: msg('Nessuna richiesta chiusa.'),
};

/** Leaves out unassigned requests for members who only see their own. */
export function visibleStudioTabs(ownOnly: boolean): readonly StudioRequestTab[] {
  return STUDIO_REQUEST_TABS.filter(({ state }) => !ownOnly || state !== 'UNASSIGNED');
}

export function studioTabFromSlug(slug: string | null | undefined, ownOnly: boolean): StudioRequestTab {
  const tabs = visibleStudioTabs(ownOnly);
  return tabs.find((tab) => tab.slug === slug) ?? tabs[0];
}

export function studioTabOfState(state: StudioRequestState): StudioRequestTab {
  return STUDIO_REQUEST_TABS.find((tab) => tab.state === state) ?? STUDIO_REQUEST_TABS[0];
}

export function studioTabChipText(label: string, count?: number | null): string {
  return joinParts(translate(label), count ? String(count) : null);
}

export function shiftStudioCounts(
  counts: StudioRequestCounts,
  from: StudioRequestState,
  to: StudioRequestState,
): StudioRequestCounts {
  if (from === to) return counts;
  return { ...counts, [from]: Math.max(0, counts[from] - 1), [to]: counts[to] + 1 };
}
