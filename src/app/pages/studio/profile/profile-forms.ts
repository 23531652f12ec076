/** The forms for editing a studio's profile: their fields, their errors, and the changes to save. */
import { STUDIO_PROFILE_LIMITS as LIMITS } from '../../../../../contract/limits.ts';
import type { Studio, StudioProfilePatch } from '../../../../../contract/studios.ts';
import { instagramHandle } from '../../../domain/contacts/contact-links.ts';
import { isValidPhone, isValidWebsite, normalizeInstagram } from '../../../domain/contacts/typed-contacts.ts';
import { isValidEmail } from '../../../domain/contacts/typed-email.ts';
import { msg, translate } from '../../../domain/translate.ts';

export interface FieldProblem {
  readonly field: string;
  /** `format` errors are only shown once the field has lost focus. */
  readonly kind: 'required' | 'length' | 'format';
  readonly message: string;
}

const isChanged = (typed: string, stored: string) => typed.trim() !== stored.trim();

// Name and address

export interface StudioIdentityForm {
  readonly name: string;
  readonly city: string;
  readonly address: string;
  readonly bio: string;
  readonly published: boolean;
}

export function identityFormOf({ name, city, address, bio, published }: Studio): StudioIdentityForm {
  return { name, city, address: address ?? '', bio: bio ?? '', published };
}

/** Returns only the fields that were changed. Whitespace around a text isn't a change. */
export function identityPatch(form: StudioIdentityForm, studio: Studio): StudioProfilePatch {
  const stored = identityFormOf(studio);
  return {
    ...(isChanged(form.name, stored.name) && { name: form.name.trim() }),
    ...(isChanged(form.city, stored.city) && { city: form.city.trim() }),
    ...(isChanged(form.address, stored.address) && { address: form.address.trim() || null }),
    ...(isChanged(form.bio, stored.bio) && { bio: form.bio.trim() }),
    ...(form.published !== stored.published && { published: form.published }),
  };
}

/** Checks only the fields that were changed, because stored values may be older than the limits. */
export function identityProblems(form: StudioIdentityForm, studio: Studio): FieldProblem[] {
  const { name, city, address, bio } = identityPatch(form, studio);
  const problems: FieldProblem[] = [];
  const add = (field: keyof StudioIdentityForm, kind: FieldProblem['kind'], message: string) =>
    problems.push({ field, kind, message });

  if (name !== undefined && name.length < LIMITS.nameMin) {
    add('name', 'required', translate('Scrivi il nome dello studio: almeno 2 caratteri.'));
  } else if (name && name.length > LIMITS.nameMax) {
    add('name', 'length', translate('Il nome sta in {n} caratteri.', { n: LIMITS.nameMax }));
  }
  if (city !== undefined && city.length < LIMITS.cityMin) {
    add('city', 'required', translate('Scrivi la città dello studio.'));
  } else if (city && city.length > LIMITS.cityMax) {
    add('city', 'length', translate('La città sta in {n} caratteri.', { n: LIMITS.cityMax }));
  }
  if (address && address.length > LIMITS.addressMax) {
    add('address', 'length', translate('L’indirizzo sta in {n} caratteri.', { n: LIMITS.addressMax }));
  }
  if (bio && bio.length > LIMITS.bioMax) {
    const lengths = { max: LIMITS.bioMax, n: bio.length };
    add('bio', 'length', translate('La descrizione sta in {max} caratteri: ora sono {n}.', lengths));
  }
  return problems;
}

// Contacts

export interface StudioContactsForm {
  readonly publicEmail: string;
  readonly phone: string;
  readonly instagram: string;
  readonly website: string;
}

export type ContactField = keyof StudioContactsForm;

export function contactsFormOf({ publicEmail, phone, instagram, website }: Studio): StudioContactsForm {
  return {
    publicEmail: publicEmail ?? '',
    phone: phone ?? '',
    instagram: instagramHandle(instagram),
    website: website ?? '',
  };
}

/** Returns only the fields that were changed, and never an invalid Instagram name. */
export function contactsPatch(form: StudioContactsForm, studio: Studio): StudioProfilePatch {
  const stored = contactsFormOf(studio);
  const instagram = normalizeInstagram(form.instagram);
  const isOtherName = instagram !== null && instagram !== normalizeInstagram(stored.instagram);
  return {
    ...(isChanged(form.publicEmail, stored.publicEmail) && { publicEmail: form.publicEmail.trim() || null }),
    ...(isChanged(form.phone, stored.phone) && { phone: form.phone.trim() || null }),
    ...(isOtherName && { instagram: instagram || null }),
    ...(isChanged(form.website, stored.website) && { website: form.website.trim() || null }),
  };
}

interface ContactRule {
  readonly max?: number;
  readonly tooLong?: string;
  readonly isValid: (typed: string) => boolean;
  readonly wrong: string;
}

const CONTACT_RULES: Readonly<Record<ContactField, ContactRule>> = {
  publicEmail: {
    isValid: isValidEmail,
    wrong: msg('L’email pubblica non sembra giusta: controlla la chiocciola e il dominio.'),
  },
  phone: {
    max: LIMITS.phoneMax,
    tooLong: msg('Il telefono sta in {n} caratteri.'),
    isValid: isValidPhone,
    wrong: msg('Il telefono non sembra giusto: usa numeri, spazi e il prefisso con il +.'),
  },
  instagram: {
    isValid: (typed) => normalizeInstagram(typed) !== null,
    wrong: msg('Scrivi il nome del profilo Instagram (@ago.nero) o incolla il suo link.'),
  },
  website: {
    max: LIMITS.websiteMax,
    tooLong: msg('Il sito sta in {n} caratteri.'),
    isValid: isValidWebsite,
    wrong: msg('Il sito non sembra giusto: scrivilo così, ago-nero.example.'),
  },
};

export function contactsProblems(form: StudioContactsForm, studio: Studio): FieldProblem[] {
  const stored = contactsFormOf(studio);
  return (Object.keys(CONTACT_RULES) as ContactField[]).flatMap((field): FieldProblem[] => {
    const typed = form[field].trim();
    if (!typed || !isChanged(typed, stored[field])) return [];
    const { max = Infinity, tooLong = '', isValid, wrong } = CONTACT_RULES[field];
    if (typed.length > max) return [{ field, kind: 'length', message: translate(tooLong, { n: max }) }];
    return isValid(typed) ? [] : [{ field, kind: 'format', message: translate(wrong) }];
  });
}

/** Normalises a field on blur: a pasted Instagram link becomes its @handle. */
export function tidyContact(field: ContactField, typed: string): string {
  if (field !== 'instagram') return typed.trim();
  const handle = normalizeInstagram(typed);
  return handle ? `@${handle}` : typed;
}
