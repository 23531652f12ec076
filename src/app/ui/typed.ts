import { type WritableSignal, linkedSignal, untracked } from '@angular/core';

/** Holds what somebody types: it begins as the inputs say, and what they say later doesn't overwrite it. */
export function typed<T>(first: () => T): WritableSignal<T> {
  return linkedSignal(() => untracked(first));
}
