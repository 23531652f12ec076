import { Type, type Static } from 'typebox';
import { ARTIST_NAME_MAX, MAX_NAME_LENGTH, MAX_PASSWORD_LENGTH, MIN_NAME_LENGTH } from './limits.ts';
import { Body, Nullable, OneOf, Patch, ShownLists, SomeOf, Text } from './schema.ts';
import { Instant, LocaleCode } from './shared.ts';

/** Number of notification kinds that are switched on, and the total number of kinds. */
export const NotificationCounts = Type.Object({ on: Type.Integer(), total: Type.Integer() });
export type NotificationCounts = Static<typeof NotificationCounts>;

export const Account = Type.Object({
  name: Nullable(Type.String()),
  email: Type.String(),
  /** New email address that is awaiting confirmation. */
  pendingEmail: Nullable(Type.String()),
  hasPassword: Type.Boolean(),
  activeSessions: Type.Integer(),
  locale: Nullable(LocaleCode),
  notifications: NotificationCounts,
});
export type Account = Static<typeof Account>;

export const AccountPatch = Patch({ name: Text(MIN_NAME_LENGTH, MAX_NAME_LENGTH), locale: LocaleCode });
export type AccountPatch = Static<typeof AccountPatch>;

/** `password` is required if the account has one. */
export const ChangeEmailBody = Body({ newEmail: Type.String(), password: Type.Optional(Type.String()) });
export type ChangeEmailBody = Static<typeof ChangeEmailBody>;

export const PendingEmail = Type.Object({ pendingEmail: Type.String() });
export type PendingEmail = Static<typeof PendingEmail>;

/** Whether a link to verify the account's email address has been mailed and is still valid. */
export const AddressProof = Type.Object({ waits: Type.Boolean() });
export type AddressProof = Static<typeof AddressProof>;

/** `currentPassword` is required if the account has one. */
export const ChangePasswordBody = Body({
  newPassword: Type.String({ maxLength: MAX_PASSWORD_LENGTH }),
  currentPassword: Type.Optional(Type.String()),
});
export type ChangePasswordBody = Static<typeof ChangePasswordBody>;

export const RevokedSessions = Type.Object({ revokedSessions: Type.Integer() });
export type RevokedSessions = Static<typeof RevokedSessions>;

export const DeviceSession = Type.Object({
  id: Type.String(),
  current: Type.Boolean(),
  userAgent: Nullable(Type.String()),
  createdAt: Instant,
  lastUsedAt: Nullable(Instant),
  /** "93.41.•.•" */
  ipMasked: Nullable(Type.String()),
});
export type DeviceSession = Static<typeof DeviceSession>;

export const ClientNotificationKind = OneOf(
  'PROPOSAL_RECEIVED',
  'INFO_REQUESTED',
  'NEW_MESSAGE',
  'APPOINTMENT_REMINDER',
  'ALERT_MATCH',
  'NEWS',
);
export type ClientNotificationKind = Static<typeof ClientNotificationKind>;

export const NotificationSettings = Type.Object({
  items: Type.Array(Type.Object({ key: ClientNotificationKind, on: Type.Boolean() })),
  on: Type.Integer(),
  total: Type.Integer(),
});
export type NotificationSettings = Static<typeof NotificationSettings>;

export const NotificationSettingsBody = Body({
  off: SomeOf(ClientNotificationKind),
  from: Type.Optional(ShownLists('off')),
});
export type NotificationSettingsBody = Static<typeof NotificationSettingsBody>;

/** `confirm` must be the word ELIMINA. `password` is required if the account has one. */
export const DeleteAccountBody = Body({
  confirm: Type.Optional(Type.String()),
  password: Type.Optional(Type.String()),
});
export type DeleteAccountBody = Static<typeof DeleteAccountBody>;

export const ArtistProfileBody = Body({ displayName: Type.Optional(Text(1, ARTIST_NAME_MAX)) });
export type ArtistProfileBody = Static<typeof ArtistProfileBody>;
