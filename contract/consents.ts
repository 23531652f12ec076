import { Type, type Static } from 'typebox';
import { Body, Nullable, OneOf } from './schema.ts';
import { Instant, Pagination, ShortClient, Uuid } from './shared.ts';

export const ConsentQuestionKey = OneOf('READ_RISKS', 'NO_ANTICOAGULANTS', 'NO_ALLERGIES', 'PHOTO_CONSENT');
export type ConsentQuestionKey = Static<typeof ConsentQuestionKey>;

export const ConsentState = OneOf('TO_SEND', 'SENT', 'SIGNED');
export type ConsentState = Static<typeof ConsentState>;

/** The consent form of one appointment. Its answers are never stored. */
export const Consent = Type.Object({
  id: Type.String(),
  state: ConsentState,
  sentAt: Nullable(Instant),
  printedAt: Nullable(Instant),
  /** The form can be mailed: the client has an email address, and the questionnaire is still open. */
  canSend: Type.Boolean(),
  /** The questionnaire is open until the day after the appointment. */
  canFill: Type.Boolean(),
  isMinor: Type.Boolean(),
  client: ShortClient,
  /** `zones` and `style` are Italian names. */
  zones: Type.Array(Type.String()),
  style: Nullable(Type.String()),
  title: Nullable(Type.String()),
  artistName: Type.String(),
  startsAt: Instant,
  questions: Type.Array(ConsentQuestionKey),
});
export type Consent = Static<typeof Consent>;

export const ConsentList = Type.Object({ items: Type.Array(Consent) });
export type ConsentList = Static<typeof ConsentList>;

export const ConsentTab = OneOf('oggi', 'da-stampare', 'archivio');
export type ConsentTab = Static<typeof ConsentTab>;

export const ConsentsQuery = Type.Object({ tab: Type.Optional(ConsentTab), ...Pagination.properties });
export type ConsentsQuery = Static<typeof ConsentsQuery>;

export const ConsentParams = Type.Object({ studioId: Uuid, consentId: Uuid });
export type ConsentParams = Static<typeof ConsentParams>;

export const ConsentPatch = Body({ isMinor: Type.Boolean() });
export type ConsentPatch = Static<typeof ConsentPatch>;

/** `autoprint` opens the print dialog. `key` opens the page once without a session. */
export const ConsentPrintQuery = Type.Object({
  autoprint: Type.Optional(OneOf('1')),
  key: Type.Optional(Type.String()),
});
export type ConsentPrintQuery = Static<typeof ConsentPrintQuery>;

export const SentConsent = Type.Object({ sentAt: Instant });
export type SentConsent = Static<typeof SentConsent>;

/** The questionnaire that the client opens with the emailed link. */
export const ConsentQuestionnaire = Type.Object({
  studioName: Type.String(),
  artistName: Type.String(),
  startsAt: Instant,
  client: Type.Object({ firstName: Type.String() }),
  questions: Type.Array(ConsentQuestionKey),
  isMinor: Type.Boolean(),
});
export type ConsentQuestionnaire = Static<typeof ConsentQuestionnaire>;
