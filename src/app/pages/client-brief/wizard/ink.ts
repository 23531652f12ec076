/** Lines and dots as a tattoo machine makes them: a steady outline, and shade built up from single points. */

export type Point = readonly [x: number, y: number];

/** An edge in the shade: its dots thin out over `reach` units to its left (negative: to its right). */
export interface Shade {
  readonly edge: readonly Point[];
  readonly reach: number;
}

/** How far a line swings out between two points. */
const SWING = 0.34;
const DOTS_PER_UNIT = 1.5;

/** One smooth line through all points, as path data. A point given twice makes a corner. */
export function inkLine(points: readonly Point[]): string {
  const swing = (at: number, length: number): Point => {
    const [fromX, fromY] = points[Math.max(0, at - 1)];
    const [toX, toY] = points[Math.min(points.length - 1, at + 1)];
    const scale = (length * SWING) / (Math.hypot(toX - fromX, toY - fromY) || 1);
    return [(toX - fromX) * scale, (toY - fromY) * scale];
  };
  const strokes = points.slice(1).map(([x, y], index) => {
    const [startX, startY] = points[index];
    const length = Math.hypot(x - startX, y - startY);
    const [outX, outY] = swing(index, length);
    const [inX, inY] = swing(index + 1, length);
    return `C${place(startX + outX, startY + outY)} ${place(x - inX, y - inY)} ${place(x, y)}`;
  });
  return `M${place(...points[0])}${strokes.join('')}`;
}

/** Path data of dots only: strokes without length, which round caps turn into points. */
export function dotwork(shades: readonly Shade[]): string {
  const chance = steadyChance();
  return shades
    .flatMap(({ edge, reach }) =>
      edge.slice(1).flatMap(([endX, endY], index) => {
        const [x, y] = edge[index];
        const length = Math.hypot(endX - x, endY - y);
        const [alongX, alongY] = [(endX - x) / length, (endY - y) / length];
        const count = Math.round(length * DOTS_PER_UNIT);
        return Array.from({ length: count }, (_, dot) => {
          const along = ((dot + chance()) / count) * length;
          const away = reach * chance() ** 2.1 + Math.sign(reach) * 0.6;
          return `M${place(x + alongX * along + alongY * away, y + alongY * along - alongX * away)}h0`;
        });
      }),
    )
    .join('');
}

/** Numbers between 0 and 1 that look thrown but are the same every time. */
function steadyChance(): () => number {
  let state = 7;
  return () => (state = (state * 16_807) % 2_147_483_647) / 2_147_483_647;
}

function place(x: number, y: number): string {
  return `${+x.toFixed(1)} ${+y.toFixed(1)}`;
}
