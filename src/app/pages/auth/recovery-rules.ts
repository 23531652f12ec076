import type { ResetLinkStatus } from '../../../../contract/auth.ts';
import type { ErrorCode } from '../../../../contract/shared.ts';
import { isValidEmail } from '../../domain/contacts/typed-email.ts';
import { msg } from '../../domain/translate.ts';
import { AUTH_MESSAGES, type AuthProblem, problemAt } from './sign-in-rules.ts';

/** How long to wait before offering to resend the link. */
export const RESEND_DELAY_MS = 15_000;

export const RECOVER_MESSAGES = {
  resent: msg('Se l’account esiste, te ne abbiamo mandata un’altra. Guarda anche nello spam.'),
  tooMany: msg('Hai chiesto troppi link di fila. Aspetta qualche minuto e riprova.'),
} as const;

export type RecoverStep = 'form' | 'sent';
export type ResendState = 'waiting' | 'ready' | 'sending' | 'resent';

export function validateRecoverEmail(email: string): AuthProblem | null {
  return isValidEmail(email) ? null : problemAt('email', 'email');
}

/** Returns null if the link counts as sent. Unknown email addresses must look the same as known ones. */
export function recoverProblemForStatus(status: number | null, serverText = ''): AuthProblem | null {
  if (status === 0) return problemAt(null, 'network');
  if (status === 429) return { field: null, message: serverText || RECOVER_MESSAGES.tooMany };
  if (status === null || status >= 500) return problemAt(null, 'generic');
  return status === 400 ? problemAt('email', 'email') : null;
}

export type DeadLinkState = 'expired' | 'used' | 'replaced' | 'invalid';
export type ResetLinkState = 'checking' | 'valid' | DeadLinkState;

const STATE_BY_STATUS: Readonly<Record<string, ResetLinkState>> = {
  VALID: 'valid',
  EXPIRED: 'expired',
  USED: 'used',
  REPLACED: 'replaced',
} satisfies Partial<Record<ResetLinkStatus['status'], ResetLinkState>>;

export function resetLinkState(token: string, status?: string): ResetLinkState {
  if (!token.trim()) return 'invalid';
  return status === undefined ? 'checking' : (STATE_BY_STATUS[status] ?? 'invalid');
}

const STATE_BY_CODE: Readonly<Partial<Record<ErrorCode, DeadLinkState>>> = {
  RESET_EXPIRED: 'expired',
  RESET_USED: 'used',
  RESET_REPLACED: 'replaced',
  RESET_INVALID: 'invalid',
};

/** Returns null if the error isn't about the link. */
export function resetLinkStateForCode(code: ErrorCode | null): DeadLinkState | null {
  return (code && STATE_BY_CODE[code]) ?? null;
}

export interface DeadLinkWay {
  readonly label: string;
  readonly to: 'login' | 'recover';
}

export interface DeadLinkScreen {
  readonly title: string;
  readonly body: string;
  readonly primary: DeadLinkWay;
  readonly secondary: DeadLinkWay | null;
}

const NEW_LINK: DeadLinkWay = { label: msg('Mandami un link nuovo'), to: 'recover' };

const DEAD_LINK_SCREENS: Readonly<Record<DeadLinkState, DeadLinkScreen>> = {
  expired: {
    title: msg('Link scaduto'),
    body: msg("Il link vale un'ora e questo è scaduto. Chiedine uno nuovo: arriva in pochi secondi."),
    primary: NEW_LINK,
    secondary: null,
  },
  used: {
    title: msg('Link già usato'),
    body: msg(
      'Questo link funziona una volta sola ed è già servito. Entra con la password che hai scelto, o chiedi un link nuovo.',
    ),
    primary: { label: msg('Entra'), to: 'login' },
    secondary: NEW_LINK,
  },
  replaced: {
    title: msg('Link sostituito'),
    body: msg(
      "Hai chiesto un link più recente, quindi questo non vale più. Apri l'ultima email che ti abbiamo mandato, o chiedine uno nuovo.",
    ),
    primary: NEW_LINK,
    secondary: null,
  },
  invalid: {
    title: msg('Link non valido'),
    body: msg(
      "Questo link non funziona: forse è stato copiato a metà. Aprilo di nuovo dall'email, o chiedine uno nuovo.",
    ),
    primary: NEW_LINK,
    secondary: null,
  },
};

export function deadLinkScreen(state: DeadLinkState): DeadLinkScreen {
  return DEAD_LINK_SCREENS[state];
}

/** Returns the message for an error that isn't about the link itself. */
export function newPasswordProblemForStatus(status: number | null, serverText = ''): AuthProblem {
  if (status === 0) return problemAt(null, 'network');
  if (status === 429) return { field: null, message: serverText || AUTH_MESSAGES.tooMany };
  return status === 400 ? problemAt('password', 'weak') : problemAt(null, 'generic');
}
