import { Component, input } from '@angular/core';

/** Framed background of the body map and the size previews. */
@Component({
  selector: 'vl-stage',
  template: '<ng-content />',
  styles: `
    @layer vl-ui {
      :host {
        display: block;
        border: 1px solid var(--vl-line-faint);
        border-radius: var(--vl-round-card);
        background: var(--vl-ground);
      }
      :host(.v-size) {
        border-radius: var(--vl-round);
      }
    }
  `,
  host: { '[class]': "'v-' + variant()" },
})
export class Stage {
  readonly variant = input<'map' | 'size'>('map');
}
