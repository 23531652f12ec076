import {
  Component,
  DestroyRef,
  ElementRef,
  afterRenderEffect,
  booleanAttribute,
  computed,
  inject,
  input,
} from '@angular/core';
import { translate } from '../domain/translate.ts';
import { ChipStrip } from './chip-strip.ts';
import { HAPTIC_TAP } from './haptic-tap.ts';
import { kindOr } from './input-values.ts';
import type { GroupRadio } from './radio-group.ts';
import { swallowClicks } from './swallow-clicks.ts';

/** Kinds that can be switched on and off. */
type ToggleKind = 'select' | 'wide' | 'filter' | 'bar' | 'lang' | 'mood';
/** Kinds that are removed with a tap. */
type RemovableKind = 'filter-set' | 'pick' | 'pick-lime';
export type ChipKind = ToggleKind | RemovableKind | 'add' | 'date' | 'quick' | 'more' | 'static' | 'lime';

const TOGGLES: readonly ChipKind[] = ['select', 'wide', 'filter', 'bar', 'lang', 'mood'];
const REMOVABLES: readonly ChipKind[] = ['filter-set', 'pick', 'pick-lime'];

/** A pill: an option, a filter, a tag, or a selected item that can be removed. */
@Component({
  selector: 'button[vl-chip], span[vl-chip], a[vl-chip]',
  template: `
    @if (picked()) {
      <span class="visually-hidden">{{ removeWord() }}&ngsp;</span>
    }
    <ng-content />
    @if (picked()) {
      <span class="cross" aria-hidden="true">✕</span>
    } @else if (kind() === 'filter' && suffix()) {
      <span class="suffix">{{ suffix() }}</span>
    } @else if (kind() === 'filter-set') {
      <span aria-hidden="true">&nbsp;×</span>
    } @else if (kind() === 'bar' && open()) {
      <span aria-hidden="true">&nbsp;▴</span>
    }
  `,
  styleUrl: './chip.css',
  host: {
    class: 'vl-chip vl-touch vl-lit',
    '[class]': 'hostClass()',
    '[attr.role]': "radio() ? 'radio' : null",
    '[attr.aria-checked]': 'radio() ? selected() : null',
    '[attr.aria-pressed]': 'toggles() && !radio() ? selected() : null',
    '[attr.aria-disabled]': 'isBlocked() || null',
    '[attr.tabindex]': 'tabIndex()',
    '(click)': 'tap()',
  },
})
export class Chip implements GroupRadio {
  readonly kind = input('select', { alias: 'vl-chip', transform: kindOr<ChipKind>('select') });
  readonly selected = input(false, { transform: booleanAttribute });
  readonly suffix = input<string | number>();
  /** Only for the kind `bar`: whether the panel that the chip controls is open. */
  readonly open = input(false, { transform: booleanAttribute });
  readonly blocked = input(false, { transform: booleanAttribute });
  /** Announced by screen readers before the name of a removable item. "Rimuovi" by default. */
  readonly removeLabel = input<string>();

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly strip = inject(ChipStrip, { optional: true });
  private readonly hapticTap = inject(HAPTIC_TAP);

  protected readonly toggles = computed(() => TOGGLES.includes(this.kind()));
  protected readonly picked = computed(() => this.kind() === 'pick' || this.kind() === 'pick-lime');
  protected readonly removeWord = computed(() => this.removeLabel() ?? translate('Rimuovi'));

  /** A selected chip can always be deselected. */
  protected readonly isBlocked = computed(() => this.blocked() && !this.selected());
  protected readonly radio = computed(() => this.toggles() && this.strip?.role() === 'radiogroup');
  readonly checked = computed(() => this.radio() && this.selected());
  protected readonly tabIndex = computed(() => (this.radio() ? this.strip?.tabIndexOf(this) : null));

  protected readonly hostClass = computed(() =>
    [
      `k-${this.kind()}`,
      this.strip?.mode() === 'scroll' && 'in-scroll',
      this.selected() && 'is-on',
      this.kind() === 'bar' && this.open() && 'is-open',
      this.isBlocked() && 'is-blocked',
    ]
      .filter(Boolean)
      .join(' '),
  );

  constructor() {
    swallowClicks(this.isBlocked);
    const strip = this.strip;
    if (!strip) return;
    strip.register(this);
    inject(DestroyRef).onDestroy(() => strip.unregister(this));
    afterRenderEffect((onCleanup) => {
      if (!this.selected() || strip.mode() !== 'scroll') return;
      strip.reveal(this.host);
      if (typeof ResizeObserver === 'undefined') return;
      const observer = new ResizeObserver(() => strip.reveal(this.host));
      observer.observe(this.host);
      onCleanup(() => observer.disconnect());
    });
  }

  protected tap(): void {
    const isRemovable = REMOVABLES.includes(this.kind());
    if ((this.toggles() || isRemovable) && this.host.localName === 'button') this.hapticTap();
  }
}
