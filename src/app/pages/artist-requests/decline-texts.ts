/** Defaults and texts for declining a request, or for passing it to a colleague. */
import { PASS_NOTE_MAX } from '../../../../contract/limits.ts';
import type { DeclineReason } from '../../../../contract/shared.ts';
import { QUICK_DECLINE_REASONS } from '../../domain/requests/request-answers.ts';
import { translate } from '../../domain/translate.ts';

export const DEFAULT_DECLINE_REASON: DeclineReason = 'BOOKS_FULL';

export function declineCtaLabel(passing: boolean, colleagueName: string | null | undefined): string {
  return passing && colleagueName
    ? translate('Passala a {name}', { name: colleagueName })
    : translate('Declina');
}

/** The note for the colleague: the artist's own text, or else the reason. */
export function passNote(reason: DeclineReason, text: string | null | undefined): string {
  const label = QUICK_DECLINE_REASONS.find(({ id }) => id === reason)?.label;
  const note = reason === 'OTHER' ? text?.trim() : label && translate(label);
  return (note ?? '').slice(0, PASS_NOTE_MAX);
}

export function passLeadText(colleagueName: string | null | undefined): string {
  return colleagueName
    ? translate('{name} riceve il brief con la tua nota. Il cliente vede il passaggio, non un rifiuto.', {
        name: colleagueName,
      })
    : translate('Scegli chi la prende: riceve il brief così com’è.');
}
