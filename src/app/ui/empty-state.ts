import { Component, input } from '@angular/core';

export type EmptyStateVariant = 'full' | 'inline' | 'search' | 'text' | 'text-sm';

@Component({
  selector: 'vl-empty-state',
  template: `
    @if (drawing(); as picture) {
      <img class="vl-melts" alt="" decoding="async" [src]="picture" />
    }
    @if (variant() === 'full') {
      @if (heading(); as title) {
        <h2 class="vl-title-sheet">{{ title }}</h2>
      }
      <p>{{ text() }}</p>
    } @else {
      <div role="status">{{ text() }}</div>
    }
    <div class="action"><ng-content select="[empty-action]" /></div>
  `,
  styleUrl: './empty-state.css',
  host: { '[class]': "'v-' + variant()", '[class.has-drawing]': 'drawing()' },
})
export class EmptyState {
  readonly variant = input<EmptyStateVariant>('full');
  readonly heading = input<string>();
  readonly text = input('');
  /** URL of a decorative drawing above the text. */
  readonly drawing = input<string>();
}
