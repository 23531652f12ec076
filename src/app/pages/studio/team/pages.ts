// Fetched together: many small files cost a phone far from the server more than a few kilobytes.
export { StudioMemberPage } from './member.ts';
export { StudioTeamPage } from './team.ts';
