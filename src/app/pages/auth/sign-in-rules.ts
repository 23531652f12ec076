import { MIN_NAME_LENGTH, MIN_PASSWORD_LENGTH } from '../../../../contract/limits.ts';
import type { RegisterRequest } from '../../../../contract/auth.ts';
import type { ErrorCode } from '../../../../contract/shared.ts';
import { type LocaleCode, LOCALES } from '../../domain/locales.ts';
import { msg } from '../../domain/translate.ts';
import { isValidEmail, normalizeEmail } from '../../domain/contacts/typed-email.ts';

export const AUTH_MESSAGES = {
  name: msg('Scrivi il tuo nome, almeno 2 lettere.'),
  email: msg("Scrivi l'email per intero, tipo anna@esempio.it."),
  password: msg('Scrivi la password.'),
  weak: msg('La password deve avere almeno 8 caratteri.'),
  mismatch: msg('Le due password non coincidono.'),
  credentials: msg('Email o password non corretti. Controlla e riprova, o usa «Password dimenticata».'),
  exists: msg('Esiste già un account con questa email. Entra, o recupera la password.'),
  tooMany: msg('Troppi tentativi di fila. Aspetta qualche minuto e riprova.'),
  network: msg('Non riesco a raggiungere Vellora. Controlla la connessione e riprova.'),
  generic: msg('Qualcosa non ha funzionato. Riprova fra poco.'),
  cookies: msg(
    'Il browser blocca i cookie, quindi non puoi restare nel tuo account. Consentili per questo sito e accedi di nuovo.',
  ),
  google: msg('Non siamo riusciti a farti entrare con Google. Riprova, o entra con email e password.'),
} as const;

export type AuthMode = 'login' | 'signup';

export const AUTH_MODES = [
  { value: 'login', label: msg('Entra') },
  { value: 'signup', label: msg('Crea un account') },
] as const satisfies readonly { value: AuthMode; label: string }[];

export function authCtaLabel(mode: AuthMode): string {
  return mode === 'signup' ? msg('Crea account') : msg('Entra');
}

export interface SignInEntry {
  readonly mode: AuthMode;
  readonly isArtist: boolean;
}

/**
 * Returns how the page opens. The query parameter `registrati` selects sign-up, and its value can preselect
 * an artist's account.
 */
export function signInEntry(registrati?: string): SignInEntry {
  return {
    mode: registrati === undefined ? 'login' : 'signup',
    isArtist: ['artista', 'tatuatore'].includes(registrati?.trim().toLowerCase() ?? ''),
  };
}

export const TO_PROJECTS = msg('Entra o crea un account per vedere i tuoi progetti.');
const TO_SEND = msg('Entra o crea un account per inviare il progetto a tuo nome.');

const REASONS: readonly (readonly [leadsTo: string, text: string])[] = [
  // Linked in the email with a studio's invitation. The recipient often has no account yet.
  [
    '/studio?invito=',
    msg('Uno studio ti ha invitato: entra o crea un account con l’indirizzo a cui è arrivata l’email.'),
  ],
  ['/accedi/conferma-email', msg('Per confermare l’indirizzo entra con il tuo account.')],
  ['/app/progetti/brief', TO_SEND],
  ['/app/risultati', TO_SEND],
  ['/app/progetti', TO_PROJECTS],
  // Linked in the email about an appointment that an artist has entered with the client's email address.
  [
    '/app/appuntamenti?verifica',
    msg('Per vedere l’appuntamento entra o crea un account con l’indirizzo a cui è arrivata l’email.'),
  ],
  ['/app/appuntamenti', msg('Entra o crea un account per vedere i tuoi appuntamenti.')],
  ['/app/avvisi', msg('Entra o crea un account per vedere i tuoi avvisi.')],
];

export const SESSION_ENDED_TEXT = msg('La tua sessione è stata chiusa: entra di nuovo.');

/**
 * Explains why the page that the user wants to open needs a sign-in. Returns an Italian text to be
 * translated.
 */
export function signInReason(ritorno = ''): string | undefined {
  return REASONS.find(([leadsTo]) => ritorno.startsWith(leadsTo))?.[1];
}

export type AuthField = 'name' | 'email' | 'password' | 'repeat';

/** An error, and the field that has to be corrected. `message` is an Italian text to be translated. */
export interface AuthProblem {
  readonly field: AuthField | null;
  readonly message: string;
}

