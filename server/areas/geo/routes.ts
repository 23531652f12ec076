import { LocatedCity, LocateQuery } from '../../../contract/discovery.ts';
import { citiesAround } from '../../base/distances.ts';
import type { RoutePlugin } from '../../base/services.ts';

/** Maximum distance between a position and its city. */
const NEAR_KM = 60;

/** Finds the city for a position. Positions are neither stored nor logged. */
export const placeRoutes: RoutePlugin = async (app) => {
  app.get(
    '/geo/locate',
    { schema: { querystring: LocateQuery, response: { 200: LocatedCity } } },
    async ({ query }) => ({ city: citiesAround(query, NEAR_KM)[0]?.city.name ?? null }),
  );
};
