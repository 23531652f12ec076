import { Component } from '@angular/core';

/** The quiet disc above the heading of a result. */
@Component({
  selector: 'vl-icon-disc',
  template: '',
  styles: `
    @layer vl-ui {
      :host {
        display: block;
        width: 56px;
        height: 56px;
        margin: 0 auto 18px;
        border: 1px solid var(--vl-lime-edge);
        border-radius: 50%;
        background: var(--vl-lime-deep);
      }
    }
  `,
  host: { 'aria-hidden': 'true' },
})
export class IconDisc {}
