import { Type, type Static } from 'typebox';
import {
  ANSWER_MAX_PHOTOS,
  BRIEF_TEXT_MAX,
  BRIEF_TITLE_MAX,
  CITY_MAX,
  CONTACT_NAME_MAX,
  MAX_KNOWN_TOKENS,
  MAX_SELECTED_ARTISTS,
  MAX_STYLES,
  MESSAGE_MAX,
  RESCHEDULE_TEXT_MAX,
} from './limits.ts';
import { Body, Nullable, OneNumberOf, OneOf, Patch, SomeOf, Text } from './schema.ts';
import {
  AvailabilityHint,
  BooksStatus,
  BudgetBand,
  Centimetres,
  Cents,
  DayPart,
  DeclineReason,
  DepositState,
  Instant,
  MissingItem,
  Named,
  PaymentMethod,
  PictureUrl,
  Slug,
  TimeWindow,
  TokenParams,
  TypedEmail,
  Uuid,
  Weekday,
  ZoneRef,
} from './shared.ts';

// The brief

/** Target of a project: any artist, one artist, a wanted post, a design or a studio. */
export const EntryMode = OneOf('DISCOVERY', 'DIRECT', 'WANTED', 'FLASH', 'STUDIO');
export type EntryMode = Static<typeof EntryMode>;

/** Whether several zones are one tattoo or separate ones. */
export const SizeScope = OneOf('ONE', 'SEPARATE');
export type SizeScope = Static<typeof SizeScope>;

/** How far a client travels, in km. 0 is their own city, 1200 all of Italy. */
export const RadiusKm = OneNumberOf(0, 50, 150, 1200);
export type RadiusKm = Static<typeof RadiusKm>;

export const ReferenceKind = OneOf('REFERENCE', 'ZONE_PHOTO');
export type ReferenceKind = Static<typeof ReferenceKind>;

export const ProjectReference = Type.Object({
  id: Type.String(),
  url: Type.String(),
  name: Type.String(),
  kind: ReferenceKind,
});
export type ProjectReference = Static<typeof ProjectReference>;

/** Null means no limit. */
export const BudgetRange = Type.Object({ minCents: Nullable(Cents), maxCents: Nullable(Cents) });
export type BudgetRange = Static<typeof BudgetRange>;

/** The client's answers, which are also part of the requests to artists and studios. */
export const Brief = Type.Object({
  entryMode: EntryMode,
  title: Nullable(Type.String()),
  /** In the order chosen by the client. */
  zones: Type.Array(ZoneRef),
  sizeScope: Nullable(SizeScope),
  sizeCm: Nullable(Type.Integer()),
  /** Size in cm, keyed by zone slug. */
  sizeByZone: Nullable(Type.Record(Type.String(), Type.Integer())),
  styles: Type.Array(Named),
  styleUnsure: Type.Boolean(),
  moods: Type.Array(Named),
  budgetBand: Nullable(BudgetBand),
  /** Limits of `budgetBand`. */
  budget: Nullable(BudgetRange),
  timeWindow: Nullable(TimeWindow),
  prefDays: Type.Array(Weekday),
  prefTime: Nullable(DayPart),
  radiusKm: Nullable(RadiusKm),
  hasExistingTattoo: Nullable(Type.Boolean()),
  conceptText: Nullable(Type.String()),
  notes: Nullable(Type.String()),
  /** In the order in which they were added. */
  references: Type.Array(ProjectReference),
});
export type Brief = Static<typeof Brief>;

/** Free-text fields, except the title. */
export type BriefText = Exclude<
  { [Field in keyof Brief]: string extends Brief[Field] ? Field : never }[keyof Brief],
  'title'
>;

export const ArtistCard = Type.Object({
  id: Type.String(),
  slug: Type.String(),
  displayName: Type.String(),
  photoUrl: Nullable(Type.String()),
  booksStatus: Nullable(BooksStatus),
});
export type ArtistCard = Static<typeof ArtistCard>;

/** Copy of the wanted post or design that the project is for. It outlives the original. */
export const BriefSource = Type.Object({
  kind: OneOf('WANTED', 'FLASH'),
  id: Type.String(),
  title: Type.String(),
  styles: Type.Array(Named),
  sizeMinCm: Nullable(Type.Integer()),
  sizeMaxCm: Nullable(Type.Integer()),
  priceCents: Nullable(Cents),
  places: Type.Array(Named),
  reducedRate: Type.Boolean(),
  sessions: Nullable(Type.Integer()),
  priceNote: Nullable(Type.String()),
  /** When the reservation of the design for this client ends. */
  holdUntil: Nullable(Instant),
  /** Another client has the design now. */
  taken: Type.Boolean(),
});
export type BriefSource = Static<typeof BriefSource>;

