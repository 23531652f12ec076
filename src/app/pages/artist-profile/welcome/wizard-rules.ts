import type { ArtistProfile, ArtistProfilePatch, WorkMode } from '../../../../../contract/artist-work.ts';
import { ranksToPayload, type StyleRanks } from '../../../domain/catalog/style-ranks.ts';
import { instagramFromInput } from '../../../domain/contacts/instagram.ts';
import { isValidEmail } from '../../../domain/contacts/typed-email.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { msg } from '../../../domain/translate.ts';

export const WORK_MODE_CARDS: readonly {
  readonly mode: WorkMode;
  readonly title: string;
  readonly description: string;
  readonly drawing: string;
}[] = [
  {
    mode: 'SOLO',
    title: msg('Lavoro da solo'),
    description: msg('Studio privato o a domicilio.'),
    drawing: '/img/studio-tavolo-320.webp',
  },
  {
    mode: 'STUDIO',
    title: msg('Lavoro in uno studio'),
    description: msg('Anche come guest o in affitto poltrona.'),
    drawing: '/img/studio-sofa-320.webp',
  },
];

export interface WizardAnswers {
  readonly name: string;
  readonly city: string;
  readonly ranks: StyleRanks;
  readonly instagram: string;
  readonly email: string;
}

export const PHOTO_STEP = 1;
/** Optional step. Once skipped, it isn't shown again when the wizard is resumed. */
export const CONTACTS_STEP = 3;
const LAST_STEP = 4;

/** Returns the index of the step to resume at. `wizardStep` is the first unanswered step, counted from 1. */
export function resumeStep(wizardStep: number | null | undefined, contactsPassed: boolean): number {
  const step = Math.min(Math.max((wizardStep ?? 1) - 1, 0), LAST_STEP);
  return step === CONTACTS_STEP && contactsPassed ? LAST_STEP : step;
}

/**
 * Returns the artist name for the form. Empty if the profile only has the account name, so that artists enter
 * the name they sign their work with.
 */
export function initialArtName(displayName: string | null, accountName: string | null): string {
  const name = displayName?.trim() ?? '';
  const isSame = name.toLocaleLowerCase('it') === accountName?.trim().toLocaleLowerCase('it');
  return isSame ? '' : name;
}

/** Returns what is missing or invalid in a step, or null if it can be saved. */
export function wizardIssue(
  step: number,
  { name, city, ranks, email }: WizardAnswers,
  saved: { readonly name: string | null; readonly profile: ArtistProfile | null },
): string | null {
  switch (step) {
    case 0:
      return saved.profile?.workMode
        ? null
        : msg('Tocca una delle due risposte: cambia quello che ti chiediamo dopo.');
    case 1:
      if ((name.trim() || saved.name?.trim() || '').length < 2) {
        return msg('Scrivi il nome con cui firmi i lavori: è quello che vedono i clienti.');
      }
      return city.trim() || saved.profile?.city
        ? null
        : msg('Scrivi la città in cui lavori: è da lì che ti trovano i clienti vicini.');
    case 2:
      return ranks.primary.length
        ? null
        : msg('Scegli almeno uno stile principale: è su questo che arrivano le richieste.');
    case CONTACTS_STEP:
      return !email.trim() || isValidEmail(email)
        ? null
        : msg('Questa email non sembra completa: controlla la parte dopo la @.');
    default:
      return null;
  }
}

/** Returns the fields that a step saves. An empty name or city keeps the saved one. */
export function wizardPayload(step: number, answers: WizardAnswers): ArtistProfilePatch {
  const name = answers.name.trim();
  const city = answers.city.trim();
  const publicEmail = answers.email.trim() || null;
  switch (step) {
    case 1:
      return { ...(name && { displayName: name }), ...(city && { city }) };
    case 2:
      return ranksToPayload(answers.ranks);
    case CONTACTS_STEP:
      return {
        instagram: instagramFromInput(answers.instagram) || null,
        publicEmail,
        showPublicEmail: publicEmail !== null,
      };
    default:
      return {};
  }
}

export function summaryMetaLine(profile: ArtistProfile | null): string {
  return joinParts(profile?.city, profile?.workMode === 'SOLO' ? null : profile?.studioName);
}
