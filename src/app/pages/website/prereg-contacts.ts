import type { PreRegBody } from '../../../../contract/preregistrations.ts';
import { isValidEmail } from '../../domain/contacts/typed-email.ts';
import { normalizeSourceCode } from '../../domain/preregistration.ts';
import { msg } from '../../domain/translate.ts';

export interface PreRegContacts {
  readonly name: string;
  readonly email: string;
  readonly phone: string;
  readonly instagram: string;
  readonly city: string;
  readonly privacy: boolean;
  /** Honeypot: hidden from people, so only bots fill it in. */
  readonly website: string;
}

export type ContactField = Exclude<keyof PreRegContacts, 'website'>;

export const NO_CONTACTS: PreRegContacts = {
  name: '',
  email: '',
  phone: '',
  instagram: '',
  city: '',
  privacy: false,
  website: '',
};

/** Returns the errors by field, in the order of the form. The messages are Italian texts to be translated. */
export function contactErrors(contacts: PreRegContacts): Partial<Record<ContactField, string>> {
  const phone = contacts.phone.trim();
  const handle = handleOf(contacts);
  const isPhone = /^[\d ()+-]{6,30}$/.test(phone) && phone.replace(/\D/g, '').length >= 6;
  return {
    ...(!contacts.name.trim() && { name: msg('Scrivi il tuo nome o il nome d’arte.') }),
    ...(!isValidEmail(contacts.email) && {
      email: msg('Serve un’email valida: è lì che ti scriviamo.'),
    }),
    ...(!isPhone && {
      phone: phone
        ? msg('Scrivi un numero valido, solo cifre, spazi e +.')
        : msg('Lasciaci un numero: ti chiamiamo o scriviamo su WhatsApp.'),
    }),
    ...(!/^[A-Za-z0-9._]{0,30}$/.test(handle) && {
      instagram: msg('Solo lettere, numeri, punti e trattini bassi.'),
    }),
    ...(!contacts.city.trim() && { city: msg('In che città lavori?') }),
    ...(!contacts.privacy && { privacy: msg('Serve il tuo consenso per ricontattarti.') }),
  };
}

const handleOf = ({ instagram }: PreRegContacts) => instagram.trim().replace(/^@+/, '');

export function preRegBody(contacts: PreRegContacts, src: string | undefined): PreRegBody {
  const { name, email, phone, city, website } = contacts;
  const instagram = handleOf(contacts);
  const source = normalizeSourceCode(src);
  return {
    name: name.trim(),
    email: email.trim(),
    phone: phone.trim(),
    city: city.trim(),
    privacy: true,
    ...(instagram && { instagram }),
    ...(source && { source }),
    ...(website && { website }),
  };
}