export const Contact = Type.Object({
  name: Nullable(Type.String()),
  email: Nullable(Type.String()),
  phone: Nullable(Type.String()),
});
export type Contact = Static<typeof Contact>;

// The artists' replies

export const ReplyState = OneOf(
  'WAITING',
  'INFO_REQUESTED',
  'PROPOSAL',
  /** The client must pay the deposit to keep the date. */
  'DATE_CHOSEN',
  /** The artist still has to confirm the date, or won't be at the agreed place. No deposit is due. */
  'TO_CONFIRM',
  'BOOKED',
  /** All sessions have taken place. */
  'DONE',
  'DECLINED',
  'WITHDRAWN',
  /** The artist has deleted their account. */
  'GONE',
);
export type ReplyState = Static<typeof ReplyState>;

export const Place = Type.Object({
  venue: Nullable(Type.String()),
  address: Nullable(Type.String()),
  city: Nullable(Type.String()),
  /** Coordinates of the venue itself, not of its city. */
  lat: Nullable(Type.Number()),
  lng: Nullable(Type.Number()),
});
export type Place = Static<typeof Place>;

export const OfferedSlot = Type.Object({
  id: Type.String(),
  status: OneOf('OFFERED', 'CHOSEN', 'TAKEN', 'WITHDRAWN'),
  startsAt: Instant,
  endsAt: Instant,
  /** Place of the session. Only set while the date is available. */
  place: Type.Optional(Nullable(Place)),
  /** The city named when the date was offered, if the artist will be in another one. */
  cityBefore: Type.Optional(Type.String()),
});
export type OfferedSlot = Static<typeof OfferedSlot>;

export const ProposalDeposit = Type.Object({
  amountCents: Cents,
  paymentLink: Nullable(Type.String()),
  methods: Type.Array(PaymentMethod),
  note: Nullable(Type.String()),
});
export type ProposalDeposit = Static<typeof ProposalDeposit>;

export const Proposal = Type.Object({
  quoteCents: Nullable(Cents),
  /** For each session. */
  estimatedHours: Nullable(Type.Number()),
  sessions: Nullable(Type.Integer()),
  note: Nullable(Type.String()),
  sentAt: Nullable(Instant),
  slotCount: Type.Integer(),
  slots: Type.Array(OfferedSlot),
  deposit: Nullable(ProposalDeposit),
  cancellationHours: Nullable(Type.Integer()),
});
export type Proposal = Static<typeof Proposal>;

/** Advance payment for an appointment. */
export const Deposit = Type.Object({
  state: DepositState,
  amountCents: Cents,
  remainingCents: Nullable(Cents),
  /** Payment deadline, while the deposit is due. */
  dueAt: Nullable(Instant),
  /** Whether the client loses the date if the deposit isn't paid in time. */
  released: Type.Optional(Type.Boolean()),
  paymentLink: Nullable(Type.String()),
  methods: Type.Array(PaymentMethod),
  note: Nullable(Type.String()),
  /** The client may already have paid, online or for an earlier appointment, but the artist hasn't confirmed it. */
  mayBePaid: Type.Optional(Type.Boolean()),
});
export type Deposit = Static<typeof Deposit>;

/** Money that an artist has or may have, although it isn't for a current appointment. */
export const HeldDeposit = Type.Object({
  amountCents: Cents,
  /** Whether the artist has confirmed the payment. The client may have paid even if this is false. */
  isPaid: Type.Boolean(),
  /** The date was cancelled after the free cancellation period, so the artist may keep the deposit. */
  mayBeLost: Type.Optional(Type.Boolean()),
});
export type HeldDeposit = Static<typeof HeldDeposit>;

