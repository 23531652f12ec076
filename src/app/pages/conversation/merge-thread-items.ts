import type { ThreadItem } from '../../../../contract/threads.ts';

/** Adds the fetched items that aren't in the list yet, and sorts by time. */
export function mergeThreadItems(held: readonly ThreadItem[], fetched: readonly ThreadItem[]): ThreadItem[] {
  const known = new Set(held.map(({ id }) => id));
  const added = fetched.filter(({ id }) => !known.has(id));
  if (!added.length) return [...held];
  return [...held, ...added].sort((a, b) => Date.parse(a.createdAt) - Date.parse(b.createdAt));
}
