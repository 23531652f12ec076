import { type WritableSignal, linkedSignal, untracked } from '@angular/core';
import { withChanges } from '../domain/changes.ts';

/**
 * Holds a value that the user edits. The inputs set its initial value, but later changes to them don't overwrite it.
 */
export function formState<T>(first: () => T): WritableSignal<T> {
  return linkedSignal(() => untracked(first));
}

/**
 * Like `formState`, but for a form whose record others may change too. Fields that the user hasn't edited follow the
 * record.
 */
export function syncedFormState<T extends object>(record: () => T): WritableSignal<T> {
  return linkedSignal<T, T>({
    source: record,
    computation: (now, before) => (before ? withChanges(now, before.source, before.value) : now),
  });
}
