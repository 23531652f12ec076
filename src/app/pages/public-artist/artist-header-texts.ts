/** Texts and rules for the header of an artist's page. */
import type { ClaimedArtist } from '../../../../contract/directory.ts';
import type { AlertRule } from '../../../../contract/discovery.ts';
import type { BooksStatus } from '../../../../contract/shared.ts';
import { DOT_SEPARATOR, joinParts, joinWithCommas } from '../../domain/short-texts.ts';
import { translate } from '../../domain/translate.ts';

export interface ArtistPlace {
  readonly text: string;
  readonly sep: string;
  /** Null if the studio has no public page. */
  readonly studio: ClaimedArtist['studio'];
}

export function artistPlaceLine(
  city: string | null,
  studioName: string | null,
  studio: ClaimedArtist['studio'],
): ArtistPlace {
  const name = studio?.name.trim();
  if (!studio?.slug || !name) return { text: joinParts(city, studioName), sep: '', studio: null };
  const text = city?.trim() ?? '';
  const place = joinWithCommas(name, studio.city ?? null);
  return { text, sep: text && DOT_SEPARATOR, studio: { name: place, slug: studio.slug } };
}

export function artistCtaLabel(hasBrief: boolean, name: string): string {
  return hasBrief ? translate('Invia questo progetto') : translate('Manda un progetto a {name}', { name });
}

export function offersBooksAlert(status: BooksStatus, isArtist: boolean): boolean {
  return status !== 'OPEN' && !isArtist;
}

export function activeBooksAlert(rules: readonly AlertRule[] | null, slug: string): AlertRule | null {
  return (
    rules?.find(({ kind, active, artist }) => kind === 'ARTIST_BOOKS' && active && artist?.slug === slug) ??
    null
  );
}
