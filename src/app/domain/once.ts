/** Builds a value on first use and keeps it: an index costs nothing on pages that never look anything up. */
export function once<T extends object>(build: () => T): () => T {
  let built: T | undefined;
  return () => (built ??= build());
}
