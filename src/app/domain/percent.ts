/** Whole percentages of a size, halves up: 55 % of 10 is 6. */
export function percentOf(value: number, percent: number): number {
  return Math.round((value * percent) / 100);
}