/** Form values as typed. */
export interface AuthDraft {
  readonly mode: AuthMode;
  readonly name: string;
  readonly email: string;
  readonly password: string;
  readonly repeat?: string;
  readonly isArtist: boolean;
  readonly studioName: string;
  readonly city: string;
}

export function validateAuthForm(draft: AuthDraft): AuthProblem | null {
  const { mode, name, email, password, repeat = '' } = draft;
  const isNew = mode === 'signup';
  if (isNew && name.trim().length < MIN_NAME_LENGTH) return problemAt('name', 'name');
  if (!isValidEmail(email)) return problemAt('email', 'email');
  if (!password) return problemAt('password', 'password');
  return isNew ? validateNewPassword(password, repeat) : null;
}

/** Validates a new password and its repetition. Neither is trimmed, because spaces count. */
export function validateNewPassword(password: string, repetition: string): AuthProblem | null {
  if (password.length < MIN_PASSWORD_LENGTH) return problemAt('password', 'weak');
  return password === repetition ? null : problemAt('repeat', 'mismatch');
}

export function registerBody(draft: AuthDraft): Omit<RegisterRequest, 'native'> {
  const { name, email, password, isArtist } = draft;
  const studioName = isArtist && draft.studioName.trim();
  const city = isArtist && draft.city.trim();
  return {
    name: name.trim(),
    email: normalizeEmail(email),
    password,
    intent: isArtist ? 'ARTIST' : 'CLIENT',
    ...(studioName && { studioName }),
    ...(city && { city }),
  };
}

/** The problem to show for each error code of a 400 response. */
const PROBLEM_BY_CODE: Readonly<Partial<Record<ErrorCode, AuthProblem>>> = {
  EMAIL_INVALID: problemAt('email', 'email'),
  NAME_INVALID: problemAt('name', 'name'),
  PASSWORD_WEAK: problemAt('password', 'weak'),
  EMAIL_TAKEN: problemAt('email', 'exists'),
};

/**
 * Returns the message for a failed sign-in or sign-up. If a 400 response has no known error code, the field
 * is guessed from words in its text.
 */
export function authProblemForStatus(
  mode: AuthMode,
  status: number | null,
  serverText: string,
  code: ErrorCode | null = null,
): AuthProblem {
  const isNew = mode === 'signup';
  if (status === 0) return problemAt(null, 'network');
  if (status === 429) return { field: null, message: serverText || AUTH_MESSAGES.tooMany };
  if (!isNew && (status === 401 || status === 403)) return problemAt('password', 'credentials');
  if (isNew && status === 409) return problemAt('email', 'exists');
  if (status !== 400) return problemAt(null, 'generic');

  const known = code && PROBLEM_BY_CODE[code];
  if (known) return known;
  if (/mail/i.test(serverText)) return problemAt('email', 'email');
  if (/nome|name/i.test(serverText)) return problemAt('name', 'name');
  return problemAt('password', isNew ? 'weak' : 'credentials');
}

/**
 * Returns the message for a failed Google sign-in. `account` means that the email address already has an
 * account, and that Google can't prove its ownership because it doesn't host the mailbox.
 */
export function googleProblem(errore?: string): AuthProblem | null {
  if (errore === 'account') return problemAt(null, 'exists');
  return errore === 'google' ? problemAt(null, 'google') : null;
}

export function problemAt(field: AuthField | null, message: keyof typeof AUTH_MESSAGES): AuthProblem {
  return { field, message: AUTH_MESSAGES[message] };
}

export interface LanguageChip {
  /** Text on the chip. */
  readonly code: string;
  readonly locale: LocaleCode;
}

export const LANGUAGE_CHIPS: readonly LanguageChip[] = LOCALES.map((locale) => ({
  code: locale.toUpperCase(),
  locale,
}));

export const LEGAL_LINE = {
  sentence: msg('Continuando accetti i {termini} e la {privacy}.'),
  terms: msg('termini'),
  privacy: msg('privacy policy'),
} as const;

export interface LegalPart {
  readonly text: string;
  readonly link?: string;
}

/** Splits the translated sentence at its two placeholders, which become links. */
export function legalLineParts(sentence: string, terms: string, privacy: string): LegalPart[] {
  const links: Readonly<Record<string, LegalPart>> = {
    '{termini}': { text: terms, link: '/termini' },
    '{privacy}': { text: privacy, link: '/privacy' },
  };
  return sentence
    .split(/(\{termini\}|\{privacy\})/)
    .filter(Boolean)
    .map((text) => links[text] ?? { text });
}
