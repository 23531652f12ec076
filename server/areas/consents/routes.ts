import {
  Consent,
  ConsentList,
  ConsentParams,
  ConsentPatch,
  ConsentPrintQuery,
  ConsentQuestionnaire,
  ConsentsQuery,
  SentConsent,
} from '../../../contract/consents.ts';
import { TokenParams, UrlAnswer } from '../../../contract/shared.ts';
import { StudioParams } from '../../../contract/studios.ts';
import { allow, inTab } from '../../auth/access.ts';
import { oneTimeUrl } from '../../auth/one-time-urls.ts';
import { HttpError } from '../../base/errors.ts';
import { localeOf } from '../../base/languages.ts';
import { NOT_IDEMPOTENT, type RoutePlugin } from '../../base/services.ts';
import { forClient, formByToken, listForms, readForm } from './forms.ts';
import { markPrinted, markSigned, openForm, sendForm, setMinor } from './moves.ts';
import { PRINTED_FORM_POLICY, printedForm } from './printed-form.ts';

const FORM = { params: ConsentParams, response: { 200: Consent } };

/** Consent forms: the desk's list and actions, the printed form, and the client's questionnaire. */
export const consentRoutes: RoutePlugin = async (app, services) => {
  const { db, settings } = services;
  const onRequest = allow.member('consents');

  app.get(
    '/studios/:studioId/consents',
    {
      onRequest,
      schema: { params: StudioParams, querystring: ConsentsQuery, response: { 200: ConsentList } },
    },
    async ({ member, query }) => ({ items: await listForms(db, member.studioId, query) }),
  );

  app.get('/studios/:studioId/consents/:consentId', { onRequest, schema: FORM }, async ({ member, params }) =>
    readForm(db, member.studioId, params.consentId),
  );

  app.patch(
    '/studios/:studioId/consents/:consentId',
    { onRequest, schema: { ...FORM, body: ConsentPatch } },
    async ({ member, params, body }) => {
      await setMinor(db, member.studioId, params.consentId, body.isMinor);
      return readForm(db, member.studioId, params.consentId);
    },
  );

  app.get(
    '/studios/:studioId/consents/:consentId/print',
    {
      onRequest: [inTab, onRequest],
      schema: { params: ConsentParams, querystring: ConsentPrintQuery },
    },
    async (request, reply) => {
      const { member, params, query, user } = request;
      await markPrinted(db, member.studioId, params.consentId);
      const form = forClient(await readForm(db, member.studioId, params.consentId));
      // Prefer the client's language, because they have to understand what they sign.
      const locale = form.locale ?? user.locale ?? localeOf(request);
      return reply
        .type('text/html; charset=utf-8')
        .header('content-security-policy', PRINTED_FORM_POLICY)
        .header('x-content-type-options', 'nosniff')
        .send(printedForm(form, { locale, printsItself: query.autoprint === '1' }));
    },
  );

  app.post(
    '/studios/:studioId/consents/:consentId/print/link',
    { config: NOT_IDEMPOTENT, onRequest, schema: { params: ConsentParams, response: { 200: UrlAnswer } } },
    async ({ user, member, params }) => {
      const { id } = await readForm(db, member.studioId, params.consentId);
      const sheet = `/studios/${member.studioId}/consents/${id}/print?autoprint=1`;
      return { url: await oneTimeUrl(services, user, sheet) };
    },
  );

  app.post(
    '/studios/:studioId/consents/:consentId/send',
    { onRequest, schema: { params: ConsentParams, response: { 200: SentConsent } } },
    async ({ member, params }) => sendForm(db, member.studioId, params.consentId),
  );

  app.get(
    '/studios/:studioId/consents/:consentId/fill-link',
    { onRequest, schema: { params: ConsentParams, response: { 200: UrlAnswer } } },
    async ({ member, params }) => {
      const token = await openForm(db, member.studioId, params.consentId);
      return { url: `${settings.webOrigin}/consenso/${token}` };
    },
  );

  app.post(
    '/studios/:studioId/consents/:consentId/signed',
    { onRequest, schema: FORM },
    async ({ member, params }) => {
      await markSigned(db, member.studioId, params.consentId);
      return readForm(db, member.studioId, params.consentId);
    },
  );

  app.get(
    '/consents/:token',
    { schema: { params: TokenParams, response: { 200: ConsentQuestionnaire } } },
    async ({ params }) => {
      const { studio, ...form } = await formByToken(db, params.token);
      if (!form.canFill) throw new HttpError('LINK_INVALID', { status: 410 });
      return { ...form, studioName: studio.name };
    },
  );
};
