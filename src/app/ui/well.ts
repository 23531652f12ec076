import { Component, ViewEncapsulation, input } from '@angular/core';

/** An inset panel for a few facts, a note or a short list of `well-row` elements. */
@Component({
  selector: 'vl-well',
  template: '<ng-content />',
  styleUrl: './well.css',
  // The rows are elements of the parent's template, which encapsulated styles wouldn't reach.
  encapsulation: ViewEncapsulation.None,
  host: { '[class]': "'v-' + variant() + ' p-' + pad()" },
})
export class Well {
  readonly variant = input<'default' | 'note' | 'list'>('default');
  readonly pad = input<'12x14' | '13x14' | '14'>('12x14');
}
