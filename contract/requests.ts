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
  Piece,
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

/** Of a project at an artist. One that its client has withdrawn reads to the artist as declined. */
export const SubmissionState = OneOf(...ArtistRequestState.enum, 'WITHDRAWN');
export type SubmissionState = Static<typeof SubmissionState>;

/** What a request in progress waits for. */
export const RequestMicroState = OneOf('PROPOSAL_SENT', 'INFO_REQUESTED', 'DATE_CHOSEN');
export type RequestMicroState = Static<typeof RequestMicroState>;

export const ProposalSlot = Type.Object({
  startsAt: Instant,
  durationMin: Type.Integer({ minimum: 30, maximum: 12_000 }),
});
export type ProposalSlot = Static<typeof ProposalSlot>;

export const SentProposal = Type.Object({
  /** Null only for a date offered from a gap in the calendar. */
  priceCents: Nullable(Cents),
  estimatedHours: Type.Number(),
  /** 3 is three or more. */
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
  /** Italian zone names in the client's order. */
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
  /** The last one. */
  proposal: Nullable(SentProposal),
  /** The client wants another proposal since then. */
  changeRequestedAt: Nullable(Instant),
  infoRequest: Nullable(Type.Object({ preset: Nullable(AskPreset), askedAt: Nullable(Instant) })),
  /** One for all dates. */
  deposit: Nullable(Type.Object({ amountCents: Cents, state: DepositState })),
  decline: Nullable(
    Type.Object({
      byClient: Type.Boolean(),
      passedTo: Nullable(Type.String()),
      /** To the studio that had given it: this artist can't take it up again. */
      returned: Type.Boolean(),
      reason: Nullable(DeclineReason),
      note: Nullable(Type.String()),
      at: Instant,
    }),
  ),
  /** When it reached this artist. */
  receivedAt: Instant,
  /** The last question, proposal, decline or pass. */
  respondedAt: Nullable(Instant),
  /** The artist has said that the date holds. */
  confirmed: Type.Boolean(),
  /** When a date was chosen, and when that date begins. */
  bookedAt: Nullable(Instant),
  chosenSlotAt: Nullable(Instant),
  /** Start of the first live or completed appointment. */
  firstSessionAt: Nullable(Instant),
  /** Messages of the client that the artist hasn't read. */
  thread: Type.Object({ unread: Type.Integer() }),
});
export type ArtistRequest = Static<typeof ArtistRequest>;

/** The client's answer to a question of the artist. */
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
  /** In the order in which they are shown; only what was tested. */
  checks: Type.Array(
    Type.Object({
      code: OneOf('STYLE', 'ZONE', 'BUDGET', 'SIZE', 'TIMING', 'COVERUP'),
      ok: Type.Boolean(),
    }),
  ),
  /** What the artist looks for, and what they refuse, as far as this project matches it. */
  strongSignal: Nullable(Type.String()),
  notAcceptingMatch: Nullable(Type.String()),
  radiusKm: Nullable(RadiusKm),
  /** The artist's own wanted post or design that the client answers, whatever they call their project. */
  source: Type.Optional(Nullable(Type.Pick(BriefSource, ['kind', 'title', 'priceCents']))),
  conceptText: Nullable(Type.String()),
  notes: Nullable(Type.String()),
  references: Type.Array(Type.Object({ url: Type.String(), kind: ReferenceKind })),
  /** The design that the client asked for has gone to somebody else: no date can be agreed on for it. */
  designTaken: Type.Boolean(),
  brief: Brief,
  /** Of the session that the client wants to move, else of the one that the client reads of. */
  sessionAt: Nullable(Instant),
  /** From the chosen date on. */
  contactVisible: Type.Boolean(),
  contact: Nullable(Type.Object({ email: Nullable(Type.String()), phone: Nullable(Type.String()) })),
  clientPreference: Nullable(Type.Object({ days: Type.Array(Weekday), time: Nullable(DayPart) })),
  answer: Nullable(ClientAnswer),
  /** While money is open, or was given back. */
  depositNote: Type.Optional(DepositNote),
  /** What the client has paid to colleagues who had the request before, or may have. */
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

/** A piece holds the first in the order of its tab: by fit while they are open, else the last to change. */
export const RequestListQuery = Type.Object({ tab: RequestTab, ...Piece.properties });
export type RequestListQuery = Static<typeof RequestListQuery>;

export const RemoveRequestQuery = Type.Object({
  /** Gone for good, also from the client's project. */
  definitivo: Type.Optional(Type.Boolean()),
});
export type RemoveRequestQuery = Static<typeof RemoveRequestQuery>;

