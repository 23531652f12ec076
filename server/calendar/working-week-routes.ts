import { Type } from 'typebox';
import {
  ScheduleBody,
  ScheduleCheck,
  UnavailableBody,
  UnavailablePeriod,
  WorkingHoursRule,
} from '../../contract/calendar.ts';
import { IdParams } from '../../contract/shared.ts';
import { allow } from '../auth/access.ts';
import { NOTHING, type Family } from '../services.ts';
import { addDaysOff, checkWeek, readWeek, removeDaysOff, saveWeek } from './working-week.ts';

/** When the signed-in artist works. */
export const workingWeekRoutes: Family = async (app, { db }) => {
  app.addHook('onRequest', allow.artist);

  app.put(
    '/studio/calendar/schedule',
    { schema: { body: ScheduleBody, response: { 200: Type.Array(WorkingHoursRule) } } },
    async ({ artist, body }) => {
      await saveWeek(db, artist.userId, body.rules);
      return readWeek(db, artist.userId);
    },
  );

  app.post(
    '/studio/calendar/schedule/check-week',
    { schema: { body: ScheduleBody, response: { 200: ScheduleCheck } } },
    async ({ artist, body }) => checkWeek(db, artist, body.rules),
  );

  app.post(
    '/studio/unavailable',
    { schema: { body: UnavailableBody, response: { 200: UnavailablePeriod } } },
    async ({ artist, body }) => addDaysOff(db, artist.userId, body),
  );

  app.delete(
    '/studio/unavailable/:id',
    { schema: { params: IdParams, response: NOTHING } },
    async ({ artist, params }) => removeDaysOff(db, artist.userId, params.id),
  );
};
