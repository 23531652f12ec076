import { Type, type Static } from 'typebox';
import {
  PASS_NOTE_MAX,
  PROPOSAL_MAX_DATES,
  PROPOSAL_MAX_HOURS,
  PROPOSAL_NOTE_MAX,
  QUESTION_MAX,
} from './limits.ts';
import { Brief, BriefSource, BudgetRange, LeftDeposit, RadiusKm, ReferenceKind } from './projects.ts';
import { Body, Nullable, OneNumberOf, OneOf, Text } from './schema.ts';
import {
  AskPreset,
  AttentionTone,
  Cents,
  DateKey,
  DeclineReason,
  DepositNote,
  DepositState,
  Instant,
  Named,
  DayPart,
  Pagination,
  Price,
  ShortClient,
  TimeWindow,
  Uuid,
  Weekday,
} from './shared.ts';

// Requests

export const RequestTab = OneOf('nuove', 'in-corso', 'prenotate', 'declinate');
export type RequestTab = Static<typeof RequestTab>;

export const ArtistRequestState = OneOf('NEW', 'INFO_REQUESTED', 'QUOTED', 'ACCEPTED', 'DECLINED', 'PASSED');
export type ArtistRequestState = Static<typeof ArtistRequestState>;

/** State of a project at one artist. The artist sees a withdrawn project as declined. */
export const SubmissionState = OneOf(...ArtistRequestState.enum, 'WITHDRAWN');
export type SubmissionState = Static<typeof SubmissionState>;

/** Current step of a request in progress. */
export const RequestMicroState = OneOf('PROPOSAL_SENT', 'INFO_REQUESTED', 'DATE_CHOSEN');
export type RequestMicroState = Static<typeof RequestMicroState>;

/** After a proposal: the client wants another one (`CHANGE`), or none of its dates can be chosen any more (`DATES`). */
export const ProposalNeed = OneOf('CHANGE', 'DATES');
export type ProposalNeed = Static<typeof ProposalNeed>;

export const ProposalSlot = Type.Object({
  startsAt: Instant,
  durationMin: Type.Integer({ minimum: 30, maximum: 12_000 }),
});
export type ProposalSlot = Static<typeof ProposalSlot>;

export const SentProposal = Type.Object({
  /** Null only for a single date that was offered from a calendar gap. */
  priceCents: Nullable(Cents),
  /** For each session. */
  estimatedHours: Type.Number(),
  /** 3 means three or more. */
  sessions: Nullable(OneNumberOf(0, 1, 2, 3)),
  slots: Type.Array(ProposalSlot),
  slotCount: Type.Integer(),
  note: Nullable(Type.String()),
  sentAt: Nullable(Instant),
});
export type SentProposal = Static<typeof SentProposal>;

