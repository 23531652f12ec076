import { sql } from 'drizzle-orm';
import type { FastifyInstance } from 'fastify';
import type { Site } from '../../../contract/site.ts';
import { STYLES } from '../../../src/app/domain/catalog/styles.ts';
import { ALL_STYLES } from '../../artists/cards.ts';
import { cachedFor } from '../../base/cached-for.ts';
import { HOUR } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';
import { studios } from '../../database/schema/studios.ts';
import { isPublicStudio } from '../../workplaces/members.ts';

/** Static pages. */
const SITE = ['/', '/artisti', '/per-artisti', '/funzioni', '/scarica', '/privacy', '/termini'];

/** The format allows 50,000 URLs per file. Smaller files are sent sooner. */
const URLS_PER_FILE = 10_000;

/**
 * Serves robots.txt and the sitemaps. Search engines find few pages through links, because lists load on scroll. A
 * sitemap only covers URLs below its own folder, so the files are at the site's root.
 */
export function serveSitemap(
  app: FastifyInstance,
  db: Database,
  { webOrigin: origin, preregistration }: Site,
): void {
  const site = preregistration ? [...SITE, '/demo'] : SITE;
  const pages = cachedFor(HOUR, async () => [...site, ...(await listedPages(db))]);
  const list = (kind: string, entry: string, paths: readonly string[]) =>
    `<?xml version="1.0" encoding="UTF-8"?>
<${kind} xmlns="http://www.sitemaps.org/schemas/sitemap/0.9">
${paths.map((path) => `<${entry}><loc>${origin}${path}</loc></${entry}>`).join('\n')}
</${kind}>`;

  app.get('/robots.txt', (_request, reply) =>
    reply.type('text/plain').send(`User-agent: *\nAllow: /\nSitemap: ${origin}/sitemap.xml\n`),
  );
  app.get('/sitemap.xml', async (_request, reply) => {
    const files = Math.ceil((await pages('')).length / URLS_PER_FILE);
    const paths = Array.from({ length: files }, (_, index) => `/sitemap-${index + 1}.xml`);
    return reply.type('application/xml').send(list('sitemapindex', 'sitemap', paths));
  });
  app.get<{ Params: { file: number } }>('/sitemap-:file(^\\d+).xml', async ({ params: { file } }, reply) => {
    const paths = (await pages('')).slice((file - 1) * URLS_PER_FILE, file * URLS_PER_FILE);
    if (!paths.length) throw new HttpError('NOT_FOUND');
    return reply.type('application/xml').send(list('urlset', 'url', paths));
  });
}

async function listedPages(db: Database): Promise<string[]> {
  const styles = STYLES.map(({ slug }) => slug);
  const { rows } = await db.execute<{ path: string }>(sql`
    SELECT '/stile/' || style AS path FROM unnest(${sql.param(styles)}::text[]) AS style
      WHERE EXISTS (SELECT FROM ${artists} WHERE ${artists.published} AND ${ALL_STYLES} @> ARRAY[style])
    UNION ALL SELECT DISTINCT '/citta/' || ${artists.citySlug} FROM ${artists}
      WHERE ${artists.published} AND ${artists.citySlug} IS NOT NULL
    UNION ALL SELECT '/artisti/' || ${artists.slug} FROM ${artists} WHERE ${artists.published}
    UNION ALL SELECT '/studi/' || ${studios.slug} FROM ${studios} WHERE ${isPublicStudio}
    ORDER BY path`);
  return rows.map(({ path }) => path);
}
