import type { FastifyRequest } from 'fastify';
import {
  ArtistAccountPatch,
  ArtistNotificationPatch,
  ArtistSettings,
  BookingSettingsPatch,
  PaymentConnection,
  PaymentSettingsPatch,
  RequestSettingsPatch,
  WorkWindowBody,
  WorkWindowPatch,
} from '../../../contract/settings.ts';
import { IdParams } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { HttpError } from '../../base/errors.ts';
import { NO_CONTENT, type RoutePlugin } from '../../base/services.ts';
import {
  readSettings,
  saveAccountSettings,
  saveBookingSettings,
  saveNotificationSettings,
  savePaymentSettings,
  saveRequestSettings,
} from './settings.ts';
import { addWindow, changeWindow, removeWindow } from './work-windows.ts';

/** The signed-in artist's settings. Every change returns all of them. */
export const artistSettingsRoutes: RoutePlugin = async (app, { db }) => {
  app.addHook('onRequest', allow.artist);
  const response = { 200: ArtistSettings };
  const saved = async ({ artist, user }: Pick<FastifyRequest, 'artist' | 'user'>, change: Promise<void>) => {
    await change;
    return readSettings(db, artist, user);
  };

  app.get('/studio/settings', { schema: { response } }, async ({ artist, user }) =>
    readSettings(db, artist, user),
  );

  app.put('/studio/settings/booking', { schema: { body: BookingSettingsPatch, response } }, async (request) =>
    saved(request, saveBookingSettings(db, request.artist, request.body)),
  );

  app.put(
    '/studio/settings/payments',
    { schema: { body: PaymentSettingsPatch, response } },
    async (request) => saved(request, savePaymentSettings(db, request.artist, request.body)),
  );

  app.put(
    '/studio/settings/requests',
    { schema: { body: RequestSettingsPatch, response } },
    async (request) => saved(request, saveRequestSettings(db, request.artist, request.body)),
  );

  app.put(
    '/studio/settings/notifications',
    { schema: { body: ArtistNotificationPatch, response } },
    async (request) => saved(request, saveNotificationSettings(db, request.artist, request.body)),
  );

  app.put('/studio/settings/account', { schema: { body: ArtistAccountPatch, response } }, async (request) =>
    saved(request, saveAccountSettings(db, request.artist, request.body)),
  );

  app.post('/studio/settings/windows', { schema: { body: WorkWindowBody, response } }, async (request) =>
    saved(request, addWindow(db, request.artist, request.body)),
  );

  app.patch(
    '/studio/settings/windows/:id',
    { schema: { params: IdParams, body: WorkWindowPatch, response } },
    async (request) => saved(request, changeWindow(db, request.artist, request.params.id, request.body)),
  );

  app.delete('/studio/settings/windows/:id', { schema: { params: IdParams, response } }, async (request) =>
    saved(request, removeWindow(db, request.artist, request.params.id)),
  );

  app.post(
    '/studio/payments/paypal/connect',
    { schema: { response: { 200: PaymentConnection } } },
    async () => {
      throw new HttpError('UNAVAILABLE');
    },
  );

  app.delete('/studio/payments/paypal', { schema: { response: NO_CONTENT } }, async () => undefined);
};
