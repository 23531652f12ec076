/**
 * Rules for who can change whom in a studio's team. The server enforces them, and the app only offers what they allow.
 */
import type { TeamMemberDetail } from '../../../../contract/studio-team.ts';
import type { StudioRole } from '../../../../contract/studios.ts';

type Target = Pick<TeamMemberDetail, 'role' | 'isSelf' | 'lastOwner' | 'isAlone'>;
type Viewer = StudioRole | null;

const STUDIO_ROLES: readonly StudioRole[] = ['OWNER', 'MANAGER', 'RECEPTION', 'ARTIST', 'GUEST'];

/** Only owners can manage other owners. */
export function isInCharge(viewer: Viewer, target: Pick<Target, 'role'>): boolean {
  return viewer === 'OWNER' || (viewer === 'MANAGER' && target.role !== 'OWNER');
}

/** Managers can't edit themselves. */
export function canEditMember(viewer: Viewer, target: Pick<Target, 'role' | 'isSelf'>): boolean {
  return isInCharge(viewer, target) && (viewer === 'OWNER' || !target.isSelf);
}

/** The last owner can't be removed while the studio has other members. */
export function canRemoveMember(
  viewer: Viewer,
  target: Pick<Target, 'role' | 'lastOwner' | 'isAlone'>,
): boolean {
  return (!target.lastOwner || target.isAlone === true) && isInCharge(viewer, target);
}

/**
 * Whether the member must accept the new role first. Guests and reception staff must, because it may give the studio
 * more of their clients' contact details: guests share these only for the agreed days, and reception staff not at all.
 */
export function isToAccept(role: StudioRole, other: StudioRole): boolean {
  return other !== role && (role === 'GUEST' || role === 'RECEPTION');
}

/** Roles that the viewer can give the member, including the current one. */
export function roleChoices(viewer: Viewer, target: Target): readonly StudioRole[] {
  if (target.lastOwner || !canEditMember(viewer, target)) return [target.role];
  return STUDIO_ROLES.filter((role) => role !== 'OWNER' || viewer === 'OWNER');
}
