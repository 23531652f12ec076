import { Type, type Static } from 'typebox';
import { CITY_MAX, CLAIM_NOTE_MAX, MAX_NAME_LENGTH, MIN_NAME_LENGTH } from './limits.ts';
import { Body, Nullable, OneNumberOf, OneOf, Text } from './schema.ts';
import {
  BooksStatus,
  Cents,
  Instant,
  MinuteOfDay,
  Named,
  ProjectTokensQuery,
  Slug,
  TypedEmail,
  Uuid,
  ZoneRef,
} from './shared.ts';

// Flash and wanted posts

export const FlashStatus = OneOf('AVAILABLE', 'RESERVED', 'SOLD', 'ARCHIVED');
export type FlashStatus = Static<typeof FlashStatus>;

export const ArtistBadge = Type.Object({
  id: Type.String(),
  slug: Type.String(),
  displayName: Type.String(),
  photoUrl: Nullable(Type.String()),
  styles: Type.Array(Named),
  city: Nullable(Type.String()),
  booksStatus: BooksStatus,
});
export type ArtistBadge = Static<typeof ArtistBadge>;

/** A flash design. The boards, the artist's page and the artist's workspace all use this record. */
export const Flash = Type.Object({
  id: Type.String(),
  title: Type.String(),
  imageUrl: Nullable(Type.String()),
  status: FlashStatus,
  priceCents: Cents,
  sizeCm: Type.Integer(),
  sizeMaxCm: Nullable(Type.Integer()),
  placement: Nullable(Type.String()),
  style: Nullable(Named),
  availableUntil: Nullable(Instant),
  reservedUntil: Nullable(Instant),
  archivedAt: Nullable(Instant),
  /** False while the artist's books are closed, unless they still accept flash requests. */
  requestable: Type.Boolean(),
  artist: ArtistBadge,
  /** Token of the caller's own open project for this design. */
  myRequestToken: Nullable(Type.String()),
  /**
   * The caller has an alert for this design, or for the artist's books if the design can't be requested until they
   * open.
   */
  watchedByMe: Type.Boolean(),
});
export type Flash = Static<typeof Flash>;

export const FlashQuery = Type.Object({
  includeSold: Type.Optional(Type.Boolean()),
  onlyAvailable: Type.Optional(Type.Boolean()),
  style: Type.Optional(Slug),
  ...ProjectTokensQuery.properties,
});
export type FlashQuery = Static<typeof FlashQuery>;

/** A wanted post: an idea that an artist would like to tattoo. */
export const WantedPost = Type.Object({
  id: Type.String(),
  title: Type.String(),
  description: Nullable(Type.String()),
  /** Always empty. The chosen zones are in `zones`. */
  places: Type.Array(ZoneRef),
  zones: Type.Array(ZoneRef),
  /** If the maximum is at least twice the minimum, the size is shown as "from the minimum up". */
  sizeMinCm: Type.Integer(),
  sizeMaxCm: Type.Integer(),
  styles: Type.Array(Named),
  moods: Type.Array(Named),
  sessions: Nullable(Type.Integer()),
  reducedRate: Type.Boolean(),
  priceNote: Nullable(Type.String()),
  city: Nullable(Type.String()),
  expiresAt: Nullable(Instant),
  status: OneOf('OPEN', 'PAUSED'),
  createdAt: Instant,
  artist: Type.Object({ ...ArtistBadge.properties, logoUrl: Nullable(Type.String()) }),
  /** Number of clients who have sent a project for this post. Only in the artist's own list. */
  answers: Type.Optional(Type.Integer()),
  respondedByMe: Type.Boolean(),
  respondedProjectToken: Nullable(Type.String()),
});
export type WantedPost = Static<typeof WantedPost>;

// Walk-ins, guest spots and conventions

/** `from` is the caller's city, from which distances are calculated. */
export const FromQuery = Type.Object({ from: Type.Optional(Text(0, CITY_MAX)) });
export type FromQuery = Static<typeof FromQuery>;

