import { Type, type Static } from 'typebox';
import { PROPOSAL_MAX_PRICE_CENTS } from './limits.ts';
import { Nullable, OneNumberOf, OneOf, Text } from './schema.ts';

// Values

/** Always UTC with milliseconds, e.g. "2026-05-04T08:00:00.000Z", because clients compare and sort the strings. */
export const Instant = Type.String({
  format: 'date-time',
  pattern: '^(19|2\\d)\\d\\d-\\d\\d-\\d\\dT\\d\\d:\\d\\d:[0-5]\\d(\\.\\d{1,3})?Z$',
});
export type Instant = Static<typeof Instant>;

/** "YYYY-MM-DD" in the time zone of the artist or studio. */
export const DateKey = Type.String({ format: 'date', pattern: '^(19|2\\d)\\d\\d-' });
export type DateKey = Static<typeof DateKey>;

/** Whole euro cents. */
export const Cents = Type.Integer({ minimum: 0, maximum: 100_000_000 });
export type Cents = Static<typeof Cents>;

/** A price set by an artist, up to 20,000 euros. `WholePrice` only allows whole euros. */
export const Price = Type.Integer({ minimum: 0, maximum: PROPOSAL_MAX_PRICE_CENTS });
export const WholePrice = Type.Integer({
  minimum: 0,
  maximum: PROPOSAL_MAX_PRICE_CENTS,
  multipleOf: 100,
});

/** Minutes since midnight. 1440 is the end of the day. */
export const MinuteOfDay = Type.Integer({ minimum: 0, maximum: 1440 });
export type MinuteOfDay = Static<typeof MinuteOfDay>;

/** 1 is Monday, 7 is Sunday. */
export const Weekday = OneNumberOf(1, 2, 3, 4, 5, 6, 7);
export type Weekday = Static<typeof Weekday>;

export const Centimetres = Type.Integer({ minimum: 1, maximum: 300 });

export const Uuid = Type.String({
  pattern: '^[0-9a-fA-F]{8}-[0-9a-fA-F]{4}-[0-9a-fA-F]{4}-[0-9a-fA-F]{4}-[0-9a-fA-F]{12}$',
});

/** An email address as it was typed. Invalid ones have an error code of their own, so the schema accepts them. */
export const TypedEmail = Type.String({ maxLength: 254 });

/** Identifies a catalogue value, or the page of an artist or studio. */
export const Slug = Text(1, 160);

/** URL of an uploaded image, or of one that is part of the site. */
export const PictureUrl = Text(1, 500);

/** Part of a long list. Without `take`, everything after `skip`. */
export const Pagination = Type.Object({
  skip: Type.Optional(Type.Integer({ minimum: 0, maximum: 1_000_000 })),
  take: Type.Optional(Type.Integer({ minimum: 1, maximum: 10_000 })),
});
export type Pagination = Static<typeof Pagination>;

export const LocaleCode = OneOf('it', 'en', 'es', 'fr', 'de');
export type LocaleCode = Static<typeof LocaleCode>;

/** Whether an artist accepts new work. */
export const BooksStatus = OneOf('OPEN', 'SOON', 'CLOSED');
export type BooksStatus = Static<typeof BooksStatus>;

export const BookingStatus = OneOf('PENDING', 'CONFIRMED', 'CANCELLED', 'COMPLETED');
export type BookingStatus = Static<typeof BookingStatus>;

export const DepositState = OneOf('NONE', 'DUE', 'PAID_VERIFIED');
export type DepositState = Static<typeof DepositState>;

/** An artist's statement about a deposit, while they can still correct it. */
export const DepositNote = Type.Object({
  amountCents: Cents,
  /** Null if the appointment was cancelled before the artist said anything about the deposit. */
  received: Nullable(Type.Boolean()),
});
export type DepositNote = Static<typeof DepositNote>;

export const PaymentMethod = OneOf('CASH', 'BANK_TRANSFER', 'CARD', 'SATISPAY', 'PAYPAL', 'REVOLUT');
export type PaymentMethod = Static<typeof PaymentMethod>;

export const BudgetBand = OneOf('UPTO_300', 'B300_600', 'B600_1200', 'OVER_1200', 'UNKNOWN');
export type BudgetBand = Static<typeof BudgetBand>;

export const TimeWindow = OneOf('ASAP', 'WITHIN_1_MONTH', 'WITHIN_3_MONTHS', 'WITHIN_6_MONTHS', 'FLEXIBLE');
export type TimeWindow = Static<typeof TimeWindow>;

