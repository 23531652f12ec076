import type { ClientNotificationKind } from '../../../contract/account.ts';
import type { StudioNotificationKind } from '../../../contract/studios.ts';

/** Notifications that a studio can turn on and off for its members. */
export const STUDIO_NOTIFICATION_KINDS: readonly StudioNotificationKind[] = [
  'NEW_REQUEST',
  'REQUEST_UNASSIGNED_24H',
  'CALENDAR_CONFLICT',
  'STATION_CONFLICT',
  'GUEST_ARRIVING',
  'ARTIST_ASSIGNED',
];

export const CLIENT_NOTIFICATION_KINDS: readonly ClientNotificationKind[] = [
  'PROPOSAL_RECEIVED',
  'INFO_REQUESTED',
  'NEW_MESSAGE',
  'APPOINTMENT_REMINDER',
  'ALERT_MATCH',
  'NEWS',
];
