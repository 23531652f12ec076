import { booleanAttribute, Component, computed, input, output } from '@angular/core';
import type { Params } from '@angular/router';
import { flashStatusBadge } from '../domain/artists/badges.ts';
import type { FlashCard } from '../domain/artists/flash-cards.ts';
import { type FlashAction, flashAction } from '../domain/artists/flash-status.ts';
import { ArtistLineWidget } from './artist-line.ts';
import { BadgeLabel } from './badge.ts';
import { Button } from './button.ts';
import { numberOr } from './input-values.ts';
import { Photo } from './photo.ts';
import { PhotoFrame } from './photo-frame.ts';

/** A flash design as clients see it. The parent handles the button's action. */
@Component({
  selector: 'vl-flash-card',
  imports: [ArtistLineWidget, BadgeLabel, Button, Photo, PhotoFrame],
  template: `
    <vl-photo-frame ratio="1">
      <vl-photo
        fallback="banner"
        sizes="(min-width: 600px) 270px, 50vw"
        [class.is-reserved]="flash().status === 'RESERVED'"
        [class.is-sold]="flash().status === 'SOLD'"
        [src]="flash().imageUrl"
        [fallbackSeed]="flash().seed"
        [eager]="eager()"
      />
    </vl-photo-frame>
    <div class="status">
      <vl-badge [tone]="badge().tone" [size]="badge().size">{{ badge().label }}</vl-badge>
      @if (flash().until; as until) {
        <span class="until">{{ until }}</span>
      }
    </div>
    <div class="title" role="heading" [attr.aria-level]="level()">{{ flash().title }}</div>
    @if (!noArtist()) {
      <vl-artist-line
        variant="flash"
        [artist]="flash().artist"
        [link]="artistLink()"
        [queryParams]="queryParams()"
        (open)="artist.emit()"
      />
    }
    <div class="price">{{ flash().price }}</div>
    <button
      type="button"
      class="action"
      block
      [vl-button]="button().primary ? 'primary-s' : 'secondary-s'"
      [disabled]="busy()"
      [attr.aria-label]="button().label + ' ' + flash().title"
      (click)="action.emit(button().action)"
    >
      {{ button().label }}
    </button>
  `,
  styleUrl: './flash-card.css',
})
export class FlashCardWidget {
  readonly flash = input.required<FlashCard>();
  readonly artistLink = input<string | readonly unknown[] | null>(null);
  readonly queryParams = input<Params | null>(null);
  readonly level = input(2, { transform: numberOr(2) });
  readonly busy = input(false, { transform: booleanAttribute });
  readonly eager = input(false, { transform: booleanAttribute });
  readonly noArtist = input(false, { transform: booleanAttribute });

  readonly action = output<FlashAction>();
  /** Emits when the artist is pressed, unless there is a link to the artist. */
  readonly artist = output();

  protected readonly badge = computed(() => flashStatusBadge(this.flash().status));
  protected readonly button = computed(() => flashAction(this.flash().status, 'client', this.flash()));
}