export const DayPart = OneOf('MORNING', 'AFTERNOON');
export type DayPart = Static<typeof DayPart>;

export const DeclineReason = OneOf(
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
);
export type DeclineReason = Static<typeof DeclineReason>;

export const AskPreset = OneOf('ZONE_PHOTO', 'MORE_REFERENCES', 'CLARIFY', 'CUSTOM');
export type AskPreset = Static<typeof AskPreset>;

/** Colour of a card that needs attention. */
export const AttentionTone = OneOf('amber', 'lime', 'red', 'grey');
export type AttentionTone = Static<typeof AttentionTone>;

// Records

/** A catalogue value: its slug and its Italian name. */
export const Named = Type.Object({ slug: Type.String(), name: Type.String() });
export type Named = Static<typeof Named>;

/** A zone of the body. */
export const ZoneRef = Type.Object({ ...Named.properties, regionId: Type.String() });
export type ZoneRef = Static<typeof ZoneRef>;

/** A client's name, as shown to artists and studios who can't see the contact details. */
export const ShortClient = Type.Object({ firstName: Type.String(), lastInitial: Nullable(Type.String()) });
export type ShortClient = Static<typeof ShortClient>;

export const HoursRule = Type.Object({ weekday: Weekday, startMin: MinuteOfDay, endMin: MinuteOfDay });
export type HoursRule = Static<typeof HoursRule>;

/** An artist's next availability. */
export const AvailabilityHint = Type.Object({
  kind: OneOf('FIRST_SLOT', 'GUEST_SPOT', 'CONVENTION', 'BOOKS_OPEN', 'BOOKS_OPENING', 'BOOKS_OPENING_MONTH'),
  /** Always set for `FIRST_SLOT`. */
  startsAt: Nullable(Instant),
  endsAt: Nullable(Instant),
  /** Only for guest spots and conventions. */
  city: Nullable(Type.String()),
  /** Number of free slots during the guest spot or convention. */
  slotsFree: Type.Optional(Type.Integer()),
});
export type AvailabilityHint = Static<typeof AvailabilityHint>;

// URL parameters

export const IdParams = Type.Object({ id: Uuid });
export type IdParams = Static<typeof IdParams>;

export const SlugParams = Type.Object({ slug: Slug });
export type SlugParams = Static<typeof SlugParams>;

/** A secret that grants access by itself, e.g. to a project or a form. */
export const TokenParams = Type.Object({ token: Text(1, 500) });
export type TokenParams = Static<typeof TokenParams>;

/** Tokens of the projects that a device remembers, separated by commas. */
export const ProjectTokensQuery = Type.Object({ tokens: Type.Optional(Type.String({ maxLength: 5000 })) });
export type ProjectTokensQuery = Static<typeof ProjectTokensQuery>;

export const UrlAnswer = Type.Object({ url: Type.String() });
export type UrlAnswer = Static<typeof UrlAnswer>;

// Images

export const MediaKind = OneOf('reference', 'attachment', 'portfolio', 'flash', 'logo', 'cover', 'studio');
export type MediaKind = Static<typeof MediaKind>;

export const MediaUploadQuery = Type.Object({ kind: MediaKind });
export type MediaUploadQuery = Static<typeof MediaUploadQuery>;

// Errors

/** Why an artist's calendar isn't free at the requested time. */
export const CalendarConflict = Type.Object({
  kind: OneOf('APPOINTMENT', 'BLOCKED', 'BUSY', 'UNAVAILABLE'),
  startsAt: Instant,
  endsAt: Instant,
  who: Nullable(Type.String()),
});
export type CalendarConflict = Static<typeof CalendarConflict>;

/** Why an appointment doesn't fit into a studio's agenda. */
export const BookingConflict = Type.Object({
  rule: OneOf(
    'STATION_DOUBLE',
    'OUTSIDE_STUDIO_HOURS',
    'ARTIST_DOUBLE',
    'GUEST_OUTSIDE',
    'OUTSIDE_AVAILABILITY',
  ),
  stationName: Nullable(Type.String()),
  /** Name of the artist at the station, or of the artist's other client or commitment. */
  otherName: Nullable(Type.String()),
  /** The time that is already taken, or otherwise the requested one. */
  startsAt: Instant,
  endsAt: Instant,
  /** "HH:MM". Hours of the studio or artist; null on a closed day. */
  workFrom: Nullable(Type.String()),
  workTo: Nullable(Type.String()),
  guestFrom: Nullable(DateKey),
  guestTo: Nullable(DateKey),
});
export type BookingConflict = Static<typeof BookingConflict>;

