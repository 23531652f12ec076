/** Splits a list into batches, because it may be too long for a single statement. */
export function chunk<T>(all: readonly T[], size = 500): T[][] {
  const count = Math.ceil(all.length / size);
  return Array.from({ length: count }, (_, index) => all.slice(index * size, (index + 1) * size));
}
