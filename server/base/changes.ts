import { withListChanges } from '../../src/app/domain/changes.ts';
import { Refusal } from './errors.ts';

/**
 * A list as it is to be stored: what the page changed in the one that it showed (`from`) is changed in the stored one.
 * An addition for which there is no room by now is refused.
 */
export function changedList<T extends string>(
  stored: readonly T[],
  wanted: readonly T[],
  from: readonly string[] | undefined,
  max = Infinity,
): T[] {
  if (!from) return [...wanted];
  const list = withListChanges(stored, from, wanted);
  if (list.length > Math.max(max, stored.length)) throw new Refusal('STATE_CHANGED');
  return list;
}
