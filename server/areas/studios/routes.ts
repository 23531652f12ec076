import {
  AcceptInvitationBody,
  CreatedStudio,
  JoinedStudio,
  MyStudios,
  Studio,
  StudioCreateBody,
  StudioOverview,
  StudioParams,
  StudioPreferencesPatch,
} from '../../../contract/studios.ts';
import { allow } from '../../auth/access.ts';
import type { RoutePlugin } from '../../base/services.ts';
import { openInvitations, studioMembership } from '../../workplaces/memberships.ts';
import { createStudio } from './creation.ts';
import { savePreferences } from './preferences.ts';
import { studioRecord } from './profile/record.ts';
import { acceptInvitation } from './team/invitations.ts';
import { readToday } from './today/today.ts';

const RECORD = { params: StudioParams, response: { 200: Studio } };

/** Lists, creates and joins studios, and returns what every member may see. */
export const studioRoutes: RoutePlugin = async (app, { db, rateLimit }) => {
  app.get(
    '/studios/mine',
    { onRequest: allow.user, schema: { response: { 200: MyStudios } } },
    async ({ user }) => ({
      studios: user.studios.map(studioMembership),
      invitations: user.emailProven ? await openInvitations(db, user.email) : [],
    }),
  );

  app.post(
    '/studios',
    {
      onRequest: allow.user,
      schema: { body: StudioCreateBody, response: { 200: CreatedStudio } },
    },
    async (request) => {
      const { user, body } = request;
      await rateLimit('newStudio', request);
      return { studio: await studioRecord(db, await createStudio(db, user, body)) };
    },
  );

  app.post(
    '/studios/invitations/accept',
    {
      onRequest: allow.user,
      schema: { body: AcceptInvitationBody, response: { 200: JoinedStudio } },
    },
    async ({ user, body }) => ({ studioId: await acceptInvitation(db, user, body.token) }),
  );

  app.get('/studios/:studioId', { onRequest: allow.member(), schema: RECORD }, async ({ member }) =>
    studioRecord(db, member),
  );

  app.put(
    '/studios/:studioId/preferences',
    {
      onRequest: allow.member('settings'),
      schema: { ...RECORD, body: StudioPreferencesPatch },
    },
    async ({ member, body }) => {
      await savePreferences(db, member.studioId, body);
      return studioRecord(db, member);
    },
  );

  app.get(
    '/studios/:studioId/overview',
    { onRequest: allow.member(), schema: { params: StudioParams, response: { 200: StudioOverview } } },
    async ({ member }) => readToday(db, member),
  );
};
