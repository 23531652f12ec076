import { Component, inject, input } from '@angular/core';
import { HAPTIC_TAP } from './haptic-tap.ts';

export type SlotOptionState = 'off' | 'on' | 'pref';

/** A free slot that the user can select to offer it. `pref` marks one that matches the client's preferences. */
@Component({
  selector: 'button[vl-slot-option]',
  template: `
    <span class="label">{{ label() }}</span>
    @if (hint()) {
      <span class="hint">{{ hint() }}</span>
    }
  `,
  styles: `
    @layer vl-ui {
      :host {
        display: flex;
        flex-wrap: wrap;
        gap: 0 10px;
        align-items: center;
        justify-content: space-between;
        width: 100%;
        min-height: 46px;
        padding: 6px 14px;
        border: 1px solid var(--vl-line);
        border-radius: var(--vl-round);
        background: var(--vl-surface);
        color: var(--vl-cream);
        font-size: var(--vl-size-row);
        font-variant-numeric: tabular-nums;
        text-align: start;
      }
      .label {
        flex: 1 0 auto;
        max-width: 100%;
      }
      .hint {
        font-size: var(--vl-size-caps);
        letter-spacing: -0.01em;
        white-space: nowrap;
        opacity: 0.7;
      }
      :host(.s-pref) {
        border-color: var(--vl-lime-edge);
      }
      :host(.s-on) {
        border-color: var(--vl-lime);
        background: var(--vl-lime-fill);
        color: var(--vl-lime);
      }
    }
  `,
  host: {
    type: 'button',
    class: 'vl-lit',
    '[class]': "'s-' + state()",
    '[attr.aria-pressed]': "state() === 'on'",
    '(click)': 'hapticTap()',
  },
})
export class SlotOption {
  readonly label = input.required<string>();
  readonly hint = input<string>();
  readonly state = input<SlotOptionState>('off');

  protected readonly hapticTap = inject(HAPTIC_TAP);
}
