import type { StudioPermissions, StudioRole } from '../../../contract/studios.ts';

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

/** Consent forms hold health data: no role alone opens them, only the server's own record does. */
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

/** What a member may do when the server sent no record of its own; none for a role that isn't known. */
export function permissionsForRole(role: string | null | undefined): StudioPermissions | undefined {
  return role && Object.hasOwn(ROLE_PERMISSIONS, role) ? ROLE_PERMISSIONS[role as StudioRole] : undefined;
}
