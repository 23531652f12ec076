import { Component, booleanAttribute, computed, inject, input } from '@angular/core';
import { HAPTIC_TAP } from './haptic-tap.ts';
import { kindOr } from './input-values.ts';

export type OptionKind = 'rect' | 'rect-fixed' | 'preset' | 'strip' | 'view' | 'calview';

/** One of a few equal choices that stand side by side. */
@Component({
  selector: 'button[vl-option]',
  template: `
    <span class="label"><ng-content /></span>
    @if (kind() === 'preset' && cm()) {
      <span class="cm">{{ cm() }}</span>
    }
  `,
  styleUrl: './option.css',
  host: {
    type: 'button',
    class: 'vl-touch vl-lit',
    '[class]': 'hostClass()',
    '[attr.role]': "radio() ? 'radio' : null",
    '[attr.aria-checked]': 'radio() ? selected() : null',
    '[attr.aria-pressed]': "radio() || kind() === 'strip' ? null : selected()",
    '[attr.aria-current]': "kind() === 'strip' && state() === 'current' ? 'step' : null",
    '(click)': 'hapticTap()',
  },
})
export class OptionButton {
  readonly kind = input('rect', { alias: 'vl-option', transform: kindOr<OptionKind>('rect') });
  readonly selected = input(false, { transform: booleanAttribute });
  readonly radio = input(false, { transform: booleanAttribute });
  /** For the kind `strip`: where this step stands. */
  readonly state = input<'todo' | 'done' | 'current'>('todo');
  /** For the kind `preset`: the second line. */
  readonly cm = input<string | number>();

  protected readonly hapticTap = inject(HAPTIC_TAP);
  protected readonly hostClass = computed(() => {
    const kind = this.kind();
    if (kind === 'strip') return `k-strip st-${this.state()}`;
    return this.selected() ? `k-${kind} is-on` : `k-${kind}`;
  });
}
