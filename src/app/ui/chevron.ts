import { Component, input } from '@angular/core';
import { optionalNumber } from './input-values.ts';

/** Arrow at the end of a row that opens something. */
@Component({
  selector: 'vl-chevron',
  template: '›',
  styles: `
    @layer vl-ui {
      :host {
        flex: none;
        color: var(--vl-muted);
      }
      :host(.is-sized) {
        font-family: var(--vl-font);
        font-weight: 400;
        line-height: 1;
      }
    }
  `,
  host: { 'aria-hidden': 'true', '[class.is-sized]': 'size()', '[style.font-size.px]': 'size()' },
})
export class Chevron {
  readonly size = input(undefined, { transform: optionalNumber });
}
