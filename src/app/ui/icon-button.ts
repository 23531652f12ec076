import { Component, booleanAttribute, computed, input } from '@angular/core';
import { translate } from '../domain/translate.ts';
import { kindOr } from './input-values.ts';
import { swallowClicks } from './swallow-clicks.ts';

export type IconButtonKind = 'sq' | 'sq44' | 'sq-outline' | 'attach' | 'send' | 'stepper' | 'pw';

/** A small square or round button with a symbol. The kind `pw` shows a word instead. */
@Component({
  selector: 'button[vl-icon-button]',
  template: `<span [attr.aria-hidden]="kind() === 'pw' ? null : 'true'">{{ sign() }}</span>`,
  styleUrl: './icon-button.css',
  host: {
    class: 'vl-touch vl-lit',
    '[class]': "'k-' + kind()",
    '[class.is-idle]': 'idle()',
    '[attr.aria-label]': 'name() || null',
    '[attr.aria-disabled]': 'idle() || null',
  },
})
export class IconButton {
  readonly kind = input('sq', { alias: 'vl-icon-button', transform: kindOr<IconButtonKind>('sq') });
  readonly glyph = input<string>();
  readonly label = input<string>();
  /** Only for the kind `send`: whether there is anything to send. */
  readonly active = input(false, { transform: booleanAttribute });

  protected readonly idle = computed(() => this.kind() === 'send' && !this.active());
  protected readonly sign = computed(() => this.glyph() ?? usualSign(this.kind()));
  protected readonly name = computed(() => this.label() || usualName(this.kind(), this.sign()));

  constructor() {
    swallowClicks(this.idle);
  }
}

function usualSign(kind: IconButtonKind): string {
  switch (kind) {
    case 'sq-outline':
      return '•••';
    case 'attach':
    case 'stepper':
      return '+';
    case 'send':
      return '↑';
    case 'pw':
      return translate('mostra');
    default:
      return '↗';
  }
}

function usualName(kind: IconButtonKind, sign: string): string | null {
  switch (kind) {
    case 'sq-outline':
      return translate('Altre azioni');
    case 'attach':
      return translate('Allega');
    case 'send':
      return translate('Invia');
    case 'stepper':
      return sign === '−' || sign === '-' ? translate('Diminuisci') : translate('Aumenta');
    case 'pw':
      return null;
    default:
      return translate('Condividi');
  }
}
