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
  Minute,
  Named,
  ShortClient,
  TypedEmail,
  Uuid,
} from './shared.ts';

/** Hours of a day; where it is null, the day is closed. */
export const DayHours = Type.Object({ startMin: Minute, endMin: Minute });
export type DayHours = Static<typeof DayHours>;

/** How long something in a calendar lasts, in minutes. */
const Duration = Type.Integer({ minimum: 30, maximum: 12_000 });

// Reading

export const CalendarAppointment = Type.Object({
  id: Type.String(),
  status: BookingStatus,
  startsAt: Instant,
  durationMin: Type.Integer(),
  client: ShortClient,
  clientName: Type.String(),
  submissionId: Nullable(Type.String()),
  /** One Italian zone name. */
  projectWord: Nullable(Type.String()),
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

/** Taken in the linked calendar. */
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
  /** Published as an open slot, whose id follows. */
  offered: Type.Boolean(),
  openSlotId: Nullable(Type.String()),
});
export type FreeSlot = Static<typeof FreeSlot>;

/** The artist works away that day. */
export const DayContext = Type.Object({ kind: OneOf('CONVENTION', 'GUEST_SPOT'), city: Type.String() });
export type DayContext = Static<typeof DayContext>;

export const CalendarDay = Type.Object({
  day: DateKey,
  hours: Nullable(DayHours),
  /** On the day they start; the cancelled ones stand apart. */
  appointments: Type.Array(CalendarAppointment),
  cancelled: Type.Array(CalendarAppointment),
  blocked: Type.Array(BlockedTime),
  /** On every day touched. */
  busy: Type.Array(BusyTime),
  unavailable: Nullable(Type.Object({ id: Type.String(), note: Nullable(Type.String()) })),
  free: Type.Array(FreeSlot),
  context: Nullable(DayContext),
});
export type CalendarDay = Static<typeof CalendarDay>;

export const CalendarRange = Type.Object({
  /** Every day of the range. */
  days: Type.Array(CalendarDay),
  /** From the earliest opening to the latest closing of the usual week. */
  hours: Nullable(DayHours),
  rules: Type.Array(HoursRule),
  /** Minutes kept free around appointments. */
  bufferMin: Type.Integer(),
});
export type CalendarRange = Static<typeof CalendarRange>;

/** A week from its Monday, or a month from its first day. */
export const CalendarQuery = Type.Object({ view: OneOf('week', 'month'), from: DateKey });
export type CalendarQuery = Static<typeof CalendarQuery>;

export const FreeTimesQuery = Type.Object({
  durationMin: Type.Integer({ minimum: 60, maximum: 12_000 }),
  take: Type.Optional(Type.Integer({ minimum: 1, maximum: 50, default: 5 })),
  submissionId: Type.Optional(Uuid),
});
export type FreeTimesQuery = Static<typeof FreeTimesQuery>;

export const FreeWindow = Type.Object({
  startsAt: Instant,
  endsAt: Instant,
  freeMinutes: Type.Integer(),
  /** Fits the client's days, part of day and time window. */
  preferred: Type.Boolean(),
  /** Fits the days and the part of day. */
  matchesClientPreference: Type.Boolean(),
  /** Where the client would have to go, if the artist isn't in their own city then. */
  city: Type.Optional(Type.String()),
  /** The client has a shorter way to others of these. */
  isFurther: Type.Optional(Type.Boolean()),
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
  /** How many requests would fit, and those that suit the artist best. */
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
  /** For the artist alone. */
  notes: Nullable(Type.String()),
  /** What a client without a conversation wrote who can't come then. */
  rescheduleText: Type.Optional(Type.String()),
  /** Italian names, like the styles. */
  zones: Type.Array(Type.String()),
  styles: Type.Array(Type.String()),
  project: Nullable(Type.Object({ placement: Nullable(Type.String()) })),
  title: Nullable(Type.String()),
  priceCents: Nullable(Cents),
  /** What the client still has to pay for the date to stand. Confirming says that it has arrived. */
  depositDueCents: Nullable(Cents),
  /** The date is lost then, if the artist hasn't confirmed it. */
  lostAt: Type.Optional(Instant),
  /** Of the request that it belongs to. */
  depositNote: Type.Optional(DepositNote),
  /** Where the client will come, although the artist works elsewhere that day. */
  placeElsewhere: Type.Optional(Type.String()),
});
export type Booking = Static<typeof Booking>;

export const ArtistBookingBody = Body({
  clientName: Text(1, CONTACT_NAME_MAX),
  startsAt: Instant,
  durationMin: Type.Integer({ minimum: MANUAL_MIN_LENGTH, maximum: MANUAL_MAX_LENGTH }),
  status: OneOf('PENDING', 'CONFIRMED'),
  // Of a known client:
  clientEmail: Type.Optional(Nullable(TypedEmail)),
  clientPhone: Type.Optional(Nullable(Text(0, PHONE_MAX))),
  submissionId: Type.Optional(Nullable(Uuid)),
});
export type ArtistBookingBody = Static<typeof ArtistBookingBody>;

