/** Returns the percentage of a value as a whole number: 55 % of 10 is 6. */
export function percentOf(value: number, percent: number): number {
  return Math.round((value * percent) / 100);
}
