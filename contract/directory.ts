import { Type, type Static } from 'typebox';
import { Flash } from './discovery.ts';
import { CITY_MAX, CONTACT_NAME_MAX } from './limits.ts';
import { Body, Nullable, OneOf, Text } from './schema.ts';
import {
  AvailabilityHint,
  BooksStatus,
  HoursRule,
  Instant,
  Named,
  Slug,
  TypedEmail,
  Weekday,
} from './shared.ts';

// The directory

export const DirectoryArtist = Type.Object({
  slug: Type.String(),
  displayName: Type.String(),
  photoUrl: Nullable(Type.String()),
  /** Main styles first. */
  styles: Type.Array(Named),
  city: Nullable(Type.String()),
  /** Includes the studio's city if it differs from the artist's: "Ago Nero, Milano". */
  studioName: Nullable(Type.String()),
  /** Workplace of an artist without an account, as free text. */
  where: Nullable(Type.String()),
  claimed: Type.Boolean(),
  booksStatus: Nullable(BooksStatus),
  next: Nullable(AvailabilityHint),
});
export type DirectoryArtist = Static<typeof DirectoryArtist>;

/** The counts refer to the whole filtered list, not to this page. */
export const DirectoryResult = Type.Object({
  items: Type.Array(DirectoryArtist),
  page: Type.Integer(),
  hasMore: Type.Boolean(),
  total: Type.Integer(),
  claimedCount: Type.Integer(),
  /** Artists with an account and open books. */
  bookableCount: Type.Integer(),
  unclaimedCount: Type.Integer(),
});
export type DirectoryResult = Static<typeof DirectoryResult>;

export const DirectoryAvailability = OneOf('all', 'on_platform', 'books_open');
export type DirectoryAvailability = Static<typeof DirectoryAvailability>;

/** The caller's position, if known. */
const Position = {
  lat: Type.Optional(Type.Number({ minimum: -90, maximum: 90 })),
  lng: Type.Optional(Type.Number({ minimum: -180, maximum: 180 })),
};

export const DirectoryQuery = Type.Object({
  q: Type.Optional(Text(0, 80)),
  style: Type.Optional(Slug),
  /** Name of the city, not its slug. */
  city: Type.Optional(Text(0, CITY_MAX)),
  availability: Type.Optional(DirectoryAvailability),
  sort: Type.Optional(OneOf('near')),
  /** Maximum distance to the artist's city. Without a position, no artist matches. */
  withinKm: Type.Optional(Type.Integer({ minimum: 0, maximum: 1000 })),
  ...Position,
  page: Type.Optional(Type.Integer({ minimum: 1, maximum: 10_000 })),
  pageSize: Type.Optional(Type.Integer({ minimum: 1, maximum: 50 })),
});
export type DirectoryQuery = Static<typeof DirectoryQuery>;

export const DirectoryCity = Type.Object({
  city: Type.String(),
  slug: Type.String(),
  /** Number of artists. */
  count: Type.Integer(),
  /** Distance from the caller. Null without a position. */
  km: Nullable(Type.Number()),
});
export type DirectoryCity = Static<typeof DirectoryCity>;

export const DirectoryCityList = Type.Object({ items: Type.Array(DirectoryCity) });
export type DirectoryCityList = Static<typeof DirectoryCityList>;

export const DirectoryCitiesQuery = Type.Object({
  sort: Type.Optional(OneOf('count', 'near')),
  ...Position,
});
export type DirectoryCitiesQuery = Static<typeof DirectoryCitiesQuery>;

// An artist's page

export const TourEntry = Type.Object({
  kind: OneOf('BASE', 'GUEST_SPOT', 'CONVENTION'),
  role: Type.Optional(OneOf('ANNOUNCED_GUEST')),
  city: Nullable(Type.String()),
  venue: Nullable(Type.String()),
  /** Never empty. */
  title: Type.String(),
  eventSlug: Nullable(Type.String()),
  startsAt: Nullable(Instant),
  endsAt: Nullable(Instant),
  /** Only for `BASE`. */
  weekdays: Type.Optional(Type.Array(Weekday)),
});
export type TourEntry = Static<typeof TourEntry>;

export const BooksState = Type.Object({
  status: BooksStatus,
  until: Nullable(Instant),
  /** The books are open, but the calendar is full until then. Takes precedence over `until`. */
  agendaFullUntil: Nullable(Instant),
  nextOpeningAt: Nullable(Instant),
  nextOpeningMonthOnly: Type.Boolean(),
  /** The books are closed, but the artist works during guest spots. */
  guestOnly: Type.Boolean(),
});
export type BooksState = Static<typeof BooksState>;

