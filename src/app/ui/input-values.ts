import { numberAttribute } from '@angular/core';

/** An attribute widget takes its kind as the attribute's value; written bare it means the usual kind. */
export function kindOr<K extends string>(usual: K): (value: K | '') => K {
  return (value) => value || usual;
}

/** A number, or `usual` where the text is none. */
export function numberOr(usual: number): (value: unknown) => number {
  return (value) => numberAttribute(value, usual);
}

/** A number, or none for an absent value and a text that is no number. */
export function optionalNumber(value: unknown): number | undefined {
  const number = numberAttribute(value);
  return Number.isNaN(number) ? undefined : number;
}
