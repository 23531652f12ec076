/** Whether the value is one of these. Each has to be a value that it can have: one that is renamed isn't forgotten here. */
export function isOneOf<T extends string>(value: T | null | undefined, ...some: NoInfer<T>[]): boolean {
  return value != null && some.includes(value);
}
