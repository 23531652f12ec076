import { NgTemplateOutlet } from '@angular/common';
import { booleanAttribute, Component, computed, input, output } from '@angular/core';
import { flashStatusBadge } from '../domain/artists/badges.ts';
import type { OwnFlashCard } from '../domain/artists/flash-cards.ts';
import { type FlashAction, flashAction } from '../domain/artists/flash-status.ts';
import { BadgeLabel } from './badge.ts';
import { Button } from './button.ts';
import { Photo } from './photo.ts';
import { PhotoFrame } from './photo-frame.ts';

/** A flash design as its own artist sees it, with a button for its next status. */
@Component({
  selector: 'vl-flash-row',
  imports: [BadgeLabel, Button, NgTemplateOutlet, Photo, PhotoFrame],
  template: `
    @if (openable()) {
      <button
        type="button"
        class="body"
        aria-haspopup="dialog"
        [attr.aria-label]="spoken()"
        (click)="open.emit()"
      >
        <ng-container [ngTemplateOutlet]="body" />
      </button>
    } @else {
      <div class="body"><ng-container [ngTemplateOutlet]="body" /></div>
    }
    <button
      type="button"
      vl-button="secondary-xs"
      [disabled]="busy()"
      [attr.aria-label]="button().label + ' ' + flash().title"
      (click)="action.emit(button().action)"
    >
      {{ button().label }}
    </button>
    <ng-template #body>
      <vl-photo-frame w="62">
        <vl-photo
          thumb
          fallback="banner"
          [src]="flash().imageUrl"
          [class.is-gone]="flash().status === 'SOLD' || flash().status === 'ARCHIVED'"
          [fallbackSeed]="flash().seed"
        />
      </vl-photo-frame>
      <span class="text">
        <span class="status">
          <vl-badge [tone]="badge().tone" [size]="badge().size">{{ badge().label }}</vl-badge>
          @if (flash().until; as until) {
            <span class="small">{{ until }}</span>
          }
        </span>
        <span class="title">{{ flash().title }}</span>
        <span class="small price">{{ flash().price }}</span>
      </span>
    </ng-template>
  `,
  styleUrl: './flash-row.css',
  host: { '[attr.aria-busy]': 'busy() || null' },
})
export class FlashRow {
  readonly flash = input.required<OwnFlashCard>();
  readonly busy = input(false, { transform: booleanAttribute });
  /** Whether pressing the image or the text opens the design. */
  readonly openable = input(false, { transform: booleanAttribute });

  readonly action = output<FlashAction>();
  readonly open = output();

  protected readonly badge = computed(() => flashStatusBadge(this.flash().status, this.flash().expired));
  protected readonly button = computed(() => flashAction(this.flash().status, 'artist'));
  protected readonly spoken = computed(() => {
    const { title, until, price } = this.flash();
    return [title, this.badge().label, until, price].filter(Boolean).join(', ');
  });
}
