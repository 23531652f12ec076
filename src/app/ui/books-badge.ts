import { booleanAttribute, Component, computed, input } from '@angular/core';
import type { BooksStatus } from '../../../contract/shared.ts';
import { type BadgeSize, booksBadge } from '../domain/artists/badges.ts';
import { msg, translate } from '../domain/translate.ts';
import { BadgeLabel } from './badge.ts';

const SPOKEN: Readonly<Record<BooksStatus, string>> = {
  OPEN: msg('Books aperti'),
  SOON: msg('Books in apertura'),
  CLOSED: msg('Books chiusi'),
};

/** Whether an artist takes new work: one word on screen, a fuller phrase for screen readers. */
@Component({
  selector: 'vl-books-badge',
  imports: [BadgeLabel],
  template: `
    @if (badge(); as shown) {
      <vl-badge [tone]="shown.tone" [size]="shown.size">
        <span aria-hidden="true">{{ shown.label }}</span>
        <span class="visually-hidden">{{ spoken() }}</span>
      </vl-badge>
    }
  `,
  styles: `
    @layer vl-widget {
      :host {
        display: contents;
      }
      /* Contains the visually hidden text, which would otherwise make the page longer. */
      vl-badge {
        position: relative;
      }
    }
  `,
})
export class BooksBadge {
  readonly status = input<BooksStatus | null>(null);
  readonly claimed = input(true, { transform: booleanAttribute });
  readonly unclaimed = input<'hide' | 'label'>('hide');
  readonly size = input<BadgeSize>('books');

  protected readonly badge = computed(() =>
    booksBadge(this.status(), { claimed: this.claimed(), unclaimed: this.unclaimed(), size: this.size() }),
  );
  protected readonly spoken = computed(() => {
    if (!this.claimed()) return translate('Profilo non rivendicato');
    const status = this.status();
    return status ? translate(SPOKEN[status]) : '';
  });
}
