import { Directive, ElementRef, booleanAttribute, computed, inject, input, signal } from '@angular/core';

/** Returns the index to which an arrow key, Home or End moves from index `from`. Null for other keys. */
export function keyTarget(event: KeyboardEvent, from: number, count: number): number | null {
  if (event.altKey || event.ctrlKey || event.metaKey) return null;
  switch (event.key) {
    case 'ArrowRight':
    case 'ArrowDown':
      return (from + 1) % count;
    case 'ArrowLeft':
    case 'ArrowUp':
      return (from - 1 + count) % count;
    case 'Home':
      return 0;
    case 'End':
      return count - 1;
    default:
      return null;
  }
}

/** A radio button whose group can read whether it is selected. */
export interface GroupRadio {
  readonly checked: () => boolean;
}

/**
 * Common behaviour of radio groups: arrow keys, and a tab order that only includes the selected option, if there is
 * one. Nested groups manage their own options.
 */
@Directive({ host: { '(keydown)': 'onKeydown($event)' } })
export abstract class RadioGroup {
  /** For options that take effect immediately: arrow keys only move the focus, and Enter or Space selects. */
  readonly atOnce = input(false, { transform: booleanAttribute });

  protected readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  private readonly items = signal<readonly GroupRadio[]>([]);
  readonly anyChecked = computed(() => this.items().some((item) => item.checked()));

  register(item: GroupRadio): void {
    this.items.update((items) => [...items, item]);
  }

  unregister(item: GroupRadio): void {
    this.items.update((items) => items.filter((other) => other !== item));
  }

  tabIndexOf(item: GroupRadio): 0 | -1 {
    return item.checked() || !this.anyChecked() ? 0 : -1;
  }

  protected onKeydown(event: KeyboardEvent): void {
    const radios = [...this.host.querySelectorAll<HTMLElement>('[role="radio"]')].filter(
      (radio) =>
        radio.closest(this.host.localName) === this.host &&
        !radio.matches(':disabled, [aria-disabled="true"]'),
    );
    const from = radios.findIndex((radio) => radio.contains(event.target as Node));
    const target = from < 0 ? null : keyTarget(event, from, radios.length);
    if (target === null) return;

    event.preventDefault();
    const radio = radios[target];
    radio.focus();
    if (!this.atOnce() && radio.getAttribute('aria-checked') !== 'true') radio.click();
  }
}
