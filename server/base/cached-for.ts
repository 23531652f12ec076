const MAX_ENTRIES = 300;

/** Caches the result of `work` per key for `freshMs`. Concurrent callers share one run. */
export function cachedFor<Result>(freshMs: number, work: (key: string) => Promise<Result>) {
  const kept = new Map<string, { at: number; result: Promise<Result> }>();
  return (key: string): Promise<Result> => {
    const known = kept.get(key);
    if (known && Date.now() - known.at < freshMs) return known.result;
    const result = work(key);
    kept.delete(key);
    kept.set(key, { at: Date.now(), result });
    result.catch(() => kept.delete(key));
    const [oldest] = kept.keys();
    if (kept.size > MAX_ENTRIES && oldest !== undefined) kept.delete(oldest);
    return result;
  };
}