/** An open slot on the walk-in board: a walk-in day, or a single freed session. */
export const WalkIn = Type.Object({
  id: Type.String(),
  kind: OneOf('HOURS', 'SLOT'),
  startsAt: Nullable(Instant),
  endsAt: Nullable(Instant),
  durationMin: Nullable(Type.Integer()),
  openNow: Type.Boolean(),
  opensAtMin: Nullable(MinuteOfDay),
  closesAtMin: Nullable(MinuteOfDay),
  timezone: Nullable(Type.String()),
  venue: Nullable(Type.String()),
  studioName: Nullable(Type.String()),
  city: Nullable(Type.String()),
  distanceKm: Nullable(Type.Number()),
  /** The artist's message to walk-in clients. */
  note: Nullable(Type.String()),
  claimedByMe: Type.Boolean(),
  artist: Type.Object({
    slug: Type.String(),
    displayName: Type.String(),
    photoUrl: Nullable(Type.String()),
    studioName: Nullable(Type.String()),
    city: Nullable(Type.String()),
  }),
});
export type WalkIn = Static<typeof WalkIn>;

export const WalkInsQuery = Type.Object({
  ...FromQuery.properties,
  days: Type.Optional(Type.Integer({ minimum: 1, maximum: 31 })),
  /** Id of an open slot to include, however far away or late it is. */
  place: Type.Optional(Uuid),
});
export type WalkInsQuery = Static<typeof WalkInsQuery>;

export const WalkInCount = Type.Object({ today: Type.Integer() });
export type WalkInCount = Static<typeof WalkInCount>;

export const WalkInClaim = Body({
  name: Text(MIN_NAME_LENGTH, MAX_NAME_LENGTH),
  email: TypedEmail,
  note: Type.Optional(Text(0, CLAIM_NOTE_MAX)),
});
export type WalkInClaim = Static<typeof WalkInClaim>;

/** `queued` is true if other clients have asked too. */
export const WalkInClaimed = Type.Object({ queued: Type.Boolean() });
export type WalkInClaimed = Static<typeof WalkInClaimed>;

export const GuestSpot = Type.Object({
  id: Type.String(),
  startsAt: Instant,
  endsAt: Instant,
  venue: Nullable(Type.String()),
  city: Nullable(Type.String()),
  distanceKm: Nullable(Type.Number()),
  /** Null if unknown. */
  slotsFree: Nullable(Type.Integer()),
  waitlistOpen: Type.Boolean(),
  /** `city` is the artist's home city. Null if it is unknown, or if the guest spot is there too. */
  artist: Type.Object({
    slug: Type.String(),
    displayName: Type.String(),
    photoUrl: Nullable(Type.String()),
    city: Nullable(Type.String()),
  }),
});
export type GuestSpot = Static<typeof GuestSpot>;

export const GuestSpotsQuery = Type.Object({
  ...FromQuery.properties,
  city: Type.Optional(Text(0, CITY_MAX)),
  style: Type.Optional(Slug),
});
export type GuestSpotsQuery = Static<typeof GuestSpotsQuery>;

export const GuestSpotCity = Type.Object({ city: Type.String() });
export type GuestSpotCity = Static<typeof GuestSpotCity>;

export const Convention = Type.Object({
  id: Type.String(),
  name: Type.String(),
  coverUrl: Nullable(Type.String()),
  startsAt: Instant,
  endsAt: Nullable(Instant),
  venue: Nullable(Type.String()),
  city: Nullable(Type.String()),
  distanceKm: Nullable(Type.Number()),
  edition: Nullable(Type.String()),
  tagline: Nullable(Type.String()),
  onPlatformCount: Type.Integer(),
  /** False if the organiser will announce more artists. */
  lineupComplete: Type.Boolean(),
  /** `slotsFree` is 0 if the artist is full, and null if unknown. */
  artists: Type.Array(
    Type.Object({ slug: Type.String(), displayName: Type.String(), slotsFree: Nullable(Type.Integer()) }),
  ),
});
export type Convention = Static<typeof Convention>;

export const EventsQuery = Type.Object({ kind: Type.Optional(OneOf('CONVENTION')), ...FromQuery.properties });
export type EventsQuery = Static<typeof EventsQuery>;

export const LocateQuery = Type.Object({
  lat: Type.Number({ minimum: -90, maximum: 90 }),
  lng: Type.Number({ minimum: -180, maximum: 180 }),
});
export type LocateQuery = Static<typeof LocateQuery>;

/** The nearest known city, or null if none is close enough. */
export const LocatedCity = Type.Object({ city: Nullable(Type.String()) });
export type LocatedCity = Static<typeof LocatedCity>;

// Alerts

