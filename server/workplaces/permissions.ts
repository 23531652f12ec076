import type { StudioPermissions, StudioRole } from '../../contract/studios.ts';

const NOTHING: StudioPermissions = {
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
  ownOnly: false,
};
const DESK = { ...NOTHING, requests: true, calendar: true, banco: true, consents: true };
const HOUSE = { ...DESK, team: true, stations: true, guests: true };

/** The permissions of each role. Sent to the app with every membership. */
export const PERMISSIONS: Readonly<Record<StudioRole, StudioPermissions>> = {
  OWNER: { ...HOUSE, profile: true, settings: true, account: true },
  MANAGER: HOUSE,
  RECEPTION: DESK,
  ARTIST: { ...NOTHING, requests: true, calendar: true, banco: true, ownOnly: true },
  GUEST: { ...NOTHING, calendar: true, ownOnly: true },
};

/** The roles with this permission for the whole studio, not only for their own work. */
export const rolesWith = (permission: keyof StudioPermissions) =>
  (Object.keys(PERMISSIONS) as StudioRole[]).filter(
    (role) => PERMISSIONS[role][permission] && !PERMISSIONS[role].ownOnly,
  );