/** Answer that a project still needs before it can be sent. */
export const MissingItem = OneOf('ZONE', 'SCOPE', 'TRAVEL', 'TIMING');
export type MissingItem = Static<typeof MissingItem>;

/** Response body of all errors. */
export const ApiError = Type.Object({
  code: Type.Unsafe<ErrorCode>(Type.String()),
  statusCode: Type.Integer(),
  /** Italian message for the user. Empty if the page should show its own. */
  message: Type.Union([Type.String(), Type.Array(Type.String())]),
  /** With `BOOKING_CONFLICT` in an artist's own calendar. */
  conflict: Type.Optional(CalendarConflict),
  /** Index of the proposed date that conflicts. */
  slotIndex: Type.Optional(Type.Integer()),
  /** With `BOOKING_CONFLICT` in a studio's agenda. */
  conflicts: Type.Optional(Type.Array(BookingConflict)),
  /** With `BRIEF_INCOMPLETE`. */
  missing: Type.Optional(Type.Array(MissingItem)),
  /** With `RATE_LIMITED`: when the request can be retried. */
  until: Type.Optional(Instant),
});
export type ApiError = Static<typeof ApiError>;

/**
 * All error codes of the API. The message is also the key of its translations, so it must be a fixed sentence that the
 * `shared` catalogue of every other language contains.
 */
