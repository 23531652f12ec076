import { Component, computed, input } from '@angular/core';
import { optionalNumber } from './input-values.ts';
import { RadioGroup } from './radio-group.ts';

/** Width in pixels over which chips fade out at either end. */
const FADE = 20;

/** Lays out chips on as many lines as they need, or on one line that scrolls horizontally. */
@Component({
  selector: 'vl-chip-strip',
  template: '<ng-content />',
  styles: `
    @property --fade-start {
      syntax: '<length>';
      inherits: false;
      initial-value: 0px;
    }
    @property --fade-end {
      syntax: '<length>';
      inherits: false;
      initial-value: 0px;
    }
    @layer vl-ui {
      :host {
        display: flex;
        flex-wrap: wrap;
        align-items: center;
      }
      :host(.m-scroll) {
        flex-wrap: nowrap;
        min-height: var(--vl-medium);
        overflow: auto hidden;
        scroll-padding-inline: 20px;
      }
      /* Chips fade out at an end of the strip while there are more beyond it. */
      @supports (animation-timeline: scroll()) {
        :host(.m-scroll) {
          mask-image: linear-gradient(
            90deg,
            transparent,
            black var(--fade-start) calc(100% - var(--fade-end)),
            transparent
          );
          animation: show-there-is-more linear both;
          animation-timeline: scroll(self inline);
        }
      }
      @keyframes show-there-is-more {
        0% {
          --fade-end: 20px;
        }
        10%,
        90% {
          --fade-start: 20px;
          --fade-end: 20px;
        }
        100% {
          --fade-start: 20px;
        }
      }
    }
  `,
  host: {
    '[class]': "'m-' + mode()",
    '[class.sc]': "mode() === 'scroll'",
    '[class.sideways]': "mode() === 'scroll'",
    '[style.gap.px]': 'space()',
    '[attr.role]': 'role()',
    '[attr.aria-label]': 'label() || null',
  },
})
export class ChipStrip extends RadioGroup {
  readonly mode = input<'wrap' | 'scroll'>('wrap');
  readonly gap = input(undefined, { transform: optionalNumber });
  readonly role = input<string | null>(null);
  readonly label = input<string>();

  protected readonly space = computed(() => this.gap() ?? (this.mode() === 'scroll' ? 6 : 7));

  protected override onKeydown(event: KeyboardEvent): void {
    if (this.role() === 'radiogroup') super.onKeydown(event);
  }

  /** Scrolls a partly hidden chip to the middle of the strip. Never scrolls the page. */
  reveal(chip: HTMLElement): void {
    const strip = this.host.getBoundingClientRect();
    const box = chip.getBoundingClientRect();
    if (this.mode() !== 'scroll' || strip.width === 0 || box.width === 0) return;
    if (box.left >= strip.left + FADE && box.right <= strip.right - FADE) return;
    this.host.scrollLeft += (box.left + box.right - strip.left - strip.right) / 2;
  }
}
