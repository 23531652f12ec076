import { Component, booleanAttribute, inject, input } from '@angular/core';
import { HAPTIC_TAP } from './haptic-tap.ts';
import { kindOr } from './input-values.ts';

export type ChoiceCardKind = 'nav' | 'toggle' | 'featured' | 'lime';

/** Large card for wizards and overview pages. Opens something or, as `toggle`, selects an answer. */
@Component({
  selector: 'button[vl-choice-card], a[vl-choice-card]',
  template: `
    @if (kicker()) {
      <span class="kicker">{{ kicker() }}</span>
    }
    <span class="heading">{{ heading() }}</span>
    @if (desc()) {
      <span class="desc">{{ desc() }}</span>
    }
    <ng-content />
  `,
  styleUrl: './choice-card.css',
  host: {
    class: 'vl-lit',
    '[class]': "'k-' + kind()",
    '[class.is-on]': "kind() === 'toggle' && selected()",
    '[attr.aria-pressed]': "kind() === 'toggle' ? selected() : null",
    '(click)': 'tap()',
  },
})
export class ChoiceCard {
  readonly kind = input('nav', { alias: 'vl-choice-card', transform: kindOr<ChoiceCardKind>('nav') });
  readonly heading = input('');
  readonly desc = input<string>();
  readonly kicker = input<string>();
  readonly selected = input(false, { transform: booleanAttribute });

  private readonly hapticTap = inject(HAPTIC_TAP);

  protected tap(): void {
    if (this.kind() === 'toggle') this.hapticTap();
  }
}