export const ERRORS = {
  INVALID: { status: 400, message: 'Richiesta non valida' },
  NOT_FOUND: { status: 404, message: 'Risorsa non trovata' },
  PAGE_GONE: { status: 404, message: 'Questa pagina non c’è più su Vellora.' },
  SIGN_IN_REQUIRED: { status: 401, message: 'Accedi per continuare.' },
  FORBIDDEN: { status: 403, message: 'Non hai il permesso per questa azione.' },
  RATE_LIMITED: { status: 429, message: 'Troppe richieste in poco tempo. Aspetta un minuto e riprova.' },
  UNAVAILABLE: { status: 503, message: 'Questa funzione non è attiva.' },
  INTERNAL: { status: 500, message: '' },
  STATE_CHANGED: { status: 409, message: 'Nel frattempo è cambiato qualcosa: ricarica e riprova.' },
  EMAIL_INVALID: { status: 400, message: 'Serve un indirizzo email valido.' },
  NAME_INVALID: { status: 400, message: 'Scrivi il tuo nome: da 2 a 80 caratteri.' },
  PASSWORD_WEAK: { status: 400, message: 'La password è troppo corta: servono almeno 8 caratteri.' },
  EMAIL_TAKEN: { status: 409, message: 'Esiste già un account con questa email.' },
  LOGIN_FAILED: { status: 401, message: 'Email o password non corretti.' },
  WRONG_PASSWORD: { status: 401, message: 'La password non è corretta.' },
  SIGN_IN_AGAIN: { status: 403, message: 'Per sicurezza esci, entra di nuovo e riprova.' },
  RESET_EXPIRED: { status: 400, message: 'Link scaduto' },
  RESET_USED: { status: 400, message: 'Link già usato' },
  RESET_REPLACED: { status: 400, message: 'Link sostituito' },
  RESET_INVALID: { status: 400, message: 'Link non valido' },
  /** Some routes override the status: 403 for links to alerts, 410 for consent forms. */
  LINK_INVALID: { status: 400, message: 'Link non valido.' },
  LINK_OTHER: { status: 403, message: 'Questo link è per un altro account: accedi con quello.' },
  CONFIRM_MISSING: { status: 400, message: 'Scrivi ELIMINA per confermare.' },
  LAST_OWNER: {
    status: 409,
    message: 'Sei l’unico titolare di uno studio con altre persone: nomina prima un altro titolare.',
  },
  BRIEF_INCOMPLETE: { status: 400, message: 'Al progetto manca ancora qualcosa.' },
  CONTACT_REQUIRED: { status: 400, message: 'Servono nome ed email per inviare il progetto.' },
  PHONE_TOO_LONG: { status: 400, message: 'Il telefono è troppo lungo: massimo 40 caratteri.' },
  ALREADY_SENT: { status: 400, message: 'Questo progetto è già stato inviato.' },
  TARGET_CLOSED: { status: 409, message: 'Qui non si possono inviare progetti in questo momento.' },
  FLASH_TAKEN: { status: 409, message: 'Questo flash non è più disponibile.' },
  SLOT_TAKEN: { status: 409, message: 'Questa data non è più libera: scegline un’altra.' },
  CONVERSATION_CLOSED: { status: 409, message: 'Questa conversazione è chiusa.' },
  CLIENT_GONE: {
    status: 409,
    message: 'Il cliente ha ritirato il progetto o chiuso l’account: qui non legge più nessuno.',
  },
  DATE_CHOSEN: { status: 409, message: 'C’è già una data scelta: annulla prima l’appuntamento.' },
  COLLEAGUE_HAS_IT: { status: 409, message: 'Questo collega ha già questo progetto.' },
  COLLEAGUE_DECLINED: {
    status: 409,
    message: 'Questo collega ha già declinato il progetto: non puoi riprenderlo.',
  },
  BOOKING_CONFLICT: { status: 409, message: 'In quell’orario c’è già qualcosa.' },
  IN_THE_PAST: { status: 400, message: 'Questo orario è già passato.' },
  CALENDAR_FULL: {
    status: 409,
    message: 'I books restano chiusi: nel periodo che avevi scelto non hai più ore libere.',
  },
  JOURNEYS_FULL: {
    status: 409,
    message: 'Hai già troppi guest spot e convention in arrivo: togline prima qualcuno.',
  },
  PORTFOLIO_FULL: { status: 409, message: 'Il tuo portfolio è pieno: togli prima qualche foto.' },
  PLACE_TAKEN: { status: 409, message: 'Questo posto non è più libero.' },
  IMAGE_TYPE: { status: 400, message: 'Questo file non è un’immagine: usa PNG, JPEG, WebP o AVIF.' },
  IMAGE_HEIC: {
    status: 400,
    message:
      'Le foto HEIC qui non si leggono. Da iPhone scegli la foto dalla libreria, non dai file: viene convertita in JPEG. Altrimenti mandane uno screenshot.',
  },
  IMAGE_TOO_LARGE: { status: 413, message: 'Questa immagine è troppo pesante: usane una più leggera.' },
  IMAGE_UNKNOWN: { status: 400, message: 'Carica di nuovo l’immagine.' },
  LINK_FORM: { status: 400, message: 'Il link deve iniziare con http o https.' },
  CITY_UNKNOWN: { status: 400, message: 'Non riconosco la città: scegline una vicina.' },
  ADDRESS_CITY_UNKNOWN: { status: 400, message: 'Non riconosco la città: aggiungila all’indirizzo.' },
  ALREADY_MEMBER: { status: 409, message: 'Questa persona è già nel team.' },
  INVITATION_DEAD: { status: 400, message: 'Questo invito non è più valido: chiedine uno nuovo.' },
  INVITATION_OTHER: {
    status: 403,
    message: 'Questo invito è per un altro indirizzo email: accedi con quello.',
  },
  NAME_TAKEN: { status: 409, message: 'Questo nome è già usato.' },
  SESSION_LIVE: {
    status: 409,
    message:
      'C’è già una seduta in calendario. Può annullarla solo l’artista: chiediglielo prima di cambiare.',
  },
  FORMER_HAS_IT: {
    status: 409,
    message: 'L’appuntamento è di chi non è più nello studio: può annullarlo solo quella persona.',
  },
  NOT_SENDABLE: { status: 409, message: 'Manca l’email del cliente.' },
  ALERT_POINTLESS: { status: 400, message: 'Questo avviso non serve più.' },
  PAGE_EXISTS: { status: 409, message: 'Esiste già una pagina con questo nome.' },
  PAGE_REMOVED: { status: 409, message: 'Questa pagina non è più sul sito: rifiuta la richiesta.' },
  PAGE_CLAIMED: { status: 409, message: 'Questa pagina ha già il suo artista.' },
  PAGE_INCOMPLETE: {
    status: 409,
    message: 'Per pubblicare la pagina servono la città e almeno uno stile principale.',
  },
  CLAIM_REVIEWED: { status: 409, message: 'Questa richiesta è già stata esaminata.' },
  ALREADY_ARTIST: { status: 409, message: 'Questo account ha già un profilo artista.' },
} as const satisfies Record<string, { status: number; message: string }>;
export type ErrorCode = keyof typeof ERRORS;
