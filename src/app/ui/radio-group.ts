import { Directive, ElementRef, booleanAttribute, computed, inject, input, signal } from '@angular/core';

/** Where an arrow key, Home or End leads from place `from` of `count`; nowhere for any other key. */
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

/** A radio that says whether it is the chosen one. */
export interface GroupRadio {
  readonly checked: () => boolean;
}

/**
 * What groups of radios share: the arrow keys, and the knowledge whether one is chosen, since then it alone
 * stands in the tab order. A group inside another one keeps its own radios.
 */
@Directive({ host: { '(keydown)': 'onKeydown($event)' } })
export abstract class RadioGroup {
  /** A choice takes effect at once: the arrow keys only lead to it, Enter or Space makes it. */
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
