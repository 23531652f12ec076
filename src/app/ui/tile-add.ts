import { Component, input } from '@angular/core';
import { kindOr } from './input-values.ts';

/** Adds an item. It is a square in a photo grid or, with `row`, the first line of a list. */
@Component({
  selector: 'button[vl-tile-add]',
  template: '<span class="plus" aria-hidden="true">+</span><span class="text"><ng-content /></span>',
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
      :host(:not(.t-row)) {
        container-type: inline-size;
      }
      /* Leaves space for ten letters, however large the text is. */
      :host(:not(.t-row)) .text {
        font-size: min(1em, 16cqi);
      }
      .plus {
        color: var(--vl-lime);
        font-size: calc(20rem / 16);
        line-height: 1;
      }
      :host(.t-lime),
      :host(.t-row) {
        border-color: var(--vl-lime);
        background: var(--vl-lime-fill);
        color: var(--vl-lime);
      }
      :host(.t-row) {
        flex-direction: row;
        gap: 8px;
        aspect-ratio: auto;
        min-height: 56px;
        border-radius: var(--vl-round-card);
        font-size: var(--vl-size-lead);
        font-weight: 600;
      }
      :host(.t-row) .plus {
        font-size: inherit;
      }
      :host(:disabled) {
        border-color: var(--vl-line-faint);
        background: none;
        color: var(--vl-dim);
      }
      :host(:disabled) .plus {
        color: inherit;
      }
    }
  `,
  host: { type: 'button', class: 'vl-lit', '[class]': "'t-' + tone()" },
})
export class TileAdd {
  readonly tone = input('neutral', {
    alias: 'vl-tile-add',
    transform: kindOr<'neutral' | 'lime' | 'row'>('neutral'),
  });
}
