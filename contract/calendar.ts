import { Type, type Static } from 'typebox';
import {
  CALENDAR_NOTE_MAX,
  CONTACT_NAME_MAX,
  MANUAL_MAX_LENGTH,
  MANUAL_MIN_LENGTH,
  PERIOD_NOTE_MAX,
  PHONE_MAX,
} from './limits.ts';
import { Body, Nullable, OneNumberOf, OneOf, Patch, Text } from './schema.ts';
import {
  BookingStatus,
  Cents,
  DateKey,
  DepositNote,
  HoursRule,
  Instant,
  MinuteOfDay,
  Named,
  ShortClient,
  TypedEmail,
  Uuid,
} from './shared.ts';

/** An artist's working hours on one day. Null on weekdays without working hours. */
export const DayHours = Type.Object({ startMin: MinuteOfDay, endMin: MinuteOfDay });
export type DayHours = Static<typeof DayHours>;

/** Length of a calendar entry, in minutes. */
const Duration = Type.Integer({ minimum: 30, maximum: 12_000 });

// Reading the calendar

export const CalendarAppointment = Type.Object({
  id: Type.String(),
  status: BookingStatus,
  startsAt: Instant,
  durationMin: Type.Integer(),
  client: ShortClient,
  clientName: Type.String(),
  submissionId: Nullable(Type.String()),
  /** Italian name of one of the project's zones. */
  projectWord: Nullable(Type.String()),
  /** The artist won't be at the agreed place, so the appointment has to be moved. */
  placeLost: Type.Optional(Type.Boolean()),
});
export type CalendarAppointment = Static<typeof CalendarAppointment>;

export const BlockedTime = Type.Object({
  id: Type.String(),
  startsAt: Instant,
  durationMin: Type.Integer(),
  note: Nullable(Type.String()),
  labelText: OneOf('Bloccato'),
});
export type BlockedTime = Static<typeof BlockedTime>;

/** Busy time from the linked external calendar. */
export const BusyTime = Type.Object({
  id: Type.String(),
  startsAt: Instant,
  durationMin: Type.Integer(),
  allDay: Type.Boolean(),
  title: Type.String(),
});
export type BusyTime = Static<typeof BusyTime>;

export const FreeSlot = Type.Object({
  startsAt: Instant,
  durationMin: Type.Integer(),
  /** Published on the walk-in board as the open slot `openSlotId`. */
  offered: Type.Boolean(),
  openSlotId: Nullable(Type.String()),
});
export type FreeSlot = Static<typeof FreeSlot>;

/** Set if the artist works elsewhere that day. */
export const DayContext = Type.Object({ kind: OneOf('CONVENTION', 'GUEST_SPOT'), city: Type.String() });
export type DayContext = Static<typeof DayContext>;

export const CalendarDay = Type.Object({
  day: DateKey,
  hours: Nullable(DayHours),
  /** Listed under the day they start. Cancelled ones are in `cancelled`. */
  appointments: Type.Array(CalendarAppointment),
  cancelled: Type.Array(CalendarAppointment),
  blocked: Type.Array(BlockedTime),
  /** Listed under every day that they overlap. */
  busy: Type.Array(BusyTime),
  unavailable: Nullable(Type.Object({ id: Type.String(), note: Nullable(Type.String()) })),
  free: Type.Array(FreeSlot),
  context: Nullable(DayContext),
});
export type CalendarDay = Static<typeof CalendarDay>;

export const CalendarRange = Type.Object({
  /** Includes days without entries. */
  days: Type.Array(CalendarDay),
  /** From the earliest start to the latest end of the regular working week. */
  hours: Nullable(DayHours),
  rules: Type.Array(HoursRule),
  /** Minutes kept free around appointments. */
  bufferMin: Type.Integer(),
});
export type CalendarRange = Static<typeof CalendarRange>;

/** `from` is the Monday of the week, or the first day of the month. */
export const CalendarQuery = Type.Object({ view: OneOf('week', 'month'), from: DateKey });
export type CalendarQuery = Static<typeof CalendarQuery>;

