/**
 * What the app holds people to while they type, and the server when it arrives. Plain numbers without any import:
 * of the contract only this file reaches the browsers.
 */

// Accounts
export const MIN_NAME_LENGTH = 2;
export const MAX_NAME_LENGTH = 80;
export const MAX_EMAIL_LENGTH = 160;
export const MIN_PASSWORD_LENGTH = 8;
/** Of a password that is changed. Whoever signs up, or lost the old one, may have a longer one. */
export const MAX_PASSWORD_LENGTH = 200;

// Taking things back
/** The longest that a refusal can be taken back as if it had never been: until then nobody is told. In ms. */
export const UNDO_TIME = 60_000;

// People and places
/** Of somebody who needs no account, as they or an artist wrote it. */
export const CONTACT_NAME_MAX = 120;
export const PHONE_MAX = 40;
export const CITY_MAX = 80;
export const ADDRESS_MAX = 160;
/** Of a site, or of a profile elsewhere. */
export const LINK_MAX = 200;
/** Of an artist's Instagram name, or the link to it, while it is typed. */
export const INSTAGRAM_INPUT_MAX = 80;

// Projects
/** Whose keys a device remembers, and may ask for at once. */
export const MAX_KNOWN_TOKENS = 50;
export const MAX_SELECTED_ARTISTS = 3;
export const MAX_STYLES = 3;
export const MAX_REFERENCES = 5;
export const BRIEF_TEXT_MAX = 2000;
export const BRIEF_TITLE_MAX = 80;

// An artist's page
export const ARTIST_NAME_MAX = 120;
/** Of a studio or a fair, where the artist is or will be. */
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

// What an artist answers
export const QUESTION_MAX = 400;
/** Of a refusal, or of what a colleague is told. */
export const PASS_NOTE_MAX = 300;
export const PROPOSAL_NOTE_MAX = 600;
export const PROPOSAL_MAX_PRICE_CENTS = 2_000_000;
export const PROPOSAL_MAX_HOURS = 200;
export const PROPOSAL_MAX_DATES = 3;
/** A session that is entered by hand, in minutes, and how many days ahead it can lie. */
export const MANUAL_MIN_LENGTH = 30;
export const MANUAL_MAX_LENGTH = 720;
export const MANUAL_HORIZON_DAYS = 365;
/** Of what an artist writes down in the calendar. */
export const CALENDAR_NOTE_MAX = 2000;

// Appointments
/** Of a client who asks for another date. */
export const RESCHEDULE_TEXT_MAX = 500;

// Free places
/** Of what a client writes to take one. */
export const CLAIM_NOTE_MAX = 500;

// The staff's pages
/** What is told to somebody who claimed a page in vain. */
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
/** From the first day of a stay or of days off to the last one. */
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
