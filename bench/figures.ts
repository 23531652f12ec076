/** A measured value, and its limit if it has one. */
export interface Figure {
  readonly what: string;
  readonly measured: number;
  readonly unit: string;
  readonly atMost?: number;
}
