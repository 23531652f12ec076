import { Type, type Static } from 'typebox';
import {
  ADDRESS_MAX,
  MAX_EMAIL_LENGTH,
  MAX_NAME_LENGTH,
  MIN_NAME_LENGTH,
  STUDIO_PROFILE_LIMITS as LIMITS,
} from './limits.ts';
import { Body, Nullable, OneOf, Patch, ShownLists, Text } from './schema.ts';
import {
  AttentionTone,
  DateKey,
  HoursRule,
  Instant,
  Minute,
  Named,
  PictureUrl,
  Uuid,
  Weekday,
} from './shared.ts';

// Who one is in a studio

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
  /** Sees and acts only on what is assigned to them. */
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
  /** The own stay of a guest. */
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

/** What a new studio has: everything on but the stations. */
export const StudioPreferences = Type.Object({
  /** The public page offers a request to the studio. */
  acceptsStudioRequests: Type.Boolean(),
  /** Candidates for a request stand best first, else by name. */
  autoSuggestArtist: Type.Boolean(),
  /** Artists see each other's agenda. */
  sharedCalendar: Type.Boolean(),
  stationsEnabled: Type.Boolean(),
  guestManagement: Type.Boolean(),
  /** A clashing appointment is refused, else stored and marked. */
  preventConflicts: Type.Boolean(),
  /** The public page offers requests to single artists. */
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
  /** Active members; owners who tattoo count as artists. */
  artists: Type.Integer(),
  managers: Type.Integer(),
  guests: Type.Integer(),
  reception: Type.Integer(),
  stations: Type.Integer(),
  guestsInProgress: Type.Integer(),
  guestsUpcoming: Type.Integer(),
  /** Today's and coming forms that were neither sent nor printed. */
  consentsToSend: Type.Integer(),
  /** Sent ones, neither printed nor signed. */
  consentsToPrint: Type.Integer(),
  /** Printed ones, and all of the last 30 days' appointments, without a signature. */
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
  /** Weekdays with hours. */
  openingDays: Type.Array(Weekday),
  /** How many of public email, phone, Instagram and website are filled. */
  contactsCount: Type.Integer(),
  timezone: Type.String(),
  /** Of the caller, like the permissions and the member id. */
  role: StudioRole,
  permissions: StudioPermissions,
  memberId: Type.String(),
  /** So many of the caller's appointments are still to take place here. */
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
  notificationsOff: Type.Array(StudioNotificationKind, { maxItems: 6 }),
  from: ShownLists('notificationsOff'),
});
export type StudioPreferencesPatch = Static<typeof StudioPreferencesPatch>;

export const StudioPhoto = Type.Object({ id: Type.String(), url: Type.String(), position: Type.Integer() });
export type StudioPhoto = Static<typeof StudioPhoto>;

export const StudioPhotoBody = Body({ url: PictureUrl });
export type StudioPhotoBody = Static<typeof StudioPhotoBody>;

export const StudioPhotoParams = Type.Object({ studioId: Uuid, photoId: Uuid });
export type StudioPhotoParams = Static<typeof StudioPhotoParams>;

/** The whole week; a weekday without a rule is closed. */
export const OpeningHoursBody = Body({
  rules: Type.Array(HoursRule, { maxItems: 7 }),
  /** The week as it was shown: only the days that were changed in it are changed in the stored one. */
  from: Type.Optional(Type.Array(HoursRule, { maxItems: 7 })),
});
export type OpeningHoursBody = Static<typeof OpeningHoursBody>;

/** How many coming appointments the opening hours don't hold as a whole. */
export const OutsideHours = Type.Object({ count: Type.Integer() });
export type OutsideHours = Static<typeof OutsideHours>;

// The studio's day

export const StudioAttentionCard = Type.Object({
  id: Type.String(),
  kind: OneOf('STALE_REQUEST', 'UNASSIGNED', 'STATION_CONFLICT', 'ARTIST_CONFLICT', 'GUEST_ARRIVING'),
  tone: AttentionTone,
  accent: Type.Boolean(),
  target: OneOf('REQUESTS', 'AGENDA', 'GUESTS'),
  /** Each kind fills its own fields; zones and style are Italian names. */
  data: Type.Partial(
    Type.Object({
      requestId: Type.String(),
      days: Type.Integer(),
      zones: Type.Array(Type.String()),
      style: Type.String(),
      sizeCm: Type.Integer(),
      /** Somebody had it before, and has it no longer. */
      returned: Type.Boolean(),
      count: Type.Integer(),
      /** Whoever suits a request best is already chosen for it. */
      suggested: Type.Boolean(),
      stationName: Type.String(),
      /** The two who clash. */
      names: Type.Array(Type.String()),
      guestName: Type.String(),
      /** Whoever has the client works elsewhere that day, or not at all. */
      away: Type.Boolean(),
      artistName: Type.String(),
      startsAt: Instant,
      endsAt: Instant,
    }),
  ),
});
export type StudioAttentionCard = Static<typeof StudioAttentionCard>;

/** Who works today. */
export const RosterEntry = Type.Object({
  memberId: Type.String(),
  name: Type.String(),
  styles: Type.Array(Named),
  photoUrl: Nullable(Type.String()),
  station: Nullable(Type.Object({ name: Type.String() })),
  /** Null when nobody has said when they are there. */
  startMin: Nullable(Minute),
  endMin: Nullable(Minute),
});
export type RosterEntry = Static<typeof RosterEntry>;

/** A station that stands free, and who could fill it. */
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
