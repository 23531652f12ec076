/**
 * The body that the map shows, drawn point by point on a stage of 190 by 418. Its limbs lie where the catalogue
 * has its regions, so whoever taps a forearm taps the arm.
 *
 * Lines are written "x,y x,y …". Seen from the front or from behind only one half of the body is written, and x
 * is the distance from the middle; the other half is its mirror image.
 */
import type { BodyViewId } from '../../../domain/body-regions.ts';
import { once } from '../../../domain/once.ts';
import { type Point, dotwork, inkLine } from './ink.ts';

export const STAGE = { width: 190, height: 418 } as const;

const MIDDLE = STAGE.width / 2;

/** One part of the figure as path data. */
export interface FigurePart {
  readonly outline: string;
  readonly lines: string;
  readonly dots: string;
  /** On the far side of the body. */
  readonly far: boolean;
}

interface Sketch {
  readonly outline: string;
  readonly lines: readonly string[];
  /** Edges in the shade, and how far the shade reaches to their left (negative: to their right). */
  readonly shades: readonly (readonly [edge: string, reach: number])[];
}

const HALF_OUTLINE = `
  0,2.5 8,4 14,10 16,18 16.2,20 17.6,20.5 17.4,26 15.4,30 12.8,36 9,42 8.2,48 9.6,53 17,58 28,61 42,63
  50,67.5 55,78 56.6,92 55.5,110 55.8,126 58.5,140 57,160 53.2,184 55.2,192 56.8,200 54.4,209.5 50.5,212.4
  47.5,209 45.8,203 43,200 43.6,194 45.8,187 44,165 43.5,145 43,128 41.5,110 39.5,93 39.5,93 36.5,112
  32.5,130 31,142 32.5,156 33.5,168 33,182 31.5,200 29.5,225 26.5,250 25.5,262 26.5,275 27.5,290 25.5,310
  21.5,330 20.5,338 24,346 28,354 26,359 18,360 10,358.5 8.5,350 10.5,338 9,320 6.5,295 7.5,275 8,262
  6.5,245 4.8,220 3.2,200 1.8,190 0,186`;

const HALF_SHADES: Sketch['shades'] = [
  ['16.2,8 16.5,18 16,29 12.8,36 9,42', 9],
  ['9,42 8.2,48 9.6,53 17,58', 6],
  ['50,67.5 55,78 56.6,92 55.5,110 55.8,126', 13],
  ['55.8,126 58.5,140 57,160 53.2,184 55.2,192 56.8,200', 10],
  ['39.5,93 36.5,112 32.5,130 31,142 32.5,156 33.5,168 33,182', 18],
  ['33,182 31.5,200 29.5,225 26.5,250 25.5,262', 17],
  ['25.5,262 26.5,275 27.5,290 25.5,310', 14],
  ['25.5,310 21.5,330 20.5,338', 8],
  ['6.5,245 4.8,220 3.2,200 1.8,190', 7],
];

const FINGERS = ['53,210.5 52.6,203', '50,211.5 49.8,203'];

const FRONT: Sketch = {
  outline: HALF_OUTLINE,
  lines: [
    ...FINGERS,
    '3,61 12,60.5 24,62 35,64.5', // collarbone
    '7.4,47 5,55 2.6,61',
    '0,68 0,89',
    '4,92 13,96 24,95.5 33,91 39.5,84', // chest
    '39.5,93 41,85 43.5,78',
    '0,103 0,135',
    '3,104 11,110 19,119 24,129', // ribs
    '1.8,142.5 0,145.4',
    '32.5,159 23,170 13,179',
    '52.5,127 48,129.5 44.5,128', // elbow
    '21.5,257 16.5,253.5 11.5,257', // knee
    '21,267.5 16.5,271 12,267.5',
    '17,284 15.5,305 16,325',
    '23,358.5 22,354', // toes
    '18.5,359 18,354.5',
    '14,358.5 14,354',
  ],
  shades: [...HALF_SHADES, ['39.5,84 33,91 24,95.5 13,96 4,92', 9]],
};

const BACK: Sketch = {
  outline: HALF_OUTLINE,
  lines: [
    ...FINGERS,
    '0,40 6,41 9,39', // hairline
    '4,47 5.5,54 11,60',
    '0,58 0,148', // spine
    '10,74 15,88 24,99 32,96 36,84', // shoulder blade
    '12,73 22,70 33,69',
    '39.5,93 41,85 43.5,78',
    '52,124 48.5,128 45.5,124', // elbow
    '8,160 12,163',
    '0,164 0,186',
    '2.5,187 12,190.5 22,189 29,183',
    '22.5,259 16.5,262 10.5,259', // knee
    '17,276 16.5,300 17.5,312',
    '17.5,322 16.5,345', // heel
    '22,352 17,354.5 12,352',
  ],
  shades: [
    ...HALF_SHADES,
    ['36,84 32,96 24,99 15,88 10,74', 9],
    ['29,183 22,189 12,190.5 2.5,187', 10],
    ['1,75 1,148', -6],
  ],
};

