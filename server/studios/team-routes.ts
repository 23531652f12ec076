import { eq } from 'drizzle-orm';
import { Type } from 'typebox';
import { InviteBody, TeamMember } from '../../contract/studio-team.ts';
import { StudioParams } from '../../contract/studios.ts';
import { allow } from '../auth/access.ts';
import { studioMembers } from '../database/schema/studios.ts';
import type { Family } from '../services.ts';
import { invite } from './invitations.ts';
import { readTeam } from './team.ts';

/** The people of a studio, as those who lead it see them. */
export const teamRoutes: Family = async (app, { db, countCall }) => {
  app.addHook('onRequest', allow.member('team'));

  app.get(
    '/studios/:studioId/team',
    { schema: { params: StudioParams, response: { 200: Type.Array(TeamMember) } } },
    async ({ member }) => readTeam(db, member.studioId),
  );

  app.post(
    '/studios/:studioId/team',
    { schema: { params: StudioParams, body: InviteBody, response: { 200: TeamMember } } },
    async (request) => {
      const { user, member, body } = request;
      await countCall('mailToStranger', request);
      const id = await invite(db, member.studioId, user, body);
      const [invited] = await readTeam(db, member.studioId, eq(studioMembers.id, id));
      return invited;
    },
  );
};
