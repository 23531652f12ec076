import { Component, input } from '@angular/core';
import { Spinner } from './spinner.ts';

@Component({
  selector: 'vl-loading-row',
  imports: [Spinner],
  template: `
    <vl-spinner />
    <span class="text"><ng-content /></span>
    @if (label(); as spoken) {
      <span class="visually-hidden">{{ spoken }}</span>
    }
  `,
  styles: `
    @layer vl-ui {
      :host {
        position: relative;
        display: flex;
        gap: 10px;
        align-items: center;
        padding-block: 20px;
        color: var(--vl-muted);
        font-size: var(--vl-size-help);
      }
      /* While a whole page loads, the site's footer stays below the visible area. */
      :host(.vl-site) {
        margin-bottom: 100dvh;
      }
      .text:empty {
        display: none;
      }
    }
  `,
  host: { role: 'status' },
})
export class LoadingRow {
  /** Text for screen readers only. */
  readonly label = input<string>();
}
