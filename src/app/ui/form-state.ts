import { type WritableSignal, linkedSignal, untracked } from '@angular/core';
import { withChanges } from '../domain/changes.ts';

/**
 * Returns a signal for a value that the user edits. `first` returns the initial value. Later changes to the
 * signals that it reads don't overwrite the user's edits.
 */
export function formState<T>(first: () => T): WritableSignal<T> {
  return linkedSignal(() => untracked(first));
}

/**
 * Like `formState`, but for a record that other users may change too. Fields that the user hasn't edited
 * follow the record.
 */
export function syncedFormState<T extends object>(record: () => T): WritableSignal<T> {
  return linkedSignal<T, T>({
    source: record,
    computation: (now, before) => (before ? withChanges(now, before.source, before.value) : now),
  });
}
