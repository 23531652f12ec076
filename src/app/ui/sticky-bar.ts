import { Component, input } from '@angular/core';

/** Holds the main action of a page, or a message composer, at the bottom of what scrolls. */
@Component({
  selector: 'vl-sticky-bar',
  template: '<ng-content />',
  styles: `
    @layer vl-ui {
      :host {
        position: sticky;
        bottom: 0;
        z-index: var(--vl-level-still);
        display: block;
        padding-block: 12px;
        background: var(--vl-ground);
        /* Where a pixel of the screen is no whole number of ours, the button's colour shines through the edge. */
        box-shadow: 0 0 0 1px var(--vl-ground);
      }
      :host(.v-footer) {
        margin-top: 20px;
        border-top: 1px solid var(--vl-line-faint);
      }
      :host(.v-fade) {
        padding-top: 30px;
        background: linear-gradient(transparent, var(--vl-ground) 30%);
        box-shadow: none;
      }
      :host(.v-composer) {
        flex: none;
        border-top: 1px solid var(--vl-line-faint);
      }
    }
  `,
  host: { class: 'vl-stays', '[class]': "'v-' + variant()" },
})
export class StickyBar {
  readonly variant = input<'footer' | 'fade' | 'composer'>('footer');
}
