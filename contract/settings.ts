import { Type, type Static } from 'typebox';
import { DayHours, UnavailablePeriod, WorkingHoursRule } from './calendar.ts';
import { CHIP_MAX_COUNT, CHIP_MAX_LENGTH, CITY_MAX, PAY_NOTE_MAX, WORKPLACE_MAX } from './limits.ts';
import { Body, Nullable, OneNumberOf, OneOf, Patch, ShownLists, SomeOf, Text } from './schema.ts';
import {
  BooksStatus,
  Cents,
  Instant,
  LocaleCode,
  PaymentMethod,
  Price,
  Weekday,
  WholePrice,
} from './shared.ts';

const DepositHours = OneNumberOf(24, 48, 72);
const ReminderHours = OneNumberOf(24, 48, 72);
const ProposalReminderHours = OneNumberOf(12, 24, 48);

// Appointments

export const BookingSettings = Type.Object({
  /** Changed through the payment settings. */
  deposit: Type.Object({
    /** 0 means no deposit. */
    amountCents: Cents,
    /** Null means no deadline. */
    dueHours: Nullable(DepositHours),
    confirmOnDeposit: Type.Boolean(),
    releaseUnpaidSlot: Type.Boolean(),
  }),
  cancellationHours: Type.Integer(),
  bufferMin: OneNumberOf(0, 30, 60),
  maxPerDay: Nullable(OneNumberOf(1, 2, 3)),
  defaultBookingMin: Nullable(Type.Integer()),
});
export type BookingSettings = Static<typeof BookingSettings>;

export const BookingSettingsPatch = Patch({
  cancellationHours: Type.Integer({ minimum: 1, maximum: 720 }),
  bufferMin: OneNumberOf(0, 30, 60),
  maxPerDay: Nullable(OneNumberOf(1, 2, 3)),
  defaultBookingMin: Nullable(OneNumberOf(120, 180, 240)),
});
export type BookingSettingsPatch = Static<typeof BookingSettingsPatch>;

// Requests

export const RequestFormField = OneOf(
  'CONCEPT',
  'PLACEMENT',
  'SIZE',
  'REFERENCES',
  'BUDGET',
  'AVAILABILITY',
  'PLACEMENT_PHOTO',
  'EXISTING_TATTOO',
  'EXTRA_NOTES',
);
export type RequestFormField = Static<typeof RequestFormField>;

export const RequestSettings = Type.Object({
  accepting: Type.Object({
    custom: Type.Boolean(),
    flash: Type.Boolean(),
    coverUp: Type.Boolean(),
    consultation: Type.Boolean(),
  }),
  lookingFor: Type.Array(Type.String()),
  notAccepting: Type.Array(Type.String()),
  minSizeCm: Nullable(Type.Integer()),
  minProjectCents: Nullable(Cents),
  /** 300 means no maximum. */
  sizeRangeCm: Type.Object({ max: Type.Integer() }),
  priceRange: Type.Object({ minCents: Cents, maxCents: Cents }),
  /** Fields that the client may leave empty. */
  form: Type.Object({ optional: Type.Array(RequestFormField) }),
  respondsInDays: Type.Integer(),
});
export type RequestSettings = Static<typeof RequestSettings>;

/** Kinds of work, in the artist's own words. */
const WorkChips = Type.Array(Text(1, CHIP_MAX_LENGTH), { maxItems: CHIP_MAX_COUNT });

export const RequestSettingsPatch = Patch({
  acceptsCustom: Type.Boolean(),
  acceptsFlash: Type.Boolean(),
  acceptsCoverUp: Type.Boolean(),
  acceptsConsultation: Type.Boolean(),
  lookingFor: WorkChips,
  notAccepting: WorkChips,
  minSizeCm: Nullable(Type.Integer({ minimum: 0, maximum: 300 })),
  maxSizeCm: Type.Integer({ minimum: 1, maximum: 300 }),
  minProjectCents: Nullable(Price),
  priceMinCents: Price,
  priceMaxCents: Price,
  formOptional: SomeOf(RequestFormField),
  respondsInDays: Type.Integer({ minimum: 1, maximum: 60 }),
  from: ShownLists('lookingFor', 'notAccepting', 'formOptional'),
});
export type RequestSettingsPatch = Static<typeof RequestSettingsPatch>;

// Availability

/** A guest spot or a convention. */
export const WorkWindow = Type.Object({
  id: Type.String(),
  kind: OneOf('GUEST_SPOT', 'CONVENTION'),
  title: Type.String(),
  city: Nullable(Type.String()),
  venue: Nullable(Type.String()),
  startsAt: Nullable(Instant),
  endsAt: Nullable(Instant),
  /** Free text, only if there are no exact dates. */
  dateLabel: Type.Optional(Type.String()),
  /** `walkIns` and `flashOnly` are only for conventions. */
  walkIns: Type.Boolean(),
  flashOnly: Type.Boolean(),
});
export type WorkWindow = Static<typeof WorkWindow>;

export const WorkWindowBody = Body({
  kind: OneOf('GUEST_SPOT', 'CONVENTION'),
  title: Text(1, WORKPLACE_MAX),
  city: Nullable(Text(0, CITY_MAX)),
  venue: Nullable(Text(0, WORKPLACE_MAX)),
  startsAt: Nullable(Instant),
  endsAt: Nullable(Instant),
  dateLabel: Type.Optional(Text(0, 80)),
  walkIns: Type.Optional(Type.Boolean()),
  flashOnly: Type.Optional(Type.Boolean()),
});
export type WorkWindowBody = Static<typeof WorkWindowBody>;

