/**
 * Merges edits of the same record from two devices. A page sends only the fields that its user changed. They are
 * applied to the record's current state, so newer changes aren't undone.
 */

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** Returns the changed fields. `from` has the previous values of changed lists, so that the lists can be merged. */
export function changedFields<T extends object>(before: T, after: T): Changed<T> {
  const changed = Object.keys(after).filter((key) => !isSame(before[key as keyof T], after[key as keyof T]));
  const lists = changed.filter((key) => Array.isArray(before[key as keyof T]));
  return {
    ...pickFields(after, changed),
    ...(lists.length && { from: pickFields(before, lists) }),
  } as Changed<T>;
}

/** Returns a copy of the record with only these fields. Ignores names that the record doesn't have. */
export function pickFields<T extends object>(record: T, names: readonly string[]): Partial<T> {
  return Object.fromEntries(Object.entries(record).filter(([name]) => names.includes(name))) as Partial<T>;
}

type Changed<T> = Partial<T> & { readonly from?: Readonly<Record<string, string[]>> };

/** Puts the member at the end of the list, or removes it. */
export function withMember<T>(list: readonly T[], member: T, isIn: boolean): T[] {
  const others = list.filter((each) => each !== member);
  return isIn ? [...others, member] : others;
}

/** Applies additions and removals made in an older copy of the list to the current one. */
export function withListChanges<T extends string>(
  now: readonly T[],
  before: readonly string[],
  after: readonly T[],
): T[] {
  return [
    ...now.filter((item) => after.includes(item) || !before.includes(item)),
    ...after.filter((item) => !before.includes(item) && !now.includes(item)),
  ];
}

/** Applies changes made in an older copy of the record to the current one. */
export function withChanges<T extends object>(now: T, before: T, after: T): T {
  const merged = Object.entries(after).map(([key, value]: [string, unknown]) => {
    const [current, shown] = [now, before].map((record) => record[key as keyof T] as unknown);
    if (isSame(shown, value)) return [key, current];
    const areLists = [current, shown, value].every(Array.isArray);
    return [
      key,
      areLists ? withListChanges(current as string[], shown as string[], value as string[]) : value,
    ];
  });
  return { ...now, ...Object.fromEntries(merged) } as T;
}
