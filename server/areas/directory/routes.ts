import {
  ClaimBody,
  DirectoryCitiesQuery,
  DirectoryCityList,
  DirectoryQuery,
  DirectoryResult,
  PublicArtistProfile,
  PublicStudio,
  WaitlistBody,
} from '../../../contract/directory.ts';
import { SlugParams } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { queueSearch } from '../../base/fair-queue.ts';
import { localeOf } from '../../base/languages.ts';
import { NO_CONTENT, type RoutePlugin } from '../../base/services.ts';
import { sameForAll } from '../../base/shared-response.ts';
import { artistPage } from './artist-page.ts';
import { citiesWithArtists } from './cities.ts';
import { searchDirectory } from './search.ts';
import { studioPage } from './studio-page.ts';
import { claimPage, joinWaitingList } from './waiting.ts';

/** Public pages of artists and studios, with waiting lists and page claims. */
export const directoryRoutes: RoutePlugin = async (app, { db, rateLimit }) => {
  app.get(
    '/artists',
    { onRequest: sameForAll, schema: { querystring: DirectoryQuery, response: { 200: DirectoryResult } } },
    async ({ query }) => queueSearch(() => searchDirectory(db, query)),
  );

  app.get(
    '/artists/cities',
    {
      onRequest: sameForAll,
      schema: { querystring: DirectoryCitiesQuery, response: { 200: DirectoryCityList } },
    },
    async ({ query }) => ({ items: await citiesWithArtists(db, query) }),
  );

  app.get(
    '/artists/:slug',
    { onRequest: sameForAll, schema: { params: SlugParams, response: { 200: PublicArtistProfile } } },
    async ({ params }) => artistPage(db, params.slug),
  );

  app.get(
    '/studios/p/:slug',
    { onRequest: sameForAll, schema: { params: SlugParams, response: { 200: PublicStudio } } },
    async ({ params }) => studioPage(db, params.slug),
  );

  app.post(
    '/artists/:slug/claim',
    {
      onRequest: allow.anyone,
      schema: { params: SlugParams, body: ClaimBody, response: NO_CONTENT },
    },
    async (request) => {
      const { params, body, caller } = request;
      await rateLimit('visitorWrite', request, body.email);
      await claimPage(db, params.slug, body, { caller, locale: localeOf(request) });
    },
  );

  app.post(
    '/waitlist/:slug',
    {
      onRequest: allow.anyone,
      schema: { params: SlugParams, body: WaitlistBody, response: NO_CONTENT },
    },
    async (request) => {
      const { params, body, caller } = request;
      await rateLimit('visitorWrite', request, body.email);
      await joinWaitingList(db, params.slug, body, { caller, locale: localeOf(request) });
    },
  );
};
