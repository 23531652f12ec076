/** Form for requesting an open slot on the walk-in board. */
import type { User } from '../../../../../contract/auth.ts';
import type { WalkInClaim } from '../../../../../contract/discovery.ts';
import { CLAIM_NOTE_MAX, MAX_NAME_LENGTH, MIN_NAME_LENGTH } from '../../../../../contract/limits.ts';
import { isValidEmail } from '../../../domain/contacts/typed-email.ts';
import { translate } from '../../../domain/translate.ts';

/** The form's values as typed, before trimming. */
export interface WalkInClaimDraft {
  readonly name: string;
  readonly email: string;
  readonly note: string;
}

export type ClaimField = keyof WalkInClaimDraft;

export function claimDraftFor(user: Pick<User, 'name' | 'email'> | null): WalkInClaimDraft {
  return { name: user?.name?.trim() ?? '', email: user?.email.trim() ?? '', note: '' };
}

export function claimInvalidFields(draft: WalkInClaimDraft): ClaimField[] {
  const { length } = draft.name.trim();
  const isWrong: Record<ClaimField, boolean> = {
    name: length < MIN_NAME_LENGTH || length > MAX_NAME_LENGTH,
    email: !isValidEmail(draft.email),
    note: draft.note.trim().length > CLAIM_NOTE_MAX,
  };
  return (Object.keys(isWrong) as ClaimField[]).filter((field) => isWrong[field]);
}

export function claimErrorText(fields: readonly ClaimField[]): string {
  const isWrong = (field: ClaimField) => fields.includes(field);
  if (isWrong('name') && isWrong('email'))
    return translate('Scrivi nome ed email: il tatuatore ti conferma lì.');
  if (isWrong('name')) return translate('Scrivi il tuo nome: serve al tatuatore per riconoscerti.');
  if (isWrong('email')) return translate('Controlla l’email: il tatuatore ti conferma lì.');
  return isWrong('note')
    ? translate('La nota è troppo lunga: stai sotto i {max} caratteri.', { max: CLAIM_NOTE_MAX })
    : '';
}

export function claimBody(draft: WalkInClaimDraft): WalkInClaim {
  const note = draft.note.trim();
  return { name: draft.name.trim(), email: draft.email.trim(), ...(note && { note }) };
}
