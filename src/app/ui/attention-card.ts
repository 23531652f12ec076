import { Component, booleanAttribute, computed, input, output } from '@angular/core';
import { Button } from './button.ts';
import { Card } from './card.ts';
import { uniqueId } from './unique-id.ts';
import type { AttentionCardView } from '../domain/requests/attention-cards.ts';

const TAG_CLASSES = {
  amber: 'vl-tag--warn',
  lime: 'vl-tag--lime',
  red: 'vl-tag--danger',
  grey: 'vl-tag--muted',
};

@Component({
  selector: 'vl-attention-card',
  imports: [Button, Card],
  template: `
    @let view = card();
    <vl-card
      class="vl-sides"
      tone="hot"
      [selected]="view.accent"
      [offEdge]="variant() === 'studio' ? 'soft' : 'transparent'"
    >
      <div>
        <p [class]="tagClass()">{{ view.tag }}</p>
        <div class="title" role="heading" [id]="titleId" [attr.aria-level]="level()">{{ view.title }}</div>
        @if (view.sub) {
          <p class="sub">{{ view.sub }}</p>
        }
      </div>
      <div class="actions">
        <button
          type="button"
          class="primary"
          vl-button="primary-s"
          [attr.aria-describedby]="titleId"
          [disabled]="busy()"
          (click)="primary.emit()"
        >
          {{ view.cta }}
        </button>
        @if (variant() === 'artist' && view.alt) {
          <button
            type="button"
            class="alt"
            vl-button="secondary-s"
            [attr.aria-describedby]="titleId"
            [disabled]="busy()"
            (click)="alt.emit()"
          >
            {{ view.alt }}
          </button>
        }
      </div>
    </vl-card>
  `,
  styleUrl: './attention-card.css',
  host: { '[attr.aria-busy]': 'busy() || null' },
})
export class AttentionCard {
  readonly card = input.required<AttentionCardView>();
  readonly variant = input<'artist' | 'studio'>('artist');
  /** Heading level of the title. */
  readonly level = input(3);
  readonly busy = input(false, { transform: booleanAttribute });
  readonly primary = output();
  readonly alt = output();

  protected readonly titleId = uniqueId('attention');
  protected readonly tagClass = computed(() => `vl-tag ${TAG_CLASSES[this.card().tone]}`);
}
