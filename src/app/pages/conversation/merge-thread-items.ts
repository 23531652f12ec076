import type { ThreadItem } from '../../../../contract/threads.ts';

/** The items held, with those that are new to them, by the time they were written. */
export function mergeThreadItems(held: readonly ThreadItem[], fetched: readonly ThreadItem[]): ThreadItem[] {
  const known = new Set(held.map(({ id }) => id));
  const added = fetched.filter(({ id }) => !known.has(id));
  if (!added.length) return [...held];
  return [...held, ...added].sort((a, b) => Date.parse(a.createdAt) - Date.parse(b.createdAt));
}
