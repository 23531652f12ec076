import { boolean, integer, pgTable, primaryKey, text, uuid } from 'drizzle-orm/pg-core';
import { WorkKind, WorkSplitKind } from '../../../contract/studio-team.ts';
import { StudioNotificationKind, StudioRole } from '../../../contract/studios.ts';
import { id, instant, oneOf, someOf, stamp } from './columns.ts';

export const studios = pgTable('studios', {
  id: id(),
  slug: text().notNull(),
  name: text().notNull(),
  city: text().notNull().default(''),
  citySlug: text(),
  address: text(),
  bio: text(),
  published: boolean().notNull().default(false),
  coverUrl: text(),
  logoUrl: text(),
  publicEmail: text(),
  phone: text(),
  instagram: text(),
  website: text(),
  timezone: text().notNull().default('Europe/Rome'),
  acceptsStudioRequests: boolean().notNull().default(true),
  autoSuggestArtist: boolean().notNull().default(true),
  sharedCalendar: boolean().notNull().default(true),
  stationsEnabled: boolean().notNull().default(false),
  guestManagement: boolean().notNull().default(true),
  preventConflicts: boolean().notNull().default(true),
  allowDirectArtistRequests: boolean().notNull().default(true),
  notificationsOff: someOf(StudioNotificationKind.enum),
  createdBy: uuid(),
  createdAt: stamp(),
  /** A closed studio no longer exists for anybody. */
  closedAt: instant(),
});

export const studioMembers = pgTable('studio_members', {
  id: id(),
  studioId: uuid().notNull(),
  /** Null until the invitation is accepted. */
  userId: uuid(),
  email: text().notNull(),
  name: text().notNull(),
  role: oneOf(StudioRole.enum).notNull(),
  status: oneOf(['INVITED', 'ACTIVE']).notNull(),
  title: text(),
  splitKind: oneOf(WorkSplitKind.enum),
  /** Per cent for PERCENT, else whole euros. */
  splitValue: integer(),
  inviteHash: text(),
  inviteExpiresAt: instant(),
  invitedAt: instant(),
  joinedAt: instant(),
});

export const studioPhotos = pgTable('studio_photos', {
  id: id(),
  studioId: uuid().notNull(),
  url: text().notNull(),
  position: integer().notNull(),
});

export const studioHours = pgTable(
  'studio_hours',
  {
    studioId: uuid().notNull(),
    weekday: integer().notNull(),
    startMin: integer().notNull(),
    endMin: integer().notNull(),
  },
  (table) => [primaryKey({ columns: [table.studioId, table.weekday] })],
);

export const stations = pgTable('stations', {
  id: id(),
  studioId: uuid().notNull(),
  name: text().notNull(),
  label: text(),
  position: integer().notNull(),
  active: boolean().notNull().default(true),
});

export const studioGuests = pgTable('studio_guests', {
  id: id(),
  studioId: uuid().notNull(),
  memberId: uuid(),
  name: text().notNull(),
  city: text(),
  email: text(),
  startsAt: instant().notNull(),
  endsAt: instant().notNull(),
  stationId: uuid(),
  works: someOf(WorkKind.enum),
  slotsTotal: integer(),
  /**
   * False once the guest has been removed from the team. The studio keeps the dates but doesn't expect the
   * guest.
   */
  expected: boolean().notNull().default(true),
  createdAt: stamp(),
});

/** Changes that a member has yet to accept: a stay with these dates, or another role. */
export const studioApprovals = pgTable('studio_asks', {
  id: id(),
  memberId: uuid().notNull(),
  guestId: uuid(),
  startsAt: instant(),
  endsAt: instant(),
  role: oneOf(StudioRole.enum),
  tokenHash: text().notNull(),
  expiresAt: instant().notNull(),
  acceptedAt: instant(),
});
