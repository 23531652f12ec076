import { and, desc, eq } from 'drizzle-orm';
import { StyleExamples } from '../../../contract/directory.ts';
import { SlugParams } from '../../../contract/shared.ts';
import { currentStyleSlug } from '../../../src/app/domain/catalog/styles.ts';
import type { RoutePlugin } from '../../base/services.ts';
import { artists, portfolioItems } from '../../database/schema/artists.ts';
import { publicImageUrl } from '../../media/images.ts';

const MAX_EXAMPLES = 12;

/** Example photos of a style. The catalogue itself is part of the app. */
export const catalogRoutes: RoutePlugin = async (app, { db }) => {
  app.get(
    '/catalog/styles/:slug/examples',
    { schema: { params: SlugParams, response: { 200: StyleExamples } } },
    async ({ params }) => {
      const style = currentStyleSlug(params.slug);
      if (!style) return { items: [] };
      const rows = await db
        .select({
          imageUrl: portfolioItems.imageUrl,
          artist: { slug: artists.slug, displayName: artists.displayName },
        })
        .from(portfolioItems)
        .innerJoin(artists, eq(artists.id, portfolioItems.artistId))
        .where(and(eq(portfolioItems.styleSlug, style), artists.published))
        .orderBy(desc(portfolioItems.createdAt), portfolioItems.id)
        .limit(MAX_EXAMPLES);
      return { items: rows.map((row) => ({ ...row, imageUrl: publicImageUrl(row.imageUrl) })) };
    },
  );
};
