/** Returns the indexes of a list with `count` items. Empty if `count` is below 1. */
export function indexesOf(count: number): number[] {
  return Array.from({ length: Math.max(0, count) }, (_, index) => index);
}
