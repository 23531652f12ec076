import { Component, DestroyRef, booleanAttribute, computed, inject, input } from '@angular/core';
import { HAPTIC_TAP } from './haptic-tap.ts';
import { kindOr } from './input-values.ts';
import { type GroupRadio, RadioGroup } from './radio-group.ts';

export type OptionKind = 'rect' | 'rect-fixed' | 'preset' | 'strip' | 'view' | 'calview';

/** Options side by side, one of which is selected. */
@Component({
  selector: 'vl-options',
  template: '<ng-content />',
  styles: `
    @layer vl-ui {
      :host {
        display: flex;
        gap: 8px;
      }
    }
  `,
  host: { role: 'radiogroup', '[attr.aria-label]': 'label() || null' },
})
export class Options extends RadioGroup {
  readonly label = input<string>();
}

/** One of a few options side by side. Within `vl-options`, it is a radio button. */
@Component({
  selector: 'button[vl-option]',
  template: `
    <span class="label"><ng-content /></span>
    @if (kind() === 'preset' && cm()) {
      <span class="cm">{{ cm() }}</span>
    }
  `,
  styleUrl: './option-buttons.css',
  host: {
    type: 'button',
    class: 'vl-touch vl-lit',
    '[class]': 'hostClass()',
    '[attr.role]': "isRadio() ? 'radio' : null",
    '[attr.aria-checked]': 'isRadio() ? selected() : null',
    '[attr.aria-pressed]': "isRadio() || kind() === 'strip' ? null : selected()",
    '[attr.tabindex]': 'tabIndex()',
    '[attr.aria-current]': "kind() === 'strip' && state() === 'current' ? 'step' : null",
    '(click)': 'hapticTap()',
  },
})
export class OptionButton implements GroupRadio {
  readonly kind = input('rect', { alias: 'vl-option', transform: kindOr<OptionKind>('rect') });
  readonly selected = input(false, { transform: booleanAttribute });
  readonly radio = input(false, { transform: booleanAttribute });
  /** Only for the kind `strip`: the state of the step. */
  readonly state = input<'todo' | 'done' | 'current'>('todo');
  /** Only for the kind `preset`: the second line. */
  readonly cm = input<string | number>();

  protected readonly hapticTap = inject(HAPTIC_TAP);
  private readonly group = inject(Options, { optional: true });

  protected readonly isRadio = computed(() => this.radio() || this.group !== null);
  readonly checked = computed(() => this.isRadio() && this.selected());
  protected readonly tabIndex = computed(() => this.group?.tabIndexOf(this) ?? null);
  protected readonly hostClass = computed(() => {
    const kind = this.kind();
    if (kind === 'strip') return `k-strip st-${this.state()}`;
    return this.selected() ? `k-${kind} is-on` : `k-${kind}`;
  });

  constructor() {
    this.group?.register(this);
    inject(DestroyRef).onDestroy(() => this.group?.unregister(this));
  }
}
