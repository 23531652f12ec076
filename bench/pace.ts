/**
 * Reference time for `takeTime`, in milliseconds. All measured times are scaled to it, because machines differ and
 * their speed changes from one minute to the next.
 */
const USUAL = 11.5;

/** How much slower than the reference this machine is at the moment. */
export const slowness = (): number => takeTime(1) / USUAL;

/**
 * Measures how many milliseconds a mix of typical work takes. Also runs inside web pages, so it can't use anything from
 * this module.
 */
export function takeTime(runs: number): number {
  const times: number[] = [];
  for (let run = 0; run < runs; run++) {
    const start = performance.now();
    const texts: string[] = [];
    let sum = 0;
    for (let count = 0; count < 200_000; count++) {
      sum = (sum * 31 + count) | 0;
      if (count % 8 === 0) texts.push(String(sum));
    }
    texts.sort();
    JSON.parse(JSON.stringify(texts));
    times.push(performance.now() - start);
  }
  return times.sort((one, other) => one - other)[Math.floor(runs / 2)];
}
