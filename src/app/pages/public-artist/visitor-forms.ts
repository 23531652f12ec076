/** Validation and texts of the forms on an artist's page. */
import type { ClaimBody, WaitlistBody } from '../../../../contract/directory.ts';
import { CONTACT_NAME_MAX } from '../../../../contract/limits.ts';
import { instagramHandle } from '../../domain/contacts/contact-links.ts';
import { instagramFromInput } from '../../domain/contacts/instagram.ts';
import { isValidEmail } from '../../domain/contacts/typed-email.ts';
import { msg, translate } from '../../domain/translate.ts';

export const FORM_ERRORS = {
  name: msg('Scrivi il tuo nome.'),
  email: msg('Serve un indirizzo email valido.'),
  hours: msg('Le ore vanno da 1 a 24.'),
  days: msg('Il preavviso va da 0 a 30 giorni.'),
  instagram: msg('Scrivi il tuo nome utente Instagram, senza spazi.'),
};

type FormField = keyof typeof FORM_ERRORS;
/** Errors by field, in reading order. */
export type FormErrors = Readonly<Partial<Record<FormField, string>>>;
export type FormResult<T> =
  { readonly ok: true; readonly value: T } | { readonly ok: false; readonly errors: FormErrors };

/** Values as typed. */
export type WaitlistFormValues = Readonly<Record<'name' | 'email' | 'hours' | 'days', string>>;
export type ClaimFormValues = Readonly<Record<'instagram' | 'email', string>>;

export function waitlistForm(values: WaitlistFormValues): FormResult<WaitlistBody> {
  const name = values.name.trim();
  const email = values.email.trim();
  const hours = numberIn(values.hours);
  const days = numberIn(values.days);
  const wrong = errorsOf({
    name: !name,
    email: !isValidEmail(email),
    hours: hours !== null && !(hours >= 1 && hours <= 24),
    days: days !== null && !(days <= 30),
  });
  if (wrong) return wrong;
  const wish = {
    ...(hours !== null && { neededHours: hours }),
    ...(days !== null && { noticeHours: days * 24 }),
  };
  return { ok: true, value: { name: name.slice(0, CONTACT_NAME_MAX), email, ...wish } };
}

export function claimForm(values: ClaimFormValues): FormResult<ClaimBody> {
  const instagram = instagramFromInput(values.instagram.trim().replace(/^@+/, ''));
  const email = values.email.trim();
  const wrong = errorsOf({
    instagram: !/^[A-Za-z0-9._]{1,30}$/.test(instagram),
    email: !isValidEmail(email),
  });
  return wrong ?? { ok: true, value: { instagram, email } };
}

function errorsOf(isWrong: Partial<Record<FormField, boolean>>): { ok: false; errors: FormErrors } | null {
  const fields = (Object.keys(isWrong) as FormField[]).filter((field) => isWrong[field]);
  const errors = Object.fromEntries(fields.map((field) => [field, FORM_ERRORS[field]]));
  return fields.length ? { ok: false, errors } : null;
}

/**
 * Returns the first number in the text, such as 3 for "circa 3 ore". Returns null for an empty field, and
 * `NaN` without a number, which no range accepts.
 */
function numberIn(text: string): number | null {
  return text.trim() ? Number(/\d+/.exec(text)?.[0] ?? NaN) : null;
}

export function joinErrors(errors: FormErrors): string {
  return Object.values(errors)
    .map((text) => translate(text))
    .join(' ');
}

export function booksAlertLead(name: string): string {
  return translate('Ti scrivo una volta sola, il giorno in cui {name} apre i books.', { name });
}

export function claimedAlertLead(name: string): string {
  return translate(
    'Ti scrivo una volta sola, il giorno in cui {name} prende il controllo della sua pagina.',
    {
      name,
    },
  );
}

export function booksAlertDoneText(name: string, email: string | null): string {
  return email
    ? translate('Ti scrivo a {email} il giorno in cui {name} apre i books.', { name, email })
    : translate('Ti scrivo il giorno in cui {name} apre i books.', { name });
}

export function claimedAlertDoneText(name: string, email: string | null): string {
  return email
    ? translate('Ti scrivo a {email} il giorno in cui {name} prende il controllo della sua pagina.', {
        name,
        email,
      })
    : translate('Ti scrivo il giorno in cui {name} prende il controllo della sua pagina.', { name });
}

export function waitlistDoneText(email: string): string {
  return translate('Ti scrivo a {email} appena si libera qualcosa che ti sta.', { email });
}

/** `handle` is the Instagram account named on the profile. It may be empty. */
export function claimLead(name: string, handle: string): string {
  const offer = translate(
    'Se sei {name}, questa pagina diventa tua: decidi tu cosa mostrare, quando hai i books aperti e che progetti stai cercando.',
    { name },
  );
  const check = handle
    ? translate("Verifichiamo con un messaggio a {handle}, l'account indicato sulla pagina.", { handle })
    : translate('Verifichiamo con un messaggio sul tuo Instagram.');
  return `${offer} ${check}`;
}

export function claimDoneText(typed: string, handle = ''): string {
  return translate(
    "Ti scriviamo su Instagram a {handle} per la verifica. Finché non è fatta, il profilo resta com'è.",
    { handle: instagramHandle(handle) || instagramHandle(typed) },
  );
}
