import { Type } from 'typebox';
import {
  PreRegBody,
  PreRegistration,
  PreRegTicket,
  PreRegUpdateBody,
} from '../../../contract/preregistrations.ts';
import { IdParams, UrlAnswer } from '../../../contract/shared.ts';
import { inCatalogue } from '../../../src/app/domain/translate.ts';
import { allow } from '../../auth/access.ts';
import { addressWithKey } from '../../auth/address-keys.ts';
import { localeOf } from '../../base/languages.ts';
import { EACH_TIME, NOTHING, ONCE, type Family } from '../../base/services.ts';
import { catalogueOf } from '../../base/translations.ts';
import { listRegistrations, preregister, saveAnswers } from './registrations.ts';
import { preRegCsv, preRegCsvFileName } from './table.ts';

/** Registrations by artists before the opening, and the list of them for staff. */
export const preregistrationRoutes: Family = async (app, services) => {
  const { db, countCall } = services;
  app.post(
    '/preregistrations',
    { config: ONCE, schema: { body: PreRegBody, response: { 200: PreRegTicket } } },
    async (request) => {
      await countCall('visitorWrite', request, request.body.email);
      return preregister(db, request.body);
    },
  );

  app.patch(
    '/preregistrations/:id',
    { config: ONCE, schema: { params: IdParams, body: PreRegUpdateBody, response: NOTHING } },
    async ({ params, body }) => saveAnswers(db, params.id, body),
  );

  app.get(
    '/admin/preregistrations',
    { onRequest: allow.admin, schema: { response: { 200: Type.Array(PreRegistration) } } },
    async () => listRegistrations(db),
  );

  app.get('/admin/preregistrations/table', { onRequest: allow.adminInTab }, async (request, reply) => {
    const all = await listRegistrations(db);
    const locale = request.user.locale ?? localeOf(request);
    return reply
      .type('text/csv; charset=utf-8')
      .header('content-disposition', `attachment; filename="${preRegCsvFileName()}"`)
      .send(inCatalogue(catalogueOf(locale), () => preRegCsv(all)));
  });

  app.post(
    '/admin/preregistrations/table/link',
    { config: EACH_TIME, onRequest: allow.admin, schema: { response: { 200: UrlAnswer } } },
    async ({ user }) => ({ url: await addressWithKey(services, user, '/admin/preregistrations/table') }),
  );
};
