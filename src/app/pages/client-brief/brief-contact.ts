/** Who sends a brief, and by which way it leaves. */
import { msg, translate } from '../../domain/translate.ts';
import { isValidEmail } from '../../domain/typed-email.ts';
import type { BriefMode } from './brief-steps.ts';

export interface BriefContact {
  readonly name: string;
  readonly email: string;
  readonly phone: string;
}

/** Empty texts: the field is fine. */
export interface BriefContactErrors {
  readonly name: string;
  readonly email: string;
}

/** Results let the client choose artists; the others are sent from the brief itself. */
export type SendRoute = 'results' | 'studio' | 'target';

const NAME_ERROR = msg('Scrivi il tuo nome: è quello che legge il tatuatore.');
const EMAIL_ERROR = msg('Serve un’email valida: le risposte arrivano lì.');

export function contactErrors(name: string, email: string): BriefContactErrors {
  return {
    name: name.trim() ? '' : translate(NAME_ERROR),
    email: isValidEmail(email) ? '' : translate(EMAIL_ERROR),
  };
}

export function contactValid(name: string, email: string): boolean {
  const errors = contactErrors(name, email);
  return !errors.name && !errors.email;
}

export function sendRoute(mode: BriefMode): SendRoute {
  if (mode === 'discovery') return 'results';
  return mode === 'studio' ? 'studio' : 'target';
}

export function needsContactSheet(mode: BriefMode, isSignedIn: boolean): boolean {
  return sendRoute(mode) !== 'results' && !isSignedIn;
}