export const ArtistRequest = Type.Object({
  id: Type.String(),
  state: ArtistRequestState,
  tab: RequestTab,
  micro: Nullable(RequestMicroState),
  /** 0 to 100. */
  fit: Type.Number(),
  title: Nullable(Type.String()),
  /** Italian zone names, in the order chosen by the client. */
  zones: Type.Array(Type.String()),
  styles: Type.Array(Named),
  sizeCm: Nullable(Type.Integer()),
  budget: Nullable(BudgetRange),
  timeWindow: Nullable(TimeWindow),
  client: Type.Object({
    ...ShortClient.properties,
    city: Nullable(Type.String()),
    distanceKm: Nullable(Type.Number()),
  }),
  /** The latest proposal. */
  proposal: Nullable(SentProposal),
  /**
   * When the client asked for another proposal. Null again once the artist has sent one, or the request is booked or
   * withdrawn. Only for installed apps that don't know `needs` yet.
   */
  changeRequestedAt: Nullable(Instant),
  needs: Type.Optional(ProposalNeed),
  /** Since when the client has been waiting for another proposal. Starts again when the artist writes. */
  waitsSince: Type.Optional(Instant),
  infoRequest: Nullable(Type.Object({ preset: Nullable(AskPreset), askedAt: Nullable(Instant) })),
  /** One deposit for all dates of the request. */
  deposit: Nullable(Type.Object({ amountCents: Cents, state: DepositState })),
  decline: Nullable(
    Type.Object({
      byClient: Type.Boolean(),
      /** Name of the studio whose desk has closed the request. */
      studio: Nullable(Type.String()),
      passedTo: Nullable(Type.String()),
      /** Returned to the studio that had assigned it, so this artist can't reopen it. */
      returned: Type.Boolean(),
      reason: Nullable(DeclineReason),
      note: Nullable(Type.String()),
      at: Instant,
    }),
  ),
  /** When this artist received the request. */
  receivedAt: Instant,
  /** When the artist last asked a question, offered dates, declined, or passed the request on. */
  respondedAt: Nullable(Instant),
  /** The artist has confirmed the date. */
  confirmed: Type.Boolean(),
  /** `bookedAt` is when the client chose a date. `chosenSlotAt` is the date itself. */
  bookedAt: Nullable(Instant),
  chosenSlotAt: Nullable(Instant),
  /** Start of the first appointment that wasn't cancelled. */
  firstSessionAt: Nullable(Instant),
  /** Number of client messages that the artist hasn't read. */
  thread: Type.Object({ unread: Type.Integer() }),
});
export type ArtistRequest = Static<typeof ArtistRequest>;

/** The client's answer to a question from the artist. */
export const ClientAnswer = Type.Object({
  text: Nullable(Type.String()),
  attachments: Type.Array(Type.String()),
  question: Nullable(Type.String()),
  at: Instant,
});
export type ClientAnswer = Static<typeof ClientAnswer>;

export const ArtistRequestDetail = Type.Object({
  ...ArtistRequest.properties,
  fitLabel: OneOf('OTTIMO', 'BUONO', 'POSSIBILE', 'BASSO'),
  /** In display order. Only criteria that could be checked. */
  checks: Type.Array(
    Type.Object({
      code: OneOf('STYLE', 'ZONE', 'BUDGET', 'SIZE', 'TIMING', 'COVERUP'),
      ok: Type.Boolean(),
    }),
  ),
  /** Work that the artist looks for (`strongSignal`) or refuses (`notAcceptingMatch`), if the project matches it. */
  strongSignal: Nullable(Type.String()),
  notAcceptingMatch: Nullable(Type.String()),
  radiusKm: Nullable(RadiusKm),
  /** The artist's own wanted post or design that the project is for. Its title may differ from the project's. */
  source: Type.Optional(Nullable(Type.Pick(BriefSource, ['kind', 'title', 'priceCents']))),
  conceptText: Nullable(Type.String()),
  notes: Nullable(Type.String()),
  references: Type.Array(Type.Object({ url: Type.String(), kind: ReferenceKind })),
  /** Another client has the requested design now, so no date can be agreed on for it. */
  designTaken: Type.Boolean(),
  brief: Brief,
  /** Start of the session that the client has asked to move, or otherwise of the appointment that the client sees. */
  sessionAt: Nullable(Instant),
  /** True from when the client chooses a date until the request is closed. */
  contactVisible: Type.Boolean(),
  contact: Nullable(Type.Object({ email: Nullable(Type.String()), phone: Nullable(Type.String()) })),
  clientPreference: Nullable(Type.Object({ days: Type.Array(Weekday), time: Nullable(DayPart) })),
  answer: Nullable(ClientAnswer),
  /** Only if the client has paid or may have paid a deposit, even if it no longer counts. */
  depositNote: Type.Optional(DepositNote),
  /** Deposits that the client has paid, or may have paid, to colleagues who had the request before. */
  leftDeposits: Type.Optional(Type.Array(LeftDeposit)),
});
export type ArtistRequestDetail = Static<typeof ArtistRequestDetail>;

export const RequestCounts = Type.Object({
  nuove: Type.Integer(),
  inCorso: Type.Integer(),
  prenotate: Type.Integer(),
  declinate: Type.Integer(),
});
export type RequestCounts = Static<typeof RequestCounts>;