export const FreeTimesQuery = Type.Object({
  durationMin: Type.Integer({ minimum: 60, maximum: 12_000 }),
  take: Type.Optional(Type.Integer({ minimum: 1, maximum: 50 })),
  submissionId: Type.Optional(Uuid),
});
export type FreeTimesQuery = Static<typeof FreeTimesQuery>;

export const FreeWindow = Type.Object({
  startsAt: Instant,
  endsAt: Instant,
  freeMinutes: Type.Integer(),
  /** Matches the client's preferred days, part of the day and time frame. */
  preferred: Type.Boolean(),
  /** Matches the preferred days and part of the day. */
  matchesClientPreference: Type.Boolean(),
  /** City where the artist works at that time, if it isn't their own. */
  city: Type.Optional(Type.String()),
  /** Other windows in the list are closer to the client. */
  isFurther: Type.Optional(Type.Boolean()),
  /** Another client can already choose a date at this time. */
  isOffered: Type.Optional(Type.Boolean()),
});
export type FreeWindow = Static<typeof FreeWindow>;

export const GapsQuery = Type.Object({ from: DateKey, days: OneNumberOf(1, 3) });
export type GapsQuery = Static<typeof GapsQuery>;

/** An open request that would fit into a gap. */
export const GapCandidate = Type.Object({
  submissionId: Type.String(),
  client: ShortClient,
  fitLabel: OneOf('ALTA', 'BUONA', 'POSSIBILE'),
  zones: Type.Array(Type.String()),
  style: Nullable(Type.String()),
  neededMinutes: Type.Integer(),
});
export type GapCandidate = Static<typeof GapCandidate>;

export const CalendarGap = Type.Object({
  startsAt: Instant,
  endsAt: Instant,
  freeMinutes: Type.Integer(),
  /** Number of requests that would fit. `candidates` lists the best matches. */
  fitting: Type.Integer(),
  candidates: Type.Array(GapCandidate),
});
export type CalendarGap = Static<typeof CalendarGap>;

export const CalendarGaps = Type.Object({ gaps: Type.Array(CalendarGap) });
export type CalendarGaps = Static<typeof CalendarGaps>;

// Appointments and blocked time

export const Booking = Type.Object({
  id: Type.String(),
  status: BookingStatus,
  startsAt: Instant,
  durationMin: Type.Integer(),
  client: Type.Object({
    ...ShortClient.properties,
    email: Nullable(Type.String()),
    phone: Nullable(Type.String()),
  }),
  clientName: Type.String(),
  submissionId: Nullable(Type.String()),
  hasThread: Type.Boolean(),
  /** The artist's private notes. */
  notes: Nullable(Type.String()),
  /** Message from a client who asks for another date and has no conversation with the artist. */
  rescheduleText: Type.Optional(Type.String()),
  /** `zones` and `styles` are Italian names. */
  zones: Type.Array(Type.String()),
  styles: Type.Array(Type.String()),
  project: Nullable(Type.Object({ placement: Nullable(Type.String()) })),
  title: Nullable(Type.String()),
  priceCents: Nullable(Cents),
  /** Deposit that the client still has to pay for this appointment. Confirming the appointment marks it as received. */
  depositDueCents: Nullable(Cents),
  /** When the appointment is cancelled automatically, unless the artist confirms it first. */
  lostAt: Type.Optional(Instant),
  /** The artist's statement about the deposit. */
  depositNote: Type.Optional(DepositNote),
  /** Place for which the appointment was agreed, if the artist won't be there that day. */
  placeElsewhere: Type.Optional(Type.String()),
  /** This is the request's last appointment, and another session is planned. */
  morePlanned: Type.Optional(Type.Boolean()),
  /** The client left no email address, so the studio that made the booking is asked to notify them of changes. */
  toldByStudio: Type.Optional(Type.Boolean()),
});
export type Booking = Static<typeof Booking>;

export const ArtistBookingBody = Body({
  clientName: Text(1, CONTACT_NAME_MAX),
  startsAt: Instant,
  durationMin: Type.Integer({ minimum: MANUAL_MIN_LENGTH, maximum: MANUAL_MAX_LENGTH }),
  status: OneOf('PENDING', 'CONFIRMED'),
  // Only for a known client:
  clientEmail: Type.Optional(Nullable(TypedEmail)),
  clientPhone: Type.Optional(Nullable(Text(0, PHONE_MAX))),
  submissionId: Type.Optional(Nullable(Uuid)),
});
export type ArtistBookingBody = Static<typeof ArtistBookingBody>;

