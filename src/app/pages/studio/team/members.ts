/** Sorts the members of a studio, and builds the rows of the team list. */
import type { TeamMember } from '../../../../../contract/studio-team.ts';
import type { StudioRole } from '../../../../../contract/studios.ts';
import { type Badge, roleBadge } from '../../../domain/artists/badges.ts';
import { styleLabel } from '../../../domain/brief/stored-names.ts';
import { joinNames, joinParts } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';

const TEAM_ROLE_ORDER: readonly StudioRole[] = ['OWNER', 'MANAGER', 'ARTIST', 'RECEPTION', 'GUEST'];

/** Sorts by role. Members with the same role keep their order. */
export function sortTeam(members: readonly TeamMember[]): TeamMember[] {
  return TEAM_ROLE_ORDER.flatMap((role) => members.filter((member) => member.role === role));
}

const SHOWN_STYLES = 2;

/** The styles that determine the stock image of an artist without a photo. */
export const stockImageStyles = (styles: TeamMember['styles']) => joinNames(styles, SHOWN_STYLES);

export function memberStyleLine({ styles }: Pick<TeamMember, 'styles'>): string {
  return joinNames(styles.map(styleLabel), SHOWN_STYLES);
}

function isArtisticMember({ role, artistSlug, styles }: TeamMember): boolean {
  return role === 'ARTIST' || role === 'GUEST' || artistSlug !== null || styles.length > 0;
}

/** The member's styles or job title. For an invited person without either, the state of the invitation. */
export function memberSubtitle(member: TeamMember): string {
  const { role, status, inviteExpired, title, city, email } = member;
  const from = role === 'GUEST' && city ? translate('da {city}', { city }) : '';
  const known = joinParts(memberStyleLine(member), from) || (title?.trim() ?? '');
  if (known || status !== 'INVITED') return known;
  if (inviteExpired) return translate('Invito scaduto');
  return email ? translate('Invito inviato a {email}', { email }) : translate('Invito inviato');
}

export interface MemberAvatar {
  readonly mode: 'photo' | 'initials';
  readonly src: string | null;
  readonly styles: string;
}

export function memberAvatar(member: TeamMember): MemberAvatar {
  const src = member.photoUrl ?? member.avatarUrl;
  const isArtistic = isArtisticMember(member);
  return {
    mode: isArtistic || src ? 'photo' : 'initials',
    src,
    styles: isArtistic ? stockImageStyles(member.styles) : '',
  };
}

export interface TeamRow {
  readonly id: string;
  readonly name: string;
  readonly sub: string;
  readonly avatar: MemberAvatar;
  readonly badge: Badge;
  /** True if the previous row has another role. */
  readonly startsRole: boolean;
  readonly isInvited: boolean;
}

export function teamRows(members: readonly TeamMember[]): TeamRow[] {
  return sortTeam(members).map((member, index, sorted) => ({
    id: member.id,
    name: member.name,
    sub: memberSubtitle(member),
    avatar: memberAvatar(member),
    badge: roleBadge(member.role),
    startsRole: index > 0 && member.role !== sorted[index - 1].role,
    isInvited: member.status === 'INVITED',
  }));
}
