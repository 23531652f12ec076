import { Component, input } from '@angular/core';

/** Rows without a surface of their own, separated by lines. */
@Component({
  selector: 'vl-divided-list',
  template: `<ng-content />`,
  styles: `
    @layer vl-ui {
      :host {
        display: flex;
        flex-direction: column;
      }
    }
  `,
})
export class DividedList {}

@Component({
  selector: 'button[vl-divided-row], a[vl-divided-row], div[vl-divided-row]',
  template: `<ng-content />`,
  styleUrl: './divided-row.css',
  host: { class: 'vl-row', '[class]': '"p-" + pad() + " l-" + line() + " e-" + edge()' },
})
export class DividedRow {
  readonly pad = input<'14x2' | '15x2' | '19x2'>('14x2');
  readonly line = input<'line' | 'soft'>('line');
  readonly edge = input<'bottom' | 'top'>('bottom');
}
