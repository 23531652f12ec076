/** A measured value and its limits. */
export interface Figure {
  readonly what: string;
  readonly measured: number;
  readonly unit: string;
  readonly atMost?: number;
  readonly atLeast?: number;
}

export function isMissed({ measured, atMost = Infinity, atLeast = -Infinity }: Figure): boolean {
  return measured > atMost || measured < atLeast;
}
