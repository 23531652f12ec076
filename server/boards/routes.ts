import { and, eq } from 'drizzle-orm';
import { Type } from 'typebox';
import { Flash, FlashQuery, WantedPost } from '../../contract/discovery.ts';
import { DeviceTokensQuery, IdParams } from '../../contract/shared.ts';
import { allow } from '../auth/access.ts';
import { knownStyle } from '../catalog/values.ts';
import { artists, flashDesigns } from '../database/schema/artists.ts';
import { Refusal } from '../errors.ts';
import { deviceTokens } from '../projects/mine.ts';
import { sameForAll } from '../public-answers.ts';
import type { Family } from '../services.ts';
import { flashBoard, readDesigns } from './flash.ts';
import { openPost, wantedBoard } from './wanted.ts';

/** What artists offer to everybody: ready designs, and work that they would like to do. */
export const boardRoutes: Family = async (app, { db }) => {
  app.get(
    '/flash',
    { onRequest: allow.anyone, schema: { querystring: FlashQuery, response: { 200: Type.Array(Flash) } } },
    async ({ query, caller }) => {
      const { includeSold, style, tokens } = query;
      const filter = { includeSold, style: style && knownStyle(style) };
      return flashBoard(db, filter, { caller, tokens: deviceTokens(tokens) });
    },
  );

  app.get(
    '/flash/:id',
    { onRequest: sameForAll, schema: { params: IdParams, response: { 200: Flash } } },
    async ({ params }) => {
      const [design] = await readDesigns(db, and(eq(flashDesigns.id, params.id), artists.published));
      if (!design) throw new Refusal('NOT_FOUND');
      return design;
    },
  );

  app.get(
    '/wanted',
    {
      onRequest: allow.anyone,
      schema: { querystring: DeviceTokensQuery, response: { 200: Type.Array(WantedPost) } },
    },
    async ({ query, caller }) => wantedBoard(db, { caller, tokens: deviceTokens(query.tokens) }),
  );

  app.get(
    '/wanted/:id',
    { onRequest: allow.anyone, schema: { params: IdParams, response: { 200: WantedPost } } },
    async ({ params, caller }) => openPost(db, params.id, { caller, tokens: [] }),
  );
};
