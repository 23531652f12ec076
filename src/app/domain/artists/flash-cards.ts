import type { FlashStatus } from '../../../../contract/discovery.ts';
import { DEFAULT_TIME_ZONE, type Instant } from '../dates/day-keys.ts';
import { formatMoney } from '../money.ts';
import { artistLineFrom, type ArtistLine, type ArtistLineSource } from './artist-line.ts';
import { flashHoldText, isFlashExpired, type FlashHold } from './flash-status.ts';

export interface FlashDesign extends FlashHold {
  readonly id: string;
  readonly title: string;
  readonly imageUrl?: string | null;
  readonly priceCents: number;
}

/** A flash design on the board of all artists. */
export interface FlashOnBoard extends FlashDesign {
  readonly artist: ArtistLineSource;
  readonly style?: { readonly name: string } | null;
  /** Token of the viewer's own project for the design. */
  readonly myRequestToken?: string | null;
  readonly watchedByMe?: boolean;
}

/** A flash design as its own artist sees it. */
export interface OwnFlashCard {
  readonly id: string;
  readonly title: string;
  readonly imageUrl: string | null;
  /** Determines the stock image if the design has no image. */
  readonly seed: string;
  readonly status: FlashStatus;
  readonly expired: boolean;
  readonly until: string;
  readonly price: string;
}

/** A flash design as clients see it. */
export interface FlashCard extends OwnFlashCard {
  readonly artist: ArtistLine;
  readonly requestable: boolean;
  readonly mine: boolean;
  readonly watching: boolean;
}

export function flashCardModel(
  flash: FlashOnBoard,
  now: Instant = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): FlashCard {
  const { artist, style } = flash;
  return {
    ...card(flash, flash.title + artist.displayName, now, zone),
    artist: artistLineFrom(style ? { ...artist, styles: [style] } : artist),
    requestable: flash.requestable !== false,
    mine: !!flash.myRequestToken,
    watching: flash.watchedByMe === true,
  };
}

export function ownFlashCardModel(
  flash: FlashDesign,
  now: Instant = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): OwnFlashCard {
  return card(flash, `mine${flash.title}`, now, zone);
}

function card(flash: FlashDesign, seed: string, now: Instant, zone: string): OwnFlashCard {
  return {
    id: flash.id,
    title: flash.title,
    imageUrl: flash.imageUrl || null,
    seed,
    status: flash.status,
    expired: isFlashExpired(flash, now),
    until: flashHoldText(flash, now, zone),
    price: formatMoney(flash.priceCents),
  };
}
