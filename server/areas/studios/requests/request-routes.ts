import { Type } from 'typebox';
import {
  ArchiveBody,
  AssignBody,
  StudioRequest,
  StudioRequestCounts,
  StudioRequestDetail,
  StudioRequestParams,
  StudioRequestsQuery,
} from '../../../../contract/studio-requests.ts';
import { StudioParams } from '../../../../contract/studios.ts';
import { allow } from '../../../auth/access.ts';
import { HttpError } from '../../../base/errors.ts';
import { NO_CONTENT, type RoutePlugin } from '../../../base/services.ts';
import { archiveRequest, assignRequest, reopenRequest } from './request-assignment.ts';
import { countRequests, listRequests, requestDetail, studioRequest } from './request-records.ts';

const REQUEST = { params: StudioRequestParams, response: { 200: StudioRequest } };

/** The requests that a studio has received. Some members can only see, close and reopen their own. */
export const studioRequestRoutes: RoutePlugin = async (app, { db }) => {
  app.addHook('onRequest', allow.member('requests'));

  app.get(
    '/studios/:studioId/requests',
    {
      schema: {
        params: StudioParams,
        querystring: StudioRequestsQuery,
        response: { 200: Type.Array(StudioRequest) },
      },
    },
    async ({ member, query: { stato = 'UNASSIGNED', ...piece } }) => listRequests(db, member, stato, piece),
  );

  app.get(
    '/studios/:studioId/requests/counts',
    { schema: { params: StudioParams, response: { 200: StudioRequestCounts } } },
    async ({ member }) => countRequests(db, member),
  );

  app.get(
    '/studios/:studioId/requests/:requestId',
    { schema: { params: StudioRequestParams, response: { 200: StudioRequestDetail } } },
    async ({ member, params }) => requestDetail(db, member, params.requestId),
  );

  app.post(
    '/studios/:studioId/requests/:requestId/assign',
    { schema: { ...REQUEST, body: AssignBody } },
    async ({ member, params, body }) => {
      if (member.permissions.ownOnly) throw new HttpError('FORBIDDEN');
      await assignRequest(db, member, params.requestId, body);
      return studioRequest(db, member, params.requestId);
    },
  );

  app.post(
    '/studios/:studioId/requests/:requestId/archive',
    { schema: { params: StudioRequestParams, body: ArchiveBody, response: NO_CONTENT } },
    async ({ member, params, body }) => archiveRequest(db, member, params.requestId, body),
  );

  app.post(
    '/studios/:studioId/requests/:requestId/reopen',
    { schema: REQUEST },
    async ({ member, params }) => {
      await reopenRequest(db, member, params.requestId);
      return studioRequest(db, member, params.requestId);
    },
  );
};
