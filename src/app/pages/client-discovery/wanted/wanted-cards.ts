import type { WantedPost } from '../../../../../contract/discovery.ts';
import { type ArtistLine, artistLineFrom } from '../../../domain/artists/artist-line.ts';
import {
  type InterestButton,
  wantedCardSpecLine,
  wantedInterestButton,
  wantedLinkLine,
} from '../../../domain/artists/wanted-cards.ts';

export interface WantedCard {
  readonly id: string;
  readonly artist: ArtistLine;
  readonly link: readonly string[];
  readonly title: string;
  readonly spec: string;
  readonly cta: InterestButton;
  readonly responded: boolean;
  /** Token of the project with which the client has responded to the post, if known. */
  readonly projectToken: string | null;
}

export function wantedCard(post: WantedPost): WantedCard {
  const { id, title, artist, styles, respondedByMe: responded, respondedProjectToken } = post;
  return {
    id,
    title,
    responded,
    artist: artistLineFrom(styles.length ? { ...artist, styles } : artist, wantedLinkLine(post)),
    link: ['/artisti', artist.slug],
    spec: wantedCardSpecLine(post),
    cta: wantedInterestButton(responded),
    projectToken: respondedProjectToken,
  };
}
