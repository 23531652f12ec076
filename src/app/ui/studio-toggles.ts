import type { StudioPreferences } from '../../../contract/studios.ts';
import { DEFAULT_STUDIO_PREFERENCES } from '../domain/studios/studio-options.ts';
import { msg, translate } from '../domain/translate.ts';
import type { ToggleItem } from './toggle-list-card.ts';

export type StudioSettingKey = keyof StudioPreferences;

/** The switches for a studio's preferences, in display order. */
export const STUDIO_SETTING_TOGGLES: readonly { readonly key: StudioSettingKey; readonly label: string }[] = [
  { key: 'acceptsStudioRequests', label: msg('Richieste generiche') },
  { key: 'autoSuggestArtist', label: msg('Suggerisci l’artista') },
  { key: 'sharedCalendar', label: msg('Calendario condiviso') },
  { key: 'stationsEnabled', label: msg('Postazioni') },
  { key: 'guestManagement', label: msg('Guest') },
  { key: 'preventConflicts', label: msg('Blocca i conflitti') },
  { key: 'allowDirectArtistRequests', label: msg('Richieste dirette') },
];

type StoredPreferences = Readonly<Partial<Record<StudioSettingKey, boolean | null>>>;

export function studioSettingToggles(
  preferences?: StoredPreferences | null,
  { blocked = false }: { readonly blocked?: boolean } = {},
): ToggleItem[] {
  return STUDIO_SETTING_TOGGLES.map(({ key, label }) => ({
    id: key,
    label: translate(label),
    on: preferences?.[key] ?? DEFAULT_STUDIO_PREFERENCES[key],
    blocked,
  }));
}

export function isStudioSettingKey(key: string): key is StudioSettingKey {
  return STUDIO_SETTING_TOGGLES.some((toggle) => toggle.key === key);
}

/** Returns the change to send for a switch, or null if the key isn't a studio preference. */
export function studioSettingPatch(key: string, value: boolean): Partial<StudioPreferences> | null {
  return isStudioSettingKey(key) ? { [key]: value } : null;
}
