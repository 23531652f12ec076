/**
 * Draws lines like those of a tattoo machine: steady outlines, strokes that swell and taper off, and shading
 * in rows.
 */

export type Point = readonly [x: number, y: number];

/** An edge to shade. The strokes extend `reach` units to its left (negative: right). */
export interface Shade {
  readonly edge: readonly Point[];
  readonly reach: number;
}

/** How strongly a line curves between two points. */
const SWING = 0.34;
/** Distance between the strokes of a shade. */
const ROW = 1.9;
/** Width of a shade's stroke at the edge. */
const ROOT = 0.9;

/** Returns path data for a smooth line through all points. A point that is given twice makes a corner. */
export function inkLine(points: readonly Point[]): string {
  return `M${place(points[0])}${bends(points)
    .map(([, out, into, end]) => `C${place(out)} ${place(into)} ${place(end)}`)
    .join('')}`;
}

/** Returns a stroke that starts thin, swells to its full weight and tapers off again. */
export function brushStroke(points: readonly Point[], weight: number): string {
  const last = points.length - 1;
  const side = (half: number) =>
    points.map((point, at) => {
      const [x, y] = direction(points[Math.max(0, at - 1)], points[Math.min(last, at + 1)]);
      const swell = half * Math.sin((Math.PI * at) / last);
      return [point[0] - y * swell, point[1] + x * swell] as const;
    });
  return `${inkLine([...side(weight / 2), ...side(-weight / 2).reverse()])}Z`;
}

/**
 * Returns rows of strokes from the edges towards the middle of the form. They are longest halfway along the
 * edge.
 */
export function hatching(shades: readonly Shade[]): string {
  return shades
    .flatMap(({ edge, reach }) => {
      const rows = alongLine(edge, ROW);
      return rows.map(({ at, along: [x, y] }, row) => {
        const swell = Math.sin((Math.PI * (row + 0.5)) / rows.length) ** 0.8;
        const length = reach * swell * (row % 2 ? 0.62 : 1);
        const lean = Math.abs(length) * 0.22;
        const tip: Point = [y * length + x * lean, y * lean - x * length];
        const bow: Point = [y * length * 0.55, -x * length * 0.55];
        return `M${place(at)}q${place(bow)} ${place(tip)}L${place([at[0] + x * ROOT, at[1] + y * ROOT])}`;
      });
    })
    .join('');
}

type Bend = readonly [start: Point, out: Point, into: Point, end: Point];

function bends(points: readonly Point[]): Bend[] {
  const swing = (at: number, length: number): Point => {
    const [x, y] = direction(points[Math.max(0, at - 1)], points[Math.min(points.length - 1, at + 1)]);
    return [x * length * SWING, y * length * SWING];
  };
  return points.slice(1).map((end, index) => {
    const start = points[index];
    const length = Math.hypot(end[0] - start[0], end[1] - start[1]);
    const [outX, outY] = swing(index, length);
    const [inX, inY] = swing(index + 1, length);
    return [start, [start[0] + outX, start[1] + outY], [end[0] - inX, end[1] - inY], end];
  });
}

/** Returns points at equal distances on the smooth line, with its direction at each of them. */
function alongLine(points: readonly Point[], step: number): { at: Point; along: Point }[] {
  const trail = bends(points).flatMap((bend) => [0, 0.2, 0.4, 0.6, 0.8].map((part) => on(bend, part)));
  trail.push(points[points.length - 1]);
  const found: { at: Point; along: Point }[] = [];
  let walked = step / 2;
  trail.slice(1).forEach((end, index) => {
    const start = trail[index];
    const length = Math.hypot(end[0] - start[0], end[1] - start[1]);
    const along = direction(start, end);
    for (; walked < length; walked += step) {
      found.push({ at: [start[0] + along[0] * walked, start[1] + along[1] * walked], along });
    }
    walked -= length;
  });
  return found;
}

function on([start, out, into, end]: Bend, part: number): Point {
  const rest = 1 - part;
  const mix = (axis: 0 | 1) =>
    rest ** 3 * start[axis] +
    3 * rest ** 2 * part * out[axis] +
    3 * rest * part ** 2 * into[axis] +
    part ** 3 * end[axis];
  return [mix(0), mix(1)];
}

function direction([fromX, fromY]: Point, [toX, toY]: Point): Point {
  const length = Math.hypot(toX - fromX, toY - fromY) || 1;
  return [(toX - fromX) / length, (toY - fromY) / length];
}

function place([x, y]: Point): string {
  return `${+x.toFixed(1)} ${+y.toFixed(1)}`;
}
