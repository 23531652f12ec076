import { and, eq } from 'drizzle-orm';
import { Type } from 'typebox';
import {
  Convention,
  EventsQuery,
  Flash,
  FlashQuery,
  FromQuery,
  GuestSpot,
  GuestSpotCity,
  GuestSpotsQuery,
  WalkIn,
  WalkInClaim,
  WalkInClaimed,
  WalkInCount,
  WalkInsQuery,
  WantedPost,
} from '../../../contract/discovery.ts';
import { IdParams, ProjectTokensQuery } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { HttpError } from '../../base/errors.ts';
import { localeOf } from '../../base/languages.ts';
import type { RoutePlugin } from '../../base/services.ts';
import { sameForAll } from '../../base/shared-response.ts';
import { artists, flashDesigns } from '../../database/schema/artists.ts';
import { viewerOf } from '../projects/mine.ts';
import { conventionBoard } from './conventions.ts';
import { flashBoard, readDesigns } from './flash.ts';
import { guestCities, guestSpots } from './guest-spots.ts';
import { claimPlace, walkIns, walkInsToday } from './walk-ins.ts';
import { readOpenPost, wantedBoard } from './wanted.ts';

/** Public boards: flash designs, wanted posts, walk-ins, guest spots and conventions. */
export const boardRoutes: RoutePlugin = async (app, { db, rateLimit }) => {
  app.get(
    '/flash',
    { onRequest: allow.anyone, schema: { querystring: FlashQuery, response: { 200: Type.Array(Flash) } } },
    async (request) => flashBoard(db, request.query, viewerOf(request)),
  );

  app.get(
    '/flash/:id',
    { onRequest: sameForAll, schema: { params: IdParams, response: { 200: Flash } } },
    async ({ params }) => {
      const [design] = await readDesigns(db, and(eq(flashDesigns.id, params.id), artists.published));
      if (!design) throw new HttpError('NOT_FOUND');
      return design;
    },
  );

  app.get(
    '/wanted',
    {
      onRequest: allow.anyone,
      schema: { querystring: ProjectTokensQuery, response: { 200: Type.Array(WantedPost) } },
    },
    async (request) => wantedBoard(db, viewerOf(request)),
  );

  app.get(
    '/wanted/:id',
    { onRequest: allow.anyone, schema: { params: IdParams, response: { 200: WantedPost } } },
    async ({ params, caller }) => readOpenPost(db, params.id, { caller, tokens: [] }),
  );

  app.get(
    '/walk-ins',
    {
      onRequest: allow.anyone,
      schema: { querystring: WalkInsQuery, response: { 200: Type.Array(WalkIn) } },
    },
    async ({ query, caller }) => walkIns(db, query, caller),
  );

  app.get(
    '/walk-ins/count',
    { onRequest: sameForAll, schema: { querystring: FromQuery, response: { 200: WalkInCount } } },
    async ({ query }) => ({ today: await walkInsToday(db, query.from) }),
  );

  app.post(
    '/walk-ins/:id/claim',
    {
      onRequest: allow.anyone,
      schema: { params: IdParams, body: WalkInClaim, response: { 200: WalkInClaimed } },
    },
    async (request) => {
      const { params, body, caller } = request;
      await rateLimit('visitorWrite', request, body.email);
      return { queued: await claimPlace(db, params.id, body, { caller, locale: localeOf(request) }) };
    },
  );

  app.get(
    '/guest-spots',
    {
      onRequest: sameForAll,
      schema: { querystring: GuestSpotsQuery, response: { 200: Type.Array(GuestSpot) } },
    },
    async ({ query }) => guestSpots(db, query),
  );

  app.get(
    '/guest-spots/cities',
    { onRequest: sameForAll, schema: { response: { 200: Type.Array(GuestSpotCity) } } },
    async () => guestCities(db),
  );

  app.get(
    '/events',
    {
      onRequest: sameForAll,
      schema: { querystring: EventsQuery, response: { 200: Type.Array(Convention) } },
    },
    async ({ query }) => conventionBoard(db, query.from),
  );
};
