/**
 * Two devices change the same record, each knowing it as it was when the page was opened. A page sends what its
 * person changed, and the same is changed in the record as it is by now: nothing newer is undone.
 */

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** What a page sends: the fields that were changed, with the earlier lists of those that are lists. */
export function changedFields<T extends object>(before: T, after: T): Changed<T> {
  const changed = Object.keys(after).filter((key) => !isSame(before[key as keyof T], after[key as keyof T]));
  const lists = changed.filter((key) => Array.isArray(before[key as keyof T]));
  const fieldsOf = (record: T, keys: readonly string[]) =>
    Object.fromEntries(keys.map((key) => [key, record[key as keyof T]]));
  return {
    ...fieldsOf(after, changed),
    ...(lists.length && { from: fieldsOf(before, lists) }),
  } as Changed<T>;
}

type Changed<T> = Partial<T> & { readonly from?: Readonly<Record<string, string[]>> };

/** Appended at the end when it is to be there. */
export function withMember<T>(list: readonly T[], member: T, isIn: boolean): T[] {
  const others = list.filter((each) => each !== member);
  return isIn ? [...others, member] : others;
}

/** The list as it is now, with what was added to and taken out of an older copy of it. */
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

/** The record as it is now, with the fields that were changed in an older copy of it. */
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