export const RescheduleBody = Body({
  startsAt: Instant,
  durationMin: Duration,
  /** Whether to notify the client. */
  notify: Type.Boolean(),
  /** Start and length that the artist saw. The request fails if they have changed since. */
  from: Type.Optional(Body({ startsAt: Instant, durationMin: Type.Integer() })),
});
export type RescheduleBody = Static<typeof RescheduleBody>;

export const BookingStatusBody = Body({ status: OneOf('CONFIRMED', 'COMPLETED', 'CANCELLED') });
export type BookingStatusBody = Static<typeof BookingStatusBody>;

export const BookingNotesBody = Body({
  notes: Nullable(Text(0, CALENDAR_NOTE_MAX)),
  /** The notes before the edit. The request fails if the stored ones have changed since. */
  from: Type.Optional(Text(0, CALENDAR_NOTE_MAX)),
});
export type BookingNotesBody = Static<typeof BookingNotesBody>;

export const BlockTimeBody = Body({
  startsAt: Instant,
  durationMin: Duration,
  note: Nullable(Text(0, CALENDAR_NOTE_MAX)),
});
export type BlockTimeBody = Static<typeof BlockTimeBody>;

/** A client whose contact details the artist or the studio's desk may see. */
export const KnownClient = Type.Object({
  name: Type.String(),
  email: Nullable(Type.String()),
  phone: Nullable(Type.String()),
  /** The request that a new appointment for this client would belong to. */
  submissionId: Nullable(Type.String()),
  /** Tells this request apart from those of other clients with the same name. */
  project: Type.Optional(
    Type.Object({ title: Nullable(Type.String()), zones: Type.Array(Named), styles: Type.Array(Named) }),
  ),
  projectCount: Type.Integer(),
  lastAppointmentAt: Nullable(Instant),
  /**
   * Deposit that wasn't paid in time, so the client lost the appointment. Confirming the next appointment marks this
   * deposit as received.
   */
  lateDepositCents: Type.Optional(Cents),
});
export type KnownClient = Static<typeof KnownClient>;

/** `q` is the beginning of a name. */
export const ClientsQuery = Type.Object({ q: Type.Optional(Text(0, CONTACT_NAME_MAX)) });
export type ClientsQuery = Static<typeof ClientsQuery>;

// Working week and days off

export const WorkingHoursRule = Type.Object({
  ...HoursRule.properties,
  /** Defaults to `CUSTOM`. */
  work: Type.Optional(Text(0, 40)),
  label: Type.Optional(Text(0, 120)),
});
export type WorkingHoursRule = Static<typeof WorkingHoursRule>;

/** The whole week, each weekday at most once. */
export const ScheduleBody = Body({
  rules: Type.Array(WorkingHoursRule, { maxItems: 7 }),
  /** The week before the edit. Only the days that were edited are changed in the stored week. */
  from: Type.Optional(Type.Array(WorkingHoursRule, { maxItems: 7 })),
});
export type ScheduleBody = Static<typeof ScheduleBody>;

/** Upcoming appointments outside the new working hours. */
export const ScheduleCheck = Type.Object({
  outside: Type.Array(
    Type.Object({
      appointmentId: Type.String(),
      startsAt: Instant,
      endsAt: Instant,
      projectWord: Nullable(Type.String()),
      client: Nullable(ShortClient),
    }),
  ),
});
export type ScheduleCheck = Static<typeof ScheduleCheck>;

/** Includes both `startsOn` and `endsOn`. */
export const UnavailablePeriod = Type.Object({
  id: Type.String(),
  startsOn: DateKey,
  endsOn: DateKey,
  note: Nullable(Type.String()),
});
export type UnavailablePeriod = Static<typeof UnavailablePeriod>;