export const RequestList = Type.Object({ items: Type.Array(ArtistRequest), counts: RequestCounts });
export type RequestList = Static<typeof RequestList>;

/**
 * `skip` and `take` apply to open requests in order of fit, and to all others in order of their last change. Each
 * response is sorted by `receivedAt`, newest first.
 */
export const RequestListQuery = Type.Object({ tab: RequestTab, ...Pagination.properties });
export type RequestListQuery = Static<typeof RequestListQuery>;

export const RemoveRequestQuery = Type.Object({
  /** Deletes the request permanently instead of hiding it. The client can still see how it ended. */
  definitivo: Type.Optional(Type.Boolean()),
});
export type RemoveRequestQuery = Static<typeof RemoveRequestQuery>;

const ManyIds = Type.Array(Uuid, { minItems: 1, maxItems: 10_000 });

export const ManyRequestsBody = Body({ submissionIds: ManyIds });
export type ManyRequestsBody = Static<typeof ManyRequestsBody>;

export const RemoveManyBody = Body({ submissionIds: ManyIds, ...RemoveRequestQuery.properties });
export type RemoveManyBody = Static<typeof RemoveManyBody>;

/** Ids of the requests for which a bulk action failed. */
export const FailedRequests = Type.Object({ left: Type.Array(Type.String()) });
export type FailedRequests = Static<typeof FailedRequests>;

// An artist's replies

export const ProposalBody = Body({
  /**
   * When the last proposal that the artist saw was sent, or null for none. The request fails if there is a newer one.
   */
  from: Type.Optional(Nullable(Instant)),
  priceCents: Price,
  /** For each session. */
  estimatedHours: Type.Integer({ minimum: 1, maximum: PROPOSAL_MAX_HOURS }),
  sessions: OneNumberOf(1, 2, 3),
  slots: Type.Array(ProposalSlot, { minItems: 1, maxItems: PROPOSAL_MAX_DATES }),
  note: Type.Optional(Text(0, PROPOSAL_NOTE_MAX)),
  /** Asks for no deposit, because the client has already paid one to a colleague. */
  withoutDeposit: Type.Optional(Type.Boolean()),
});
export type ProposalBody = Static<typeof ProposalBody>;

export const AskBody = Body({ question: Text(1, QUESTION_MAX), preset: AskPreset });
export type AskBody = Static<typeof AskBody>;

/** Whether the artist says that they have received the deposit. */
export const DepositBody = Body({ received: Type.Boolean() });
export type DepositBody = Static<typeof DepositBody>;

/** `note` is only stored with the reason `OTHER`. */
const Refusal = {
  reason: DeclineReason,
  note: Type.Optional(Text(0, PASS_NOTE_MAX)),
  suggestAlternatives: Type.Boolean(),
};

/** `from` is the state that the artist saw. The request fails if it has changed since. */
export const DeclineBody = Body({ ...Refusal, from: Type.Optional(ArtistRequestState) });
export type DeclineBody = Static<typeof DeclineBody>;

/**
 * `from` maps ids to the states that the artist saw. Requests that have changed since are skipped. Without `from`,
 * either all requests are declined or none.
 */
export const DeclineManyBody = Body({
  submissionIds: ManyIds,
  ...Refusal,
  from: Type.Optional(Type.Record(Type.String(), ArtistRequestState, { maxProperties: 10_000 })),
});
export type DeclineManyBody = Static<typeof DeclineManyBody>;

export const Colleague = Type.Object({ artistId: Type.String(), name: Type.String() });
export type Colleague = Static<typeof Colleague>;

export const ColleagueList = Type.Object({ items: Type.Array(Colleague) });
export type ColleagueList = Static<typeof ColleagueList>;

/** `submissionId` limits the list to colleagues who can take over this request. */
export const ColleaguesQuery = Type.Object({ submissionId: Type.Optional(Uuid) });
export type ColleaguesQuery = Static<typeof ColleaguesQuery>;

export const PassBody = Body({ toArtistId: Uuid, note: Type.Optional(Text(0, PASS_NOTE_MAX)) });
export type PassBody = Static<typeof PassBody>;