export const RescheduleBody = Body({
  startsAt: Instant,
  durationMin: Duration,
  /** Write to the client. */
  notify: Type.Boolean(),
  /** Where it stood, and how long, when this was decided: whatever has changed since is refused. */
  from: Type.Optional(Body({ startsAt: Instant, durationMin: Type.Integer() })),
});
export type RescheduleBody = Static<typeof RescheduleBody>;

export const BookingStatusBody = Body({ status: OneOf('CONFIRMED', 'COMPLETED', 'CANCELLED') });
export type BookingStatusBody = Static<typeof BookingStatusBody>;

export const BookingNotesBody = Body({
  notes: Nullable(Text(0, CALENDAR_NOTE_MAX)),
  /** What was shown when this was written: if it says something else by now, that stays. */
  from: Type.Optional(Text(0, CALENDAR_NOTE_MAX)),
});
export type BookingNotesBody = Static<typeof BookingNotesBody>;

export const BlockTimeBody = Body({
  startsAt: Instant,
  durationMin: Duration,
  note: Nullable(Text(0, CALENDAR_NOTE_MAX)),
});
export type BlockTimeBody = Static<typeof BlockTimeBody>;

/** A client whose contacts the artist or the studio's desk may see. */
export const KnownClient = Type.Object({
  name: Type.String(),
  email: Nullable(Type.String()),
  phone: Nullable(Type.String()),
  /** The request that a date for them would belong to. */
  submissionId: Nullable(Type.String()),
  /** What tells it from those of others with the same name. */
  project: Type.Optional(
    Type.Object({ title: Nullable(Type.String()), zones: Type.Array(Named), styles: Type.Array(Named) }),
  ),
  projectCount: Type.Integer(),
  lastAppointmentAt: Nullable(Instant),
  /** For want of it they lost their date: confirming the next one says that it has arrived. */
  lateDepositCents: Type.Optional(Cents),
});
export type KnownClient = Static<typeof KnownClient>;

/** The beginning of a name. */
export const ClientsQuery = Type.Object({ q: Type.Optional(Text(0, CONTACT_NAME_MAX)) });
export type ClientsQuery = Static<typeof ClientsQuery>;

// Working week and days off

export const WorkingHoursRule = Type.Object({
  ...HoursRule.properties,
  /** `CUSTOM` when unset. */
  work: Type.Optional(Text(0, 40)),
  label: Type.Optional(Text(0, 120)),
});
export type WorkingHoursRule = Static<typeof WorkingHoursRule>;

/** The whole week, each weekday at most once. */
export const ScheduleBody = Body({
  rules: Type.Array(WorkingHoursRule, { maxItems: 7 }),
  /** The week as it was shown: only the days that were changed in it are changed in the stored one. */
  from: Type.Optional(Type.Array(WorkingHoursRule, { maxItems: 7 })),
});
export type ScheduleBody = Static<typeof ScheduleBody>;

/** Coming appointments that new hours would leave outside. */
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

/** Both days included. */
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

/** Somebody whose work would fit into an open slot. */
export const OpenSlotMatch = Type.Object({
  kind: OneOf('REQUEST', 'WAITLIST'),
  submissionId: Nullable(Type.String()),
  waitlistId: Nullable(Type.String()),
  client: Nullable(ShortClient),
  clientName: Type.String(),
  /** 0 to 100; nobody on the waiting list has one. */
  fit: Type.Number(),
  neededMinutes: Nullable(Type.Integer()),
  neededHours: Nullable(Type.Number()),
  // Of the waiting list:
  note: Nullable(Type.String()),
  noticeHours: Nullable(Type.Integer()),
  availability: Nullable(Type.String()),
  // Of a request:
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

/** 0 when nobody left an address. */
export const OfferedCount = Type.Object({ offered: Type.Integer() });
export type OfferedCount = Static<typeof OfferedCount>;

// The linked calendar

export const CalendarLink = Type.Object({
  connected: Type.Boolean(),
  /** Google doesn't let us in any more. What was read until `lastSyncAt` still takes its time. */
  ended: Type.Boolean(),
  googleAvailable: Type.Boolean(),
  accountEmail: Nullable(Type.String()),
  pullBusy: Type.Boolean(),
  pushEvents: Type.Boolean(),
  lastSyncAt: Nullable(Instant),
  /** Italian, shown to the artist. */
  lastError: Nullable(Type.String()),
  /** A full address, always there. */
  feedUrl: Type.String(),
});
export type CalendarLink = Static<typeof CalendarLink>;

export const CalendarLinkPatch = Patch({ pullBusy: Type.Boolean(), pushEvents: Type.Boolean() });
export type CalendarLinkPatch = Static<typeof CalendarLinkPatch>;

/** The query with which Google's page leads back, as the phone's browser has handed it to the app. */
export const GoogleAnswerBody = Body({ answer: Text(1, 5000) });
export type GoogleAnswerBody = Static<typeof GoogleAnswerBody>;

export const CalendarFeedParams = Type.Object({ key: Text(1, 200) });
export type CalendarFeedParams = Static<typeof CalendarFeedParams>;
