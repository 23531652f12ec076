import { bigint, boolean, integer, jsonb, pgTable, text, uuid } from 'drizzle-orm/pg-core';
import {
  EntryMode,
  ReferenceKind,
  SizeScope,
  type BriefSource,
  type Reply,
} from '../../../contract/projects.ts';
import { SubmissionState } from '../../../contract/requests.ts';
import { AskPreset, BudgetBand, DeclineReason, DayPart, TimeWindow } from '../../../contract/shared.ts';
import { StudioRequestState } from '../../../contract/studio-requests.ts';
import { ThreadItemKind, type ThreadItemData } from '../../../contract/threads.ts';
import { id, instant, locale, oneOf, stamp, texts } from './columns.ts';

/** Until when a design is held is read anew each time. */
export type KeptSource = Omit<BriefSource, 'holdUntil' | 'taken'>;

export const projects = pgTable('projects', {
  id: id(),
  /** The key to the project: 32 random bytes, base64url. Never logged. */
  publicToken: text().notNull(),
  ownerId: uuid(),
  status: oneOf(['DRAFT', 'SENT']).notNull().default('DRAFT'),
  entryMode: oneOf(EntryMode.enum).notNull().default('DISCOVERY'),
  targetArtistId: uuid(),
  targetStudioId: uuid(),
  /** Whom the client wants at the studio; null: its desk chooses. */
  targetMemberId: uuid(),
  sourceWantedId: uuid(),
  sourceFlashId: uuid(),
  /** The wanted post or design as it was, readable after it is gone. */
  sourceCopy: jsonb().$type<KeptSource>(),
  originCity: text(),
  originCitySlug: text(),
  zoneSlugs: texts(),
  sizeScope: oneOf(SizeScope.enum),
  sizeCm: integer(),
  sizeByZone: jsonb().$type<Record<string, number>>(),
  styleSlugs: texts(),
  styleUnsure: boolean().notNull().default(false),
  moodSlugs: texts(),
  budgetBand: oneOf(BudgetBand.enum),
  timeWindow: oneOf(TimeWindow.enum),
  prefDays: integer().array().notNull().default([]),
  prefTime: oneOf(DayPart.enum),
  radiusKm: integer(),
  hasExistingTattoo: boolean(),
  conceptText: text(),
  notes: text(),
  title: text(),
  contactName: text(),
  contactEmail: text(),
  contactPhone: text(),
  /** Language of the mails to a guest. */
  contactLocale: locale().notNull().default('it'),
  createdAt: stamp(),
  /** Of a draft: guests' ones are deleted after a while. */
  changedAt: stamp(),
  sentAt: instant(),
  /** The first project with this idea, of which it is a copy. */
  copyOf: uuid(),
  /** Without an account, so that whoever has its link and signs up with its address can take it over. */
  sentAsGuest: boolean().notNull().default(false),
});

export const projectReferences = pgTable('project_references', {
  id: id(),
  projectId: uuid().notNull(),
  url: text().notNull(),
  name: text().notNull().default(''),
  kind: oneOf(ReferenceKind.enum).notNull(),
  position: bigint({ mode: 'number' }).generatedAlwaysAsIdentity(),
});

/** One project at one artist: the artist's "request" and the client's "reply" are readings of it. */
export const submissions = pgTable('submissions', {
  id: id(),
  projectId: uuid().notNull(),
  artistId: uuid().notNull(),
  state: oneOf(SubmissionState.enum).notNull().default('NEW'),
  /** The state that a quick undo gives back. */
  stateBefore: oneOf(SubmissionState.enum),
  receivedAt: stamp(),
  respondedAt: instant(),
  bookedAt: instant(),
  closedAt: instant(),
  question: text(),
  questionPreset: oneOf(AskPreset.enum),
  askedAt: instant(),
  answerText: text(),
  answerAttachments: texts(),
  answeredAt: instant(),
  changeRequestedAt: instant(),
  declineReason: oneOf(DeclineReason.enum),
  declineNote: text(),
  /** The studio's name when its desk said no, not the artist. */
  declinedBy: text(),
  suggestAlternatives: boolean().notNull().default(false),
  /** The colleague's request that this one continues. */
  passedFrom: uuid(),
  /** The request that the client sent, which colleagues have handed on since. Null where nobody has. */
  originId: uuid(),
  /** Hidden from the artist's list. */
  removedAt: instant(),
  /** The last thread item that each side has seen. */
  artistRead: bigint({ mode: 'number' }).notNull().default(0),
  clientRead: bigint({ mode: 'number' }).notNull().default(0),
});

