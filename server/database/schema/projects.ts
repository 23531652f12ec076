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

/** Leaves out whether and how long a design is held. That changes, so it is read each time. */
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
  /** The studio member chosen by the client. Null if the studio's desk chooses. */
  targetMemberId: uuid(),
  sourceWantedId: uuid(),
  sourceFlashId: uuid(),
  /** Copy of the wanted post or design, which stays readable after the original is gone. */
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
  /** Language of emails to a guest. */
  contactLocale: locale().notNull().default('it'),
  createdAt: stamp(),
  /** When a draft was last changed. Guests' drafts are deleted after a while. */
  changedAt: stamp(),
  sentAt: instant(),
  /** The first project with this idea, if this one is a copy. */
  copyOf: uuid(),
  /** Sent without an account. A user who has its link and signs up with its email address can claim it. */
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

/** One project at one artist. The artist sees it as a request, the client as a reply. */
export const submissions = pgTable('submissions', {
  id: id(),
  projectId: uuid().notNull(),
  artistId: uuid().notNull(),
  state: oneOf(SubmissionState.enum).notNull().default('NEW'),
  /** The state that a quick undo restores. */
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
  /** Name of the studio, if its desk declined the request instead of the artist. */
  declinedBy: text(),
  suggestAlternatives: boolean().notNull().default(false),
  /** The colleague's request that this one continues. */
  passedFrom: uuid(),
  /** The request that the client originally sent, if colleagues have passed it on since. Null otherwise. */
  originId: uuid(),
  /** Hidden from the artist's list. */
  removedAt: instant(),
  /** `seq` of the last thread item that the artist and the client have read. */
  artistRead: bigint({ mode: 'number' }).notNull().default(0),
  clientRead: bigint({ mode: 'number' }).notNull().default(0),
});

/** Only the newest proposal of a request counts. */
export const proposals = pgTable('proposals', {
  id: id(),
  submissionId: uuid().notNull(),
  /** Null only if a date was offered before any price. */
  priceCents: integer(),
  estimatedHours: integer(),
  sessions: integer(),
  note: text(),
  sentAt: stamp(),
  /** Deposit and cancellation terms, copied from the artist's settings at the time. */
  depositCents: integer().notNull().default(0),
  depositDueHours: integer(),
  releaseUnpaid: boolean().notNull().default(false),
  cancellationHours: integer(),
});

/**
 * Offered dates don't block the calendar: the first client to choose one gets it. The calendar tells whether
 * a date is still free.
 */
export const offeredDates = pgTable('offered_dates', {
  id: id(),
  proposalId: uuid().notNull(),
  submissionId: uuid().notNull(),
  startsAt: instant().notNull(),
  endsAt: instant().notNull(),
  status: oneOf(['OFFERED', 'CHOSEN', 'WITHDRAWN']).notNull().default('OFFERED'),
  fromGap: boolean().notNull().default(false),
  /** The request's state before a date from a gap in the calendar was offered. */
  previousState: oneOf(SubmissionState.enum),
  /** The city in which the artist was going to be when the date was offered. */
  city: text(),
});

export const threadItems = pgTable('thread_items', {
  id: id(),
  /** Order of the thread, also for items with the same time. */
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

/** A thread item, as parsed from JSON. */
export type StoredItem = Pick<
  typeof threadItems.$inferSelect,
  'id' | 'seq' | 'kind' | 'side' | 'text' | 'attachments' | 'data' | 'createdAt'
> & { readonly clientMessageId?: string | null };

interface KeptSession {
  readonly id: string;
  readonly startsAt: string;
  readonly endsAt: string;
  readonly title: string | null;
}

/** An artist's last reply and the conversation, kept for the client after the request has been deleted. */
export const keptReplies = pgTable('kept_replies', {
  /** Same id as the submission. */
  id: uuid().primaryKey(),
  projectId: uuid().notNull(),
  artistSlug: text().notNull(),
  reply: jsonb().$type<Reply>().notNull(),
  /** The client's sessions with the artist. */
  sessions: jsonb().$type<KeptSession[]>().notNull().default([]),
  messages: jsonb().$type<StoredItem[]>().notNull(),
  /** All images in the messages. */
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
  /** When the assignee declined the request and left it to the desk. Stays if the desk then closes the request. */
  declinedAt: instant(),
  archivedAt: instant(),
  /** When the desk last began to look for an artist. Meaningless while an artist has the request. */
  unassignedSince: stamp(),
  /** When the desk was last reminded that nobody has taken the request, or that its artist hasn't responded. */
  remindedAt: instant(),
  archiveReason: text(),
  assigneeId: uuid(),
  assignedByName: text(),
  /** Null when the member has no artist page. */
  submissionId: uuid(),
});