export const ClaimedArtist = Type.Object({
  claimed: Type.Literal(true),
  id: Type.String(),
  slug: Type.String(),
  displayName: Type.String(),
  booksStatus: BooksStatus,
  styles: Type.Array(Named),
  city: Nullable(Type.String()),
  /** Includes the studio's city if it differs from the artist's. */
  studioName: Nullable(Type.String()),
  /** Null unless the studio has a public page. `city` is set if it differs from the artist's. */
  studio: Nullable(
    Type.Object({
      name: Type.String(),
      slug: Type.String(),
      city: Type.Optional(Nullable(Type.String())),
    }),
  ),
  photoUrl: Nullable(Type.String()),
  coverUrls: Type.Array(Type.String()),
  books: BooksState,
  next: Nullable(AvailabilityHint),
  portfolio: Type.Array(
    Type.Object({
      imageUrl: Type.String(),
      alt: Nullable(Type.String()),
      healed: Type.Boolean(),
      style: Nullable(Named),
      zone: Nullable(Named),
    }),
  ),
  bio: Nullable(Type.String()),
  lookingForText: Nullable(Type.String()),
  socials: Type.Array(Type.Object({ url: Type.String(), label: Type.String() })),
  /** Null unless the artist has made it public. */
  publicEmail: Nullable(Type.String()),
  flashAvailable: Type.Array(Flash),
  flashRequestable: Type.Boolean(),
  /** Accepts clients' own ideas, not only flash designs. */
  acceptsCustom: Type.Boolean(),
  tour: Type.Array(TourEntry),
});
export type ClaimedArtist = Static<typeof ClaimedArtist>;

/** A page that staff made from public information. */
export const UnclaimedArtist = Type.Object({
  claimed: Type.Literal(false),
  slug: Type.String(),
  displayName: Type.String(),
  styles: Type.Array(Named),
  where: Type.String(),
  instagram: Nullable(Type.String()),
  sourceText: Nullable(Type.String()),
  tour: Type.Array(TourEntry),
});
export type UnclaimedArtist = Static<typeof UnclaimedArtist>;

export const PublicArtistProfile = Type.Union([ClaimedArtist, UnclaimedArtist]);
export type PublicArtistProfile = Static<typeof PublicArtistProfile>;

export const ClaimBody = Body({
  /** Handle without the @ sign. */
  instagram: Type.String({ pattern: '^[A-Za-z0-9._]{1,30}$' }),
  email: TypedEmail,
});
export type ClaimBody = Static<typeof ClaimBody>;

export const WaitlistBody = Body({
  name: Text(1, CONTACT_NAME_MAX),
  email: TypedEmail,
  neededHours: Type.Optional(Type.Integer({ minimum: 1, maximum: 24 })),
  noticeHours: Type.Optional(Type.Integer({ minimum: 0, maximum: 720 })),
});
export type WaitlistBody = Static<typeof WaitlistBody>;

// A studio's page

export const PublicStudioMember = Type.Object({
  memberId: Type.String(),
  /** Null without a published page. */
  artistSlug: Nullable(Type.String()),
  name: Type.String(),
  photoUrl: Nullable(Type.String()),
  avatarUrl: Nullable(Type.String()),
  styles: Type.Array(Named),
  booksStatus: Nullable(BooksStatus),
});
export type PublicStudioMember = Static<typeof PublicStudioMember>;

export const PublicStudioGuest = Type.Object({
  artistSlug: Nullable(Type.String()),
  name: Type.String(),
  state: OneOf('IN_PROGRESS', 'UPCOMING'),
  startsAt: Instant,
  endsAt: Instant,
  /** The guest's home city. */
  city: Nullable(Type.String()),
  styles: Type.Array(Named),
});
export type PublicStudioGuest = Static<typeof PublicStudioGuest>;

export const PublicStudio = Type.Object({
  slug: Type.String(),
  name: Type.String(),
  city: Type.String(),
  address: Nullable(Type.String()),
  timezone: Type.String(),
  logoUrl: Nullable(Type.String()),
  coverUrl: Nullable(Type.String()),
  photos: Type.Array(Type.Object({ url: Type.String() })),
  bio: Nullable(Type.String()),
  instagram: Nullable(Type.String()),
  website: Nullable(Type.String()),
  publicEmail: Nullable(Type.String()),
  phone: Nullable(Type.String()),
  hours: Type.Array(HoursRule),
  team: Type.Array(PublicStudioMember),
  guests: Type.Array(PublicStudioGuest),
  /** Null if the studio doesn't use stations. */
  stationsCount: Nullable(Type.Integer()),
  allowDirectArtistRequests: Type.Boolean(),
  acceptsStudioRequests: Type.Boolean(),
});
export type PublicStudio = Static<typeof PublicStudio>;

// Examples of a style

export const StyleExamples = Type.Object({
  items: Type.Array(
    Type.Object({
      imageUrl: Type.String(),
      artist: Nullable(Type.Object({ slug: Type.String(), displayName: Type.String() })),
    }),
  ),
});
export type StyleExamples = Static<typeof StyleExamples>;