/** A single date, offered from a calendar gap. */
export const GapOfferBody = Body({ ...ProposalSlot.properties });
export type GapOfferBody = Static<typeof GapOfferBody>;

export const GapOffer = Type.Object({ slot: Type.Object({ id: Type.String() }) });
export type GapOffer = Static<typeof GapOffer>;

export const GapOfferParams = Type.Object({ id: Uuid, offerId: Uuid });
export type GapOfferParams = Static<typeof GapOfferParams>;

// The artist's today page

export const ArtistAction = OneOf(
  'OPEN_REQUEST',
  'DECLINE_REQUEST',
  'OPEN_BOOKS',
  'PUBLISH_GUEST_HOURS',
  'RESHELF_FLASH',
  'VIEW_SLOT_CLAIMS',
  'OPEN_CALENDAR',
  'KEEP_DATE',
);
export type ArtistAction = Static<typeof ArtistAction>;

export const ArtistAttentionKind = OneOf(
  'REQUEST_STALE',
  'DATES_NEEDED',
  'CHANGE_ASKED',
  'MOVE_ASKED',
  'CLIENT_WHILE_AWAY',
  'DEPOSIT_DUE',
  'UNCONFIRMED',
  'REQUEST_NEW',
  'BOOKS_CLOSED',
  'BOOKS_AUTOCLOSED',
  'BOOKS_FULL',
  'GUEST_SPOT_EMPTY',
  'OPEN_SLOT_CLAIMS',
  'WALKIN_REQUEST',
  'FLASH_HOLD_EXPIRED',
);
export type ArtistAttentionKind = Static<typeof ArtistAttentionKind>;

export const ArtistAttentionCard = Type.Object({
  /** Stable across reloads. */
  id: Type.String(),
  kind: ArtistAttentionKind,
  tone: AttentionTone,
  accent: Type.Boolean(),
  primary: ArtistAction,
  alt: Nullable(ArtistAction),
  /** Each kind has its own fields. Zones and style are Italian names. */
  data: Type.Partial(
    Type.Object({
      submissionId: Type.String(),
      /** State of the request. */
      state: ArtistRequestState,
      daysWaiting: Type.Integer(),
      fit: Type.Number(),
      lookingFor: Type.Boolean(),
      zones: Type.Array(Type.String()),
      style: Type.String(),
      sizeCm: Type.Integer(),
      client: ShortClient,
      /** Quoted from the client. */
      text: Type.String(),
      closedDays: Type.Integer(),
      calendarFull: Type.Boolean(),
      emptyChairs: Type.Integer(),
      city: Type.String(),
      date: DateKey,
      /** When the date is released if its deposit isn't paid. */
      lostAt: Instant,
      appointmentId: Type.String(),
      openSlotId: Type.String(),
      claimCount: Type.Integer(),
      flashId: Type.String(),
      flashTitle: Type.String(),
    }),
  ),
});
export type ArtistAttentionCard = Static<typeof ArtistAttentionCard>;

export const TodayCounters = Type.Object({
  newRequests: Type.Integer(),
  inProgress: Type.Integer(),
  appointmentsToday: Type.Integer(),
});
export type TodayCounters = Static<typeof TodayCounters>;

/** A conversation with client messages that the artist hasn't read. */
export const UnreadConversation = Type.Object({
  submissionId: Type.String(),
  client: ShortClient,
  ...Type.Pick(ArtistRequest, ['title', 'zones', 'styles']).properties,
  unread: Type.Integer(),
});
export type UnreadConversation = Static<typeof UnreadConversation>;

export const ArtistToday = Type.Object({
  date: DateKey,
  counters: TodayCounters,
  /** Most recent message first. */
  conversations: Type.Array(UnreadConversation),
  /** The artist hasn't set any working hours yet. */
  keepsNoHours: Type.Boolean(),
  /** In display order. Paginated, so it may be only a part of the list. */
  attention: Type.Array(ArtistAttentionCard),
});
export type ArtistToday = Static<typeof ArtistToday>;
