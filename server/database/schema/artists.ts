import { boolean, integer, pgTable, text, uuid } from 'drizzle-orm/pg-core';
import { ClaimStatus } from '../../../contract/admin.ts';
import { WorkMode } from '../../../contract/artist-work.ts';
import { FlashStatus } from '../../../contract/discovery.ts';
import { ArtistNotificationKey, Currency, RequestFormField, SmartRule } from '../../../contract/settings.ts';
import { PaymentMethod } from '../../../contract/shared.ts';
import { id, instant, locale, oneOf, someOf, stamp, texts } from './columns.ts';

/** Slugs of artist pages and unclaimed pages, which must differ from one another. */
export const pageSlugs = pgTable('page_slugs', {
  slug: text().primaryKey(),
});

export const artists = pgTable('artists', {
  id: id(),
  userId: uuid().notNull(),
  slug: text().notNull(),
  displayName: text().notNull(),
  city: text(),
  citySlug: text(),
  studioName: text(),
  /**
   * The studio that `studioName` refers to, if the artist chose it from their own studios. Another studio may
   * take the same name later.
   */
  studioId: uuid(),
  workMode: oneOf(WorkMode.enum),
  bio: text(),
  lookingForText: text(),
  languages: texts(),
  /** The artist's own photo. */
  logoUrl: text(),
  coverUrl: text(),
  instagram: text(),
  publicEmail: text(),
  showPublicEmail: boolean().notNull().default(false),
  website: text(),
  /** Whether the artist has answered the question about contact details, even if only with "none". */
  contactsSeen: boolean().notNull().default(false),
  styleSlugs: texts(),
  secondaryStyleSlugs: texts(),
  published: boolean().notNull().default(false),
  firstPublishedAt: instant(),
  onboarded: boolean().notNull().default(false),
  timezone: text().notNull().default('Europe/Rome'),
  /** Name, studio and city, in lower case without accents. */
  searchText: text().notNull().default(''),
  /** When the artist is next available, as of the last check. Sorts the directory. */
  nextDate: instant(),
  createdAt: stamp(),
});

/** One row per artist, made with the profile. The defaults are a new artist's settings. */
export const artistSettings = pgTable('artist_settings', {
  artistId: uuid().primaryKey(),
  cancellationHours: integer().notNull().default(48),
  bufferMin: integer().notNull().default(0),
  maxPerDay: integer(),
  defaultBookingMin: integer().default(180),
  depositCents: integer().notNull().default(0),
  depositDueHours: integer().default(48),
  confirmOnDeposit: boolean().notNull().default(true),
  releaseUnpaidSlot: boolean().notNull().default(true),
  viaVellora: boolean().notNull().default(false),
  autoConfirmOnPayment: boolean().notNull().default(true),
  paymentMethods: someOf(PaymentMethod.enum),
  paymentLink: text(),
  paymentNote: text(),
  currency: oneOf(Currency.enum).notNull().default('EUR'),
  acceptsCustom: boolean().notNull().default(true),
  acceptsFlash: boolean().notNull().default(true),
  acceptsCoverUp: boolean().notNull().default(true),
  acceptsConsultation: boolean().notNull().default(true),
  lookingFor: texts(),
  notAccepting: texts(),
  minSizeCm: integer(),
  minProjectCents: integer(),
  maxSizeCm: integer().notNull().default(300),
  priceMinCents: integer().notNull().default(0),
  priceMaxCents: integer().notNull().default(2000000),
  /** Fields of a brief that clients may leave empty. */
  formOptional: someOf(RequestFormField.enum).default(['BUDGET', 'PLACEMENT_PHOTO', 'EXTRA_NOTES']),
  respondsInDays: integer().notNull().default(3),
  booksOpen: boolean().notNull().default(true),
  booksUntil: instant(),
  nextOpeningAt: instant(),
  requestLimit: integer(),
  closeAtLimit: boolean().notNull().default(false),
  autoCloseWhenFull: boolean().notNull().default(false),
  autoCloseHorizonDays: integer().notNull().default(30),
  flashWhenBooksClosed: boolean().notNull().default(false),
  /** When the job for alerts last noticed that the books had opened. */
  booksOpenedAt: instant(),
  booksClosedAt: instant(),
  booksClosedBy: oneOf(['ARTIST', 'LIMIT', 'FULL']),
  notificationsOff: someOf(ArtistNotificationKey.enum),
  smartRulesOff: someOf(SmartRule.enum),
  appointmentReminderHours: integer().notNull().default(24),
  proposalReminderHours: integer().notNull().default(48),
  marketingOptIn: boolean().notNull().default(false),
});

