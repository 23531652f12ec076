import { Type, type Static } from 'typebox';
import { Flash, FlashStatus } from './discovery.ts';
import {
  ARTIST_NAME_MAX,
  CITY_MAX,
  FLASH_TITLE_MAX,
  LANGUAGES_MAX,
  LANGUAGE_NAME_MAX,
  LINK_MAX,
  LOOKING_FOR_MAX,
  MAX_PAGE_STYLES,
  MAX_WANTED_STYLES,
  MAX_WANTED_ZONES,
  WANTED_MAX_SESSIONS,
  WANTED_NOTE_MAX,
  WANTED_TEXT_MAX,
  WANTED_TITLE_MAX,
  WORKPLACE_MAX,
} from './limits.ts';
import { Body, Nullable, OneOf, Patch, ShownLists, Text } from './schema.ts';
import {
  AvailabilityHint,
  BooksStatus,
  Centimetres,
  Instant,
  Named,
  PictureUrl,
  Slug,
  TypedEmail,
  WholePrice,
  ZoneRef,
} from './shared.ts';

// Profile

export const ProfileMissingField = OneOf('COVER', 'PHOTO', 'CITY', 'STYLES', 'PORTFOLIO', 'BIO');
export type ProfileMissingField = Static<typeof ProfileMissingField>;

export const WorkMode = OneOf('SOLO', 'STUDIO');
export type WorkMode = Static<typeof WorkMode>;

export const ArtistProfile = Type.Object({
  slug: Type.String(),
  /** Absolute URL. */
  publicUrl: Type.String(),
  published: Type.Boolean(),
  missing: Type.Array(ProfileMissingField),
  timezone: Type.String(),
  displayName: Nullable(Type.String()),
  city: Nullable(Type.String()),
  studioName: Nullable(Type.String()),
  bio: Nullable(Type.String()),
  lookingForText: Nullable(Type.String()),
  languages: Type.Array(Type.String()),
  /** The artist's own photo. */
  logoUrl: Nullable(Type.String()),
  coverUrl: Nullable(Type.String()),
  socials: Type.Object({
    instagram: Nullable(Type.String()),
    publicEmail: Nullable(Type.String()),
    website: Nullable(Type.String()),
  }),
  showPublicEmail: Type.Boolean(),
  stylesMain: Type.Array(Named),
  stylesSecondary: Type.Array(Named),
  books: Type.Object({ status: BooksStatus, nextOpeningAt: Nullable(Instant) }),
  next: Nullable(AvailabilityHint),
  portfolioCount: Type.Integer(),
  flashAvailable: Type.Integer(),
  studios: Type.Array(Type.Object({ id: Type.String(), name: Type.String() })),
  workMode: Nullable(WorkMode),
  /** 1 to 5; null once onboarding is complete. */
  wizardStep: Nullable(Type.Integer()),
});
export type ArtistProfile = Static<typeof ArtistProfile>;

export const ArtistProfilePatch = Patch({
  workMode: WorkMode,
  displayName: Text(1, ARTIST_NAME_MAX),
  city: Text(1, CITY_MAX),
  studioName: Nullable(Text(0, WORKPLACE_MAX)),
  /** At most `BIO_MAX` characters, unless the stored text is already longer. */
  bio: Nullable(Text(0, 20_000)),
  lookingForText: Nullable(Text(0, LOOKING_FOR_MAX)),
  languages: Type.Array(Text(1, LANGUAGE_NAME_MAX), { maxItems: LANGUAGES_MAX }),
  logoUrl: Nullable(PictureUrl),
  coverUrl: Nullable(PictureUrl),
  styleSlugs: Type.Array(Slug, { maxItems: MAX_PAGE_STYLES, uniqueItems: true }),
  secondaryStyleSlugs: Type.Array(Slug, { maxItems: MAX_PAGE_STYLES, uniqueItems: true }),
  /** A handle or a profile URL. */
  instagram: Nullable(Text(0, LINK_MAX)),
  publicEmail: Nullable(TypedEmail),
  showPublicEmail: Type.Boolean(),
  website: Nullable(Text(0, LINK_MAX)),
  published: Type.Boolean(),
  onboarded: Type.Boolean(),
  from: ShownLists('languages', 'styleSlugs', 'secondaryStyleSlugs'),
});
export type ArtistProfilePatch = Static<typeof ArtistProfilePatch>;

