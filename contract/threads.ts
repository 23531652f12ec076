import { Type, type Static } from 'typebox';
import { ANSWER_MAX_PHOTOS, MESSAGE_MAX } from './limits.ts';
import { SubmissionState } from './requests.ts';
import { Body, Nullable, OneOf, Text } from './schema.ts';
import { AskPreset, Cents, Instant, Named, PictureUrl, ShortClient, Uuid } from './shared.ts';

export const ThreadItemKind = OneOf(
  'TEXT',
  'INFO_REQUESTED',
  'INFO_ANSWERED',
  'BRIEF_RECEIVED',
  'PROPOSAL_SENT',
  'SLOT_OFFERED',
  'DATE_CHOSEN',
  'BOOKED',
  'DEPOSIT_DUE',
  'DEPOSIT_PAID',
  /** It counts no more: it never came, was given back, or the client has lost it. */
  'DEPOSIT_DROPPED',
  'CHANGE_REQUESTED',
  'RESCHEDULE_REQUESTED',
  'RESCHEDULED',
  'CANCELLED',
  'WITHDRAWN',
  'DECLINED',
  'PASSED',
);
export type ThreadItemKind = Static<typeof ThreadItemKind>;

/** What an event tells besides its text; each kind fills its own fields. */
export const ThreadItemData = Type.Object({
  /** `BRIEF_RECEIVED` */
  sizeCm: Type.Optional(Nullable(Type.Integer())),
  /** `INFO_REQUESTED` */
  preset: Type.Optional(Nullable(AskPreset)),
  /** `PROPOSAL_SENT` */
  quoteCents: Type.Optional(Nullable(Cents)),
  estimatedHours: Type.Optional(Nullable(Type.Number())),
  sessions: Type.Optional(Nullable(Type.Integer())),
  /** `SLOT_OFFERED` */
  slot: Type.Optional(Type.Object({ startsAt: Instant })),
  /** `DATE_CHOSEN`, `BOOKED`, `RESCHEDULE_REQUESTED`, `CANCELLED` */
  startsAt: Type.Optional(Instant),
  /** `DEPOSIT_DUE`, `DEPOSIT_PAID`, `DEPOSIT_DROPPED` */
  amountCents: Type.Optional(Cents),
  dueAt: Type.Optional(Nullable(Instant)),
  /** `RESCHEDULED`: the new start. */
  to: Type.Optional(Instant),
  /**
   * `CANCELLED`: `ARTIST` or `DEPOSIT_EXPIRED`; `DEPOSIT_DROPPED`: `NEVER_PAID`, when the client says so; `DECLINED`: a
   * decline reason; `WITHDRAWN`: none.
   */
  reason: Type.Optional(Nullable(Type.String())),
  /** `DECLINED`, also the studio whose desk said no. */
  note: Type.Optional(Nullable(Type.String())),
  studio: Type.Optional(Nullable(Type.String())),
  /** `PASSED`: the colleague on the other side. */
  fromName: Type.Optional(Type.String()),
  toName: Type.Optional(Type.String()),
  /** To the studio that had given it. */
  returned: Type.Optional(Type.Boolean()),
});
export type ThreadItemData = Static<typeof ThreadItemData>;

export const ThreadItem = Type.Object({
  id: Type.String(),
  kind: ThreadItemKind,
  /** Written by the side that asks. */
  mine: Type.Boolean(),
  text: Nullable(Type.String()),
  attachments: Type.Array(Type.String()),
  createdAt: Instant,
  data: Nullable(ThreadItemData),
  /** Of an own message: the id that it was sent with. */
  clientMessageId: Type.Optional(Type.String()),
});
export type ThreadItem = Static<typeof ThreadItem>;

export const Thread = Type.Object({
  /** Oldest first. */
  items: Type.Array(ThreadItem),
  /** Older items exist. */
  hasMore: Type.Boolean(),
  /** Takes no more messages. */
  closed: Type.Boolean(),
  /** Whoever was on the other side has deleted the account. */
  readerGone: Type.Optional(Type.Boolean()),
  project: Type.Object({
    title: Nullable(Type.String()),
    /** Italian zone names. */
    zones: Type.Array(Type.String()),
    styles: Type.Array(Named),
  }),
  /** For the client. */
  artist: Type.Optional(Type.Object({ displayName: Type.String() })),
  /** For the artist, like the state. */
  client: Type.Optional(ShortClient),
  state: Type.Optional(SubmissionState),
});
export type Thread = Static<typeof Thread>;

export const ThreadQuery = Type.Object({
  /** The id of the oldest item held: the answer holds those just before it. */
  before: Type.Optional(Uuid),
  /** The page was left open, and perhaps alone: nothing counts as read. */
  unattended: Type.Optional(Type.Boolean()),
});
export type ThreadQuery = Static<typeof ThreadQuery>;

export const ThreadMessageBody = Body({
  text: Text(1, MESSAGE_MAX),
  /** The same for every retry, so that a message is stored once. */
  clientMessageId: Text(1, 40),
  attachmentUrls: Type.Optional(Type.Array(PictureUrl, { maxItems: ANSWER_MAX_PHOTOS })),
});
export type ThreadMessageBody = Static<typeof ThreadMessageBody>;
