import type { WorkKind } from '../../../contract/studio-team.ts';
import type { StudioPreferences, StudioRole } from '../../../contract/studios.ts';
import { msg } from './translate.ts';

export const ROLE_LABELS: Readonly<Record<StudioRole, string>> = {
  OWNER: msg('Owner'),
  MANAGER: msg('Manager'),
  RECEPTION: msg('Reception'),
  ARTIST: msg('Artist'),
  GUEST: msg('Guest'),
};

/** The kinds of work that a studio's guest takes. */
export const WORK_KINDS: readonly WorkKind[] = ['CUSTOM', 'FLASH', 'WALK_IN'];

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

/** Why a request left the studio's desk, as it is stored. */
export const ARCHIVE_REASONS = {
  byStudio: msg('Archiviata dallo studio.'),
  tattooed: msg('Tatuata.'),
} as const;
