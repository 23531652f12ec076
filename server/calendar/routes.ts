import { Type } from 'typebox';
import {
  ArtistBookingBody,
  Booking,
  BookingStatusBody,
  FreeTimesQuery,
  FreeWindow,
  RescheduleBody,
} from '../../contract/calendar.ts';
import { IdParams } from '../../contract/shared.ts';
import { allow } from '../auth/access.ts';
import { emailAddress } from '../email-address.ts';
import { isForStranger } from '../exchange/appointment-mails.ts';
import { enterAppointment, moveAppointment, setAppointmentStatus } from '../exchange/appointments.ts';
import { NOTHING, type Family } from '../services.ts';
import { readBooking } from './bookings.ts';
import { freeWindows } from './windows.ts';

/** The signed-in artist's calendar. */
export const calendarRoutes: Family = async (app, { db, countCall }) => {
  app.addHook('onRequest', allow.artist);

  app.get(
    '/studio/calendar/times',
    { schema: { querystring: FreeTimesQuery, response: { 200: Type.Array(FreeWindow) } } },
    async ({ artist, query }) => freeWindows(db, artist, query),
  );

  app.get(
    '/studio/calendar/bookings/:id',
    { schema: { params: IdParams, response: { 200: Booking } } },
    async ({ artist, params }) => readBooking(db, artist.userId, params.id),
  );

  app.post(
    '/studio/calendar/bookings',
    { schema: { body: ArtistBookingBody, response: NOTHING } },
    async (request) => {
      const { artist, body } = request;
      if (body.clientEmail) await countCall('mailToStranger', request);
      await enterAppointment(db, artist, {
        ...body,
        clientEmail: body.clientEmail ? emailAddress(body.clientEmail) : null,
        clientPhone: body.clientPhone || null,
        submissionId: body.submissionId ?? null,
      });
    },
  );

  app.post(
    '/studio/calendar/bookings/:id/reschedule',
    { schema: { params: IdParams, body: RescheduleBody, response: NOTHING } },
    async (request) => {
      const { artist, params, body } = request;
      if (body.notify && (await isForStranger(db, params.id))) await countCall('mailToStranger', request);
      await moveAppointment(db, artist, params.id, body);
    },
  );

  app.post(
    '/studio/calendar/bookings/:id/status',
    { schema: { params: IdParams, body: BookingStatusBody, response: NOTHING } },
    async ({ artist, params, body }) => setAppointmentStatus(db, artist, params.id, body.status),
  );
};