// Portfolio and flash

export const PortfolioItem = Type.Object({
  id: Type.String(),
  imageUrl: Type.String(),
  alt: Nullable(Type.String()),
  healed: Type.Boolean(),
  style: Nullable(Named),
  zone: Nullable(ZoneRef),
  sizeCm: Nullable(Type.Integer()),
  hours: Nullable(Type.Integer()),
  position: Type.Integer(),
});
export type PortfolioItem = Static<typeof PortfolioItem>;

export const WorkList = Type.Object({
  portfolio: Type.Array(PortfolioItem),
  flash: Type.Array(Flash),
  counts: Type.Object({ ARCHIVED: Type.Integer() }),
});
export type WorkList = Static<typeof WorkList>;

/** `archived` includes archived designs. */
export const WorkQuery = Type.Object({ archived: Type.Optional(OneOf('1')) });
export type WorkQuery = Static<typeof WorkQuery>;

export const NewPortfolioItemBody = Body({
  imageUrl: PictureUrl,
  healed: Type.Boolean(),
  position: Type.Integer({ minimum: 0, maximum: 100_000 }),
});
export type NewPortfolioItemBody = Static<typeof NewPortfolioItemBody>;

export const PortfolioPatch = Patch({
  healed: Type.Boolean(),
  styleSlug: Nullable(Slug),
  zoneSlug: Nullable(Slug),
  sizeCm: Nullable(Centimetres),
  hours: Nullable(Type.Integer({ minimum: 1, maximum: 200 })),
});
export type PortfolioPatch = Static<typeof PortfolioPatch>;

export const NewFlashBody = Body({
  imageUrl: PictureUrl,
  title: Text(1, FLASH_TITLE_MAX),
  priceCents: WholePrice,
  sizeCm: Centimetres,
  availableUntil: Nullable(Instant),
  styleSlug: Nullable(Slug),
});
export type NewFlashBody = Static<typeof NewFlashBody>;

export const FlashStatusBody = Body({
  status: FlashStatus,
  /** The status that the artist saw. The request fails if it has changed since. */
  from: Type.Optional(FlashStatus),
});
export type FlashStatusBody = Static<typeof FlashStatusBody>;

// Wanted posts

export const WantedBody = Body({
  title: Text(1, WANTED_TITLE_MAX),
  description: Text(0, WANTED_TEXT_MAX),
  zoneSlugs: Type.Array(Slug, { maxItems: MAX_WANTED_ZONES }),
  sizeMinCm: Centimetres,
  sizeMaxCm: Centimetres,
  styleSlugs: Type.Array(Slug, { maxItems: MAX_WANTED_STYLES }),
  moodSlugs: Type.Array(Slug, { maxItems: 50 }),
  sessions: Type.Integer({ minimum: 1, maximum: WANTED_MAX_SESSIONS }),
  reducedRate: Type.Boolean(),
  priceNote: Nullable(Text(0, WANTED_NOTE_MAX)),
  city: Nullable(Text(0, CITY_MAX)),
  expiresAt: Nullable(Instant),
});
export type WantedBody = Static<typeof WantedBody>;

/** To reopen an expired post, also send `expiresAt: null`. */
export const WantedPatch = Patch({
  ...WantedBody.properties,
  status: OneOf('OPEN', 'PAUSED'),
  from: ShownLists('zoneSlugs', 'styleSlugs', 'moodSlugs'),
});
export type WantedPatch = Static<typeof WantedPatch>;

// Waiting list

export const WaitlistEntry = Type.Object({
  id: Type.String(),
  name: Type.String(),
  email: Type.String(),
  phone: Nullable(Type.String()),
  note: Nullable(Type.String()),
  neededHours: Nullable(Type.Integer()),
  noticeHours: Nullable(Type.Integer()),
  createdAt: Instant,
  /** When a freed slot was last offered. */
  notifiedAt: Nullable(Instant),
});
export type WaitlistEntry = Static<typeof WaitlistEntry>;
