import { Type } from 'typebox';
import { HoursRule } from '../../../../contract/shared.ts';
import {
  OpeningHoursBody,
  OutsideHours,
  Studio,
  StudioParams,
  StudioPhoto,
  StudioPhotoBody,
  StudioPhotoParams,
  StudioProfilePatch,
} from '../../../../contract/studios.ts';
import { allow } from '../../../auth/access.ts';
import { NO_CONTENT, type RoutePlugin } from '../../../base/services.ts';
import { countOutsideHours, readOpeningHours, saveOpeningHours } from './opening-hours.ts';
import { hangPhoto, readPhotos, takePhotoDown } from './photos.ts';
import { changeProfile } from './profile.ts';
import { studioRecord } from './record.ts';

const HOURS = { params: StudioParams, response: { 200: Type.Array(HoursRule) } };

/** The studio's public profile, photos and opening hours. */
export const studioProfileRoutes: RoutePlugin = async (app, { db }) => {
  const onRequest = allow.member('profile');

  app.patch(
    '/studios/:studioId',
    {
      onRequest,
      schema: { params: StudioParams, body: StudioProfilePatch, response: { 200: Studio } },
    },
    async ({ member, body }) => {
      await changeProfile(db, member.studioId, body);
      return studioRecord(db, member);
    },
  );

  app.get(
    '/studios/:studioId/photos',
    { onRequest, schema: { params: StudioParams, response: { 200: Type.Array(StudioPhoto) } } },
    async ({ member }) => readPhotos(db, member.studioId),
  );

  app.post(
    '/studios/:studioId/photos',
    {
      onRequest,
      schema: { params: StudioParams, body: StudioPhotoBody, response: { 200: StudioPhoto } },
    },
    async ({ member, body }) => hangPhoto(db, member.studioId, body.url),
  );

  app.delete(
    '/studios/:studioId/photos/:photoId',
    { onRequest, schema: { params: StudioPhotoParams, response: NO_CONTENT } },
    async ({ member, params }) => takePhotoDown(db, member.studioId, params.photoId),
  );

  app.get('/studios/:studioId/hours', { onRequest: allow.member(), schema: HOURS }, async ({ member }) =>
    readOpeningHours(db, member.studioId),
  );

  app.get(
    '/studios/:studioId/hours/outside',
    { onRequest, schema: { params: StudioParams, response: { 200: OutsideHours } } },
    async ({ member }) => ({ count: await countOutsideHours(db, member.studioId) }),
  );

  app.put(
    '/studios/:studioId/hours',
    { onRequest, schema: { ...HOURS, body: OpeningHoursBody } },
    async ({ member, body }) => {
      await saveOpeningHours(db, member.studioId, body);
      return readOpeningHours(db, member.studioId);
    },
  );
};
