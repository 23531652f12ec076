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
  /** The deposit no longer counts: it never arrived, was returned, or was forfeited by the client. */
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

/** Details of an event. Its kind decides which fields it has: each comment names the kinds for the fields below. */
export const ThreadItemData = Type.Object({
  /** `BRIEF_RECEIVED` */
  sizeCm: Type.Optional(Nullable(Type.Integer())),
  /** `INFO_REQUESTED` */
  preset: Type.Optional(Nullable(AskPreset)),
  /** `PROPOSAL_SENT`. The hours are for each session. */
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
   * Depends on the kind:
   * - `CANCELLED`: `ARTIST` or `DEPOSIT_EXPIRED`
   * - `DEPOSIT_DROPPED`: `NEVER_PAID` if the client says so
   * - `DECLINED`: a decline reason
   * - `WITHDRAWN`: none
   */
  reason: Type.Optional(Nullable(Type.String())),
  /** `DECLINED`. `studio` is set if a studio's desk declined. */
  note: Type.Optional(Nullable(Type.String())),
  studio: Type.Optional(Nullable(Type.String())),
  /** `PASSED`: the colleague who passed the request on, or who received it. */
  fromName: Type.Optional(Type.String()),
  toName: Type.Optional(Type.String()),
  /** `PASSED`: the request went back to the studio that had assigned it. */
  returned: Type.Optional(Type.Boolean()),
});
export type ThreadItemData = Static<typeof ThreadItemData>;

export const ThreadItem = Type.Object({
  id: Type.String(),
  kind: ThreadItemKind,
  /** Written by the reader. */
  mine: Type.Boolean(),
  text: Nullable(Type.String()),
  attachments: Type.Array(Type.String()),
  createdAt: Instant,
  data: Nullable(ThreadItemData),
  /** Only for the reader's own messages: the id that the message was sent with. */
  clientMessageId: Type.Optional(Type.String()),
});
export type ThreadItem = Static<typeof ThreadItem>;

export const Thread = Type.Object({
  /** Oldest first. */
  items: Type.Array(ThreadItem),
  /** Older items exist. */
  hasMore: Type.Boolean(),
  /** No more messages can be sent. */
  closed: Type.Boolean(),
  /** The other side has deleted their account, or a client without an account has withdrawn the whole project. */
  readerGone: Type.Optional(Type.Boolean()),
  project: Type.Object({
    title: Nullable(Type.String()),
    /** Italian zone names. */
    zones: Type.Array(Type.String()),
    styles: Type.Array(Named),
  }),
  /** Only for the client. */
  artist: Type.Optional(Type.Object({ displayName: Type.String() })),
  /** `client` and `state` are only for the artist. */
  client: Type.Optional(ShortClient),
  state: Type.Optional(SubmissionState),
});
export type Thread = Static<typeof Thread>;

export const ThreadQuery = Type.Object({
  /** Id of the oldest loaded item. The response contains the items before it. */
  before: Type.Optional(Uuid),
  /** The page was left open, possibly without a reader, so nothing is marked as read. */
  unattended: Type.Optional(Type.Boolean()),
});
export type ThreadQuery = Static<typeof ThreadQuery>;

export const ThreadMessageBody = Body({
  text: Text(1, MESSAGE_MAX),
  /** Idempotency key: the same for every retry, so that a message is stored once. */
  clientMessageId: Text(1, 40),
  attachmentUrls: Type.Optional(Type.Array(PictureUrl, { maxItems: ANSWER_MAX_PHOTOS })),
});
export type ThreadMessageBody = Static<typeof ThreadMessageBody>;
