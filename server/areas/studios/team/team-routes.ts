import { eq } from 'drizzle-orm';
import { Type } from 'typebox';
import {
  InviteBody,
  MemberParams,
  MemberPatch,
  RemoveMemberQuery,
  TeamMember,
  TeamMemberDetail,
} from '../../../../contract/studio-team.ts';
import { StudioParams } from '../../../../contract/studios.ts';
import { allow } from '../../../auth/access.ts';
import { NO_CONTENT, type RoutePlugin } from '../../../base/services.ts';
import { studioMembers } from '../../../database/schema/studios.ts';
import { invite, rateLimitInvitation, rateLimitReinvite } from './invitations.ts';
import { memberRecord } from './member-record.ts';
import { changeMember, removeMember } from './team-changes.ts';
import { readTeam } from './team.ts';

/** The members of a studio, managed by its owners and managers. */
export const teamRoutes: RoutePlugin = async (app, { db, rateLimit }) => {
  const onRequest = allow.member('team');

  app.get(
    '/studios/:studioId/team',
    { onRequest, schema: { params: StudioParams, response: { 200: Type.Array(TeamMember) } } },
    async ({ member }) => readTeam(db, member.studioId),
  );

  app.post(
    '/studios/:studioId/team',
    {
      onRequest,
      schema: { params: StudioParams, body: InviteBody, response: { 200: TeamMember } },
    },
    async (request) => {
      const { user, member, body } = request;
      await rateLimitInvitation(rateLimit, request, body.email);
      const id = await invite(db, member, user, body);
      const [invited] = await readTeam(db, member.studioId, eq(studioMembers.id, id));
      return invited;
    },
  );

  app.get(
    '/studios/:studioId/team/:memberId',
    { onRequest, schema: { params: MemberParams, response: { 200: TeamMemberDetail } } },
    async ({ member, params }) => memberRecord(db, member, params.memberId),
  );

  app.patch(
    '/studios/:studioId/team/:memberId',
    {
      onRequest,
      schema: { params: MemberParams, body: MemberPatch, response: NO_CONTENT },
    },
    async (request) => {
      const { user, member, params, body } = request;
      if (body.role) await rateLimitReinvite(db, rateLimit, request, params.memberId, body.role);
      return changeMember(db, member, user, params.memberId, body);
    },
  );

  // Every member may leave.
  app.delete(
    '/studios/:studioId/team/:memberId',
    {
      onRequest: allow.member(),
      schema: { params: MemberParams, querystring: RemoveMemberQuery, response: NO_CONTENT },
    },
    async ({ member, params, query }) => removeMember(db, member, params.memberId, query),
  );
};