/** One artist's reply to one project. */
export const Reply = Type.Object({
  submissionId: Type.String(),
  state: ReplyState,
  sentAt: Instant,
  /**
   * The client is waiting for this artist, and for longer than promised. False once they have a date with
   * another artist.
   */
  isLate: Type.Optional(Type.Boolean()),
  artist: Type.Object({
    slug: Type.String(),
    displayName: Type.String(),
    photoUrl: Nullable(Type.String()),
    studioName: Nullable(Type.String()),
    city: Nullable(Type.String()),
    /** 0 is the same day. */
    respondsInDays: Nullable(Type.Integer()),
    /** Whether the artist's page is public. */
    hasPage: Type.Optional(Type.Boolean()),
  }),
  /** The colleague who passed the request on. */
  passedFrom: Nullable(Type.Object({ displayName: Type.String() })),
  infoRequest: Nullable(Type.Object({ text: Type.String() })),
  proposal: Nullable(Proposal),
  changeRequestedAt: Nullable(Instant),
  appointment: Nullable(
    Type.Object({
      startsAt: Instant,
      endsAt: Type.Optional(Instant),
      place: Nullable(Place),
      deposit: Nullable(Deposit),
      /** An additional session that the quoted price doesn't cover. */
      isExtra: Type.Optional(Type.Boolean()),
    }),
  ),
  decline: Nullable(
    Type.Object({
      reason: Nullable(DeclineReason),
      note: Nullable(Type.String()),
      /** Name of the studio, if its desk declined rather than the artist. */
      studio: Type.Optional(Nullable(Type.String())),
    }),
  ),
  /** The artist who declined wants other artists to be suggested. */
  suggestAlternatives: Type.Boolean(),
  /** Deposit that the client has paid, or may have paid, for an appointment that didn't take place. */
  held: Type.Optional(HeldDeposit),
  /** Number of messages from the artist that the client hasn't read. */
  unread: Type.Optional(Type.Integer()),
  /** The last cancelled appointment, unless a newer appointment or proposal has followed. */
  cancelled: Type.Optional(
    Type.Object({
      startsAt: Instant,
      /** Cancelled because the deposit wasn't confirmed in time. */
      isLate: Type.Boolean(),
    }),
  ),
  /** Only with `GONE`: the appointment that was cancelled, and the deposit that was paid or due. */
  lost: Type.Optional(
    Type.Object({ startsAt: Nullable(Instant), paidCents: Cents, dueCents: Type.Optional(Cents) }),
  ),
});
export type Reply = Static<typeof Reply>;

// The project

export const Project = Type.Object({
  ...Brief.properties,
  publicToken: Type.String(),
  status: OneOf('DRAFT', 'SENT'),
  /** The artist to whom the project is addressed, either directly or through a wanted post or flash design. */
  target: Nullable(
    Type.Object({
      ...ArtistCard.properties,
      acceptsCustom: Type.Boolean(),
      acceptsCoverUp: Type.Boolean(),
      /** Kinds of work that the artist refuses, in their own words. */
      notAccepting: Type.Array(Type.String()),
      /** Labels of the answers that the artist requires and the brief lacks. */
      lacking: Type.Array(Type.String()),
    }),
  ),
  targetStudio: Nullable(Named),
  /** The studio member whom the client prefers. If null, the desk assigns the project. */
  targetMemberId: Nullable(Uuid),
  /** The studio's desk declined the project itself, so no artist's reply says so. */
  declinedByStudio: Type.Boolean(),
  /** Since when the project has been waiting for an artist of the studio who can reply here. Null if it isn't. */
  waitsAtStudio: Nullable(Instant),
  /**
   * The member to whom the studio has assigned the project. They have no artist page, so they reply outside
   * Vellora.
   */
  studioMember: Type.Optional(Type.Object({ name: Type.String(), hasBooked: Type.Boolean() })),
  source: Nullable(BriefSource),
  /** Null for drafts. For a studio, `artists` is empty until the project is assigned. */
  sent: Nullable(Type.Object({ artists: Type.Array(ArtistCard) })),
  missing: Type.Array(MissingItem),
  /** The client's city, from which distances are calculated. */
  originCity: Nullable(Type.String()),
  /** Version of the draft. The next change sends it as `from`. */
  changedAt: Instant,
  /** Contact details that the sender entered last. Null once the project is sent. */
  contact: Nullable(Contact),
  /** Only in the list of projects. */
  replies: Type.Optional(Type.Array(Reply)),
});
export type Project = Static<typeof Project>;

/** A held deposit, and the artist who has it. */
export const LeftDeposit = Type.Object({
  artist: Type.Object({ slug: Type.String(), displayName: Type.String() }),
  ...HeldDeposit.properties,
});
export type LeftDeposit = Static<typeof LeftDeposit>;

export const ProjectDetail = Type.Object({
  project: Project,
  replies: Type.Array(Reply),
  /** Deposits that aren't part of any reply. */
  leftDeposits: Type.Optional(Type.Array(LeftDeposit)),
});
export type ProjectDetail = Static<typeof ProjectDetail>;

export const ProjectReferenceParams = Type.Object({ ...TokenParams.properties, id: Uuid });
export type ProjectReferenceParams = Static<typeof ProjectReferenceParams>;

