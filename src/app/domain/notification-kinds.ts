/** The notifications to its members that a studio can switch. */
export type StudioNotificationKind = (typeof STUDIO_NOTIFICATION_KINDS)[number];

export const STUDIO_NOTIFICATION_KINDS = [
  'NEW_REQUEST',
  'REQUEST_UNASSIGNED_24H',
  'CALENDAR_CONFLICT',
  'STATION_CONFLICT',
  'GUEST_ARRIVING',
  'ARTIST_ASSIGNED',
] as const;

export type ClientNotificationKind = (typeof CLIENT_NOTIFICATION_KINDS)[number];

export const CLIENT_NOTIFICATION_KINDS = [
  'PROPOSAL_RECEIVED',
  'INFO_REQUESTED',
  'NEW_MESSAGE',
  'APPOINTMENT_REMINDER',
  'ALERT_MATCH',
  'NEWS',
] as const;
