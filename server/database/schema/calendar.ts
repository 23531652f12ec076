import { sql } from 'drizzle-orm';
import { boolean, date, integer, pgTable, primaryKey, text, uuid } from 'drizzle-orm/pg-core';
import { OpenSlotStatus } from '../../../contract/calendar.ts';
import { ConsentState } from '../../../contract/consents.ts';
import { BookingStatus, DepositState } from '../../../contract/shared.ts';
import { id, instant, locale, oneOf, stamp, timeRange } from './columns.ts';

/** Appointments and blocked time, in one table so that one constraint keeps a person from being in two places. */
export const calendarEntries = pgTable('calendar_entries', {
  id: id(),
  /** Who tattoos, with or without an artist page. */
  personId: uuid().notNull(),
  kind: oneOf(['BOOKING', 'BLOCK']).notNull(),
  status: oneOf(BookingStatus.enum).notNull().default('CONFIRMED'),
  startsAt: instant().notNull(),
  endsAt: instant().notNull(),
  span: timeRange().generatedAlwaysAs(sql`tstzrange(starts_at, ends_at)`),
  /** Stored over a clash by a studio that allows clashes. */
  forced: boolean().notNull().default(false),
  /** Hidden from the artist and the agenda. */
  removedAt: instant(),
  /** The artist's private note, or the reason of a block. */
  notes: text(),
  studioId: uuid(),
  stationId: uuid(),
  /** The place that was agreed on, unless it is the studio, which may get another name. */
  venue: text(),
  city: text(),
  /** The guest spot, convention or stay for which it was agreed on, also after that was deleted. */
  journeyId: uuid(),
  /** The studio that it left with its artist, and to which it returns with them. */
  leftStudioId: uuid(),
  submissionId: uuid(),
  offeredDateId: uuid(),
  clientName: text(),
  clientEmail: text(),
  clientPhone: text(),
  clientUserId: uuid(),
  /** The client's account is gone: the contacts go too, as soon as the appointment is over. */
  clientGone: boolean().notNull().default(false),
  title: text(),
  priceCents: integer(),
  cancellationHours: integer(),
  /** Opens the calendar file without a session. */
  calendarKey: text(),
  rescheduleRequestedAt: instant(),
  /** What the client wrote with that, where no conversation holds it. */
  rescheduleText: text(),
  /** When its client was last written to about the time. */
  toldAt: instant(),
  cancelledAt: instant(),
  cancelReason: text(),
  depositState: oneOf(DepositState.enum).notNull().default('NONE'),
  depositCents: integer().notNull().default(0),
  depositDueAt: instant(),
  depositRelease: boolean().notNull().default(false),
  createdAt: stamp(),
});

/** Read from the linked calendar. */
export const busyTimes = pgTable(
  'busy_times',
  {
    personId: uuid().notNull(),
    externalId: text().notNull(),
    startsAt: instant().notNull(),
    endsAt: instant().notNull(),
    allDay: boolean().notNull().default(false),
    title: text().notNull().default(''),
    id: uuid().notNull().defaultRandom(),
  },
  (table) => [primaryKey({ columns: [table.personId, table.externalId] })],
);

/** A day without a row is not a working day. */
export const workingHours = pgTable(
  'working_hours',
  {
    personId: uuid().notNull(),
    weekday: integer().notNull(),
    startMin: integer().notNull(),
    endMin: integer().notNull(),
    work: text().notNull().default('CUSTOM'),
    label: text(),
  },
  (table) => [primaryKey({ columns: [table.personId, table.weekday] })],
);

/** Periods may overlap: an edit adds the new one before it removes the old one. */
export const unavailablePeriods = pgTable('unavailable_periods', {
  id: id(),
  personId: uuid().notNull(),
  startsOn: date().notNull(),
  endsOn: date().notNull(),
  note: text(),
});

/** Guest spots and conventions of an artist. */
export const workWindows = pgTable('work_windows', {
  id: id(),
  artistId: uuid().notNull(),
  kind: oneOf(['GUEST_SPOT', 'CONVENTION']).notNull(),
  title: text().notNull(),
  city: text(),
  citySlug: text(),
  venue: text(),
  startsAt: instant(),
  endsAt: instant(),
  dateLabel: text(),
  walkIns: boolean().notNull().default(false),
  flashOnly: boolean().notNull().default(false),
  createdAt: stamp(),
});

/** SLOT is one freed session, HOURS one day of walk-ins at a convention. */
export const openSlots = pgTable('open_slots', {
  id: id(),
  artistId: uuid().notNull(),
  kind: oneOf(['SLOT', 'HOURS']).notNull().default('SLOT'),
  windowId: uuid(),
  startsAt: instant().notNull(),
  endsAt: instant().notNull(),
  note: text(),
  status: oneOf(OpenSlotStatus.enum).notNull().default('OPEN'),
  createdAt: stamp(),
});

export const openSlotClaims = pgTable('open_slot_claims', {
  id: id(),
  openSlotId: uuid().notNull(),
  name: text().notNull(),
  email: text().notNull(),
  phone: text(),
  locale: locale().notNull().default('it'),
  note: text(),
  userId: uuid(),
  createdAt: stamp(),
});

/** Made when the artist first looks at it. */
export const calendarLinks = pgTable('calendar_links', {
  artistId: uuid().primaryKey(),
  feedKey: text().notNull(),
  accountEmail: text(),
  /** Encrypted with a key derived from the server's secret. */
  refreshTokenSealed: text(),
  /** Of an attempt to link a calendar that is under way: what Google has to bring back. */
  linkState: text(),
  linkStartedAt: instant(),
  pullBusy: boolean().notNull().default(true),
  pushEvents: boolean().notNull().default(true),
  lastSyncAt: instant(),
  lastError: text(),
});

/**
 * What has become of the consent form of a studio's appointment. An untouched form has no row, and answers are never
 * stored.
 */
export const consents = pgTable('consents', {
  entryId: uuid().notNull(),
  /** Where it is signed. The appointment may have gone elsewhere, and come back. */
  studioId: uuid(),
  state: oneOf(ConsentState.enum).notNull().default('TO_SEND'),
  token: text(),
  isMinor: boolean().notNull().default(false),
  sentAt: instant(),
  printedAt: instant(),
  signedAt: instant(),
});
