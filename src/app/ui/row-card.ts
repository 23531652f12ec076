import { Component, input } from '@angular/core';

/** A single-row card that opens something. */
@Component({
  selector: 'button[vl-row-card], a[vl-row-card]',
  template: `
    <ng-content select="[row-lead]" />
    <span class="text">
      <span class="heading">{{ heading() }}</span>
      @if (desc()) {
        <span class="second">{{ desc() }}</span>
      }
      <ng-content />
    </span>
    <ng-content select="[row-trail]" />
  `,
  styleUrl: './row-card.css',
  host: { class: 'vl-lit', '[class]': '"v-" + variant()' },
})
export class RowCard {
  readonly heading = input('');
  readonly desc = input<string | null>();
  readonly variant = input<'default' | 'hub' | 'scelta'>('default');
}
