import { Component, booleanAttribute, computed, inject, input, output } from '@angular/core';
import { translate } from '../domain/translate.ts';
import { HAPTIC_TAP } from './haptic-tap.ts';

/**
 * A selectable tattoo style, with a button that shows examples. It is blocked once the maximum number of styles is
 * selected.
 */
@Component({
  selector: 'vl-style-chip',
  template: `
    <button
      type="button"
      class="main vl-touch"
      [attr.aria-pressed]="selected()"
      [attr.aria-disabled]="isBlocked() || null"
      (click)="onPick()"
    >
      {{ label() }}
    </button>
    @if (hasInfo()) {
      <button type="button" class="info vl-touch" [attr.aria-label]="infoName()" (click)="info.emit()">
        i
      </button>
    }
  `,
  styleUrl: './style-chip.css',
  host: {
    '[class.is-on]': 'selected()',
    '[class.is-blocked]': 'isBlocked()',
    '[class.has-info]': 'hasInfo()',
  },
})
export class StyleChip {
  readonly label = input.required<string>();
  readonly selected = input(false, { transform: booleanAttribute });
  readonly blocked = input(false, { transform: booleanAttribute });
  readonly hasInfo = input(false, { transform: booleanAttribute });
  readonly infoLabel = input<string>();
  readonly pick = output<void>();
  readonly info = output<void>();

  private readonly hapticTap = inject(HAPTIC_TAP);
  /** A selected style can always be deselected. */
  protected readonly isBlocked = computed(() => this.blocked() && !this.selected());
  protected readonly infoName = computed(() => {
    const start = this.infoLabel();
    return start ? `${start} ${this.label()}` : translate('Esempi di {style}', { style: this.label() });
  });

  protected onPick(): void {
    if (this.isBlocked()) return;
    this.hapticTap();
    this.pick.emit();
  }
}
