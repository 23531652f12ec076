import { Type, type Static } from 'typebox';
import {
  ADDRESS_MAX,
  MAX_EMAIL_LENGTH,
  MAX_NAME_LENGTH,
  MIN_NAME_LENGTH,
  STUDIO_PROFILE_LIMITS as LIMITS,
} from './limits.ts';
import { Body, Nullable, OneOf, Patch, ShownLists, SomeOf, Text } from './schema.ts';
import {
  AttentionTone,
  DateKey,
  HoursRule,
  Instant,
  MinuteOfDay,
  Named,
  PictureUrl,
  Uuid,
  Weekday,
} from './shared.ts';

// Membership and roles

export const StudioRole = OneOf('OWNER', 'MANAGER', 'RECEPTION', 'ARTIST', 'GUEST');
export type StudioRole = Static<typeof StudioRole>;

export const StudioPermissions = Type.Object({
  requests: Type.Boolean(),
  calendar: Type.Boolean(),
  team: Type.Boolean(),
  stations: Type.Boolean(),
  guests: Type.Boolean(),
  profile: Type.Boolean(),
  settings: Type.Boolean(),
  account: Type.Boolean(),
  banco: Type.Boolean(),
  consents: Type.Boolean(),
  /** The member can only see and change what is assigned to them. */
  ownOnly: Type.Boolean(),
});
export type StudioPermissions = Static<typeof StudioPermissions>;

export const StudioMembership = Type.Object({
  id: Type.String(),
  name: Type.String(),
  slug: Type.String(),
  city: Type.String(),
  logoUrl: Nullable(Type.String()),
  coverUrl: Nullable(Type.String()),
  published: Type.Boolean(),
  role: StudioRole,
  permissions: StudioPermissions,
  memberId: Type.String(),
  /** The member's own stay, if they are a guest. */
  myStay: Nullable(Type.Object({ startsAt: DateKey, endsAt: DateKey })),
});
export type StudioMembership = Static<typeof StudioMembership>;

export const StudioInvitation = Type.Object({
  id: Type.String(),
  studioName: Type.String(),
  role: StudioRole,
});
export type StudioInvitation = Static<typeof StudioInvitation>;

export const MyStudios = Type.Object({
  studios: Type.Array(StudioMembership),
  invitations: Type.Array(StudioInvitation),
});
export type MyStudios = Static<typeof MyStudios>;

// The studio

/** In a new studio, everything is on except `stationsEnabled`. */
export const StudioPreferences = Type.Object({
  /** Clients can send requests to the studio from its public page. */
  acceptsStudioRequests: Type.Boolean(),
  /** Sorts candidates for a request by fit instead of by name. */
  autoSuggestArtist: Type.Boolean(),
  /** Artists can see each other's appointments. */
  sharedCalendar: Type.Boolean(),
  stationsEnabled: Type.Boolean(),
  guestManagement: Type.Boolean(),
  /** Rejects conflicting appointments. If off, they are stored and flagged. */
  preventConflicts: Type.Boolean(),
  /** Clients can send requests to individual artists from the studio's page. */
  allowDirectArtistRequests: Type.Boolean(),
});
export type StudioPreferences = Static<typeof StudioPreferences>;

export const StudioNotificationKind = OneOf(
  'NEW_REQUEST',
  'REQUEST_UNASSIGNED_24H',
  'CALENDAR_CONFLICT',
  'STATION_CONFLICT',
  'GUEST_ARRIVING',
  'ARTIST_ASSIGNED',
);
export type StudioNotificationKind = Static<typeof StudioNotificationKind>;

export const StudioCounts = Type.Object({
  /** Active members. Owners who tattoo count as artists. */
  artists: Type.Integer(),
  managers: Type.Integer(),
  guests: Type.Integer(),
  reception: Type.Integer(),
  stations: Type.Integer(),
  guestsInProgress: Type.Integer(),
  guestsUpcoming: Type.Integer(),
  /** Consent forms for today and later that were neither sent nor printed. */
  consentsToSend: Type.Integer(),
  /** Consent forms that were sent, but neither printed nor signed. */
  consentsToPrint: Type.Integer(),
  /** Unsigned consent forms that were printed, or whose appointment was in the last 30 days. */
  consentsToSign: Type.Integer(),
});
export type StudioCounts = Static<typeof StudioCounts>;

export const Studio = Type.Object({
  id: Type.String(),
  slug: Type.String(),
  name: Type.String(),
  city: Type.String(),
  address: Nullable(Type.String()),
  bio: Nullable(Type.String()),
  published: Type.Boolean(),
  coverUrl: Nullable(Type.String()),
  logoUrl: Nullable(Type.String()),
  publicEmail: Nullable(Type.String()),
  phone: Nullable(Type.String()),
  instagram: Nullable(Type.String()),
  website: Nullable(Type.String()),
  photoCount: Type.Integer(),
  /** Weekdays with opening hours. */
  openingDays: Type.Array(Weekday),
  /** How many of these are filled in: email address, phone, Instagram, website. */
  contactsCount: Type.Integer(),
  timezone: Type.String(),
  /** `role`, `permissions` and `memberId` are those of the caller. */
  role: StudioRole,
  permissions: StudioPermissions,
  memberId: Type.String(),
  /** Number of the caller's upcoming appointments in this studio. */
  ownAppointments: Type.Optional(Type.Integer()),
  preferences: StudioPreferences,
  notificationsOff: Type.Array(StudioNotificationKind),
  counts: StudioCounts,
});
export type Studio = Static<typeof Studio>;

export const StudioParams = Type.Object({ studioId: Uuid });
export type StudioParams = Static<typeof StudioParams>;

