/** Cuts up what is too much for one statement: some people have thousands of everything. */
export function piecesOf<T>(all: readonly T[], size = 500): T[][] {
  const count = Math.ceil(all.length / size);
  return Array.from({ length: count }, (_, index) => all.slice(index * size, (index + 1) * size));
}
