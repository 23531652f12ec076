import { Component } from '@angular/core';

/** The brand mark on a disc, shown above the heading of a result. */
@Component({
  selector: 'vl-icon-disc',
  template: '<img src="/brand/vellora-mark-skull.png" width="120" height="137" alt="" decoding="async" />',
  styles: `
    @layer vl-ui {
      :host {
        display: grid;
        place-items: center;
        width: 64px;
        height: 64px;
        margin: 0 auto 18px;
        border: 1px solid var(--vl-lime-edge);
        border-radius: 50%;
        background: var(--vl-lime-deep);
      }
      img {
        width: auto;
        height: 32px;
      }
    }
  `,
  host: { 'aria-hidden': 'true' },
})
export class IconDisc {}
