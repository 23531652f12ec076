/** The indexes of `count` places, from 0; none for a count below 1. */
export function places(count: number): number[] {
  return Array.from({ length: Math.max(0, count) }, (_, index) => index);
}
