import { Type } from 'typebox';
import {
  NewStationBody,
  Station,
  StationParams,
  StationPatch,
  StationsQuery,
} from '../../../../contract/studio-team.ts';
import { StudioParams } from '../../../../contract/studios.ts';
import { allow } from '../../../auth/access.ts';
import { NO_CONTENT, type RoutePlugin } from '../../../base/services.ts';
import { addStation, changeStation, readStations, removeStation } from './stations.ts';

/** The stations of a studio. Members who plan guest stays can read them too. */
export const stationRoutes: RoutePlugin = async (app, { db }) => {
  app.get(
    '/studios/:studioId/stations',
    {
      onRequest: allow.member('stations', 'guests'),
      schema: {
        params: StudioParams,
        querystring: StationsQuery,
        response: { 200: Type.Array(Station) },
      },
    },
    async ({ member, query }) => readStations(db, member.studioId, query.giorno),
  );

  app.post(
    '/studios/:studioId/stations',
    {
      onRequest: allow.member('stations'),
      schema: { params: StudioParams, body: NewStationBody, response: NO_CONTENT },
    },
    async ({ member, body }) => addStation(db, member.studioId, body.name),
  );

  app.patch(
    '/studios/:studioId/stations/:stationId',
    {
      onRequest: allow.member('stations'),
      schema: { params: StationParams, body: StationPatch, response: { 200: Station } },
    },
    async ({ member, params, body }) => {
      const { stationId } = params;
      await changeStation(db, member.studioId, stationId, body);
      const [station] = (await readStations(db, member.studioId)).filter(({ id }) => id === stationId);
      return station;
    },
  );

  app.delete(
    '/studios/:studioId/stations/:stationId',
    {
      onRequest: allow.member('stations'),
      schema: { params: StationParams, response: NO_CONTENT },
    },
    async ({ member, params }) => removeStation(db, member.studioId, params.stationId),
  );
};
