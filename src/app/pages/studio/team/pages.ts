// One lazy-loaded chunk: on a slow connection, more requests cost more than a few kilobytes.
export { StudioMemberPage } from './member.ts';
export { StudioTeamPage } from './team.ts';