export const unclaimedProfiles = pgTable('unclaimed_profiles', {
  slug: text().primaryKey(),
  displayName: text().notNull(),
  whereText: text().notNull(),
  city: text(),
  citySlug: text(),
  instagram: text(),
  styleSlugs: texts(),
  sourceText: text(),
  sourceUrl: text(),
  /** Set when staff remove the page, or when its artist deletes their account. */
  hiddenAt: instant(),
  /** Set by an approved claim. */
  artistId: uuid(),
  searchText: text().notNull().default(''),
  createdAt: stamp(),
});

export const profileClaims = pgTable('profile_claims', {
  id: id(),
  unclaimedSlug: text().notNull(),
  email: text().notNull(),
  instagram: text().notNull(),
  /** The account that made the claim, if it was signed in. */
  userId: uuid(),
  name: text(),
  locale: locale().notNull().default('it'),
  status: oneOf(ClaimStatus.enum).notNull().default('PENDING'),
  createdAt: stamp(),
  changedAt: stamp(),
  reviewedAt: instant(),
  reviewNote: text(),
});

export const portfolioItems = pgTable('portfolio_items', {
  id: id(),
  artistId: uuid().notNull(),
  imageUrl: text().notNull(),
  alt: text(),
  healed: boolean().notNull().default(false),
  styleSlug: text(),
  zoneSlug: text(),
  sizeCm: integer(),
  hours: integer(),
  position: integer().notNull().default(0),
  createdAt: stamp(),
});

export const flashDesigns = pgTable('flash_designs', {
  id: id(),
  artistId: uuid().notNull(),
  title: text().notNull(),
  imageUrl: text(),
  priceCents: integer().notNull(),
  sizeCm: integer().notNull(),
  sizeMaxCm: integer(),
  placement: text(),
  styleSlug: text(),
  availableUntil: instant(),
  status: oneOf(FlashStatus.enum).notNull().default('AVAILABLE'),
  reservedUntil: instant(),
  archivedAt: instant(),
  /** The request that holds the design. Null if the artist reserved it by hand. */
  heldBy: uuid(),
  createdAt: stamp(),
});

export const wantedPosts = pgTable('wanted_posts', {
  id: id(),
  artistId: uuid().notNull(),
  title: text().notNull(),
  description: text().notNull().default(''),
  zoneSlugs: texts(),
  sizeMinCm: integer().notNull(),
  sizeMaxCm: integer().notNull(),
  styleSlugs: texts(),
  moodSlugs: texts(),
  sessions: integer().notNull().default(1),
  reducedRate: boolean().notNull().default(false),
  priceNote: text(),
  city: text(),
  expiresAt: instant(),
  status: oneOf(['OPEN', 'PAUSED']).notNull().default('OPEN'),
  createdAt: stamp(),
});

export const waitlistEntries = pgTable('waitlist_entries', {
  id: id(),
  artistId: uuid().notNull(),
  /** The account that joined. Null for guests. */
  userId: uuid(),
  name: text().notNull(),
  email: text().notNull(),
  phone: text(),
  locale: locale().notNull().default('it'),
  note: text(),
  neededHours: integer(),
  noticeHours: integer(),
  createdAt: stamp(),
  notifiedAt: instant(),
});

/** Maintained by the site's operator, directly in SQL. */
export const conventions = pgTable('conventions', {
  id: id(),
  name: text().notNull(),
  /** The name in lower case without accents. Matches the titles of artists' own convention dates. */
  nameKey: text().notNull(),
  city: text().notNull(),
  citySlug: text().notNull(),
  venue: text(),
  coverUrl: text(),
  startsAt: instant().notNull(),
  endsAt: instant(),
  edition: text(),
  tagline: text(),
  lineupComplete: boolean().notNull().default(false),
});
