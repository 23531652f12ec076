import {
  Component,
  type ElementRef,
  booleanAttribute,
  computed,
  inject,
  input,
  model,
  viewChildren,
} from '@angular/core';
import { HAPTIC_TAP } from './haptic-tap.ts';
import { keyTarget } from './radio-group.ts';

export interface SegOption<T = string | number | boolean> {
  readonly value: T;
  readonly label: string;
}

/** A segmented control, used as a radio group or as the tabs of a panel. */
@Component({
  selector: 'vl-seg',
  template: `
    @for (option of options(); track option.value) {
      <button
        #button
        type="button"
        class="vl-touch"
        [attr.id]="idPrefix() ? idPrefix() + '-' + $index : null"
        [class.is-on]="option.value === value()"
        [attr.role]="tabs() ? 'tab' : 'radio'"
        [attr.aria-selected]="tabs() ? option.value === value() : null"
        [attr.aria-checked]="tabs() ? null : option.value === value()"
        [attr.aria-controls]="(tabs() && option.value === value() && controls()) || null"
        [attr.tabindex]="$index === focusable() ? 0 : -1"
        (click)="tap(option.value)"
        (keydown)="move($event, $index)"
      >
        {{ option.label }}
      </button>
    }
  `,
  styleUrl: './seg.css',
  host: {
    '[attr.role]': 'role()',
    '[attr.aria-label]': 'label() || null',
    '[class.is-inline]': 'inline()',
  },
})
export class Seg<T extends string | number | boolean> {
  readonly options = input<readonly SegOption<T>[]>([]);
  readonly value = model<T | null>(null);
  readonly role = input<'radiogroup' | 'tablist'>('radiogroup');
  readonly inline = input(false, { transform: booleanAttribute });
  /** For options that take effect immediately: arrow keys only move the focus, and Enter or Space selects. */
  readonly atOnce = input(false, { transform: booleanAttribute });
  readonly label = input<string>();
  readonly idPrefix = input<string>();
  /** Id of the panel that the selected tab shows. */
  readonly controls = input<string>();

  private readonly hapticTap = inject(HAPTIC_TAP);
  private readonly buttons = viewChildren<ElementRef<HTMLElement>>('button');

  protected readonly tabs = computed(() => this.role() === 'tablist');
  protected readonly focusable = computed(() =>
    Math.max(
      0,
      this.options().findIndex((option) => option.value === this.value()),
    ),
  );

  protected tap(value: T): void {
    if (value !== this.value()) this.hapticTap();
    this.value.set(value);
  }

  protected move(event: KeyboardEvent, from: number): void {
    const target = keyTarget(event, from, this.options().length);
    if (target === null) return;
    event.preventDefault();
    if (!this.atOnce()) this.value.set(this.options()[target].value);
    this.buttons()[target].nativeElement.focus();
  }
}
