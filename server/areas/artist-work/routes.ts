import { and, eq } from 'drizzle-orm';
import { Type } from 'typebox';
import {
  ArtistProfile,
  ArtistProfilePatch,
  FlashStatusBody,
  NewFlashBody,
  NewPortfolioItemBody,
  PortfolioItem,
  PortfolioPatch,
  WaitlistEntry,
  WantedBody,
  WantedPatch,
  WorkList,
  WorkQuery,
} from '../../../contract/artist-work.ts';
import { Flash, WantedPost } from '../../../contract/discovery.ts';
import { BooksPatch, BooksSettings } from '../../../contract/settings.ts';
import { IdParams } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { NO_CONTENT, type RoutePlugin } from '../../base/services.ts';
import { waitlistEntries } from '../../database/schema/artists.ts';
import { changeBooks, readBooks } from './own-books.ts';
import { hangDesign, moveDesign, readWall } from './own-designs.ts';
import { changePost, publishPost, readOwnPosts, removePost } from './own-posts.ts';
import { changeProfile, readProfile } from './own-profile.ts';
import { addPhoto, describePhoto, readPortfolio, removePhoto } from './portfolio.ts';

/** The signed-in artist's profile, books, portfolio, designs, wanted posts and waiting list. */
export const artistRoutes: RoutePlugin = async (app, { db, settings }) => {
  app.addHook('onRequest', allow.artist);

  app.get('/studio/profile', { schema: { response: { 200: ArtistProfile } } }, async ({ user, artist }) =>
    readProfile(db, artist.id, { studios: user.studios, webOrigin: settings.webOrigin }),
  );

  app.patch(
    '/studio/profile',
    { schema: { body: ArtistProfilePatch, response: { 200: ArtistProfile } } },
    async ({ user, artist, body }) => {
      await changeProfile(db, artist, body);
      return readProfile(db, artist.id, { studios: user.studios, webOrigin: settings.webOrigin });
    },
  );

  app.post(
    '/studio/books',
    { schema: { body: BooksPatch, response: { 200: BooksSettings } } },
    async ({ artist, body }) => {
      await changeBooks(db, artist, body);
      return readBooks(db, artist.id);
    },
  );

  app.get(
    '/studio/work',
    { schema: { querystring: WorkQuery, response: { 200: WorkList } } },
    async ({ artist, query }) => {
      const { designs, archived } = await readWall(db, artist.id, { archivedToo: query.archived === '1' });
      const portfolio = await readPortfolio(db, artist.id);
      return { portfolio, flash: designs, counts: { ARCHIVED: archived } };
    },
  );

  app.post(
    '/studio/work/portfolio',
    { schema: { body: NewPortfolioItemBody, response: { 200: PortfolioItem } } },
    async ({ artist, body }) => addPhoto(db, artist.id, body),
  );

  app.patch(
    '/studio/work/portfolio/:id',
    {
      schema: { params: IdParams, body: PortfolioPatch, response: { 200: PortfolioItem } },
    },
    async ({ artist, params, body }) => describePhoto(db, artist.id, params.id, body),
  );

  app.delete(
    '/studio/work/portfolio/:id',
    { schema: { params: IdParams, response: NO_CONTENT } },
    async ({ artist, params }) => removePhoto(db, artist.id, params.id),
  );

  app.post(
    '/studio/work/flash',
    { schema: { body: NewFlashBody, response: { 200: Flash } } },
    async ({ artist, body }) => hangDesign(db, artist.id, body),
  );

  app.post(
    '/studio/work/flash/:id/status',
    { schema: { params: IdParams, body: FlashStatusBody, response: { 200: Flash } } },
    async ({ artist, params, body }) => moveDesign(db, artist.id, params.id, body),
  );

  app.get('/studio/wanted', { schema: { response: { 200: Type.Array(WantedPost) } } }, async ({ artist }) =>
    readOwnPosts(db, artist.id),
  );

  app.post(
    '/studio/wanted',
    { schema: { body: WantedBody, response: { 200: WantedPost } } },
    async ({ artist, body }) => publishPost(db, artist.id, body),
  );

  app.patch(
    '/studio/wanted/:id',
    { schema: { params: IdParams, body: WantedPatch, response: { 200: WantedPost } } },
    async ({ artist, params, body }) => changePost(db, artist.id, params.id, body),
  );

  app.delete(
    '/studio/wanted/:id',
    { schema: { params: IdParams, response: NO_CONTENT } },
    async ({ artist, params }) => removePost(db, artist.id, params.id),
  );

  app.get(
    '/studio/waitlist',
    { schema: { response: { 200: Type.Array(WaitlistEntry) } } },
    async ({ artist }) =>
      db
        .select()
        .from(waitlistEntries)
        .where(eq(waitlistEntries.artistId, artist.id))
        .orderBy(waitlistEntries.createdAt, waitlistEntries.id),
  );

  app.delete(
    '/studio/waitlist/:id',
    { schema: { params: IdParams, response: NO_CONTENT } },
    async ({ artist, params }) => {
      const own = and(eq(waitlistEntries.id, params.id), eq(waitlistEntries.artistId, artist.id));
      await db.delete(waitlistEntries).where(own);
    },
  );
};
