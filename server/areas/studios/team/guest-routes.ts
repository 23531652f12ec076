import { and, eq } from 'drizzle-orm';
import { Type } from 'typebox';
import { GuestBody, GuestParams, GuestPatch, StudioGuest } from '../../../../contract/studio-team.ts';
import { StudioParams } from '../../../../contract/studios.ts';
import { allow } from '../../../auth/access.ts';
import { NO_CONTENT, type RoutePlugin } from '../../../base/services.ts';
import { studioGuests } from '../../../database/schema/studios.ts';
import { addGuest, changeGuest, isStayNotOver, readGuests, removeGuest, whereGuest } from './guests.ts';
import { rateLimitInvitation, rateLimitReinvite } from './invitations.ts';

const GUEST = { body: GuestBody, response: { 200: StudioGuest } };

/** Guest artists of a studio, and the dates of their stays. */
export const guestRoutes: RoutePlugin = async (app, { db, rateLimit }) => {
  app.addHook('onRequest', allow.member('guests'));

  const readGuest = async (studioId: string, id: string) => {
    const [guest] = await readGuests(db, whereGuest(studioId, id));
    return guest;
  };

  app.get(
    '/studios/:studioId/guests',
    { schema: { params: StudioParams, response: { 200: Type.Array(StudioGuest) } } },
    async ({ member }) => readGuests(db, and(eq(studioGuests.studioId, member.studioId), isStayNotOver)),
  );

  app.post('/studios/:studioId/guests', { schema: { ...GUEST, params: StudioParams } }, async (request) => {
    const { user, member, body } = request;
    if (body.email) await rateLimitInvitation(rateLimit, request, body.email);
    return readGuest(member.studioId, await addGuest(db, member, user, body));
  });

  app.patch(
    '/studios/:studioId/guests/:guestId',
    { schema: { ...GUEST, body: GuestPatch, params: GuestParams } },
    async (request) => {
      const { user, member, params, body } = request;
      const [before] = await readGuests(db, whereGuest(member.studioId, params.guestId));
      const hasOtherDays = body.startsAt !== undefined || body.endsAt !== undefined;
      if (hasOtherDays && before?.memberId) await rateLimitReinvite(db, rateLimit, request, before.memberId);
      await changeGuest(db, member, user, params.guestId, body);
      return readGuest(member.studioId, params.guestId);
    },
  );

  app.delete(
    '/studios/:studioId/guests/:guestId',
    { schema: { params: GuestParams, response: NO_CONTENT } },
    async ({ member, params }) => removeGuest(db, member, params.guestId),
  );
};
