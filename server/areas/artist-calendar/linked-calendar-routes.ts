import type { FastifyRequest } from 'fastify';
import {
  CalendarFeedParams,
  CalendarLink,
  CalendarLinkPatch,
  GoogleAnswerBody,
} from '../../../contract/calendar.ts';
import { UrlAnswer } from '../../../contract/shared.ts';
import { allow, inTab } from '../../auth/access.ts';
import type { ArtistRef } from '../../auth/person.ts';
import { describeError, HttpError } from '../../base/errors.ts';
import { NO_CONTENT, NOT_IDEMPOTENT, type RoutePlugin } from '../../base/services.ts';
import { CALENDAR_TYPE } from '../../outbox/calendar-file.ts';
import { NATIVE_CALLBACK } from '../sign-in/return-to.ts';
import { LinkedCalendars, startedInNativeApp } from './linked-calendar.ts';

/** The signed-in artist's external calendars. */
export const linkedCalendarRoutes: RoutePlugin = async (app, { db, settings }) => {
  const calendars = new LinkedCalendars(db, settings);
  const onRequest = allow.artist;
  const response = { 200: CalendarLink };

  app.get('/studio/calendar/link', { onRequest, schema: { response } }, async ({ artist }) =>
    calendars.read(artist.id),
  );

  app.post(
    '/studio/calendar/link/google',
    { config: NOT_IDEMPOTENT, onRequest, schema: { response: { 200: UrlAnswer } } },
    async ({ artist, headers }) => {
      // Only the mobile app sends its session in a header.
      const url = await calendars.begin(artist.id, headers.authorization !== undefined);
      if (!url) throw new HttpError('UNAVAILABLE');
      return { url };
    },
  );

  /**
   * Completes the link. Only logs a failure, because the artist sees in the settings whether the calendar is
   * linked.
   */
  async function finish({ log }: FastifyRequest, artist: ArtistRef, answer: string): Promise<void> {
    try {
      await calendars.finish(answer, artist.id);
    } catch (error) {
      log.warn({ error: describeError(error) }, 'A calendar could not be linked');
    }
  }

  app.get('/studio/calendar/link/google/callback', async (request, reply) => {
    const { search } = new URL(request.url, settings.webOrigin);
    // The phone's browser has no session, so pass the response on to the app.
    if (startedInNativeApp(search)) return reply.redirect(NATIVE_CALLBACK + search);
    await inTab(request, reply).catch(() => undefined);
    const artist = request.caller?.artist;
    if (artist) await finish(request, artist, search);
    return reply.redirect(`${settings.webOrigin}/artista/impostazioni/disponibilita`);
  });

  app.post(
    '/studio/calendar/link/google/answer',
    { config: NOT_IDEMPOTENT, onRequest, schema: { body: GoogleAnswerBody, response } },
    async (request) => {
      await finish(request, request.artist, request.body.answer);
      return calendars.read(request.artist.id);
    },
  );

  app.patch(
    '/studio/calendar/link',
    { config: NOT_IDEMPOTENT, onRequest, schema: { body: CalendarLinkPatch, response } },
    async ({ artist, body }) => {
      await calendars.change(artist, body);
      return calendars.read(artist.id);
    },
  );

  app.delete(
    '/studio/calendar/link',
    { config: NOT_IDEMPOTENT, onRequest, schema: { response } },
    async ({ artist }) => {
      await calendars.unlink(artist);
      return calendars.read(artist.id);
    },
  );

  app.post(
    '/studio/calendar/sync',
    { config: NOT_IDEMPOTENT, onRequest, schema: { response: NO_CONTENT } },
    async ({ artist }) => calendars.sync(artist.id),
  );

  app.post(
    '/studio/calendar/feed/rotate',
    { config: NOT_IDEMPOTENT, onRequest, schema: { response } },
    async ({ artist }) => {
      await calendars.renewFeed(artist.id);
      return calendars.read(artist.id);
    },
  );

  app.get('/calendars/:key.ics', { schema: { params: CalendarFeedParams } }, async ({ params }, reply) => {
    const file = await calendars.feed(params.key);
    if (!file) throw new HttpError('NOT_FOUND');
    return reply.type(CALENDAR_TYPE).send(file);
  });
};
