import type { Studio } from '../../../../contract/studios.ts';
import { permissionsForRole } from '../../core/session/studio-permissions.ts';
import { DEFAULT_STUDIO_PREFERENCES } from '../../domain/studios/studio-options.ts';

/** A small studio in Milan for tests, as its owner or a member with another role sees it. */
export function fakeStudio({ role = 'OWNER', ...changes }: Partial<Studio> = {}): Studio {
  const permissions = permissionsForRole(role);
  if (!permissions) throw new Error(`There is no role ${role}.`);
  return {
    id: 's1',
    slug: 'ago-nero',
    name: 'Ago Nero',
    city: 'Milano',
    address: null,
    bio: null,
    published: true,
    coverUrl: null,
    logoUrl: null,
    publicEmail: null,
    phone: null,
    instagram: null,
    website: null,
    photoCount: 0,
    openingDays: [],
    contactsCount: 0,
    timezone: 'Europe/Rome',
    role,
    permissions,
    memberId: 'm1',
    preferences: DEFAULT_STUDIO_PREFERENCES,
    notificationsOff: [],
    counts: {
      artists: 1,
      managers: 0,
      guests: 0,
      reception: 0,
      stations: 0,
      guestsInProgress: 0,
      guestsUpcoming: 0,
      consentsToSend: 0,
      consentsToPrint: 0,
      consentsToSign: 0,
    },
    ...changes,
  };
}