export const WorkWindowPatch = Patch(WorkWindowBody.properties);
export type WorkWindowPatch = Static<typeof WorkWindowPatch>;

/** Leaves out past days off, guest spots and conventions. */
export const AvailabilitySettings = Type.Object({
  rules: Type.Array(WorkingHoursRule),
  workdays: Type.Array(Weekday),
  /** From the earliest start to the latest end of the regular working week. */
  window: Nullable(DayHours),
  unavailable: Type.Array(UnavailablePeriod),
  guestSpots: Type.Array(WorkWindow),
  conventions: Type.Array(WorkWindow),
});
export type AvailabilitySettings = Static<typeof AvailabilitySettings>;

// Books

export const BooksSettings = Type.Object({
  status: BooksStatus,
  /** Requests are accepted until then. */
  until: Nullable(Instant),
  requestLimit: Nullable(Type.Integer()),
  closeAtLimit: Type.Boolean(),
  autoCloseWhenFull: Type.Boolean(),
  autoCloseHorizonDays: Type.Integer(),
  nextOpeningAt: Nullable(Instant),
  flashWhenBooksClosed: Type.Boolean(),
  /** Whether the rule `BOOKS_OPENING` is on. */
  notifyFollowers: Type.Boolean(),
});
export type BooksSettings = Static<typeof BooksSettings>;

export const BooksPatch = Patch({
  status: OneOf('OPEN', 'CLOSED'),
  until: Nullable(Instant),
  nextOpeningAt: Nullable(Instant),
  requestLimit: Nullable(Type.Integer({ minimum: 1, maximum: 10_000 })),
  closeAtLimit: Type.Boolean(),
  autoCloseWhenFull: Type.Boolean(),
  flashWhenBooksClosed: Type.Boolean(),
});
export type BooksPatch = Static<typeof BooksPatch>;

// Payments

export const PaymentSettings = Type.Object({
  connected: Type.Boolean(),
  connectAvailable: Type.Boolean(),
  onlinePayouts: Type.Boolean(),
  viaVellora: Type.Boolean(),
  autoConfirmOnPayment: Type.Boolean(),
  /** In the order chosen by the artist. */
  methods: Type.Array(PaymentMethod),
  link: Nullable(Type.String()),
  note: Nullable(Type.String()),
  cancellationHours: Type.Integer(),
});
export type PaymentSettings = Static<typeof PaymentSettings>;

export const PaymentSettingsPatch = Patch({
  depositCents: WholePrice,
  depositDueHours: Nullable(DepositHours),
  confirmOnDeposit: Type.Boolean(),
  releaseUnpaidSlot: Type.Boolean(),
  methods: SomeOf(PaymentMethod, { uniqueItems: true }),
  /** An invalid link has an error code of its own, so the schema accepts it. */
  link: Nullable(Type.String()),
  note: Nullable(Text(0, PAY_NOTE_MAX)),
  viaVellora: Type.Boolean(),
  autoConfirmOnPayment: Type.Boolean(),
  from: ShownLists('methods'),
});
export type PaymentSettingsPatch = Static<typeof PaymentSettingsPatch>;

/** URL of the page on which the artist links a payment account. */
export const PaymentConnection = Type.Object({ actionUrl: Type.String() });
export type PaymentConnection = Static<typeof PaymentConnection>;

// Notifications

export const ArtistNotificationKey = OneOf(
  'NEW_REQUEST',
  'CLIENT_REPLY',
  'DEPOSIT_PAID',
  'CANCELLATION',
  'SLOT_MATCH',
  'DEPOSIT_EXPIRING',
  'BOOKS_LIMIT',
);
export type ArtistNotificationKey = Static<typeof ArtistNotificationKey>;

export const SmartRule = OneOf('APPOINTMENT_REMINDER', 'PROPOSAL_REMINDER', 'BOOKS_OPENING');
export type SmartRule = Static<typeof SmartRule>;

export const ArtistNotificationSettings = Type.Object({
  off: Type.Array(ArtistNotificationKey),
  smartRulesOff: Type.Array(SmartRule),
  appointmentReminderHours: ReminderHours,
  proposalReminderHours: ProposalReminderHours,
  marketingOptIn: Type.Boolean(),
});
export type ArtistNotificationSettings = Static<typeof ArtistNotificationSettings>;

export const ArtistNotificationPatch = Patch({
  off: SomeOf(ArtistNotificationKey),
  smartRulesOff: SomeOf(SmartRule),
  appointmentReminderHours: ReminderHours,
  proposalReminderHours: ProposalReminderHours,
  marketingOptIn: Type.Boolean(),
  from: ShownLists('off', 'smartRulesOff'),
});
export type ArtistNotificationPatch = Static<typeof ArtistNotificationPatch>;

// Account

export const Currency = OneOf('EUR', 'USD', 'GBP');
export type Currency = Static<typeof Currency>;

export const ArtistAccountSettings = Type.Object({
  email: Type.String(),
  currency: Currency,
  locale: Nullable(LocaleCode),
  hasPassword: Type.Boolean(),
  payoutConnected: Type.Boolean(),
});
export type ArtistAccountSettings = Static<typeof ArtistAccountSettings>;

export const ArtistAccountPatch = Patch({ currency: Currency });
export type ArtistAccountPatch = Static<typeof ArtistAccountPatch>;

export const ArtistSettings = Type.Object({
  timezone: Type.String(),
  booking: BookingSettings,
  requests: RequestSettings,
  availability: AvailabilitySettings,
  books: BooksSettings,
  payments: PaymentSettings,
  notifications: ArtistNotificationSettings,
  account: ArtistAccountSettings,
});
export type ArtistSettings = Static<typeof ArtistSettings>;
