import type { DirectoryArtist } from '../../../../contract/directory.ts';
import type { BooksStatus } from '../../../../contract/shared.ts';
import { localizeStyles } from '../catalog/style-names.ts';
import { DEFAULT_TIME_ZONE } from '../dates/day-keys.ts';
import { joinNames, joinParts } from '../short-texts.ts';
import { translate } from '../translate.ts';
import { type AvailabilityHint, availabilityHintTone, formatAvailabilityHint } from './availability.ts';
import { freeSlotsText } from './badges.ts';
import { booksSentence, type BooksState } from './books.ts';

/** An artist in the directory. */
export interface ArtistRow {
  readonly slug: string;
  readonly name: string;
  readonly photoUrl: string | null;
  /** Italian style names in one line. They determine the stock image. */
  readonly styles: string;
  /** Style names in the current language, as display text. */
  readonly stylesLine: string;
  readonly where: string;
  /** False for a profile created by staff that the artist hasn't taken over yet. */
  readonly claimed: boolean;
  readonly books: BooksStatus | null;
  readonly next: string;
  readonly nextTone: 'lime' | 'violet' | 'grey' | 'dim';
}

/** A studio member, or an artist in search results. */
export interface PersonRow {
  /** Unique within the list. */
  readonly key: string;
  readonly name: string;
  readonly photoUrl: string | null;
  /** Italian style names in one line. They determine the stock image. */
  readonly styles: string;
  readonly sub: string;
  readonly claimed: boolean;
  readonly books: BooksStatus | null;
}

/** An artist in the line-up of an event. */
export interface LineupRow {
  readonly key: string;
  readonly name: string;
  readonly meta: string;
  /** The artist has no free slots left. */
  readonly full?: boolean;
}

export interface BooksSummary {
  readonly status: BooksStatus | null;
  readonly note?: string;
  /** The next availability, as display text. */
  readonly next: string;
}

export function artistRowFromDirectory(artist: DirectoryArtist, zone = DEFAULT_TIME_ZONE): ArtistRow {
  const { slug, displayName: name, photoUrl, claimed } = artist;
  const styles = joinNames(artist.styles);
  const stylesLine = joinNames(localizeStyles(artist.styles));
  const row = { slug, name, photoUrl, styles, stylesLine, claimed };
  return claimed
    ? {
        ...row,
        where: joinParts(artist.city, artist.studioName),
        books: artist.booksStatus,
        next: formatAvailabilityHint(artist.next, zone),
        nextTone: availabilityHintTone(artist.next),
      }
    : {
        ...row,
        where: artist.where || artist.city || '',
        books: null,
        next: translate('Profilo esterno ↗'),
        nextTone: 'dim',
      };
}

export interface ArtistWithBooks {
  readonly books: BooksState | null;
  readonly next: AvailabilityHint | null;
}

export function booksSummaryFromArtist(artist: ArtistWithBooks, zone = DEFAULT_TIME_ZONE): BooksSummary {
  return {
    status: artist.books?.status ?? null,
    note: booksSentence(artist.books, zone),
    next: formatAvailabilityHint(artist.next, zone),
  };
}

export interface ArtistWithSlots {
  readonly slug: string;
  readonly displayName: string;
  readonly slotsFree: number | null;
}

export function lineupRowFromSlots({ slug, displayName, slotsFree }: ArtistWithSlots): LineupRow {
  return { key: slug, name: displayName, meta: freeSlotsText(slotsFree), full: slotsFree === 0 };
}

export interface ArtistWithNext {
  readonly artist: { readonly slug: string; readonly displayName: string };
  readonly next: AvailabilityHint | null;
}

export function lineupRowFromNext({ artist, next }: ArtistWithNext, zone = DEFAULT_TIME_ZONE): LineupRow {
  return { key: artist.slug, name: artist.displayName, meta: formatAvailabilityHint(next, zone) };
}
