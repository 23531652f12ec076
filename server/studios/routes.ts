import { MyStudios } from '../../contract/studios.ts';
import { allow } from '../auth/access.ts';
import type { Family } from '../services.ts';
import { openInvitations, studioMembership } from './memberships.ts';

export const studioRoutes: Family = async (app, { db }) => {
  app.get(
    '/studios/mine',
    { onRequest: allow.user, schema: { response: { 200: MyStudios } } },
    async ({ user }) => ({
      studios: user.studios.map(studioMembership),
      invitations: user.emailProven ? await openInvitations(db, user.email) : [],
    }),
  );
};
