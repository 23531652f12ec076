import { withListChanges } from '../../src/app/domain/changes.ts';
import { HttpError } from './errors.ts';

/**
 * Applies the user's changes since `from` to the stored list, which another device may have changed. Throws
 * if the list is full by now.
 */
export function changedList<T extends string>(
  stored: readonly T[],
  wanted: readonly T[],
  from: readonly string[] | undefined,
  max = Infinity,
): T[] {
  if (!from) return [...wanted];
  const list = withListChanges(stored, from, wanted);
  if (list.length > Math.max(max, stored.length)) throw new HttpError('STATE_CHANGED');
  return list;
}