/** Identifies a project and one of the artists who received it. */
export const ProjectArtistParams = Type.Object({ ...TokenParams.properties, artist: Slug });
export type ProjectArtistParams = Static<typeof ProjectArtistParams>;

/** The client's city, from which distances are calculated. */
const Origin = Body({ city: Text(0, CITY_MAX) });

/** Without an `entryMode`, the project is open to any artist. */
export const DraftCreateBody = Body({
  entryMode: Type.Optional(EntryMode),
  targetArtistSlug: Type.Optional(Slug),
  sourceWantedId: Type.Optional(Uuid),
  sourceFlashId: Type.Optional(Uuid),
  targetStudioSlug: Type.Optional(Slug),
  targetMemberId: Type.Optional(Text(0, 60)),
  origin: Type.Optional(Origin),
});
export type DraftCreateBody = Static<typeof DraftCreateBody>;

/** Lenient on purpose, because a rejected autosave would lose answers. */
export const DraftPatch = Patch({
  /**
   * `changedAt` of the draft that was edited. The request fails with `STATE_CHANGED` if the draft has changed since.
   */
  from: Instant,
  zoneSlugs: Type.Array(Slug, { maxItems: 200 }),
  sizeScope: Nullable(SizeScope),
  sizeCm: Nullable(Centimetres),
  sizeByZone: Nullable(Type.Record(Type.String(), Centimetres, { maxProperties: 200 })),
  styleSlugs: Type.Array(Slug, { maxItems: MAX_STYLES }),
  styleUnsure: Type.Boolean(),
  moodSlugs: Type.Array(Slug, { maxItems: 50 }),
  budgetBand: Nullable(BudgetBand),
  timeWindow: Nullable(TimeWindow),
  prefDays: SomeOf(Weekday),
  prefTime: Nullable(DayPart),
  radiusKm: Nullable(RadiusKm),
  hasExistingTattoo: Nullable(Type.Boolean()),
  conceptText: Nullable(Text(0, BRIEF_TEXT_MAX)),
  notes: Nullable(Text(0, BRIEF_TEXT_MAX)),
  title: Nullable(Text(0, BRIEF_TITLE_MAX)),
  /** Only sent if it has changed. */
  origin: Origin,
  // Only sent if the target has changed:
  entryMode: EntryMode,
  targetArtistSlug: Nullable(Slug),
  sourceWantedId: Nullable(Uuid),
  sourceFlashId: Nullable(Uuid),
  targetStudioSlug: Nullable(Slug),
  targetMemberId: Text(0, 60),
});
export type DraftPatch = Static<typeof DraftPatch>;

export const ReferenceBody = Body({ url: PictureUrl, name: Text(0, 255), kind: ReferenceKind });
export type ReferenceBody = Static<typeof ReferenceBody>;

/** The new draft's token is the hash of `secret`, so the device knows the token even if the response is lost. */
export const TakeBackBody = Body({ secret: Type.Optional(Text(32, 100)) });
export type TakeBackBody = Static<typeof TakeBackBody>;

// Finding artists and sending

export const FitCode = OneOf('STYLE', 'ZONE', 'BUDGET', 'DISTANCE', 'AVAILABILITY');
export type FitCode = Static<typeof FitCode>;

const FitCheck = Type.Object({ code: FitCode, ok: Type.Boolean() });

export const Match = Type.Object({
  artist: ArtistCard,
  /** 0 to 100. */
  score: Type.Number(),
  fitLabel: OneOf('ALTA', 'BUONA', 'POSSIBILE'),
  /** The artist's own city, or that of the guest spot or convention in `next`. */
  city: Nullable(Type.String()),
  distanceKm: Nullable(Type.Number()),
  next: Nullable(AvailabilityHint),
  /** The caller has an active alert for this artist's books. */
  alertActive: Type.Boolean(),
  flashCount: Type.Integer(),
  /** `HEALED_PROOF`: the artist has photos of healed tattoos. */
  reasons: Type.Array(Type.Object({ code: Type.String() })),
  /** Only criteria that could be checked. Never empty. */
  checks: Type.Array(FitCheck),
});
export type Match = Static<typeof Match>;

export const ProjectFit = Type.Object({
  rows: Type.Array(FitCheck),
  /** The artist is looking for this kind of work. */
  seekMatch: Type.Boolean(),
});
export type ProjectFit = Static<typeof ProjectFit>;

/**
 * Invalid email addresses, missing names and phone numbers longer than `PHONE_MAX` have error codes of their own, so
 * the schema accepts them.
 */
