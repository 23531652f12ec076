import { msg } from './translate.ts';

export type StudioRole = 'OWNER' | 'MANAGER' | 'RECEPTION' | 'ARTIST' | 'GUEST';

export const ROLE_LABELS: Readonly<Record<StudioRole, string>> = {
  OWNER: msg('Owner'),
  MANAGER: msg('Manager'),
  RECEPTION: msg('Reception'),
  ARTIST: msg('Artist'),
  GUEST: msg('Guest'),
};

/** The kinds of work that a studio's guest takes. */
export type WorkKind = 'CUSTOM' | 'FLASH' | 'WALK_IN';

export const WORK_KINDS: readonly WorkKind[] = ['CUSTOM', 'FLASH', 'WALK_IN'];

export interface StudioPreferences {
  readonly acceptsStudioRequests: boolean;
  readonly autoSuggestArtist: boolean;
  readonly sharedCalendar: boolean;
  readonly stationsEnabled: boolean;
  readonly guestManagement: boolean;
  readonly preventConflicts: boolean;
  readonly allowDirectArtistRequests: boolean;
}

/** What holds for a switch that a studio never touched. */
export const DEFAULT_STUDIO_PREFERENCES: StudioPreferences = {
  acceptsStudioRequests: true,
  autoSuggestArtist: true,
  sharedCalendar: true,
  stationsEnabled: false,
  guestManagement: true,
  preventConflicts: true,
  allowDirectArtistRequests: true,
};
