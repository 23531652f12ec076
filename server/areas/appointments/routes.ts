import { AppointmentList, IcsQuery, RescheduleRequestBody } from '../../../contract/projects.ts';
import { IdParams, ProjectTokensQuery } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { localeOf } from '../../base/languages.ts';
import { NO_CONTENT, type RoutePlugin } from '../../base/services.ts';
import { CALENDAR_TYPE } from '../../outbox/calendar-file.ts';
import { askToMove } from '../../submissions/appointments/appointments.ts';
import { viewerOf } from '../projects/mine.ts';
import { appointmentFile, listAppointments, refuseForeignOrPast } from './own-appointments.ts';

/** A client's own appointments. */
export const appointmentRoutes: RoutePlugin = async (app, { db }) => {
  app.get(
    '/me/appointments',
    {
      onRequest: allow.anyone,
      schema: { querystring: ProjectTokensQuery, response: { 200: AppointmentList } },
    },
    async (request) => listAppointments(db, viewerOf(request)),
  );

  // The key is enough, because calendars and phones fetch this file without a valid session.
  app.get(
    '/me/appointments/:id/ics',
    {
      onRequest: async (request) => {
        if (!(request.query as IcsQuery).t) await allow.anyone(request);
      },
      schema: { params: IdParams, querystring: IcsQuery },
    },
    async (request, reply) => {
      const { params, query, caller } = request;
      const locale = caller?.locale ?? localeOf(request);
      const file = await appointmentFile(db, params.id, { key: query.t, caller, locale });
      return reply
        .type(CALENDAR_TYPE)
        .header('content-disposition', 'attachment; filename="vellora.ics"')
        .send(file);
    },
  );

  app.post(
    '/me/appointments/:id/reschedule-request',
    {
      onRequest: allow.user,
      schema: { params: IdParams, body: RescheduleRequestBody, response: NO_CONTENT },
    },
    async ({ params, body, user }) => {
      await refuseForeignOrPast(db, params.id, user);
      await askToMove(db, params.id, body.text);
    },
  );
};
