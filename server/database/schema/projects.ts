import { bigint, boolean, integer, jsonb, pgTable, text, uuid } from 'drizzle-orm/pg-core';
import { id, instant, locale, oneOf, someOf, stamp, texts } from './columns.ts';

const submissionState = () =>
  oneOf('NEW', 'INFO_REQUESTED', 'QUOTED', 'ACCEPTED', 'DECLINED', 'PASSED', 'WITHDRAWN');

export const projects = pgTable('projects', {
  id: id(),
  /** The key to the project: 32 random bytes, base64url. Never logged. */
  publicToken: text().notNull(),
  ownerId: uuid(),
  status: oneOf('DRAFT', 'SENT').notNull().default('DRAFT'),
  entryMode: oneOf('DISCOVERY', 'DIRECT', 'WANTED', 'FLASH', 'STUDIO').notNull().default('DISCOVERY'),
  targetArtistId: uuid(),
  targetStudioId: uuid(),
  sourceWantedId: uuid(),
  sourceFlashId: uuid(),
  /** The wanted post or design as it was, readable after it is gone. */
  sourceCopy: jsonb(),
  originCity: text(),
  originCitySlug: text(),
  zoneSlugs: texts(),
  sizeScope: oneOf('ONE', 'SEPARATE'),
  sizeCm: integer(),
  sizeByZone: jsonb().$type<Record<string, number>>(),
  styleSlugs: texts(),
  styleUnsure: boolean().notNull().default(false),
  moodSlugs: texts(),
  budgetBand: oneOf('UPTO_300', 'B300_600', 'B600_1200', 'OVER_1200', 'UNKNOWN'),
  timeWindow: oneOf('ASAP', 'WITHIN_1_MONTH', 'WITHIN_3_MONTHS', 'WITHIN_6_MONTHS', 'FLEXIBLE'),
  prefDays: integer().array().notNull().default([]),
  prefTime: oneOf('MORNING', 'AFTERNOON'),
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
  sentAt: instant(),
});

export const projectReferences = pgTable('project_references', {
  id: id(),
  projectId: uuid().notNull(),
  url: text().notNull(),
  name: text().notNull().default(''),
  kind: oneOf('REFERENCE', 'ZONE_PHOTO').notNull(),
  position: bigint({ mode: 'number' }).generatedAlwaysAsIdentity(),
});

/** One project at one artist: the artist's "request" and the client's "reply" are readings of it. */
export const submissions = pgTable('submissions', {
  id: id(),
  projectId: uuid().notNull(),
  artistId: uuid().notNull(),
  state: submissionState().notNull().default('NEW'),
  /** The state that a quick undo gives back. */
  stateBefore: submissionState(),
  receivedAt: stamp(),
  respondedAt: instant(),
  bookedAt: instant(),
  closedAt: instant(),
  question: text(),
  questionPreset: oneOf('ZONE_PHOTO', 'MORE_REFERENCES', 'CLARIFY', 'CUSTOM'),
  askedAt: instant(),
  answerText: text(),
  answerAttachments: texts(),
  answeredAt: instant(),
  changeRequestedAt: instant(),
  declineReason: oneOf(
    'STYLE',
    'TOO_SMALL',
    'TOO_BIG',
    'BUDGET',
    'BOOKS_FULL',
    'ZONE',
    'NO_SLOT',
    'NO_COVERUP',
    'SIZE',
    'OTHER',
  ),
  declineNote: text(),
  suggestAlternatives: boolean().notNull().default(false),
  /** The colleague's request that this one continues. */
  passedFrom: uuid(),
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
  /** Deposit, payment and cancellation stand as the artist's settings were then. */
  depositCents: integer().notNull().default(0),
  depositDueHours: integer(),
  releaseUnpaid: boolean().notNull().default(false),
  paymentLink: text(),
  paymentMethods: someOf('CASH', 'BANK_TRANSFER', 'CARD', 'SATISPAY', 'PAYPAL', 'REVOLUT'),
  paymentNote: text(),
  cancellationHours: integer(),
});

/** Offered dates hold no time: the first to choose wins. */
export const offeredDates = pgTable('offered_dates', {
  id: id(),
  proposalId: uuid().notNull(),
  submissionId: uuid().notNull(),
  startsAt: instant().notNull(),
  endsAt: instant().notNull(),
  status: oneOf('OFFERED', 'CHOSEN', 'TAKEN', 'WITHDRAWN').notNull().default('OFFERED'),
  fromGap: boolean().notNull().default(false),
  /** The request's state before a date offered from a gap. */
  previousState: submissionState(),
});

export const threadItems = pgTable('thread_items', {
  id: id(),
  /** The order of the thread, also for equal times. */
  seq: bigint({ mode: 'number' }).generatedAlwaysAsIdentity(),
  submissionId: uuid().notNull(),
  kind: oneOf(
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
    'CHANGE_REQUESTED',
    'RESCHEDULE_REQUESTED',
    'RESCHEDULED',
    'CANCELLED',
    'WITHDRAWN',
    'DECLINED',
    'PASSED',
  ).notNull(),
  side: oneOf('CLIENT', 'ARTIST').notNull(),
  text: text(),
  attachments: texts(),
  data: jsonb().$type<Record<string, unknown>>(),
  clientMessageId: text(),
  createdAt: stamp(),
});

export const studioRequests = pgTable('studio_requests', {
  id: id(),
  studioId: uuid().notNull(),
  projectId: uuid().notNull(),
  state: oneOf('UNASSIGNED', 'ASSIGNED', 'ARCHIVED').notNull().default('UNASSIGNED'),
  source: oneOf('DIRECT', 'STUDIO').notNull(),
  receivedAt: stamp(),
  assignedAt: instant(),
  archivedAt: instant(),
  archiveReason: text(),
  assigneeId: uuid(),
  assignedByName: text(),
  /** Null when the member has no artist page. */
  submissionId: uuid(),
});
