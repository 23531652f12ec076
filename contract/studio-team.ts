import { Type, type Static } from 'typebox';
import {
  GUEST_LIMITS,
  MAX_EMAIL_LENGTH,
  MAX_NAME_LENGTH,
  MIN_NAME_LENGTH,
  STATION_LIMITS,
} from './limits.ts';
import { Body, Nullable, OneOf, Patch, ShownLists, SomeOf, Text } from './schema.ts';
import { BooksStatus, DateKey, HoursRule, Instant, Named, Uuid } from './shared.ts';
import { StudioRole } from './studios.ts';

// Team

export const TeamMember = Type.Object({
  id: Type.String(),
  name: Type.String(),
  role: StudioRole,
  status: OneOf('INVITED', 'ACTIVE'),
  /** The invitation has expired. The person needs a new one to join. */
  inviteExpired: Type.Boolean(),
  email: Nullable(Type.String()),
  title: Nullable(Type.String()),
  styles: Type.Array(Named),
  city: Nullable(Type.String()),
  photoUrl: Nullable(Type.String()),
  avatarUrl: Nullable(Type.String()),
  /** `artistSlug` is null without a published artist page, and `booksStatus` without any artist page. */
  artistSlug: Nullable(Type.String()),
  booksStatus: Nullable(BooksStatus),
});
export type TeamMember = Static<typeof TeamMember>;

export const WorkSplitKind = OneOf('PERCENT', 'CHAIR_RENT', 'FLAT_PER_SESSION');
export type WorkSplitKind = Static<typeof WorkSplitKind>;

export const TeamMemberDetail = Type.Object({
  ...TeamMember.properties,
  /** For `PERCENT`, the studio's share in per cent; otherwise whole euros. */
  split: Nullable(Type.Object({ kind: WorkSplitKind, value: Type.Integer() })),
  isSelf: Type.Boolean(),
  lastOwner: Type.Boolean(),
  /** There are no other members, so leaving closes the studio. */
  isAlone: Type.Optional(Type.Boolean()),
  defaultStation: Nullable(Type.Object({ name: Type.String() })),
  hours: Type.Array(HoursRule),
  assignedRequests: Nullable(Type.Integer()),
  upcomingBookings: Nullable(Type.Integer()),
  /** A guest's stay. */
  guest: Nullable(Type.Object({ startsAt: Instant, endsAt: Instant })),
  /** New role that the member hasn't accepted yet. */
  askedRole: Type.Optional(Nullable(StudioRole)),
});
export type TeamMemberDetail = Static<typeof TeamMemberDetail>;

export const MemberParams = Type.Object({ studioId: Uuid, memberId: Uuid });
export type MemberParams = Static<typeof MemberParams>;

/** `closes` confirms that the studio closes when its last member leaves. */
export const RemoveMemberQuery = Type.Object({ closes: Type.Optional(Type.Boolean()) });
export type RemoveMemberQuery = Static<typeof RemoveMemberQuery>;

/** An invalid email address has an error code of its own, so the schema accepts it. */
export const InviteBody = Body({
  name: Text(MIN_NAME_LENGTH, MAX_NAME_LENGTH),
  email: Type.String({ maxLength: MAX_EMAIL_LENGTH }),
  role: OneOf('MANAGER', 'RECEPTION', 'ARTIST', 'GUEST'),
});
export type InviteBody = Static<typeof InviteBody>;

export const WorkSplit = Type.Object({ splitKind: WorkSplitKind, splitValue: Type.Integer({ minimum: 0 }) });
export type WorkSplit = Static<typeof WorkSplit>;

/** Either the role, or both fields of the split. */
export const MemberPatch = Patch({ role: StudioRole, ...WorkSplit.properties });
export type MemberPatch = Static<typeof MemberPatch>;

// Stations

/** `state`, `occupants` and `nextFreeDate` refer to the requested day. */
export const Station = Type.Object({
  id: Type.String(),
  name: Type.String(),
  label: Nullable(Type.String()),
  position: Type.Integer(),
  active: Type.Boolean(),
  state: OneOf('FREE', 'BUSY', 'BLOCKED'),
  habitualMembers: Type.Array(Type.Object({ name: Type.String() })),
  habitualMember: Nullable(Type.Object({ name: Type.String() })),
  occupants: Type.Array(Type.String()),
  nextFreeDate: Nullable(DateKey),
});
export type Station = Static<typeof Station>;

export const StationParams = Type.Object({ studioId: Uuid, stationId: Uuid });
export type StationParams = Static<typeof StationParams>;

export const StationsQuery = Type.Object({ giorno: Type.Optional(DateKey) });
export type StationsQuery = Static<typeof StationsQuery>;

export const NewStationBody = Body({ name: Text(1, STATION_LIMITS.nameMax) });
export type NewStationBody = Static<typeof NewStationBody>;

export const StationPatch = Patch({
  ...NewStationBody.properties,
  label: Nullable(Text(0, STATION_LIMITS.labelMax)),
});
export type StationPatch = Static<typeof StationPatch>;

// Guests

export const WorkKind = OneOf('CUSTOM', 'FLASH', 'WALK_IN');
export type WorkKind = Static<typeof WorkKind>;

/** A stay lasts from 00:00 on the first day to 23:59 on the last. */
export const GuestBody = Body({
  name: Text(GUEST_LIMITS.nameMin, GUEST_LIMITS.nameMax),
  city: Nullable(Text(0, GUEST_LIMITS.cityMax)),
  startsAt: Instant,
  endsAt: Instant,
  stationId: Nullable(Uuid),
  works: SomeOf(WorkKind, { uniqueItems: true }),
  slotsTotal: Nullable(Type.Integer({ minimum: 1, maximum: GUEST_LIMITS.slotsMax })),
  /** Only when adding a guest, who is also invited by mail. */
  email: Type.Optional(Nullable(Type.String({ maxLength: MAX_EMAIL_LENGTH }))),
});
export type GuestBody = Static<typeof GuestBody>;

export const GuestPatch = Patch({ ...GuestBody.properties, from: ShownLists('works') });
export type GuestPatch = Static<typeof GuestPatch>;

export const StudioGuest = Type.Object({
  id: Type.String(),
  name: Type.String(),
  city: Nullable(Type.String()),
  email: Nullable(Type.String()),
  startsAt: Instant,
  endsAt: Instant,
  stationId: Nullable(Type.String()),
  stationName: Nullable(Type.String()),
  works: Type.Array(WorkKind),
  slotsTotal: Nullable(Type.Integer()),
  state: OneOf('IN_PROGRESS', 'UPCOMING'),
  styles: Type.Array(Named),
  photoUrl: Nullable(Type.String()),
  memberId: Nullable(Type.String()),
  /** False if the guest was removed from the team. They only come if they are invited again. */
  expected: Type.Optional(Type.Boolean()),
  /** False if the guest hasn't accepted the stay. If `asked` is null too, the invitation has expired. */
  accepted: Type.Optional(Type.Boolean()),
  /** New dates that the guest hasn't accepted yet. Until then, any previous dates remain valid. */
  asked: Type.Optional(Nullable(Type.Object({ startsAt: Instant, endsAt: Instant }))),
});
export type StudioGuest = Static<typeof StudioGuest>;

export const GuestParams = Type.Object({ studioId: Uuid, guestId: Uuid });
export type GuestParams = Static<typeof GuestParams>;
