import {
  AgendaEntry,
  BookingCheck,
  BookingCheckBody,
  StudioBookingBody,
  StudioCalendar,
  StudioCalendarQuery,
} from '../../../../contract/studio-agenda.ts';
import { StudioParams } from '../../../../contract/studios.ts';
import { allow } from '../../../auth/access.ts';
import { emailAddress } from '../../../base/email-address.ts';
import { NOT_IDEMPOTENT, type RoutePlugin } from '../../../base/services.ts';
import { readAgenda } from './agenda.ts';
import { bookAppointment, checkBooking } from './booking.ts';

/** The studio's shared calendar, and the appointments that the desk and the counter book in it. */
export const agendaRoutes: RoutePlugin = async (app, { db }) => {
  app.addHook('onRequest', allow.member('calendar', 'banco'));

  app.get(
    '/studios/:studioId/calendar',
    { schema: { params: StudioParams, querystring: StudioCalendarQuery, response: { 200: StudioCalendar } } },
    async ({ member, query }) => readAgenda(db, member, query),
  );

  app.post(
    '/studios/:studioId/calendar/bookings/check',
    {
      config: NOT_IDEMPOTENT,
      schema: { params: StudioParams, body: BookingCheckBody, response: { 200: BookingCheck } },
    },
    async ({ member, body }) => ({ conflicts: await checkBooking(db, member, body) }),
  );

  app.post(
    '/studios/:studioId/calendar/bookings',
    {
      schema: { params: StudioParams, body: StudioBookingBody, response: { 200: AgendaEntry } },
    },
    async ({ member, body }) => {
      const clientEmail = body.clientEmail ? emailAddress(body.clientEmail) : null;
      return bookAppointment(db, member, { ...body, clientEmail });
    },
  );
};
