import { eq } from 'drizzle-orm';
import { FlashStatusBody } from '../../contract/artist-work.ts';
import { Flash } from '../../contract/discovery.ts';
import { BooksPatch, BooksSettings } from '../../contract/settings.ts';
import { IdParams } from '../../contract/shared.ts';
import { allow } from '../auth/access.ts';
import { readDesigns } from '../boards/flash.ts';
import { flashDesigns } from '../database/schema/artists.ts';
import type { Family } from '../services.ts';
import { moveDesign } from './moving-designs.ts';
import { changeBooks, readBooks } from './own-books.ts';

/** What artists decide about their own books and designs. */
export const artistRoutes: Family = async (app, { db }) => {
  app.addHook('onRequest', allow.artist);

  app.post(
    '/studio/books',
    { schema: { body: BooksPatch, response: { 200: BooksSettings } } },
    async ({ artist, body }) => {
      await changeBooks(db, artist, body);
      return readBooks(db, artist.id);
    },
  );

  app.post(
    '/studio/work/flash/:id/status',
    { schema: { params: IdParams, body: FlashStatusBody, response: { 200: Flash } } },
    async ({ artist, params, body }) => {
      await moveDesign(db, artist.id, params.id, body.status);
      const [design] = await readDesigns(db, eq(flashDesigns.id, params.id));
      return design;
    },
  );
};