export const StudioCreateBody = Body({
  name: Text(MIN_NAME_LENGTH, MAX_NAME_LENGTH),
  address: Nullable(Text(0, ADDRESS_MAX)),
});
export type StudioCreateBody = Static<typeof StudioCreateBody>;

export const CreatedStudio = Type.Object({ studio: Studio });
export type CreatedStudio = Static<typeof CreatedStudio>;

export const AcceptInvitationBody = Body({ token: Type.String() });
export type AcceptInvitationBody = Static<typeof AcceptInvitationBody>;

export const JoinedStudio = Type.Object({ studioId: Type.String() });
export type JoinedStudio = Static<typeof JoinedStudio>;

export const StudioProfilePatch = Patch({
  name: Text(LIMITS.nameMin, LIMITS.nameMax),
  city: Text(LIMITS.cityMin, LIMITS.cityMax),
  address: Nullable(Text(0, LIMITS.addressMax)),
  bio: Text(0, LIMITS.bioMax),
  published: Type.Boolean(),
  publicEmail: Nullable(Text(0, MAX_EMAIL_LENGTH)),
  phone: Nullable(Text(0, LIMITS.phoneMax)),
  instagram: Nullable(Type.String({ pattern: `^[a-z0-9._]{1,${LIMITS.instagramMax}}$` })),
  website: Nullable(Text(0, LIMITS.websiteMax)),
  coverUrl: Nullable(PictureUrl),
  logoUrl: Nullable(PictureUrl),
});
export type StudioProfilePatch = Static<typeof StudioProfilePatch>;

export const StudioPreferencesPatch = Patch({
  ...StudioPreferences.properties,
  notificationsOff: SomeOf(StudioNotificationKind),
  from: ShownLists('notificationsOff'),
});
export type StudioPreferencesPatch = Static<typeof StudioPreferencesPatch>;

export const StudioPhoto = Type.Object({ id: Type.String(), url: Type.String(), position: Type.Integer() });
export type StudioPhoto = Static<typeof StudioPhoto>;

export const StudioPhotoBody = Body({ url: PictureUrl });
export type StudioPhotoBody = Static<typeof StudioPhotoBody>;

export const StudioPhotoParams = Type.Object({ studioId: Uuid, photoId: Uuid });
export type StudioPhotoParams = Static<typeof StudioPhotoParams>;

/** The whole week. A weekday without a rule is closed. */
export const OpeningHoursBody = Body({
  rules: Type.Array(HoursRule, { maxItems: 7 }),
  /** The week before the edit. Only the days that were edited are changed in the stored week. */
  from: Type.Optional(Type.Array(HoursRule, { maxItems: 7 })),
});
export type OpeningHoursBody = Static<typeof OpeningHoursBody>;

/** Number of upcoming appointments that aren't completely within the opening hours. */
export const OutsideHours = Type.Object({ count: Type.Integer() });
export type OutsideHours = Static<typeof OutsideHours>;

// The studio's today page

export const StudioAttentionCard = Type.Object({
  id: Type.String(),
  kind: OneOf(
    'STALE_REQUEST',
    'DECLINED',
    'UNANSWERED',
    'UNASSIGNED',
    'STATION_CONFLICT',
    'ARTIST_CONFLICT',
    'GUEST_ARRIVING',
  ),
  tone: AttentionTone,
  accent: Type.Boolean(),
  target: OneOf('REQUESTS', 'AGENDA', 'GUESTS'),
  /** Each kind has its own fields. Zones and style are Italian names. */
  data: Type.Partial(
    Type.Object({
      requestId: Type.String(),
      days: Type.Integer(),
      zones: Type.Array(Type.String()),
      style: Type.String(),
      sizeCm: Type.Integer(),
      /** The request was assigned before, but no longer is. */
      returned: Type.Boolean(),
      count: Type.Integer(),
      /** When the desk assigns a request, the best artist for it is preselected. */
      suggested: Type.Boolean(),
      stationName: Type.String(),
      /** The two artists or clients whose appointments conflict. */
      names: Type.Array(Type.String()),
      guestName: Type.String(),
      /** False if the guest hasn't accepted the stay. */
      accepted: Type.Boolean(),
      /** The artist works elsewhere that day, or not at all. */
      away: Type.Boolean(),
      artistName: Type.String(),
      startsAt: Instant,
      endsAt: Instant,
    }),
  ),
});
export type StudioAttentionCard = Static<typeof StudioAttentionCard>;

/** A member who works today. */
export const RosterEntry = Type.Object({
  memberId: Type.String(),
  name: Type.String(),
  styles: Type.Array(Named),
  photoUrl: Nullable(Type.String()),
  station: Nullable(Type.Object({ name: Type.String() })),
  /** Null if neither the member's working hours nor the studio's opening hours are set. */
  startMin: Nullable(MinuteOfDay),
  endMin: Nullable(MinuteOfDay),
});
export type RosterEntry = Static<typeof RosterEntry>;

/** A free station, with the members who could use it. */
export const FreeChair = Type.Object({
  stationName: Type.String(),
  startsAt: Instant,
  endsAt: Instant,
  candidates: Type.Array(Type.Object({ name: Type.String() })),
  obviousRequests: Type.Integer(),
});
export type FreeChair = Static<typeof FreeChair>;

export const StudioOverview = Type.Object({
  studio: Type.Object({ name: Type.String() }),
  date: DateKey,
  roster: Type.Array(RosterEntry),
  attention: Type.Array(StudioAttentionCard),
  space: Nullable(FreeChair),
});
export type StudioOverview = Static<typeof StudioOverview>;
