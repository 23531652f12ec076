import { Component, input } from '@angular/core';
import { optionalNumber } from './input-values.ts';

/** The mark of a row that leads somewhere. */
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