/** Looking left. */
const SIDE: Sketch = {
  outline: `
    88,2.3 76,7 70,16 70.2,21 70.6,24 68.2,28.6 70.6,30.6 70,33.2 71.2,35.6 71.4,39.6 75,43 82.5,44 85.2,49
    84.6,56 78.5,65 73.4,78 72.6,92 75.5,108 77,125 76,145 75,160 75.4,176 74.6,195 75.6,220 78.2,245 77,257
    78,268 80,285 82.6,310 84,332 82,341.5 74.5,348 66.6,352.5 64.9,357 68.5,359.5 85,358.8 99,359.6
    104.6,356.5 103.4,348 99,338 96.2,325 100.4,301 101.4,285 99,270 97.6,260 102,240 104.6,216 105.5,200
    110,191 117.5,183 121,172 118.6,160 112,148 110.4,137 115.5,116 119.6,96 118.6,80 112.5,65 103.8,55.5
    102.4,47.5 108,37 110,24 106,10.5 97,3.6 88,2.3`,
  lines: [
    '91,20 94,17.5 96.6,20.5 95,26 92,27.6 91.4,23', // ear
    '76,43 86,39.5 91,31', // jaw
    '98,30 95,44 88,57',
    '113,72 106,84 106.5,98 112,106', // shoulder blade
    '100,99 92,106 82,108', // ribs
    '101,109 94,115 84,117',
    '102,119 96,124 87,126',
    '77,158 90,151.5 104,156', // hip
    '105.5,200 101.5,190 103,180',
    '92,192 90,222 88,248',
    '80,252 86,256 86,264 81,268', // knee
    '93,272 93.5,298 90.5,326',
    '91,343 94,341 95,344.5', // ankle
    '68,357 71,354.5',
  ],
  shades: [
    ['106,10.5 110,24 108,37 102.4,47.5 103.8,55.5', -11],
    ['112.5,65 118.6,80 119.6,96 115.5,116 110.4,137 112,148', -18],
    ['112,148 118.6,160 121,172 117.5,183 110,191 105.5,200', -15],
    ['105.5,200 104.6,216 102,240 97.6,260', -15],
    ['97.6,260 99,270 101.4,285 100.4,301 96.2,325 99,338', -12],
    ['91,31 86,39.5 76,43', -6],
  ],
};

const FAR_ARM: Sketch = {
  outline: `
    86,58.5 74,62.5 63,69.5 57.8,88 58.8,108 58.2,126 55.6,141 57,160 60,183 57.4,192 58,203 61.5,209 65.5,208
    67.5,203 71,199 70.6,192 68.4,184 71.5,165 73.6,145 72.6,128 75,110 82,95 86,58.5`,
  lines: ['61,126 66,129 70,127', '62,208 62.4,201'],
  shades: [['75,110 72.6,128 73.6,145 71.5,165 68.4,184', -9]],
};

const front = once(() => [mirrored(FRONT)]);
const back = once(() => [mirrored(BACK)]);
const side = once(() => [asWritten(FAR_ARM, true), asWritten(SIDE)]);

/** From the back to the front. Both sides share one drawing, a schematic profile. */
export function figureParts(view: BodyViewId): readonly FigurePart[] {
  if (view === 'LEFT' || view === 'RIGHT') return side();
  return view === 'BACK' ? back() : front();
}

function asWritten({ outline, lines, shades }: Sketch, far = false): FigurePart {
  return {
    outline: inkLine(points(outline)),
    lines: lines.map((line) => inkLine(points(line))).join(''),
    dots: dotwork(shades.map(([edge, reach]) => ({ edge: points(edge), reach }))),
    far,
  };
}

function mirrored({ outline, lines, shades }: Sketch): FigurePart {
  const half = points(outline);
  return {
    outline: inkLine([...onTheLeft(half), ...onTheRight(half).reverse()]),
    lines: lines
      .map(points)
      .flatMap((line) => [inkLine(onTheLeft(line)), inkLine(onTheRight(line))])
      .join(''),
    dots: dotwork(
      shades.flatMap(([edge, reach]) => [
        { edge: onTheLeft(points(edge)), reach },
        { edge: onTheRight(points(edge)), reach: -reach },
      ]),
    ),
    far: false,
  };
}

function points(text: string): Point[] {
  return text
    .trim()
    .split(/\s+/)
    .map((pair) => {
      const [x, y] = pair.split(',').map(Number);
      return [x, y];
    });
}

function onTheLeft(half: readonly Point[]): Point[] {
  return half.map(([distance, y]) => [MIDDLE - distance, y]);
}

function onTheRight(half: readonly Point[]): Point[] {
  return half.map(([distance, y]) => [MIDDLE + distance, y]);
}
