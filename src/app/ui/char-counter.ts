import { Component, input } from '@angular/core';

@Component({
  selector: 'vl-char-counter',
  template: '{{ count() }} / {{ max() }}',
  styles: `
    @layer vl-ui {
      :host {
        display: block;
        margin-top: 5px;
        color: var(--vl-muted);
        font-size: var(--vl-size-caps);
        font-variant-numeric: tabular-nums;
        text-align: end;
      }
    }
  `,
})
export class CharCounter {
  readonly count = input(0);
  readonly max = input(2000);
}
