/** The indexes of a list of `count` items; none for a count below 1. */
export function indexesOf(count: number): number[] {
  return Array.from({ length: Math.max(0, count) }, (_, index) => index);
}
