import { type WritableSignal, linkedSignal, untracked } from '@angular/core';
import { withChanges } from '../domain/changes.ts';

/** Holds what somebody types: it begins as the inputs say, and what they say later doesn't overwrite it. */
export function typed<T>(first: () => T): WritableSignal<T> {
  return linkedSignal(() => untracked(first));
}

/** The same for a form over a record that others change too: what nobody has touched in it follows the record. */
export function typedForm<T extends object>(record: () => T): WritableSignal<T> {
  return linkedSignal<T, T>({
    source: record,
    computation: (now, before) => (before ? withChanges(now, before.source, before.value) : now),
  });
}