export const AlertKind = OneOf(
  'STYLE_RADAR',
  'ARTIST_BOOKS',
  'GUEST_SPOT_CITY',
  'FLASH_AVAILABLE',
  'ARTIST_CLAIMED',
);
export type AlertKind = Static<typeof AlertKind>;

const ArtistName = Type.Object({ slug: Type.String(), displayName: Type.String() });

export const AlertRule = Type.Object({
  id: Type.String(),
  /** `WAITLIST` is a place on an artist's waiting list. Deleting it removes the user from the list. */
  kind: OneOf(...AlertKind.enum, 'WAITLIST'),
  active: Type.Boolean(),
  activeSince: Instant,
  createdAt: Instant,
  style: Nullable(Named),
  radiusKm: Nullable(Type.Integer()),
  city: Nullable(Type.String()),
  artist: Nullable(ArtistName),
  unclaimed: Nullable(ArtistName),
  flash: Nullable(Type.Object({ title: Type.String() })),
});
export type AlertRule = Static<typeof AlertRule>;

const AlertEmail = { email: Type.Optional(TypedEmail) };

/** The first two kinds need a signed-in user. For the others, guests enter an email address. */
export const AlertRequest = Type.Union([
  Type.Object({
    kind: Type.Literal('STYLE_RADAR'),
    styleSlug: Slug,
    radiusKm: OneNumberOf(25, 50, 100, 150),
    city: Text(1, CITY_MAX),
  }),
  Type.Object({ kind: Type.Literal('GUEST_SPOT_CITY'), city: Text(1, CITY_MAX) }),
  /** `artistId` is the artist's id or slug. */
  Type.Object({ kind: Type.Literal('ARTIST_BOOKS'), artistId: Slug, ...AlertEmail }),
  Type.Object({ kind: Type.Literal('FLASH_AVAILABLE'), flashId: Uuid, ...AlertEmail }),
  Type.Object({ kind: Type.Literal('ARTIST_CLAIMED'), unclaimedSlug: Slug, ...AlertEmail }),
]);
export type AlertRequest = Static<typeof AlertRequest>;

export const AlertPatch = Body({ active: Type.Boolean() });
export type AlertPatch = Static<typeof AlertPatch>;

/** Parameters of a mailed link. `t` is the key to the alerts of this email address. */
export const AlertLinkQuery = Type.Object({
  email: Type.Optional(Type.String()),
  t: Type.Optional(Type.String()),
});
export type AlertLinkQuery = Static<typeof AlertLinkQuery>;

/** `waitlists` is opt-in, because earlier versions of the app can't show waiting lists. */
export const AlertsQuery = Type.Object({
  ...AlertLinkQuery.properties,
  waitlists: Type.Optional(Type.Boolean()),
});

/** `lang` opens the page in the language of the mail. */
export const OpenAlertsQuery = Type.Object({
  ...AlertLinkQuery.properties,
  lang: Type.Optional(Type.String()),
});

/** The unsubscribe link in a mail's header. `targets` lists what the alert matched, separated by commas. */
export const AlertEndQuery = Type.Object({ ...AlertLinkQuery.properties, targets: Type.String() });

export const AlertEvent = Type.Object({
  id: Type.String(),
  kind: OneOf('BOOKS_OPENED', 'NEW_FLASH', 'GUEST_SPOT', 'SLOT_OPEN', 'FLASH_AVAILABLE', 'ARTIST_CLAIMED'),
  occurredAt: Instant,
  artist: Nullable(ArtistName),
  target: Nullable(Type.Object({ kind: Type.String(), slug: Nullable(Type.String()) })),
  data: Nullable(
    Type.Partial(
      Type.Object({
        until: Nullable(Instant),
        startsAt: Instant,
        endsAt: Instant,
        style: Named,
        km: Type.Number(),
        city: Type.String(),
      }),
    ),
  ),
});
export type AlertEvent = Static<typeof AlertEvent>;

export const AlertEventPage = Type.Object({ items: Type.Array(AlertEvent), hasMore: Type.Boolean() });
export type AlertEventPage = Static<typeof AlertEventPage>;

/** `before` is the time of the last event that is already loaded. */
export const AlertEventsQuery = Type.Object({
  limit: Type.Optional(Type.Integer({ minimum: 1, maximum: 100 })),
  before: Type.Optional(Instant),
});
export type AlertEventsQuery = Static<typeof AlertEventsQuery>;
