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
import { Body, Nullable, OneNumberOf, OneOf, Patch, Text } from './schema.ts';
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

/** How a project began: open to any artist, or addressed to one artist, post, design or studio. */
export const EntryMode = OneOf('DISCOVERY', 'DIRECT', 'WANTED', 'FLASH', 'STUDIO');
export type EntryMode = Static<typeof EntryMode>;

/** Whether several zones make one tattoo or one each. */
export const SizeScope = OneOf('ONE', 'SEPARATE');
export type SizeScope = Static<typeof SizeScope>;

/** Kilometres a client travels: 0 is the own city, 1200 all of Italy. */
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

/** Either bound may be open. */
export const BudgetRange = Type.Object({ minCents: Nullable(Cents), maxCents: Nullable(Cents) });
export type BudgetRange = Static<typeof BudgetRange>;

/** What a client asks for; also inside the requests of artists and studios. */
export const Brief = Type.Object({
  entryMode: EntryMode,
  title: Nullable(Type.String()),
  /** In the client's order. */
  zones: Type.Array(ZoneRef),
  sizeScope: Nullable(SizeScope),
  sizeCm: Nullable(Type.Integer()),
  /** Centimetres by zone slug. */
  sizeByZone: Nullable(Type.Record(Type.String(), Type.Integer())),
  styles: Type.Array(Named),
  styleUnsure: Type.Boolean(),
  moods: Type.Array(Named),
  budgetBand: Nullable(BudgetBand),
  /** The bounds of the band. */
  budget: Nullable(BudgetRange),
  timeWindow: Nullable(TimeWindow),
  prefDays: Type.Array(Weekday),
  prefTime: Nullable(DayPart),
  radiusKm: Nullable(RadiusKm),
  hasExistingTattoo: Nullable(Type.Boolean()),
  conceptText: Nullable(Type.String()),
  notes: Nullable(Type.String()),
  /** In the order of adding. */
  references: Type.Array(ProjectReference),
});
export type Brief = Static<typeof Brief>;

/** What the client has written, and not chosen, apart from the title. */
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

/** The wanted post or design that a project answers; readable after it is gone. */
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
  /** Until when a design is held for this client. */
  holdUntil: Nullable(Instant),
  /** Another client has got the design. */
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
  /** The deposit keeps the date. */
  'DATE_CHOSEN',
  /** Nothing is to be paid: the artist still has to say that the date holds. */
  'TO_CONFIRM',
  'BOOKED',
  /** All its sessions have taken place. */
  'DONE',
  'DECLINED',
  'WITHDRAWN',
  /** The artist's account is deleted. */
  'GONE',
);
export type ReplyState = Static<typeof ReplyState>;

export const Place = Type.Object({
  venue: Nullable(Type.String()),
  address: Nullable(Type.String()),
  city: Nullable(Type.String()),
  lat: Nullable(Type.Number()),
  lng: Nullable(Type.Number()),
});
export type Place = Static<typeof Place>;

export const OfferedSlot = Type.Object({
  id: Type.String(),
  status: OneOf('OFFERED', 'CHOSEN', 'TAKEN', 'WITHDRAWN'),
  startsAt: Instant,
  endsAt: Instant,
  /** Where it would take place, while it is on offer. */
  place: Type.Optional(Nullable(Place)),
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

/** What is to be paid in advance for an appointment. */
export const Deposit = Type.Object({
  state: DepositState,
  amountCents: Cents,
  remainingCents: Nullable(Cents),
  /** Until when, while it is due. */
  dueAt: Nullable(Instant),
  paymentLink: Nullable(Type.String()),
  methods: Type.Array(PaymentMethod),
  note: Nullable(Type.String()),
  /** While it is due: on a payment page, or for an earlier date, of which the artist hasn't said a word. */
  mayBePaid: Type.Optional(Type.Boolean()),
});
export type Deposit = Static<typeof Deposit>;

/** What an artist has of a client's money, or may have, though no date stands for it. */
export const HeldDeposit = Type.Object({
  amountCents: Cents,
  /** The artist says that it has come. The client may have paid it all the same. */
  isPaid: Type.Boolean(),
});
export type HeldDeposit = Static<typeof HeldDeposit>;

/** One artist's answer to one project. */
export const Reply = Type.Object({
  submissionId: Type.String(),
  state: ReplyState,
  sentAt: Instant,
  /** Since when the artist owes an answer: the client may have answered a question meanwhile. */
  awaitedSince: Type.Optional(Instant),
  artist: Type.Object({
    slug: Type.String(),
    displayName: Type.String(),
    photoUrl: Nullable(Type.String()),
    studioName: Nullable(Type.String()),
    city: Nullable(Type.String()),
    /** 0 is the same day. */
    respondsInDays: Nullable(Type.Integer()),
    /** Anybody can open the artist's page. */
    hasPage: Type.Optional(Type.Boolean()),
  }),
  /** The colleague who handed the request over. */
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
      /** It follows on all that the price was for. */
      isExtra: Type.Optional(Type.Boolean()),
    }),
  ),
  decline: Nullable(
    Type.Object({
      reason: Nullable(DeclineReason),
      note: Nullable(Type.String()),
      /** Whose desk said no, and not the artist. */
      studio: Type.Optional(Nullable(Type.String())),
    }),
  ),
  /** The artist who declined asks that others be proposed. */
  suggestAlternatives: Type.Boolean(),
  /** The client has paid for a date that came to nothing, or may have. */
  held: Type.Optional(HeldDeposit),
  /** Messages of the artist that the client hasn't read. */
  unread: Type.Optional(Type.Integer()),
  /** The date that was called off last, while nothing has taken its place. */
  cancelled: Type.Optional(
    Type.Object({
      startsAt: Instant,
      /** The deposit wasn't confirmed in time. */
      isLate: Type.Boolean(),
    }),
  ),
  /** With `GONE`: the date that was called off by that, and what the client had paid for one, or was to pay. */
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
  /** Whom a direct, wanted or flash project goes to. */
  target: Nullable(
    Type.Object({
      ...ArtistCard.properties,
      acceptsCustom: Type.Boolean(),
      acceptsCoverUp: Type.Boolean(),
      /** In the artist's own words. */
      notAccepting: Type.Array(Type.String()),
    }),
  ),
  targetStudio: Nullable(Named),
  /** The member of the studio that the client wants; null: its desk chooses. */
  targetMemberId: Nullable(Uuid),
  /** The studio's desk has closed the project before anybody had it. */
  declinedByStudio: Type.Boolean(),
  /** Nobody at the studio has the project, or has it any more: its desk chooses who answers. */
  waitsAtStudio: Type.Boolean(),
  source: Nullable(BriefSource),
  /** Null while a draft; a studio's project has no artists until the studio assigns it. */
  sent: Nullable(Type.Object({ artists: Type.Array(ArtistCard) })),
  missing: Type.Array(MissingItem),
  /** Distances are measured from here. */
  originCity: Nullable(Type.String()),
  /** For a draft's next change. */
  changedAt: Instant,
  /** Last given by the sender. Null once the project is sent. */
  contact: Nullable(Contact),
  /** In the list of projects. */
  replies: Type.Optional(Type.Array(Reply)),
});
export type Project = Static<typeof Project>;

