import type { BooksStatus } from '../../../../contract/shared.ts';
import { styleLabel } from '../brief/stored-names.ts';
import { formatDateRange } from '../dates/date-ranges.ts';
import { DEFAULT_TIME_ZONE } from '../dates/day-keys.ts';
import { upperCase } from '../intl-formats.ts';
import { joinNames, joinParts } from '../short-texts.ts';
import { translate } from '../translate.ts';
import type { BooksSummary } from './artist-rows.ts';
import { type AvailabilityHint, formatAvailabilityHint } from './availability.ts';

/** How a public page will look in a list. Shown to those who edit the page. */
export interface ProfilePreview {
  readonly name: string;
  readonly coverUrl: string | null;
  readonly lines: readonly string[];
  readonly books?: BooksSummary;
}

type StyleEntry = string | { readonly name: string; readonly slug?: string | null };

export interface PreviewedArtist {
  readonly displayName: string;
  readonly coverUrl: string | null;
  readonly stylesMain?: readonly StyleEntry[] | null;
  readonly stylesSecondary?: readonly StyleEntry[] | null;
  readonly city?: string | null;
  readonly studioName?: string | null;
  readonly books: { readonly status: BooksStatus };
  readonly next?: AvailabilityHint | null;
}

export function artistPreviewProfile(artist: PreviewedArtist, zone = DEFAULT_TIME_ZONE): ProfilePreview {
  const styles = [...(artist.stylesMain ?? []), ...(artist.stylesSecondary ?? [])];
  return {
    name: artist.displayName,
    coverUrl: artist.coverUrl,
    lines: [joinNames(styles.map(styleLabel)), joinParts(artist.city, artist.studioName)].filter(Boolean),
    books: { status: artist.books.status, next: nextAvailabilityUpper(artist.next, zone) },
  };
}

export function nextAvailabilityUpper(
  hint: AvailabilityHint | null | undefined,
  zone = DEFAULT_TIME_ZONE,
): string {
  if (hint?.kind !== 'GUEST_SPOT') return upperCase(formatAvailabilityHint(hint, zone));
  const { city, startsAt, endsAt } = hint;
  const place = city ? translate('GUEST A {city}', { city }) : 'GUEST';
  return upperCase(joinParts(place, startsAt ? formatDateRange(startsAt, endsAt, zone) : ''));
}

export interface PreviewedStudio {
  readonly name: string;
  readonly coverUrl: string | null;
  readonly address: string | null;
  readonly city: string | null;
  readonly counts: { readonly artists: number };
}

export function studioPreviewProfile(studio: PreviewedStudio): ProfilePreview {
  return {
    name: studio.name,
    coverUrl: studio.coverUrl,
    lines: [studioPlaceLine(studio.address, studio.city, studio.counts.artists)],
  };
}

/** Omits the city if the address already contains it. */
export function studioPlaceLine(address: string | null, city: string | null, artists: number): string {
  const told = address?.split(',').some((part) => sameName(part, city ?? ''));
  const place = [address, told ? null : city].filter((part) => part?.trim()).join(', ');
  return joinParts(place, artistCount(artists));
}

function sameName(one: string, other: string): boolean {
  return one.trim().toLocaleLowerCase('it') === other.trim().toLocaleLowerCase('it');
}

function artistCount(artists: number): string {
  if (artists <= 0) return '';
  return artists === 1 ? translate('1 artista') : translate('{n} artisti', { n: artists });
}
