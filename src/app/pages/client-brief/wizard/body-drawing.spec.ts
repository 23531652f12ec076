import { describe, expect, it } from 'vitest';
import { BODY_VIEWS, type BodyRegion } from '../../../domain/catalog/body-map.ts';
import { STAGE, figureParts } from './body-drawing.ts';
import type { Point } from './ink.ts';

/** Returns the points on a path, without the control points of its curves. */
function pointsOf(path: string): Point[] {
  return path.split(/[MCZ]/).flatMap((stroke) => {
    const numbers = stroke.split(' ').map(Number);
    return numbers.length < 2 ? [] : [[numbers.at(-2) ?? 0, numbers.at(-1) ?? 0] as const];
  });
}

function isInside([x, y]: Point, outline: readonly Point[]): boolean {
  return outline.reduce((inside, [x1, y1], index) => {
    const [x2, y2] = outline[(index + 1) % outline.length];
    const crosses = y1 > y !== y2 > y && x < ((x2 - x1) * (y - y1)) / (y2 - y1) + x1;
    return crosses ? !inside : inside;
  }, false);
}

/** Returns how much of a region's tap area is covered by the body, from 0 to 1. */
function bodyIn({ hit: [x, y, w, h] }: BodyRegion, outlines: readonly Point[][]): number {
  const steps = Array.from({ length: 20 }, (_, index) => (index + 0.5) / 20);
  const spots = steps.flatMap((across) =>
    steps.map((down): Point => [
      ((x + w * across) * STAGE.width) / 100,
      ((y + h * down) * STAGE.height) / 100,
    ]),
  );
  return spots.filter((spot) => outlines.some((outline) => isInside(spot, outline))).length / spots.length;
}

describe('the figure', () => {
  it.each(BODY_VIEWS)('covers every region that can be tapped: $id', ({ id, regions }) => {
    const outlines = figureParts(id).map(({ outline }) => pointsOf(outline));
    const empty = regions.filter((region) => bodyIn(region, outlines) < 0.35).map(({ name }) => name);
    expect(empty).toEqual([]);
  });
});
