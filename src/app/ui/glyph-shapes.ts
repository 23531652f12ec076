/** One rectangle of an icon. Icons are 20 × 20 pixels in size. The rectangle is filled unless `outlined` is set. */
export interface GlyphBlock {
  readonly width: number;
  readonly height: number;
  readonly top: number;
  /** Distance from the start edge. If absent, `end` is the distance from the end edge. */
  readonly start?: number;
  readonly end?: number;
  readonly outlined?: boolean;
  /** The side on which an outlined rectangle has no border. */
  readonly open?: 'start' | 'end' | 'bottom';
  /** Corner radii in pixels, in the order of CSS `border-radius`. */
  readonly corners?: readonly number[];
  /** Rotation in degrees, about the edge from which the rectangle is positioned. */
  readonly turn?: number;
}

const ROUND = 99;

export const GLYPH_SHAPES: Readonly<Record<string, readonly GlyphBlock[]>> = {
  calendar: [
    { width: 1.5, height: 4, top: 0, start: 4, corners: [1] },
    { width: 1.5, height: 4, top: 0, start: 14.5, corners: [1] },
    { width: 20, height: 17, top: 3, start: 0, outlined: true, corners: [3] },
    { width: 20, height: 4, top: 3, start: 0, corners: [2, 2, 0, 0] },
    { width: 3, height: 3, top: 10, start: 3 },
    { width: 3, height: 3, top: 10, start: 8.5 },
    { width: 3, height: 3, top: 10, start: 14 },
    { width: 3, height: 3, top: 15, start: 3 },
    { width: 3, height: 3, top: 15, start: 8.5 },
  ],
  envelope: [
    { width: 20, height: 13, top: 4, start: 0, outlined: true, corners: [2] },
    { width: 12, height: 1.5, top: 5.5, start: 1, turn: 34 },
    { width: 12, height: 1.5, top: 5.5, end: 1, turn: -34 },
  ],
  clock: [
    { width: 18, height: 18, top: 1, start: 1, outlined: true, corners: [ROUND] },
    { width: 1.6, height: 6, top: 4.5, start: 9.2, corners: [1] },
    { width: 5.5, height: 1.6, top: 9.4, start: 9.2, corners: [1] },
  ],
  book: [
    { width: 9, height: 15, top: 3, start: 0, outlined: true, open: 'end', corners: [2, 0, 0, 2] },
    { width: 9, height: 15, top: 3, end: 0, outlined: true, open: 'start', corners: [0, 2, 2, 0] },
    { width: 1.6, height: 18, top: 1.5, start: 9.2, corners: [1] },
    { width: 4.5, height: 1.2, top: 7, start: 2.5 },
    { width: 4.5, height: 1.2, top: 10.5, start: 2.5 },
    { width: 4.5, height: 1.2, top: 7, end: 2.5 },
    { width: 4.5, height: 1.2, top: 10.5, end: 2.5 },
  ],
  banknote: [
    { width: 20, height: 12, top: 4.5, start: 0, outlined: true, corners: [2.5] },
    { width: 7, height: 7, top: 7, start: 7, outlined: true, corners: [ROUND] },
    { width: 2.5, height: 2, top: 9.5, start: 2.5 },
    { width: 2.5, height: 2, top: 9.5, end: 2.5 },
  ],
  bell: [
    {
      width: 14,
      height: 12,
      top: 3,
      start: 3,
      outlined: true,
      open: 'bottom',
      corners: [ROUND, ROUND, 0, 0],
    },
    { width: 19, height: 1.8, top: 14, start: 0.5, corners: [1] },
    { width: 4, height: 3.5, top: 16.5, start: 8, corners: [0, 0, ROUND, ROUND] },
    { width: 1.6, height: 2.5, top: 0.5, start: 9.2, corners: [1] },
  ],
  person: [
    { width: 7, height: 7, top: 1.5, start: 6.5, outlined: true, corners: [ROUND] },
    {
      width: 16,
      height: 9,
      top: 11,
      start: 2,
      outlined: true,
      open: 'bottom',
      corners: [ROUND, ROUND, 0, 0],
    },
  ],
};
