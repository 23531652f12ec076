import { CONTACT_NAME_MAX, MIN_NAME_LENGTH, PHONE_MAX } from '../../../../../contract/limits.ts';
import { errorCode, errorText, httpStatus, briefIncompleteError } from '../../../core/http/http.ts';
import { isOneOf } from '../../../domain/cases.ts';
import { isValidEmail } from '../../../domain/contacts/typed-email.ts';
import { msg, translate } from '../../../domain/translate.ts';
import type { BriefContact } from '../brief-contact.ts';
import { missingText } from '../brief-missing.ts';

export type ContactErrors = Partial<BriefContact>;

/** Returns the errors in the order of the fields. Valid fields are left out. */
export function validateContact({ name, email, phone }: BriefContact): ContactErrors {
  return {
    ...problem('name', nameProblem(name.trim())),
    ...problem('email', emailProblem(email.trim())),
    ...problem(
      'phone',
      phone.trim().length > PHONE_MAX ? translate('Il telefono è troppo lungo: massimo 40 caratteri.') : '',
    ),
  };
}

function problem(field: keyof BriefContact, text: string): ContactErrors {
  return text ? { [field]: text } : {};
}

function nameProblem(name: string): string {
  if (name.length < MIN_NAME_LENGTH) return translate('Scrivi il tuo nome: lo vede il tatuatore.');
  return name.length > CONTACT_NAME_MAX ? translate('Il nome è troppo lungo: massimo 120 caratteri.') : '';
}

function emailProblem(email: string): string {
  if (!email) return translate('Serve un’email: le risposte arrivano lì.');
  return isValidEmail(email) ? '' : translate('Questa email non sembra giusta: controlla che ci sia la @.');
}

/** Returns the trimmed fields, without empty ones. */
export function cleanContact(contact: BriefContact | null): Partial<BriefContact> {
  const entries = Object.entries(contact ?? {}).map(([field, text]) => [field, text.trim()]);
  return Object.fromEntries(entries.filter(([, text]) => text));
}

export const SEND_FAILED_TEXT = msg(
  'Non siamo riusciti a inviare il progetto. Controlla la connessione e riprova.',
);

export interface SendError {
  readonly message: string;
  /** Whether the brief lacks an answer. */
  readonly fix: boolean;
  /** Whether contact details are missing or invalid. */
  readonly needsContact: boolean;
}

export function sendErrorOf(error: unknown): SendError {
  const incomplete = briefIncompleteError(error);
  if (incomplete) {
    const message = missingText(incomplete.missing ?? []) || translate('Il brief non è ancora completo.');
    return { message, fix: true, needsContact: false };
  }
  const message =
    errorCode(error) === 'TARGET_CLOSED'
      ? translate('Un artista che avevi scelto non riceve più progetti: non è più tra i risultati.')
      : errorText(error, translate(SEND_FAILED_TEXT));
  const lacksContact = isOneOf(errorCode(error), 'CONTACT_REQUIRED', 'EMAIL_INVALID', 'NAME_INVALID');
  const asksForContact = httpStatus(error) === 400 && message.toLowerCase().includes('nome ed email');
  return { message, fix: false, needsContact: lacksContact || asksForContact };
}
