import { Type } from 'typebox';
import {
  ScheduleBody,
  ScheduleCheck,
  UnavailableBody,
  UnavailablePatch,
  UnavailablePeriod,
  WorkingHoursRule,
} from '../../../contract/calendar.ts';
import { IdParams } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { NO_CONTENT, NOT_IDEMPOTENT, type RoutePlugin } from '../../base/services.ts';
import {
  addDaysOff,
  changeDaysOff,
  checkWeek,
  readWeek,
  removeDaysOff,
  saveWeek,
} from '../../calendar/working-week.ts';

/** The signed-in artist's working hours and days off. */
export const workingWeekRoutes: RoutePlugin = async (app, { db }) => {
  app.addHook('onRequest', allow.artist);

  app.put(
    '/studio/calendar/schedule',
    { schema: { body: ScheduleBody, response: { 200: Type.Array(WorkingHoursRule) } } },
    async ({ artist, body }) => {
      await saveWeek(db, artist.userId, body);
      return readWeek(db, artist.userId);
    },
  );

  app.post(
    '/studio/calendar/schedule/check-week',
    { config: NOT_IDEMPOTENT, schema: { body: ScheduleBody, response: { 200: ScheduleCheck } } },
    async ({ artist, body }) => checkWeek(db, artist, body),
  );

  app.post(
    '/studio/unavailable',
    { schema: { body: UnavailableBody, response: { 200: UnavailablePeriod } } },
    async ({ artist, body }) => addDaysOff(db, artist.userId, body),
  );

  app.patch(
    '/studio/unavailable/:id',
    {
      schema: { params: IdParams, body: UnavailablePatch, response: { 200: UnavailablePeriod } },
    },
    async ({ artist, params, body }) => changeDaysOff(db, artist.userId, params.id, body),
  );

  app.delete(
    '/studio/unavailable/:id',
    { schema: { params: IdParams, response: NO_CONTENT } },
    async ({ artist, params }) => removeDaysOff(db, artist.userId, params.id),
  );
};
