import { Type } from 'typebox';
import {
  ClaimsQuery,
  ProfileClaim,
  RejectClaimBody,
  UnclaimedProfile,
  UnclaimedProfileBody,
} from '../../../contract/admin.ts';
import { IdParams, SlugParams } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { NO_CONTENT, type RoutePlugin } from '../../base/services.ts';
import { approveClaim, listClaims, rejectClaim } from './claims.ts';
import { addUnclaimed, listUnclaimed, takeDown } from './unclaimed.ts';

/** Staff only: reviews claims on artists' pages, and creates or removes unclaimed pages. */
export const adminRoutes: RoutePlugin = async (app, { db }) => {
  app.get(
    '/admin/claims',
    {
      onRequest: allow.admin,
      schema: { querystring: ClaimsQuery, response: { 200: Type.Array(ProfileClaim) } },
    },
    async ({ query }) => listClaims(db, query.status),
  );

  app.post(
    '/admin/claims/:id/approve',
    { onRequest: allow.admin, schema: { params: IdParams, response: NO_CONTENT } },
    async ({ params }) => approveClaim(db, params.id),
  );

  app.post(
    '/admin/claims/:id/reject',
    {
      onRequest: allow.admin,
      schema: { params: IdParams, body: RejectClaimBody, response: NO_CONTENT },
    },
    async ({ params, body }) => rejectClaim(db, params.id, body.note || null),
  );

  app.get(
    '/admin/unclaimed',
    { onRequest: allow.admin, schema: { response: { 200: Type.Array(UnclaimedProfile) } } },
    async () => listUnclaimed(db),
  );

  app.post(
    '/admin/unclaimed',
    {
      onRequest: allow.admin,
      schema: { body: UnclaimedProfileBody, response: { 200: UnclaimedProfile } },
    },
    async ({ body }) => addUnclaimed(db, body),
  );

  app.delete(
    '/admin/unclaimed/:slug',
    { onRequest: allow.admin, schema: { params: SlugParams, response: NO_CONTENT } },
    async ({ params }) => takeDown(db, params.slug),
  );
};
