import { Component, input } from '@angular/core';
import { Tr } from './tr.ts';

export interface LegendItem {
  /** Italian source text. */
  readonly label: string;
  /** Any CSS colour. */
  readonly color: string;
}

@Component({
  selector: 'vl-legend',
  imports: [Tr],
  template: `
    @for (item of items(); track item.label) {
      <span class="entry">
        <i aria-hidden="true" [style.background]="item.color"></i>{{ item.label | tr }}
      </span>
    }
  `,
  styles: `
    @layer vl-ui {
      :host {
        display: flex;
        flex-wrap: wrap;
        gap: 8px 14px;
      }
      .entry {
        display: inline-flex;
        gap: 7px;
        align-items: center;
        color: var(--vl-muted);
        font-size: var(--vl-size-note);
      }
      i {
        width: 9px;
        height: 9px;
        border-radius: 2px;
        forced-color-adjust: none;
      }
    }
  `,
})
export class Legend {
  readonly items = input<readonly LegendItem[]>([]);
}
