import type { StudioPermissions, StudioRole } from '../../../../contract/studios.ts';

export const NO_PERMISSIONS: StudioPermissions = {
  requests: false,
  calendar: false,
  team: false,
  stations: false,
  guests: false,
  profile: false,
  settings: false,
  account: false,
  banco: false,
  consents: false,
  ownOnly: true,
};

/**
 * Default permissions of each role. None includes `consents`, because consent forms contain health data: only
 * permissions that the server sends can allow it.
 */
const ROLE_PERMISSIONS: Readonly<Record<StudioRole, StudioPermissions>> = {
  OWNER: {
    requests: true,
    calendar: true,
    team: true,
    stations: true,
    guests: true,
    profile: true,
    settings: true,
    account: true,
    banco: true,
    consents: false,
    ownOnly: false,
  },
  MANAGER: {
    ...NO_PERMISSIONS,
    requests: true,
    calendar: true,
    team: true,
    stations: true,
    guests: true,
    banco: true,
    ownOnly: false,
  },
  RECEPTION: { ...NO_PERMISSIONS, requests: true, calendar: true, banco: true, ownOnly: false },
  ARTIST: { ...NO_PERMISSIONS, requests: true, calendar: true, banco: true },
  GUEST: { ...NO_PERMISSIONS, calendar: true },
};

/** Returns the permissions of a role, for when the server sends none. Undefined if the role is unknown. */
export function permissionsForRole(role: string | null | undefined): StudioPermissions | undefined {
  return role && Object.hasOwn(ROLE_PERMISSIONS, role) ? ROLE_PERMISSIONS[role as StudioRole] : undefined;
}
