/** Questions of the consent form. The studio's desk, the client's page and the printed form all use them. */
import type { Consent, ConsentQuestionKey } from '../../../../contract/consents.ts';
import { midSentenceLabel, styleLabel, zoneLabel } from '../brief/stored-names.ts';
import { upperFirst } from '../intl-formats.ts';
import { joinParts } from '../short-texts.ts';
import { msg } from '../translate.ts';

/** In the order of the form. */
export const CONSENT_QUESTION_KEYS: readonly ConsentQuestionKey[] = [
  'READ_RISKS',
  'NO_ANTICOAGULANTS',
  'NO_ALLERGIES',
  'PHOTO_CONSENT',
];

/** The questions, worded as statements by the client. */
export const CONSENT_CLIENT_TEXTS: Readonly<Record<ConsentQuestionKey, string>> = {
  READ_RISKS: msg('Ho letto le informazioni su rischi e guarigione.'),
  NO_ANTICOAGULANTS: msg('Non prendo farmaci che alterano la coagulazione.'),
  NO_ALLERGIES: msg('Non ho allergie note a pigmenti o lattice.'),
  PHOTO_CONSENT: msg('Acconsento alle foto del lavoro.'),
};

export const MINOR_CONSENT_NOTE = msg(
  'Serve l’autorizzazione di chi esercita la responsabilità genitoriale, firmata in studio con documento allegato.',
);
export const CONSENT_DOUBT_NOTE = msg('Se un punto non vale per te, dillo in studio prima di iniziare.');

type Work = Pick<Consent, 'zones' | 'style' | 'title'>;

/** Returns the zones and the style, worded for use within a sentence. */
export function consentWorkParts({ zones, style }: Pick<Work, 'zones' | 'style'>): {
  readonly zones: readonly string[];
  readonly style: string;
} {
  const inSentence = (label: string) => midSentenceLabel(label.trim());
  return {
    zones: zones.filter((zone) => zone.trim()).map((zone) => inSentence(zoneLabel(zone))),
    style: inSentence(styleLabel(style ?? '')),
  };
}

/** "Avambraccio sx, polso sx · fineline", or the title if neither zone nor style is known. */
export function consentWork(work: Work): string {
  const { zones, style } = consentWorkParts(work);
  return joinParts(upperFirst(zones.join(', ')), style) || (work.title?.trim() ?? '');
}
