import { Type } from 'typebox';
import {
  ArtistBookingBody,
  BlockTimeBody,
  Booking,
  BookingNotesBody,
  BookingStatusBody,
  CalendarGaps,
  CalendarQuery,
  CalendarRange,
  ClientsQuery,
  FreeTimesQuery,
  FreeWindow,
  GapsQuery,
  KnownClient,
  RescheduleBody,
} from '../../../contract/calendar.ts';
import { IdParams } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { emailAddress } from '../../base/email-address.ts';
import { HttpError } from '../../base/errors.ts';
import { NO_CONTENT, type RoutePlugin } from '../../base/services.ts';
import {
  enterAppointment,
  hadAppointment,
  keepDate,
  moveAppointment,
  setAppointmentStatus,
} from '../../submissions/appointments/appointments.ts';
import { blockTime, unblockTime } from './blocked-time.ts';
import { readBooking, removeBooking, setNotes } from './bookings.ts';
import { readRange } from './day-records.ts';
import { freeWindows } from './free-windows.ts';
import { findGaps } from './gaps.ts';
import { findClients } from './known-clients.ts';

/** The signed-in artist's calendar, appointments and blocked time. */
export const calendarRoutes: RoutePlugin = async (app, { db }) => {
  app.addHook('onRequest', allow.artist);

  app.get(
    '/studio/calendar',
    { schema: { querystring: CalendarQuery, response: { 200: CalendarRange } } },
    async ({ artist, query }) => readRange(db, artist, query),
  );

  app.get(
    '/studio/calendar/times',
    { schema: { querystring: FreeTimesQuery, response: { 200: Type.Array(FreeWindow) } } },
    async ({ artist, query }) => freeWindows(db, artist, query),
  );

  app.get(
    '/studio/calendar/gaps',
    { schema: { querystring: GapsQuery, response: { 200: CalendarGaps } } },
    async ({ artist, query }) => ({ gaps: await findGaps(db, artist, query) }),
  );

  app.get(
    '/studio/clients',
    { schema: { querystring: ClientsQuery, response: { 200: Type.Array(KnownClient) } } },
    async ({ artist, query }) => findClients(db, artist.userId, query.q ?? ''),
  );

  app.get(
    '/studio/calendar/bookings/:id',
    { schema: { params: IdParams, response: { 200: Booking } } },
    async ({ artist, params }) => readBooking(db, artist, params.id),
  );

  app.post(
    '/studio/calendar/bookings',
    { schema: { body: ArtistBookingBody, response: NO_CONTENT } },
    async ({ artist, body }) => {
      // The appointment shows the artist the client's contact details, which stay hidden until the client has
      // chosen a date.
      if (body.submissionId && !(await hadAppointment(db, body.submissionId)))
        throw new HttpError('NOT_FOUND');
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
    { schema: { params: IdParams, body: RescheduleBody, response: NO_CONTENT } },
    async ({ artist, params, body }) => moveAppointment(db, artist, params.id, body),
  );

  app.delete(
    '/studio/calendar/bookings/:id/reschedule-request',
    { schema: { params: IdParams, response: NO_CONTENT } },
    async ({ artist, params }) => keepDate(db, artist, params.id),
  );

  app.post(
    '/studio/calendar/bookings/:id/status',
    { schema: { params: IdParams, body: BookingStatusBody, response: NO_CONTENT } },
    async ({ artist, params, body }) => setAppointmentStatus(db, artist, params.id, body.status),
  );

  app.put(
    '/studio/calendar/bookings/:id/notes',
    { schema: { params: IdParams, body: BookingNotesBody, response: { 200: Booking } } },
    async ({ artist, params, body }) => setNotes(db, artist, params.id, body),
  );

  app.delete(
    '/studio/calendar/bookings/:id',
    { schema: { params: IdParams, response: NO_CONTENT } },
    async ({ artist, params }) => removeBooking(db, artist.userId, params.id),
  );

  app.post(
    '/studio/calendar/blocked',
    { schema: { body: BlockTimeBody, response: NO_CONTENT } },
    async ({ artist, body }) => blockTime(db, artist.userId, body),
  );

  app.delete(
    '/studio/calendar/blocked/:id',
    { schema: { params: IdParams, response: NO_CONTENT } },
    async ({ artist, params }) => unblockTime(db, artist.userId, params.id),
  );
};
