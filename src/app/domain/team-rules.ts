/** Who may change whom in a studio's team: the server keeps these rules, the app offers nothing else. */
import type { TeamMemberDetail } from '../../../contract/studio-team.ts';
import type { StudioRole } from '../../../contract/studios.ts';

type Target = Pick<TeamMemberDetail, 'role' | 'isSelf' | 'lastOwner' | 'isAlone'>;
type Viewer = StudioRole | null;

const STUDIO_ROLES: readonly StudioRole[] = ['OWNER', 'MANAGER', 'RECEPTION', 'ARTIST', 'GUEST'];

/** Only owners have a say about owners. */
export function isInCharge(viewer: Viewer, target: Pick<Target, 'role'>): boolean {
  return viewer === 'OWNER' || (viewer === 'MANAGER' && target.role !== 'OWNER');
}

/** Managers don't decide about themselves. */
export function canEditMember(viewer: Viewer, target: Pick<Target, 'role' | 'isSelf'>): boolean {
  return isInCharge(viewer, target) && (viewer === 'OWNER' || !target.isSelf);
}

/** A studio can't do without its last owner as long as anybody else is there. */
export function canRemoveMember(
  viewer: Viewer,
  target: Pick<Target, 'role' | 'lastOwner' | 'isAlone'>,
): boolean {
  return (!target.lastOwner || target.isAlone === true) && isInCharge(viewer, target);
}

/**
 * Whether somebody has to accept another role first. The studio would read the contacts of more people whom they tattoo: so
 * far a guest brings it those of the agreed days, and who is at the desk none.
 */
export function isToAccept(role: StudioRole, other: StudioRole): boolean {
  return other !== role && (role === 'GUEST' || role === 'RECEPTION');
}

/** The roles that the member can have from now on, the current one among them. */
export function roleChoices(viewer: Viewer, target: Target): readonly StudioRole[] {
  if (target.lastOwner || !canEditMember(viewer, target)) return [target.role];
  return STUDIO_ROLES.filter((role) => role !== 'OWNER' || viewer === 'OWNER');
}
