/** The roles that new members can be invited for, and the request that invites them. */
import { MIN_NAME_LENGTH } from '../../../../contract/limits.ts';
import type { InviteBody } from '../../../../contract/studio-team.ts';
import type { StudioRole } from '../../../../contract/studios.ts';
import { isValidEmail, normalizeEmail } from '../../domain/contacts/typed-email.ts';
import { msg } from '../../domain/translate.ts';

export const ROLE_DESCRIPTIONS: Readonly<Record<StudioRole, string>> = {
  OWNER: msg('Apre tutto, fatturazione compresa.'),
  MANAGER: msg('Richieste, calendario, team, postazioni, guest.'),
  RECEPTION: msg(
    'Richieste e agenda. Mai il profilo di un artista: è l’unica cosa che un artista possiede da solo.',
  ),
  ARTIST: msg('Le proprie richieste e la propria agenda.'),
  GUEST: msg('Solo il periodo guest.'),
};

export const INVITABLE_ROLES: readonly InviteBody['role'][] = ['MANAGER', 'RECEPTION', 'ARTIST', 'GUEST'];
export const DEFAULT_INVITE_ROLE: InviteBody['role'] = 'ARTIST';

export function invitePayload(name: string, email: string, role: StudioRole): InviteBody {
  return {
    name: name.trim(),
    email: normalizeEmail(email),
    role: INVITABLE_ROLES.find((invitable) => invitable === role) ?? DEFAULT_INVITE_ROLE,
  };
}

export function isInvitable({ name, email }: Pick<InviteBody, 'name' | 'email'>): boolean {
  return name.length >= MIN_NAME_LENGTH && isValidEmail(email);
}
