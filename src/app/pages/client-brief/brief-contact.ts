/** Contact details of the client who sends a brief, and how each kind of brief is sent. */
import { isValidEmail } from '../../domain/contacts/typed-email.ts';
import { msg, translate } from '../../domain/translate.ts';
import type { BriefMode } from './brief-steps.ts';

export interface BriefContact {
  readonly name: string;
  readonly email: string;
  readonly phone: string;
}

/** An empty text means that the field is valid. */
export interface BriefContactErrors {
  readonly name: string;
  readonly email: string;
}

/** `results` lets the client choose artists first. The other briefs are sent from their last step. */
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