/** With an artist who has passed the project on. */
export const LeftDeposit = Type.Object({
  artist: Type.Object({ slug: Type.String(), displayName: Type.String() }),
  ...HeldDeposit.properties,
});
export type LeftDeposit = Static<typeof LeftDeposit>;

export const ProjectDetail = Type.Object({
  project: Project,
  replies: Type.Array(Reply),
  /** Money that stands in none of the replies. */
  leftDeposits: Type.Optional(Type.Array(LeftDeposit)),
});
export type ProjectDetail = Static<typeof ProjectDetail>;

export const ProjectReferenceParams = Type.Object({ ...TokenParams.properties, id: Uuid });
export type ProjectReferenceParams = Static<typeof ProjectReferenceParams>;

/** A project and the slug of an artist it went to. */
export const ProjectArtistParams = Type.Object({ ...TokenParams.properties, artist: Slug });
export type ProjectArtistParams = Static<typeof ProjectArtistParams>;

/** Where the client lives: distances are measured from here. */
const Origin = Body({ city: Text(0, CITY_MAX) });

/** Without an entry mode the project is open to any artist. */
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

/** Wide on purpose: a refused autosave would lose answers. */
export const DraftPatch = Patch({
  /** `changedAt` as it is known to who changes it: refused with `STATE_CHANGED` when somebody else was faster. */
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
  prefDays: Type.Array(Weekday, { maxItems: 7 }),
  prefTime: Nullable(DayPart),
  radiusKm: Nullable(RadiusKm),
  hasExistingTattoo: Nullable(Type.Boolean()),
  conceptText: Nullable(Text(0, BRIEF_TEXT_MAX)),
  notes: Nullable(Text(0, BRIEF_TEXT_MAX)),
  title: Nullable(Text(0, BRIEF_TITLE_MAX)),
  /** Only when it changed. */
  origin: Origin,
  // Only when the entry changed:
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

/** The new draft's key is the hash of the secret, so its device knows it without an answer. */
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
  distanceKm: Nullable(Type.Number()),
  next: Nullable(AvailabilityHint),
  /** The caller has an active alert on these books. */
  alertActive: Type.Boolean(),
  flashCount: Type.Integer(),
  /** `HEALED_PROOF`: there are photos of healed work. */
  reasons: Type.Array(Type.Object({ code: Type.String() })),
  /** Only what was really tested, and never nothing. */
  checks: Type.Array(FitCheck),
});
export type Match = Static<typeof Match>;

export const ProjectFit = Type.Object({
  rows: Type.Array(FitCheck),
  /** The artist looks for such work. */
  seekMatch: Type.Boolean(),
});
export type ProjectFit = Static<typeof ProjectFit>;

/** A wrong address, a missing name or a phone longer than `PHONE_MAX` is refused with a code of its own. */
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
  /** Null leaves the choice to the studio's desk. */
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
  /** Those of the given projects that are the account's now. */
  tokens: Type.Array(Type.String()),
});
export type ClaimedProjects = Static<typeof ClaimedProjects>;

export const SuggestionsQuery = Type.Object({
  limit: Type.Optional(Type.Integer({ minimum: 1, maximum: 20, default: 3 })),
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
  /** Where the date was to take place when it was chosen: in another city it is refused. */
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
  /** Opens the calendar file without a session. */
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
  /** With the artist's page, which names their conversation. */
  project: Nullable(Type.Object({ token: Type.String(), artistSlug: Type.String() })),
});
export type Appointment = Static<typeof Appointment>;

export const AppointmentList = Type.Object({
  /** The first that hasn't ended. */
  next: Nullable(Appointment),
  /** The others ahead, soonest first. */
  upcoming: Type.Array(Appointment),
  /** Newest first. */
  past: Type.Array(Appointment),
});
export type AppointmentList = Static<typeof AppointmentList>;

/** The appointment's `icsKey`, for whoever has no session. */
export const IcsQuery = Type.Object({ t: Type.Optional(Type.String()) });
export type IcsQuery = Static<typeof IcsQuery>;

export const RescheduleRequestBody = Body({ text: Type.Optional(Text(0, RESCHEDULE_TEXT_MAX)) });
export type RescheduleRequestBody = Static<typeof RescheduleRequestBody>;
