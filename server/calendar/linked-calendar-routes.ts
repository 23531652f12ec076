import { CalendarFeedParams, CalendarLink, CalendarLinkPatch } from '../../contract/calendar.ts';
import { UrlAnswer } from '../../contract/shared.ts';
import { allow } from '../auth/access.ts';
import { describeError, Refusal } from '../errors.ts';
import { NOTHING, type Family } from '../services.ts';
import { CALENDAR_TYPE } from './calendar-file.ts';
import { LinkedCalendars } from './linked-calendar.ts';

/** The signed-in artist's calendars outside. */
export const linkedCalendarRoutes: Family = async (app, { db, settings }) => {
  const calendars = new LinkedCalendars(db, settings);
  const onRequest = allow.artist;
  const response = { 200: CalendarLink };

  app.get('/studio/calendar/link', { onRequest, schema: { response } }, async ({ artist }) =>
    calendars.read(artist.id),
  );

  app.post(
    '/studio/calendar/link/google',
    { onRequest, schema: { response: { 200: UrlAnswer } } },
    async ({ artist }) => {
      const url = await calendars.begin(artist.id);
      if (!url) throw new Refusal('UNAVAILABLE');
      return { url };
    },
  );

  // The phone's app opens Google in a browser where nobody is signed in, or whose session has run out.
  app.get('/studio/calendar/link/google/callback', async (request, reply) => {
    try {
      await allow.anyone(request).catch(() => undefined);
      await calendars.finish(new URL(request.url, settings.apiOrigin).search, request.caller);
    } catch (error) {
      request.log.warn({ error: describeError(error) }, 'A calendar was not linked');
    }
    return reply.redirect(`${settings.webOrigin}/artista/impostazioni/disponibilita`);
  });

  app.patch(
    '/studio/calendar/link',
    { onRequest, schema: { body: CalendarLinkPatch, response } },
    async ({ artist, body }) => {
      await calendars.change(artist, body);
      return calendars.read(artist.id);
    },
  );

  app.delete('/studio/calendar/link', { onRequest, schema: { response } }, async ({ artist }) => {
    await calendars.unlink(artist);
    return calendars.read(artist.id);
  });

  app.post('/studio/calendar/sync', { onRequest, schema: { response: NOTHING } }, async ({ artist }) =>
    calendars.sync(artist.id),
  );

  app.post('/studio/calendar/feed/rotate', { onRequest, schema: { response } }, async ({ artist }) => {
    await calendars.renewFeed(artist.id);
    return calendars.read(artist.id);
  });

  app.get('/calendars/:key.ics', { schema: { params: CalendarFeedParams } }, async ({ params }, reply) => {
    const file = await calendars.feed(params.key);
    if (!file) throw new Refusal('NOT_FOUND');
    return reply.type(CALENDAR_TYPE).send(file);
  });
};
