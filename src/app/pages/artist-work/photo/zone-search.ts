import { zoneLabel } from '../../../domain/brief/stored-names.ts';
import { BODY_ZONES } from '../../../domain/catalog/body-map.ts';
import { foldAccents } from '../../../domain/slug.ts';

interface ZoneHit {
  readonly slug: string;
  readonly label: string;
}

/** Minimum length of a search. A single letter would match too many zones. */
export const SHORTEST_SEARCH = 2;
const MOST_HITS = 8;

/**
 * Finds body zones by their Italian or translated name. Matches at the start of the name come first, then
 * those at the start of a word.
 */
export function zoneSearch(query: string, without: string | null = null): ZoneHit[] {
  const wanted = foldAccents(query).trim();
  if (wanted.length < SHORTEST_SEARCH) return [];
  const ranked = BODY_ZONES.filter(({ slug }) => slug !== without).map((zone) => {
    const label = zoneLabel(zone);
    const names = [foldAccents(label), foldAccents(zone.name)];
    const rank = [
      names.some((name) => name.startsWith(wanted)),
      names.some((name) => name.split(/\s+/).some((word) => word.startsWith(wanted))),
      names.some((name) => name.includes(wanted)),
    ].indexOf(true);
    return { slug: zone.slug, label, rank };
  });
  return ranked
    .filter(({ rank }) => rank >= 0)
    .sort((one, other) => one.rank - other.rank)
    .slice(0, MOST_HITS)
    .map(({ slug, label }) => ({ slug, label }));
}
