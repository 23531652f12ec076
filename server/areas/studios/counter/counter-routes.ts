import { Type } from 'typebox';
import { ClientsQuery, KnownClient } from '../../../../contract/calendar.ts';
import { CounterSnapshot } from '../../../../contract/studio-agenda.ts';
import { StudioParams } from '../../../../contract/studios.ts';
import { allow } from '../../../auth/access.ts';
import type { RoutePlugin } from '../../../base/services.ts';
import { findStudioClients } from './clients.ts';
import { readCounter } from './counter.ts';

/** Available artists and known clients, for reception while a client is at the counter or on the phone. */
export const counterRoutes: RoutePlugin = async (app, { db }) => {
  app.get(
    '/studios/:studioId/counter',
    {
      onRequest: allow.member('banco'),
      schema: { params: StudioParams, response: { 200: CounterSnapshot } },
    },
    async ({ member }) => readCounter(db, member),
  );

  app.get(
    '/studios/:studioId/clients',
    {
      onRequest: allow.member('calendar', 'banco'),
      schema: {
        params: StudioParams,
        querystring: ClientsQuery,
        response: { 200: Type.Array(KnownClient) },
      },
    },
    async ({ member, user, query }) => findStudioClients(db, member, user.id, query.q ?? ''),
  );
};
