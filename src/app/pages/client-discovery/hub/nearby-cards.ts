import type { DirectoryArtist } from '../../../../../contract/directory.ts';
import { formatAvailabilityHint } from '../../../domain/artists/availability.ts';
import { styleDisplayName } from '../../../domain/catalog/style-names.ts';
import { joinParts } from '../../../domain/short-texts.ts';

/** An artist who works near the client. */
export interface NearbyCard {
  readonly slug: string;
  readonly name: string;
  readonly line1: string;
  readonly line2: string;
  readonly photoUrl: string | null;
  /** Style names, which determine the placeholder drawing if there is no photo. */
  readonly styles: readonly string[];
}

const NEARBY_LIMIT = 5;

/** Leaves out artist pages that nobody has claimed yet. */
export function nearbyCards(artists: readonly DirectoryArtist[]): NearbyCard[] {
  return artists
    .filter(({ claimed }) => claimed)
    .slice(0, NEARBY_LIMIT)
    .map(({ slug, displayName, styles, city, next, photoUrl }) => ({
      slug,
      photoUrl,
      name: displayName,
      line1: joinParts(styles.slice(0, 1).map(styleDisplayName)[0], city),
      line2: formatAvailabilityHint(next),
      styles: styles.map(({ name }) => name),
    }));
}
