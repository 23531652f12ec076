import { Type } from 'typebox';
import {
  PreRegBody,
  PreRegistration,
  PreRegTicket,
  PreRegUpdateBody,
} from '../../../contract/preregistrations.ts';
import { IdParams, UrlAnswer } from '../../../contract/shared.ts';
import { inCatalogue } from '../../../src/app/domain/translate.ts';
import { allow, inTab } from '../../auth/access.ts';
import { oneTimeUrl } from '../../auth/one-time-urls.ts';
import { localeOf } from '../../base/languages.ts';
import { NO_CONTENT, NOT_IDEMPOTENT, type RoutePlugin } from '../../base/services.ts';
import { catalogueOf } from '../../base/translations.ts';
import { preRegCsv, preRegCsvFileName } from './csv.ts';
import { listRegistrations, preregister, saveAnswers } from './registrations.ts';

/** Registrations by artists before the opening, and the list of them for staff. */
export const preregistrationRoutes: RoutePlugin = async (app, services) => {
  const { db, rateLimit } = services;
  app.post(
    '/preregistrations',
    { schema: { body: PreRegBody, response: { 200: PreRegTicket } } },
    async (request) => {
      await rateLimit('visitorWrite', request, request.body.email);
      return preregister(db, request.body);
    },
  );

  app.patch(
    '/preregistrations/:id',
    { schema: { params: IdParams, body: PreRegUpdateBody, response: NO_CONTENT } },
    async ({ params, body }) => saveAnswers(db, params.id, body),
  );

  app.get(
    '/admin/preregistrations',
    { onRequest: allow.admin, schema: { response: { 200: Type.Array(PreRegistration) } } },
    async () => listRegistrations(db),
  );

  app.get('/admin/preregistrations/table', { onRequest: [inTab, allow.admin] }, async (request, reply) => {
    const all = await listRegistrations(db);
    const locale = request.user.locale ?? localeOf(request);
    return reply
      .type('text/csv; charset=utf-8')
      .header('content-disposition', `attachment; filename="${preRegCsvFileName()}"`)
      .send(inCatalogue(catalogueOf(locale), () => preRegCsv(all)));
  });

  app.post(
    '/admin/preregistrations/table/link',
    { config: NOT_IDEMPOTENT, onRequest: allow.admin, schema: { response: { 200: UrlAnswer } } },
    async ({ user }) => ({ url: await oneTimeUrl(services, user, '/admin/preregistrations/table') }),
  );
};
