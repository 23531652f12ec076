import { type Signal, linkedSignal } from '@angular/core';

/** Goes up each time a sheet opens, and stays when it closes: what it has read or sent goes on behind it. */
export function openings(open: Signal<boolean>): Signal<number> {
  return linkedSignal<boolean, number>({
    source: open,
    computation: (isOpen, previous) => (previous?.value ?? 0) + Number(isOpen),
  });
}
