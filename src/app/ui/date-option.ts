import { Component, booleanAttribute, inject, input } from '@angular/core';
import { HAPTIC_TAP } from './haptic-tap.ts';

/** A proposed date, as a radio button of the surrounding group. */
@Component({
  selector: 'button[vl-date-option]',
  template: `
    <span class="day">{{ day() }}</span>
    @if (time()) {
      <span class="time">{{ time() }}</span>
    }
  `,
  styles: `
    @layer vl-ui {
      :host {
        width: 100%;
        min-height: 52px;
        padding: 11px 16px;
        border: 1px solid var(--vl-line);
        border-radius: var(--vl-round-card);
        background: var(--vl-surface);
        color: var(--vl-cream);
        text-align: start;
      }
      span {
        display: block;
      }
      .day {
        font-size: var(--vl-size-input);
        font-weight: 500;
      }
      .time {
        margin-top: 3px;
        font-size: var(--vl-size-fine);
        font-variant-numeric: tabular-nums;
        opacity: 0.75;
      }
      :host(.is-on) {
        border-color: var(--vl-lime);
        background: var(--vl-lime);
        color: var(--vl-lime-fill);
      }
    }
  `,
  host: {
    type: 'button',
    class: 'vl-lit',
    role: 'radio',
    '[attr.aria-checked]': 'selected()',
    '[class.is-on]': 'selected()',
    '(click)': 'hapticTap()',
  },
})
export class DateOption {
  readonly day = input.required<string>();
  readonly time = input<string>();
  readonly selected = input(false, { transform: booleanAttribute });

  protected readonly hapticTap = inject(HAPTIC_TAP);
}
