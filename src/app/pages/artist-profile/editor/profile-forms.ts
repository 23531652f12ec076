import type { ArtistProfile, ArtistProfilePatch } from '../../../../../contract/artist-work.ts';
import { BIO_MAX, LOOKING_FOR_MAX } from '../../../../../contract/limits.ts';
import { instagramFromInput } from '../../../domain/contacts/instagram.ts';
import { isValidEmail } from '../../../domain/contacts/typed-email.ts';
import { translate } from '../../../domain/translate.ts';

/** Form values of the section about the artist. */
export interface ProfileWhoForm {
  readonly logoUrl: string | null;
  readonly coverUrl: string | null;
  readonly displayName: string;
  readonly city: string;
  readonly studioName: string;
  readonly bio: string;
  readonly lookingForText: string;
  readonly languages: readonly string[];
}

export interface ProfileContactsForm {
  readonly instagram: string;
  readonly publicEmail: string;
  readonly showPublicEmail: boolean;
  readonly website: string;
}

export function whoForm(profile: ArtistProfile): ProfileWhoForm {
  const { logoUrl, coverUrl, displayName, city, studioName, bio, lookingForText, languages } = profile;
  return {
    logoUrl,
    coverUrl,
    displayName: displayName ?? '',
    city: city ?? '',
    studioName: studioName ?? '',
    bio: bio ?? '',
    lookingForText: lookingForText ?? '',
    languages,
  };
}

export function contactsForm({ socials, showPublicEmail }: ArtistProfile): ProfileContactsForm {
  return {
    instagram: socials.instagram ?? '',
    publicEmail: socials.publicEmail ?? '',
    showPublicEmail,
    website: socials.website ?? '',
  };
}

/** Compares two forms, ignoring spaces around texts. */
export function isSameForm<T extends ProfileWhoForm | ProfileContactsForm>(one: T, other: T): boolean {
  const plain = (form: T) =>
    JSON.stringify(form, (_, value: unknown) => (typeof value === 'string' ? value.trim() : value));
  return plain(one) === plain(other);
}

/**
 * Returns a validation error, or an empty string. A bio that was saved before the limit existed may stay too
 * long, but not grow.
 */
export function whoFormIssue(form: ProfileWhoForm, saved: ProfileWhoForm): string {
  if (!form.displayName.trim()) return translate('Scrivi il nome con cui firmi i lavori.');
  if (!form.city.trim()) return translate('Scrivi la città in cui tatui.');
  if (form.bio.length > Math.max(BIO_MAX, saved.bio.length)) {
    return translate('La bio sta in {n} caratteri.', { n: BIO_MAX });
  }
  if (form.lookingForText.length > LOOKING_FOR_MAX) {
    return translate('«Sto cercando» sta in {n} caratteri.', { n: LOOKING_FOR_MAX });
  }
  return '';
}

export function contactsFormIssue({ publicEmail, showPublicEmail }: ProfileContactsForm): string {
  if (publicEmail.trim() && !isValidEmail(publicEmail)) {
    return translate('L’email pubblica non sembra giusta: controlla la chiocciola e il dominio.');
  }
  if (showPublicEmail && !publicEmail.trim()) {
    return translate('Per mostrare l’email sul profilo, scrivila qui sopra.');
  }
  return '';
}

export function whoPayload(form: ProfileWhoForm): ArtistProfilePatch {
  return {
    logoUrl: form.logoUrl,
    coverUrl: form.coverUrl,
    displayName: form.displayName.trim(),
    city: form.city.trim(),
    studioName: form.studioName.trim() || null,
    bio: form.bio.trim(),
    lookingForText: form.lookingForText.trim() || null,
    languages: [...form.languages],
  };
}

export function contactsPayload(form: ProfileContactsForm): ArtistProfilePatch {
  const publicEmail = form.publicEmail.trim() || null;
  return {
    instagram: instagramFromInput(form.instagram) || null,
    publicEmail,
    showPublicEmail: form.showPublicEmail && publicEmail !== null,
    website: form.website.trim() || null,
  };
}
