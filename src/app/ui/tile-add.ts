import { Component, input } from '@angular/core';
import { kindOr } from './input-values.ts';

/** The square at the end of a photo grid that adds a picture. */
@Component({
  selector: 'button[vl-tile-add]',
  template: '<span class="plus" aria-hidden="true">+</span><span><ng-content /></span>',
  styles: `
    @layer vl-ui {
      :host {
        display: flex;
        flex-direction: column;
        gap: 4px;
        align-items: center;
        justify-content: center;
        width: 100%;
        aspect-ratio: 1;
        padding: 6px;
        border: 1px dashed var(--vl-line);
        border-radius: var(--vl-round);
        color: var(--vl-muted);
        font-size: var(--vl-size-fine);
        font-weight: 500;
      }
      .plus {
        color: var(--vl-lime);
        font-size: calc(20rem / 16);
        line-height: 1;
      }
      :host(.t-lime) {
        border-color: var(--vl-lime);
        background: var(--vl-lime-fill);
        color: var(--vl-lime);
        font-size: calc(11rem / 16);
      }
    }
  `,
  host: { type: 'button', '[class]': "'t-' + tone()" },
})
export class TileAdd {
  readonly tone = input('neutral', {
    alias: 'vl-tile-add',
    transform: kindOr<'neutral' | 'lime'>('neutral'),
  });
}
