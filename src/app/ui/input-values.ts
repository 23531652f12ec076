import { numberAttribute } from '@angular/core';

/**
 * For directives whose selector attribute also sets their kind. The attribute without a value means the `usual` kind.
 */
export function kindOr<K extends string>(usual: K): (value: K | '') => K {
  return (value) => value || usual;
}

/** Converts an input to a number, or to `usual` if it isn't one. */
export function numberOr(usual: number): (value: unknown) => number {
  return (value) => numberAttribute(value, usual);
}

/** Converts an input to a number, or to undefined if it is absent or not a number. */
export function optionalNumber(value: unknown): number | undefined {
  const number = numberAttribute(value);
  return Number.isNaN(number) ? undefined : number;
}
