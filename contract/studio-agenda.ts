import { Type, type Static } from 'typebox';
import { CONTACT_NAME_MAX, PHONE_MAX } from './limits.ts';
import { Body, Nullable, OneOf, Text } from './schema.ts';
import { BookingConflict, DateKey, Instant, ShortClient, TypedEmail, Uuid } from './shared.ts';

// Agenda

/** An appointment or blocked time. The same entry appears in its member's and its station's column. */
export const AgendaEntry = Type.Object({
  id: Type.String(),
  kind: OneOf('BOOKING', 'BLOCK'),
  startsAt: Instant,
  endsAt: Instant,
  clientName: Nullable(Type.String()),
  title: Nullable(Type.String()),
  conflict: Type.Boolean(),
  stationId: Nullable(Type.String()),
  stationName: Nullable(Type.String()),
  /** Always equal to the column's name. */
  artistName: Type.String(),
});
export type AgendaEntry = Static<typeof AgendaEntry>;

export const CalendarColumn = Type.Object({
  memberId: Type.String(),
  name: Type.String(),
  /** Whether the member tattoos. */
  bookable: Type.Boolean(),
  entries: Type.Array(AgendaEntry),
  /** Times at which the member can't be booked here, because they don't work or the studio is closed. */
  off: Type.Array(Type.Object({ startsAt: Instant, endsAt: Instant })),
});
export type CalendarColumn = Static<typeof CalendarColumn>;

const StationRef = Type.Object({ id: Type.String(), name: Type.String() });

export const StudioCalendar = Type.Object({
  stationsEnabled: Type.Boolean(),
  stations: Type.Array(
    Type.Object({ ...StationRef.properties, active: Type.Boolean(), position: Type.Integer() }),
  ),
  /**
   * All active members, followed by former ones who still have appointments in this period. Former members can't be
   * booked.
   */
  columns: Type.Array(CalendarColumn),
  /** Empty if the studio doesn't use stations or they weren't requested. */
  stationColumns: Type.Array(Type.Object({ station: StationRef, entries: Type.Array(AgendaEntry) })),
  noStation: Type.Array(AgendaEntry),
});
export type StudioCalendar = Static<typeof StudioCalendar>;

/** `from` is the Monday of the week, or the day. */
export const StudioCalendarQuery = Type.Object({
  view: OneOf('week', 'day'),
  from: DateKey,
  groupBy: Type.Optional(OneOf('station')),
  memberId: Type.Optional(Uuid),
});
export type StudioCalendarQuery = Static<typeof StudioCalendarQuery>;

/** Minutes in steps of half an hour, up to twelve hours. */
const BookingLength = Type.Integer({ minimum: 30, maximum: 720, multipleOf: 30 });

export const BookingCheckBody = Body({
  memberId: Uuid,
  startsAt: Instant,
  durationMin: BookingLength,
  stationId: Type.Optional(Uuid),
});
export type BookingCheckBody = Static<typeof BookingCheckBody>;

export const BookingCheck = Type.Object({ conflicts: Type.Array(BookingConflict) });
export type BookingCheck = Static<typeof BookingCheck>;

export const StudioBookingBody = Body({
  memberId: Uuid,
  stationId: Nullable(Uuid),
  clientName: Text(1, CONTACT_NAME_MAX),
  startsAt: Instant,
  durationMin: BookingLength,
  status: OneOf('CONFIRMED', 'PENDING'),
  // Only for a known client at the counter:
  clientEmail: Type.Optional(TypedEmail),
  clientPhone: Type.Optional(Text(0, PHONE_MAX)),
});
export type StudioBookingBody = Static<typeof StudioBookingBody>;

// Counter

export const CounterFree = Type.Object({
  memberId: Type.String(),
  name: Type.String(),
  freeUntil: Instant,
  until: OneOf('NEXT_BOOKING', 'CLOSING'),
  nextClient: Nullable(ShortClient),
  station: Nullable(StationRef),
});
export type CounterFree = Static<typeof CounterFree>;

export const CounterBusy = Type.Object({
  memberId: Type.String(),
  name: Type.String(),
  reason: OneOf('BOOKING', 'BLOCKED', 'ARRIVES_TOMORROW', 'ARRIVES_LATER', 'NO_STATION'),
  until: Nullable(Instant),
  arrivesOn: Nullable(DateKey),
});
export type CounterBusy = Static<typeof CounterBusy>;

/** Who could take a walk-in client now. */
export const CounterSnapshot = Type.Object({
  now: Instant,
  timezone: Type.String(),
  open: Type.Boolean(),
  closesAt: Nullable(Instant),
  /** Null if the studio doesn't use stations. */
  stations: Nullable(
    Type.Object({ total: Type.Integer(), freeNow: Type.Integer(), nextFreeAt: Nullable(Instant) }),
  ),
  free: Type.Array(CounterFree),
  busy: Type.Array(CounterBusy),
});
export type CounterSnapshot = Static<typeof CounterSnapshot>;
