import { joinNames } from '../short-texts.ts';

/** Artist details on a card about something else, such as a flash design. */
export interface ArtistLine {
  readonly name: string;
  readonly photoUrl: string | null;
  /** Style names, joined into one line. */
  readonly styles: string;
  readonly sub?: string;
}

export interface ArtistLineSource {
  readonly displayName: string;
  readonly photoUrl?: string | null;
  readonly styles?: readonly (string | { readonly name: string })[] | null;
}

export function artistLineFrom(artist: ArtistLineSource, sub?: string): ArtistLine {
  return {
    name: artist.displayName,
    photoUrl: artist.photoUrl ?? null,
    styles: joinNames(artist.styles),
    ...(sub === undefined ? {} : { sub }),
  };
}
