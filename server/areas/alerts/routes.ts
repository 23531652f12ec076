import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { and, eq, inArray, or, sql } from 'drizzle-orm';
import type { FastifyRequest } from 'fastify';
import { Type } from 'typebox';
import {
  AlertEndQuery,
  AlertEventPage,
  AlertEventsQuery,
  AlertLinkQuery,
  AlertPatch,
  AlertRequest,
  AlertRule,
  AlertsQuery,
  OpenAlertsQuery,
} from '../../../contract/discovery.ts';
import { IdParams } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { isOfPerson } from '../../auth/person.ts';
import type { Caller } from '../../auth/sessions.ts';
import { emailAddress } from '../../base/email-address.ts';
import { HttpError } from '../../base/errors.ts';
import { localeOf } from '../../base/languages.ts';
import { NO_CONTENT, NOT_IDEMPOTENT, type RoutePlugin } from '../../base/services.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { users } from '../../database/schema/accounts.ts';
import { alertRules } from '../../database/schema/alerts.ts';
import { waitlistEntries } from '../../database/schema/artists.ts';
import { isAlertKey } from '../../outbox/alert-links.ts';
import { listEvents } from './events.ts';
import { makeRule, readRules, readWaitingLists, switchRule, type AlertOwner } from './rules.ts';

const WITH_LINK = { querystring: AlertLinkQuery };
type Owned = Pick<typeof alertRules | typeof waitlistEntries, 'email' | 'userId'>;

const ONE = { ...WITH_LINK, params: IdParams };

export const alertRoutes: RoutePlugin = async (app, { db, settings, rateLimit }) => {
  /**
   * Returns the email address of a mailed link, or null if the request has no link. The link is only valid for this
   * address, whoever is signed in.
   */
  function addressOf({ email, t }: AlertLinkQuery): string | null {
    if (!email || !t) return null;
    const address = email.trim().toLowerCase();
    if (!isAlertKey(settings.sessionSecret, address, t)) throw new HttpError('LINK_INVALID', { status: 403 });
    return address;
  }

  /** Accepts a mailed link or a signed-in user. If there is a link, the session is ignored. */
  async function allowLinkOrUser(request: FastifyRequest): Promise<void> {
    if (!addressOf(request.query as AlertLinkQuery)) await allow.user(request);
  }

  function belongsToAddress({ email, userId }: Owned, address: string) {
    const account = db.select({ id: users.id }).from(users).where(eq(users.email, address));
    return or(eq(email, address), isAnyOf(userId, account));
  }

  /** One-click unsubscribe (RFC 8058): the mail program's button posts a form without a session. */
  const mailboxButton: FastifyPluginAsyncTypebox = async (forms) => {
    const types = ['application/x-www-form-urlencoded', 'multipart/form-data'];
    forms.addContentTypeParser(types, { parseAs: 'string' }, async () => undefined);
    const schema = { querystring: AlertEndQuery, response: NO_CONTENT };
    forms.post('/alerts/open', { config: NOT_IDEMPOTENT, schema }, async ({ query }) => {
      const [targets, address] = [query.targets.split(','), addressOf(query) ?? ''];
      const matched = inArray(alertRules.target, targets);
      const theirs = belongsToAddress(alertRules, address);
      await db.update(alertRules).set({ active: false }).where(and(matched, theirs));
      const named = inArray(sql`${waitlistEntries.id}::text`, targets);
      await db.delete(waitlistEntries).where(and(named, belongsToAddress(waitlistEntries, address)));
    });
  };

  function isOwn(table: Owned, query: AlertLinkQuery, request: { user: Caller }) {
    const address = addressOf(query);
    if (address) return belongsToAddress(table, address);
    return isOfPerson(request.user, table);
  }

  app.get(
    '/alerts',
    {
      preHandler: allowLinkOrUser,
      schema: { querystring: AlertsQuery, response: { 200: Type.Array(AlertRule) } },
    },
    async (request) => {
      const { query } = request;
      const rules = await readRules(db, isOwn(alertRules, query, request));
      if (!query.waitlists) return rules;
      return [...rules, ...(await readWaitingLists(db, isOwn(waitlistEntries, query, request)))];
    },
  );

  app.post(
    '/alerts',
    {
      onRequest: allow.anyone,
      schema: { body: AlertRequest, response: { 200: AlertRule } },
    },
    async (request) => makeRule(db, await ownerOf(request), request.body),
  );

  /**
   * Returns the signed-in user, or the email address entered if it is a different one. Radars and city alerts are
   * permanent, so they need an account.
   */
  async function ownerOf(request: FastifyRequest<{ Body: AlertRequest }>): Promise<AlertOwner> {
    const { body, caller } = request;
    if (body.kind === 'STYLE_RADAR' || body.kind === 'GUEST_SPOT_CITY') return { userId: request.user.id };
    const typed = body.email;
    if (caller && !typed) return { userId: caller.id };
    const email = emailAddress(typed ?? '');
    if (email === caller?.email) return { userId: caller.id };
    await rateLimit('visitorWrite', request, email);
    return { email, locale: caller?.locale ?? localeOf(request) };
  }

  app.patch(
    '/alerts/:id',
    {
      preHandler: allowLinkOrUser,
      schema: { ...ONE, body: AlertPatch, response: { 200: AlertRule } },
    },
    async (request) => {
      const { params, query, body } = request;
      return switchRule(
        db,
        and(eq(alertRules.id, params.id), isOwn(alertRules, query, request)),
        body.active,
      );
    },
  );

  app.delete(
    '/alerts/:id',
    { preHandler: allowLinkOrUser, schema: { ...ONE, response: NO_CONTENT } },
    async (request) => {
      const { params, query } = request;
      for (const table of [alertRules, waitlistEntries]) {
        await db.delete(table).where(and(eq(table.id, params.id), isOwn(table, query, request)));
      }
    },
  );

  app.get('/alerts/open', { schema: { querystring: OpenAlertsQuery } }, async ({ query }, reply) => {
    const { email = '', t = '', lang } = query;
    const link = new URLSearchParams({ email, t, ...(lang && { lang }) });
    return reply.redirect(`${settings.webOrigin}/app/avvisi?${link}`);
  });

  await app.register(mailboxButton);

  app.get(
    '/me/alert-events',
    { onRequest: allow.user, schema: { querystring: AlertEventsQuery, response: { 200: AlertEventPage } } },
    async ({ user, query }) => listEvents(db, user.id, query),
  );
};
