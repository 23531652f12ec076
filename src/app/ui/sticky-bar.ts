import { Component, input } from '@angular/core';

/**
 * Keeps the main action of a page or a sheet, or a message composer, at the bottom of the scrolling area. With `fade`
 * and `sheet`, the content above it fades out.
 */
@Component({
  selector: 'vl-sticky-bar',
  template: '<ng-content />',
  styles: `
    @layer vl-ui {
      :host {
        position: var(--vl-stays);
        /* With a fractional pixel ratio, text would otherwise be visible below the bar. */
        bottom: -1px;
        z-index: var(--vl-level-still);
        display: block;
        padding-block: 12px;
        background: var(--vl-ground);
        /* With a fractional pixel ratio, the button's colour would otherwise be visible at the bar's edge.
           */
        box-shadow: 0 0 0 1px var(--vl-ground);
      }
      :host(.v-footer) {
        margin-top: 20px;
        border-top: 1px solid var(--vl-line-faint);
      }
      :host(.v-fade),
      :host(.v-sheet) {
        margin-top: -14px;
        padding-top: 30px;
        background: linear-gradient(transparent, var(--vl-ground) var(--vl-fade, 26px));
        box-shadow: none;
        pointer-events: none;
      }
      /* Covers the sheet's padding at the bottom and the sides, into which rows of chips extend. */
      :host(.v-sheet) {
        bottom: calc(-1px - var(--vl-sheet-end));
        margin-inline: calc(-1 * var(--vl-sheet-side));
        padding-inline: var(--vl-sheet-side);
        padding-bottom: max(14px, var(--vl-safe-bottom));
        background: linear-gradient(transparent, var(--vl-sheet) 26px);
      }
      /* In very low windows, the bar scrolls with the page. */
      @media (max-height: 300px) {
        :host,
        :host(.v-sheet) {
          bottom: auto;
        }
      }
      /* Forced colours don't apply to gradients. */
      @media (forced-colors: active) {
        :host(.v-fade),
        :host(.v-sheet) {
          background: Canvas;
        }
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
  readonly variant = input<'footer' | 'fade' | 'composer' | 'sheet'>('footer');
}
