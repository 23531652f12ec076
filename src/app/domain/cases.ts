/** Whether the value is one of these. Each has to be a value that it can have: one that is renamed isn't forgotten here. */
export function isOneOf<T extends string>(value: T | null | undefined, ...some: NoInfer<T>[]): boolean {
  return value != null && some.includes(value);
}

/** The last branch of a switch, for a case that only a newer server knows. One that is forgotten doesn't compile. */
export const unknownCase = <T>(_case: never, instead: T): T => instead;