export const UnavailableBody = Body({
  startsOn: DateKey,
  endsOn: DateKey,
  note: Type.Optional(Text(0, PERIOD_NOTE_MAX)),
});
export type UnavailableBody = Static<typeof UnavailableBody>;

export const UnavailablePatch = Patch(UnavailableBody.properties);
export type UnavailablePatch = Static<typeof UnavailablePatch>;

// Open slots

export const OpenSlotStatus = OneOf('OPEN', 'FILLED', 'CLOSED');
export type OpenSlotStatus = Static<typeof OpenSlotStatus>;

export const OpenSlot = Type.Object({
  id: Type.String(),
  status: OpenSlotStatus,
  startsAt: Instant,
  durationMin: Type.Integer(),
  note: Nullable(Type.String()),
});
export type OpenSlot = Static<typeof OpenSlot>;

export const OpenSlotBody = Body({
  startsAt: Instant,
  durationMin: Duration,
  note: Nullable(Text(0, CALENDAR_NOTE_MAX)),
});
export type OpenSlotBody = Static<typeof OpenSlotBody>;

export const CloseOpenSlotBody = Body({ status: OneOf('FILLED') });
export type CloseOpenSlotBody = Static<typeof CloseOpenSlotBody>;

export const OpenSlotClaim = Type.Object({
  id: Type.String(),
  name: Type.String(),
  email: Nullable(Type.String()),
  phone: Nullable(Type.String()),
  note: Nullable(Type.String()),
  createdAt: Instant,
});
export type OpenSlotClaim = Static<typeof OpenSlotClaim>;

/** A request or waiting list entry that would fit into an open slot. */
export const OpenSlotMatch = Type.Object({
  kind: OneOf('REQUEST', 'WAITLIST'),
  submissionId: Nullable(Type.String()),
  waitlistId: Nullable(Type.String()),
  client: Nullable(ShortClient),
  clientName: Type.String(),
  /** 0 to 100. Always 0 for the waiting list. */
  fit: Type.Number(),
  neededMinutes: Nullable(Type.Integer()),
  neededHours: Nullable(Type.Number()),
  // Only for the waiting list:
  note: Nullable(Type.String()),
  noticeHours: Nullable(Type.Integer()),
  availability: Nullable(Type.String()),
  // Only for requests:
  zones: Type.Array(Type.String()),
  style: Nullable(Type.String()),
  project: Nullable(Type.String()),
});
export type OpenSlotMatch = Static<typeof OpenSlotMatch>;

export const OfferOpenSlotBody = Body({
  submissionIds: Type.Array(Uuid, { maxItems: 100 }),
  waitlistIds: Type.Array(Uuid, { maxItems: 100 }),
});
export type OfferOpenSlotBody = Static<typeof OfferOpenSlotBody>;

/** Number of clients who were notified. Those without an email address aren't counted. */
export const OfferedCount = Type.Object({ offered: Type.Integer() });
export type OfferedCount = Static<typeof OfferedCount>;

// External calendar

export const CalendarLink = Type.Object({
  connected: Type.Boolean(),
  /** Google no longer grants access. Busy times loaded up to `lastSyncAt` still block the calendar. */
  ended: Type.Boolean(),
  googleAvailable: Type.Boolean(),
  accountEmail: Nullable(Type.String()),
  pullBusy: Type.Boolean(),
  pushEvents: Type.Boolean(),
  lastSyncAt: Nullable(Instant),
  /** Italian message for the artist. */
  lastError: Nullable(Type.String()),
  /** Absolute URL of the calendar feed. Always set. */
  feedUrl: Type.String(),
});
export type CalendarLink = Static<typeof CalendarLink>;

export const CalendarLinkPatch = Patch({ pullBusy: Type.Boolean(), pushEvents: Type.Boolean() });
export type CalendarLinkPatch = Static<typeof CalendarLinkPatch>;

/** Query string of Google's callback, which the phone's browser passed to the app. */
export const GoogleAnswerBody = Body({ answer: Text(1, 5000) });
export type GoogleAnswerBody = Static<typeof GoogleAnswerBody>;

export const CalendarFeedParams = Type.Object({ key: Text(1, 200) });
export type CalendarFeedParams = Static<typeof CalendarFeedParams>;