/** The newest one counts. */
export const proposals = pgTable('proposals', {
  id: id(),
  submissionId: uuid().notNull(),
  /** Null only when a date was offered before any price. */
  priceCents: integer(),
  estimatedHours: integer(),
  sessions: integer(),
  note: text(),
  sentAt: stamp(),
  /** Deposit and cancellation stand as the artist's settings were then. */
  depositCents: integer().notNull().default(0),
  depositDueHours: integer(),
  releaseUnpaid: boolean().notNull().default(false),
  cancellationHours: integer(),
});

/** Offered dates hold no time: the first to choose wins. Whether one is still free stands in the calendar. */
export const offeredDates = pgTable('offered_dates', {
  id: id(),
  proposalId: uuid().notNull(),
  submissionId: uuid().notNull(),
  startsAt: instant().notNull(),
  endsAt: instant().notNull(),
  status: oneOf(['OFFERED', 'CHOSEN', 'WITHDRAWN']).notNull().default('OFFERED'),
  fromGap: boolean().notNull().default(false),
  /** The request's state before a date offered from a gap. */
  previousState: oneOf(SubmissionState.enum),
});

export const threadItems = pgTable('thread_items', {
  id: id(),
  /** The order of the thread, also for equal times. */
  seq: bigint({ mode: 'number' }).generatedAlwaysAsIdentity(),
  submissionId: uuid().notNull(),
  kind: oneOf(ThreadItemKind.enum).notNull(),
  side: oneOf(['CLIENT', 'ARTIST']).notNull(),
  text: text(),
  attachments: texts(),
  data: jsonb().$type<ThreadItemData>(),
  clientMessageId: text(),
  createdAt: stamp(),
});

/** An item of a conversation, as it is read back from JSON. */
export type StoredItem = Pick<
  typeof threadItems.$inferSelect,
  'id' | 'seq' | 'kind' | 'side' | 'text' | 'attachments' | 'data' | 'createdAt'
> & { readonly clientMessageId?: string | null };

export interface KeptSession {
  readonly id: string;
  readonly startsAt: string;
  readonly endsAt: string;
  readonly title: string | null;
}

/** What an artist told a client, once the request itself is gone. */
export const keptReplies = pgTable('kept_replies', {
  /** That of the request. */
  id: uuid().primaryKey(),
  projectId: uuid().notNull(),
  artistSlug: text().notNull(),
  reply: jsonb().$type<Reply>().notNull(),
  /** When the client sat there. */
  sessions: jsonb().$type<KeptSession[]>().notNull().default([]),
  messages: jsonb().$type<StoredItem[]>().notNull(),
  /** All pictures of the messages. */
  attachments: texts(),
  keptAt: stamp(),
});

export const studioRequests = pgTable('studio_requests', {
  id: id(),
  studioId: uuid().notNull(),
  projectId: uuid().notNull(),
  state: oneOf(StudioRequestState.enum).notNull().default('UNASSIGNED'),
  source: oneOf(['DIRECT', 'STUDIO']).notNull(),
  receivedAt: stamp(),
  assignedAt: instant(),
  archivedAt: instant(),
  /** Since when nobody has it, while that is so. */
  unassignedSince: stamp(),
  /** When the desk was told that nobody takes it. */
  remindedAt: instant(),
  archiveReason: text(),
  assigneeId: uuid(),
  assignedByName: text(),
  /** Null when the member has no artist page. */
  submissionId: uuid(),
});
