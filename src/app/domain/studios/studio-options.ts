import type { WorkKind } from '../../../../contract/studio-team.ts';
import type { StudioPreferences, StudioRole } from '../../../../contract/studios.ts';
import { msg } from '../translate.ts';

export const ROLE_LABELS: Readonly<Record<StudioRole, string>> = {
  OWNER: msg('Owner'),
  MANAGER: msg('Manager'),
  RECEPTION: msg('Reception'),
  ARTIST: msg('Artist'),
  GUEST: msg('Guest'),
};

/** Kinds of work that a studio's guest can take. */
export const WORK_KINDS: readonly WorkKind[] = ['CUSTOM', 'FLASH', 'WALK_IN'];

/** Defaults for preferences that a studio has never changed. */
export const DEFAULT_STUDIO_PREFERENCES: StudioPreferences = {
  acceptsStudioRequests: true,
  autoSuggestArtist: true,
  sharedCalendar: true,
  stationsEnabled: false,
  guestManagement: true,
  preventConflicts: true,
  allowDirectArtistRequests: true,
};

/** Stored reasons why a request left the studio's desk. */
export const ARCHIVE_REASONS = {
  byStudio: msg('Archiviata dallo studio.'),
  tattooed: msg('Tatuata.'),
  withdrawn: msg('Il cliente ha ritirato la richiesta.'),
} as const;
