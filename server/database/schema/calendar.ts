import { sql } from 'drizzle-orm';
import { boolean, date, integer, pgTable, primaryKey, text, uuid } from 'drizzle-orm/pg-core';
import { OpenSlotStatus } from '../../../contract/calendar.ts';
import { ConsentState } from '../../../contract/consents.ts';
import { BookingStatus, DepositState } from '../../../contract/shared.ts';
import { id, instant, locale, oneOf, stamp, timeRange } from './columns.ts';

/** Appointments and blocked time. They share a table so that one constraint can prevent overlaps. */
export const calendarEntries = pgTable('calendar_entries', {
  id: id(),
  /** The person who tattoos, with or without an artist page. */
  personId: uuid().notNull(),
  kind: oneOf(['BOOKING', 'BLOCK']).notNull(),
  status: oneOf(BookingStatus.enum).notNull().default('CONFIRMED'),
  startsAt: instant().notNull(),
  endsAt: instant().notNull(),
  span: timeRange().generatedAlwaysAs(sql`tstzrange(starts_at, ends_at)`),
  /** Saved despite a conflict, in a studio that allows conflicts. */
  forced: boolean().notNull().default(false),
  /** When the entry was hidden from the artist and the studio's agenda. */
  removedAt: instant(),
  /** The artist's private note, or the reason for a block. */
  notes: text(),
  studioId: uuid(),
  stationId: uuid(),
  /** The agreed place. Null if it is the studio, whose name may change. */
  venue: text(),
  city: text(),
  /**
   * The guest spot, convention or stay for which the appointment was made. Kept even after that is deleted.
   */
  journeyId: uuid(),
  /** The artist won't be at the agreed place, so the appointment has to be moved. */
  placeLost: boolean().notNull().default(false),
  /** The studio that the artist has left. The appointment moved with them, and moves back if they return. */
  leftStudioId: uuid(),
  /** The studio whose desk booked the appointment. The artist may not know how to reach the client. */
  deskStudioId: uuid(),
  submissionId: uuid(),
  offeredDateId: uuid(),
  clientName: text(),
  clientEmail: text(),
  clientPhone: text(),
  clientUserId: uuid(),
  /**
   * The client has deleted their account. Their contact details are deleted as soon as the appointment is
   * over.
   */
  clientGone: boolean().notNull().default(false),
  title: text(),
  priceCents: integer(),
  cancellationHours: integer(),
  /** Secret key for downloading the calendar file without a session. */
  calendarKey: text(),
  rescheduleRequestedAt: instant(),
  /** The client's message about rescheduling, if there is no conversation to hold it. */
  rescheduleText: text(),
  /** When the client was last notified of the time. */
  toldAt: instant(),
  cancelledAt: instant(),
  cancelReason: text(),
  depositState: oneOf(DepositState.enum).notNull().default('NONE'),
  depositCents: integer().notNull().default(0),
  depositDueAt: instant(),
  depositRelease: boolean().notNull().default(false),
  createdAt: stamp(),
});

/** Busy times imported from the linked calendar. */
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

/** A weekday without a row is a day off. */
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

/** Created when the artist first opens the settings. */
export const calendarLinks = pgTable('calendar_links', {
  artistId: uuid().primaryKey(),
  feedKey: text().notNull(),
  accountEmail: text(),
  /** Encrypted with a key derived from the server's secret. */
  refreshTokenSealed: text(),
  /** OAuth state of a pending attempt to link a calendar. Google must send it back. */
  linkState: text(),
  linkStartedAt: instant(),
  pullBusy: boolean().notNull().default(true),
  pushEvents: boolean().notNull().default(true),
  lastSyncAt: instant(),
  lastError: text(),
});

/**
 * State of the consent form for an appointment in a studio. An untouched form has no row, and the client's
 * answers are never stored.
 */
export const consents = pgTable('consents', {
  entryId: uuid().notNull(),
  /** The studio where the form is signed. The appointment may have moved to another studio and back. */
  studioId: uuid(),
  state: oneOf(ConsentState.enum).notNull().default('TO_SEND'),
  token: text(),
  isMinor: boolean().notNull().default(false),
  sentAt: instant(),
  printedAt: instant(),
  signedAt: instant(),
});
