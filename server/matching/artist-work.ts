import { sql } from 'drizzle-orm';
import type { Database } from '../database/connect.ts';
import { isAnyOf } from '../database/is-any-of.ts';
import { artists, artistSettings, portfolioItems } from '../database/schema/artists.ts';
import type { ArtistWork } from './score.ts';

const ofPortfolio = (what: ReturnType<typeof sql>) =>
  sql`(SELECT ${what} FROM ${portfolioItems} WHERE ${portfolioItems.artistId} = ${artists.id})`;

/** Loads what scoring needs to know about these artists, keyed by artist id. */
export async function readArtistWork(db: Database, ids: readonly string[]): Promise<Map<string, ArtistWork>> {
  if (!ids.length) return new Map();
  const shown = sql`json_build_object(
    'styles', coalesce(json_agg(${portfolioItems.styleSlug}) FILTER (WHERE ${portfolioItems.styleSlug} IS NOT NULL), '[]'),
    'zones', coalesce(json_agg(${portfolioItems.zoneSlug}) FILTER (WHERE ${portfolioItems.zoneSlug} IS NOT NULL), '[]'),
    'healed', coalesce(bool_or(${portfolioItems.healed}), false))`;
  const rows = await db
    .select({
      id: artists.id,
      styleSlugs: artists.styleSlugs,
      secondaryStyleSlugs: artists.secondaryStyleSlugs,
      priceMinCents: artistSettings.priceMinCents,
      minProjectCents: artistSettings.minProjectCents,
      minSizeCm: artistSettings.minSizeCm,
      maxSizeCm: artistSettings.maxSizeCm,
      acceptsCustom: artistSettings.acceptsCustom,
      acceptsCoverUp: artistSettings.acceptsCoverUp,
      lookingFor: artistSettings.lookingFor,
      notAccepting: artistSettings.notAccepting,
      shown: sql<{ styles: string[]; zones: string[]; healed: boolean }>`${ofPortfolio(shown)}`,
    })
    .from(artists)
    .innerJoin(artistSettings, sql`${artistSettings.artistId} = ${artists.id}`)
    .where(isAnyOf(artists.id, ids));
  return new Map(
    rows.map(({ shown, ...work }) => [
      work.id,
      { ...work, shownStyles: shown.styles, shownZones: shown.zones, hasHealedPhotos: shown.healed },
    ]),
  );
}
