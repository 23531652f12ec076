import { Type } from 'typebox';
import {
  PreRegBody,
  PreRegistration,
  PreRegTicket,
  PreRegUpdateBody,
} from '../../contract/preregistrations.ts';
import { IdParams } from '../../contract/shared.ts';
import { allow } from '../auth/access.ts';
import { NOTHING, type Family } from '../services.ts';
import { listRegistrations, preregister, saveAnswers } from './registrations.ts';

/** What artists leave before the opening, and who reads it. */
export const preregistrationRoutes: Family = async (app, { db, countCall }) => {
  app.post(
    '/preregistrations',
    { schema: { body: PreRegBody, response: { 200: PreRegTicket } } },
    async (request) => {
      await countCall('guestWrite', request, request.body.email);
      return preregister(db, request.body);
    },
  );

  app.patch(
    '/preregistrations/:id',
    { schema: { params: IdParams, body: PreRegUpdateBody, response: NOTHING } },
    async ({ params, body }) => saveAnswers(db, params.id, body),
  );

  app.get(
    '/admin/preregistrations',
    { onRequest: allow.admin, schema: { response: { 200: Type.Array(PreRegistration) } } },
    async () => listRegistrations(db),
  );
};
