/**
 * Machines differ, and each of them from one minute to the next, with whatever else it does. So times count as on one that
 * takes so many milliseconds for `takeTime`.
 */
const USUAL = 11.5;

/** How much slower this machine is just now. */
export const slowness = (): number => takeTime(1) / USUAL;

/** How many milliseconds some work of every kind takes. Pages run it as well, so it uses nothing from here. */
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