const ContactFields = {
  contactName: Type.Optional(Text(0, CONTACT_NAME_MAX)),
  contactEmail: Type.Optional(TypedEmail),
  contactPhone: Type.Optional(Text(0, 254)),
};

export const SendRequest = Body({
  /** Only for projects open to any artist. */
  artistIds: Type.Optional(
    Type.Array(Uuid, { minItems: 1, maxItems: MAX_SELECTED_ARTISTS, uniqueItems: true }),
  ),
  ...ContactFields,
});
export type SendRequest = Static<typeof SendRequest>;

export const SendResult = Type.Object({
  sent: Type.Integer(),
  artists: Type.Array(ArtistCard),
  project: Project,
});
export type SendResult = Static<typeof SendResult>;

export const StudioIntakeBody = Body({
  projectToken: Text(1, 500),
  /** If null, the studio's desk assigns the project. */
  memberId: Nullable(Uuid),
  ...ContactFields,
});
export type StudioIntakeBody = Static<typeof StudioIntakeBody>;

export const StudioIntakeResult = Type.Object({ assigned: Type.Boolean() });
export type StudioIntakeResult = Static<typeof StudioIntakeResult>;

// After sending

export const ClaimProjectsBody = Body({ tokens: Type.Array(Type.String(), { maxItems: MAX_KNOWN_TOKENS }) });
export type ClaimProjectsBody = Static<typeof ClaimProjectsBody>;

export const ClaimedProjects = Type.Object({
  claimed: Type.Integer(),
  /** Tokens of the given projects that now belong to the account. */
  tokens: Type.Array(Type.String()),
});
export type ClaimedProjects = Static<typeof ClaimedProjects>;

export const SuggestionsQuery = Type.Object({
  limit: Type.Optional(Type.Integer({ minimum: 1, maximum: 20 })),
});
export type SuggestionsQuery = Static<typeof SuggestionsQuery>;

export const SuggestedArtist = Type.Object({
  artist: Type.Object({ slug: Type.String(), displayName: Type.String() }),
  next: Nullable(AvailabilityHint),
});
export type SuggestedArtist = Static<typeof SuggestedArtist>;

export const AnswerBody = Body({
  text: Text(1, MESSAGE_MAX),
  attachmentUrls: Type.Optional(Type.Array(PictureUrl, { maxItems: ANSWER_MAX_PHOTOS })),
});
export type AnswerBody = Static<typeof AnswerBody>;

export const AcceptBody = Body({
  slotId: Uuid,
  /** City that the client saw when choosing the date. The request fails if the date is now in another city. */
  city: Type.Optional(Nullable(Text(0, CITY_MAX))),
});
export type AcceptBody = Static<typeof AcceptBody>;

export const AcceptResult = Type.Object({
  reply: Reply,
  appointment: Type.Object({ deposit: Nullable(Deposit) }),
});
export type AcceptResult = Static<typeof AcceptResult>;

// Appointments

export const Appointment = Type.Object({
  id: Type.String(),
  /** Key that opens the calendar file without a session. */
  icsKey: Type.String(),
  status: OneOf('PENDING', 'CONFIRMED', 'COMPLETED'),
  startsAt: Instant,
  endsAt: Instant,
  durationMin: Type.Integer(),
  title: Nullable(Type.String()),
  clientNote: Nullable(Type.String()),
  cancellationHours: Nullable(Type.Integer()),
  rescheduleRequestedAt: Nullable(Instant),
  deposit: Nullable(Deposit),
  place: Nullable(Place),
  artist: Type.Object({ displayName: Type.String(), photoUrl: Nullable(Type.String()) }),
  /** The project's token and the artist's slug, which identify the conversation. */
  project: Nullable(Type.Object({ token: Type.String(), artistSlug: Type.String() })),
});
export type Appointment = Static<typeof Appointment>;

export const AppointmentList = Type.Object({
  /** The first appointment that hasn't ended. */
  next: Nullable(Appointment),
  /** All later appointments, soonest first. */
  upcoming: Type.Array(Appointment),
  /** Newest first. */
  past: Type.Array(Appointment),
});
export type AppointmentList = Static<typeof AppointmentList>;

/** `t` is the appointment's `icsKey`, for callers without a session. */
export const IcsQuery = Type.Object({ t: Type.Optional(Type.String()) });
export type IcsQuery = Static<typeof IcsQuery>;

export const RescheduleRequestBody = Body({ text: Type.Optional(Text(0, RESCHEDULE_TEXT_MAX)) });
export type RescheduleRequestBody = Static<typeof RescheduleRequestBody>;
