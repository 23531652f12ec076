import { Component, DestroyRef, booleanAttribute, computed, inject, input } from '@angular/core';
import { HAPTIC_TAP } from './haptic-tap.ts';
import { kindOr, numberOr } from './input-values.ts';
import { type GroupRadio, RadioGroup } from './radio-group.ts';

/** A radio group of full-width rows. */
@Component({
  selector: 'vl-option-list',
  template: '<ng-content />',
  styles: `
    @layer vl-ui {
      :host {
        display: flex;
        flex-direction: column;
      }
    }
  `,
  host: {
    role: 'radiogroup',
    '[style.gap.px]': 'gap()',
    '[attr.aria-label]': 'label() || null',
    '[attr.aria-labelledby]': 'labelledBy() || null',
  },
})
export class OptionList extends RadioGroup {
  readonly gap = input(9, { transform: numberOr(9) });
  readonly label = input<string>();
  readonly labelledBy = input<string>();
}

/**
 * A full-width option. Within `vl-option-list`, it is a radio button. The kind `action` is an ordinary button among the
 * options.
 */
@Component({
  selector: 'button[vl-option-row]',
  template: '<ng-content />',
  styles: `
    @layer vl-ui {
      :host {
        width: 100%;
        min-height: 52px;
        padding: 10px 16px;
        border: 1px solid var(--vl-line-faint);
        border-radius: var(--vl-round-card);
        background: var(--vl-deep);
        color: var(--vl-cream);
        font-size: var(--vl-size-lead);
        font-weight: 500;
        line-height: 1.3;
        text-align: start;
      }
      :host(.is-on) {
        border-color: var(--vl-lime);
        background: var(--vl-lime-fill);
        color: var(--vl-lime);
      }
      :host(.k-action) {
        border-color: var(--vl-line);
        border-radius: var(--vl-round);
        background: var(--vl-surface);
      }
    }
  `,
  host: {
    type: 'button',
    class: 'vl-lit',
    '[class]': "action() ? 'k-action' : selected() ? 'k-row is-on' : 'k-row'",
    '[attr.role]': "radio() ? 'radio' : null",
    '[attr.aria-checked]': 'radio() ? selected() : null',
    '[attr.aria-pressed]': 'action() || radio() ? null : selected()',
    '[attr.tabindex]': 'tabIndex()',
    '(click)': 'action() || hapticTap()',
  },
})
export class OptionRow implements GroupRadio {
  readonly kind = input('row', { alias: 'vl-option-row', transform: kindOr<'row' | 'action'>('row') });
  readonly selected = input(false, { transform: booleanAttribute });

  protected readonly hapticTap = inject(HAPTIC_TAP);
  private readonly list = inject(OptionList, { optional: true });

  protected readonly action = computed(() => this.kind() === 'action');
  protected readonly radio = computed(() => this.list !== null && !this.action());
  readonly checked = computed(() => this.radio() && this.selected());
  protected readonly tabIndex = computed(() => (this.radio() ? this.list?.tabIndexOf(this) : null));

  constructor() {
    this.list?.register(this);
    inject(DestroyRef).onDestroy(() => this.list?.unregister(this));
  }
}
