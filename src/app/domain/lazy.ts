/** Builds a value on first use and caches it. Pages that never look anything up don't need to build the index. */
export function lazy<T extends object>(build: () => T): () => T {
  let built: T | undefined;
  return () => (built ??= build());
}
