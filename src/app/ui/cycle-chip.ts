import { Component, computed, inject, input } from '@angular/core';
import { translate } from '../domain/translate.ts';
import { HAPTIC_TAP } from './haptic-tap.ts';
import { numberOr } from './input-values.ts';

/** A style with its rank in an artist's profile: not selected, main or secondary. */
@Component({
  selector: 'button[vl-cycle-chip]',
  template: `
    <ng-content />
    @if (mark(); as text) {
      <span class="mark">{{ text }}</span>
    }
  `,
  styles: `
    @layer vl-ui {
      :host {
        display: inline-flex;
        align-items: center;
        min-height: var(--vl-small);
        padding: 0 14px;
        border: 1px solid var(--vl-line);
        border-radius: var(--vl-round-pill);
        color: var(--vl-cream);
        font-size: var(--vl-size-help);
        white-space: nowrap;
      }
      .mark {
        margin-left: 7px;
        color: var(--vl-lime);
        font-size: var(--vl-size-caps);
        font-weight: 600;
        letter-spacing: 0.06em;
      }
      :host([aria-pressed='true']) {
        border-color: var(--vl-lime-edge);
        background: var(--vl-lime-fill);
      }
      :host(.r1) {
        border-color: var(--vl-lime);
        background: var(--vl-lime);
        color: var(--vl-ground);
      }
      :host(.r1) .mark {
        color: inherit;
      }
    }
  `,
  host: {
    type: 'button',
    class: 'vl-touch vl-lit',
    '[class]': "'r' + rank()",
    '[attr.aria-pressed]': 'rank() > 0',
    '(click)': 'hapticTap()',
  },
})
export class CycleChip {
  readonly rank = input(0, { transform: numberOr(0) });
  readonly primary = input<string>();
  readonly secondary = input<string>();

  protected readonly hapticTap = inject(HAPTIC_TAP);
  protected readonly mark = computed(() => {
    if (this.rank() <= 0) return '';
    return this.rank() === 1
      ? (this.primary() ?? translate('principale'))
      : (this.secondary() ?? translate('secondario'));
  });
}