const ManyIds = Type.Array(Uuid, { minItems: 1, maxItems: 10_000 });

export const ManyRequestsBody = Body({ submissionIds: ManyIds });
export type ManyRequestsBody = Static<typeof ManyRequestsBody>;

export const RemoveManyBody = Body({ submissionIds: ManyIds, ...RemoveRequestQuery.properties });
export type RemoveManyBody = Static<typeof RemoveManyBody>;

/** Of many requests those with which it couldn't be done. */
export const LeftRequests = Type.Object({ left: Type.Array(Type.String()) });
export type LeftRequests = Static<typeof LeftRequests>;

// What an artist answers

export const ProposalBody = Body({
  /** When the one was sent that this follows, as the artist saw it. Refused when there is a newer one. */
  from: Type.Optional(Nullable(Instant)),
  priceCents: Price,
  estimatedHours: Type.Integer({ minimum: 1, maximum: PROPOSAL_MAX_HOURS }),
  sessions: OneNumberOf(1, 2, 3),
  slots: Type.Array(ProposalSlot, { minItems: 1, maxItems: PROPOSAL_MAX_DATES }),
  note: Type.Optional(Text(0, PROPOSAL_NOTE_MAX)),
  /** What the client has paid to a colleague counts: no deposit is asked. */
  withoutDeposit: Type.Optional(Type.Boolean()),
});
export type ProposalBody = Static<typeof ProposalBody>;

export const AskBody = Body({ question: Text(1, QUESTION_MAX), preset: AskPreset });
export type AskBody = Static<typeof AskBody>;

/** Whether it has come, as the artist says. */
export const DepositBody = Body({ received: Type.Boolean() });
export type DepositBody = Static<typeof DepositBody>;

/** The note only with the reason `OTHER`. */
const Refusal = {
  reason: DeclineReason,
  note: Type.Optional(Text(0, PASS_NOTE_MAX)),
  suggestAlternatives: Type.Boolean(),
};

/** `from`: how far it was when the artist decided. Refused when it has moved on since. */
export const DeclineBody = Body({ ...Refusal, from: Type.Optional(ArtistRequestState) });
export type DeclineBody = Static<typeof DeclineBody>;

/** With `from`, which says the same of each, those that have moved on stay. Without it all are declined, or none. */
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

/** Only those who can get this request. */
export const ColleaguesQuery = Type.Object({ submissionId: Type.Optional(Uuid) });
export type ColleaguesQuery = Static<typeof ColleaguesQuery>;

export const PassBody = Body({ toArtistId: Uuid, note: Type.Optional(Text(0, PASS_NOTE_MAX)) });
export type PassBody = Static<typeof PassBody>;

/** A single date, offered from a gap in the calendar. */
export const GapOfferBody = Body({ ...ProposalSlot.properties });
export type GapOfferBody = Static<typeof GapOfferBody>;

export const GapOffer = Type.Object({ slot: Type.Object({ id: Type.String() }) });
export type GapOffer = Static<typeof GapOffer>;

export const GapOfferParams = Type.Object({ id: Uuid, offerId: Uuid });
export type GapOfferParams = Static<typeof GapOfferParams>;

// The artist's day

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
  /** The same from one load to the next. */
  id: Type.String(),
  kind: ArtistAttentionKind,
  tone: AttentionTone,
  accent: Type.Boolean(),
  primary: ArtistAction,
  alt: Nullable(ArtistAction),
  /** Each kind fills its own fields; zones and style are Italian names. */
  data: Type.Partial(
    Type.Object({
      submissionId: Type.String(),
      /** How far the request is. */
      state: ArtistRequestState,
      daysWaiting: Type.Integer(),
      fit: Type.Number(),
      lookingFor: Type.Boolean(),
      zones: Type.Array(Type.String()),
      style: Type.String(),
      sizeCm: Type.Integer(),
      client: ShortClient,
      /** In the client's own words. */
      text: Type.String(),
      closedDays: Type.Integer(),
      calendarFull: Type.Boolean(),
      emptyChairs: Type.Integer(),
      city: Type.String(),
      date: DateKey,
      /** When that date is lost for want of its deposit. */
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

/** The client has written, and the artist hasn't read it. */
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
  /** The last to write come first. */
  conversations: Type.Array(UnreadConversation),
  /** The artist hasn't said yet on which days they work. */
  keepsNoHours: Type.Boolean(),
  /** In the order in which they are shown, or a piece of them. */
  attention: Type.Array(ArtistAttentionCard),
});
export type ArtistToday = Static<typeof ArtistToday>;
