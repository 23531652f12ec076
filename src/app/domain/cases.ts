/**
 * Whether the value is one of `some`. The compiler rejects strings that aren't in the value's type, so a rename can't
 * leave outdated ones behind.
 */
export function isOneOf<T extends string>(value: T | null | undefined, ...some: NoInfer<T>[]): boolean {
  return value != null && some.includes(value);
}

/**
 * Default case of a switch over a union, for values that only a newer server knows. A forgotten case is a compile
 * error.
 */
export const unknownCase = <T>(_case: never, instead: T): T => instead;
