import { Type } from 'typebox';
import {
  CloseOpenSlotBody,
  OfferedCount,
  OfferOpenSlotBody,
  OpenSlot,
  OpenSlotBody,
  OpenSlotClaim,
  OpenSlotMatch,
} from '../../../contract/calendar.ts';
import { IdParams } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { NO_CONTENT, type RoutePlugin } from '../../base/services.ts';
import { claimsOf, fillSlot, publishSlot, readSlot, withdrawSlot } from './own-open-slots.ts';
import { matchesOf, offerSlot } from './slot-offers.ts';

/** The open slots that the signed-in artist publishes on the walk-in board. */
export const openSlotRoutes: RoutePlugin = async (app, { db }) => {
  app.addHook('onRequest', allow.artist);

  app.post(
    '/studio/open-slots',
    { schema: { body: OpenSlotBody, response: { 200: OpenSlot } } },
    async ({ artist, body }) => publishSlot(db, artist, body),
  );

  app.get(
    '/studio/open-slots/:id',
    { schema: { params: IdParams, response: { 200: OpenSlot } } },
    async ({ artist, params }) => readSlot(db, artist.id, params.id),
  );

  app.get(
    '/studio/open-slots/:id/claims',
    { schema: { params: IdParams, response: { 200: Type.Array(OpenSlotClaim) } } },
    async ({ artist, params }) => claimsOf(db, artist.id, params.id),
  );

  app.get(
    '/studio/open-slots/:id/matches',
    { schema: { params: IdParams, response: { 200: Type.Array(OpenSlotMatch) } } },
    async ({ artist, params }) => matchesOf(db, artist, params.id),
  );

  app.post(
    '/studio/open-slots/:id/offer',
    {
      schema: { params: IdParams, body: OfferOpenSlotBody, response: { 200: OfferedCount } },
    },
    async ({ artist, params, body }) => ({ offered: await offerSlot(db, artist.id, params.id, body) }),
  );

  app.post(
    '/studio/open-slots/:id/close',
    { schema: { params: IdParams, body: CloseOpenSlotBody, response: NO_CONTENT } },
    async ({ artist, params }) => fillSlot(db, artist.id, params.id),
  );

  app.delete(
    '/studio/open-slots/:id',
    { schema: { params: IdParams, response: NO_CONTENT } },
    async ({ artist, params }) => withdrawSlot(db, artist.id, params.id),
  );
};
