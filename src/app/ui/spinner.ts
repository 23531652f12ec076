import { Component } from '@angular/core';

/** Hidden from screen readers, so the surrounding widget must say what is happening. */
@Component({
  selector: 'vl-spinner',
  template: '',
  styles: `
    @layer vl-ui {
      :host {
        display: inline-block;
        flex: none;
        width: 14px;
        height: 14px;
        border: 2px solid color-mix(in srgb, currentColor 30%, transparent);
        border-top-color: var(--vl-spin, var(--vl-lime));
        border-radius: 50%;
        vertical-align: -2px;
        animation: turn 0.7s linear infinite;
      }
      @media (prefers-reduced-motion: reduce) {
        :host {
          animation-duration: 1.4s;
        }
      }
      @media (forced-colors: active) {
        :host {
          border-color: GrayText;
          border-top-color: Highlight;
          forced-color-adjust: none;
        }
      }
      @keyframes turn {
        to {
          transform: rotate(1turn);
        }
      }
    }
  `,
  host: { 'aria-hidden': 'true' },
})
export class Spinner {}
