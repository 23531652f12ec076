/**
 * Limits that the app checks while users type, and the server checks again. Plain numbers without imports, because this
 * is the only file of the contract that is sent to browsers.
 */

// Accounts
export const MIN_NAME_LENGTH = 2;
export const MAX_NAME_LENGTH = 80;
export const MAX_EMAIL_LENGTH = 160;
export const MIN_PASSWORD_LENGTH = 8;
/** Only for changing a password. Passwords set at sign-up or by a reset may be longer. */
export const MAX_PASSWORD_LENGTH = 200;

// Undo
/** How long declining a request can be undone, in ms. The client is only notified after that. */
export const UNDO_TIME = 60_000;

// People and places
/** A client's name, entered by the client or by an artist. */
export const CONTACT_NAME_MAX = 120;
export const PHONE_MAX = 40;
export const CITY_MAX = 80;
export const ADDRESS_MAX = 160;
/** URL of a website or an external profile. */
export const LINK_MAX = 200;
/** Input for an artist's Instagram handle, which may also be a link to the profile. */
export const INSTAGRAM_INPUT_MAX = 80;

// Projects
/** Maximum number of project tokens that a device stores, and sends in one API call. */
export const MAX_KNOWN_TOKENS = 50;
export const MAX_SELECTED_ARTISTS = 3;
export const MAX_STYLES = 3;
export const MAX_REFERENCES = 5;
export const BRIEF_TEXT_MAX = 2000;
export const BRIEF_TITLE_MAX = 80;

// An artist's page
export const ARTIST_NAME_MAX = 120;
/** Name of the studio or convention where an artist works. */
export const WORKPLACE_MAX = 120;
export const FLASH_TITLE_MAX = 120;
export const BIO_MAX = 500;
export const LOOKING_FOR_MAX = 280;
export const LANGUAGES_MAX = 8;
export const LANGUAGE_NAME_MAX = 40;
export const MAX_PAGE_STYLES = 3;

// Wanted posts
export const WANTED_TITLE_MAX = 120;
export const WANTED_TEXT_MAX = 1200;
export const WANTED_NOTE_MAX = 160;
export const MAX_WANTED_ZONES = 8;
export const MAX_WANTED_STYLES = 3;
export const WANTED_MAX_SESSIONS = 10;

// Conversations
export const MESSAGE_MAX = 2000;
export const ANSWER_MAX_PHOTOS = 5;

// An artist's replies
export const QUESTION_MAX = 400;
/** Note on a declined request, or for the colleague who takes it over. */
export const PASS_NOTE_MAX = 300;
export const PROPOSAL_NOTE_MAX = 600;
export const PROPOSAL_MAX_PRICE_CENTS = 2_000_000;
export const PROPOSAL_MAX_HOURS = 200;
export const PROPOSAL_MAX_DATES = 3;
/** Manually entered sessions: minimum and maximum length in minutes, and how many days ahead they can be. */
export const MANUAL_MIN_LENGTH = 30;
export const MANUAL_MAX_LENGTH = 720;
export const MANUAL_HORIZON_DAYS = 365;
/** Notes in an artist's calendar. */
export const CALENDAR_NOTE_MAX = 2000;

// Appointments
/** Message from a client who asks for another date. */
export const RESCHEDULE_TEXT_MAX = 500;

// Walk-in board
/** Message from a client who asks for a slot. */
export const CLAIM_NOTE_MAX = 500;

// Staff pages
/** Reason for rejecting a claim on a page. */
export const REJECTION_NOTE_MAX = 300;
export const UNCLAIMED_LIMITS = {
  displayName: MAX_NAME_LENGTH,
  where: 120,
  city: CITY_MAX,
  sourceText: 300,
  sourceUrl: 500,
  styles: 6,
} as const;

// A studio's page
export const STUDIO_PROFILE_LIMITS = {
  nameMin: MIN_NAME_LENGTH,
  nameMax: MAX_NAME_LENGTH,
  cityMin: 2,
  cityMax: CITY_MAX,
  addressMax: ADDRESS_MAX,
  bioMax: 500,
  websiteMax: LINK_MAX,
  phoneMax: PHONE_MAX,
  instagramMax: 30,
  photosMax: 24,
} as const;

// An artist's settings
/** Kinds of work that an artist looks for, or refuses. */
export const CHIP_MAX_COUNT = 8;
export const CHIP_MAX_LENGTH = 80;
export const NOTICE_MAX_HOURS = 720;
export const PAY_LINK_MAX = 200;
export const PAY_NOTE_MAX = 300;
/** Maximum length of a guest stay or of days off. */
export const PERIOD_MAX_DAYS = 365;
export const PERIOD_NOTE_MAX = 120;

// Studios
export const STATION_LIMITS = { nameMax: 40, labelMax: 40 } as const;
export const GUEST_LIMITS = {
  nameMin: MIN_NAME_LENGTH,
  nameMax: MAX_NAME_LENGTH,
  cityMax: CITY_MAX,
  slotsMax: 60,
} as const;
