// Creates a font with the small symbols between our words: arrows, a tick, a cross and triangles. Neither text font has
// them, and devices may replace them with coloured emoji.
import { writeFile } from 'node:fs/promises';
import subsetFont from 'subset-font';

const EM = 1000;
/** Stroke width, the same as in Archivo, and the height at which all symbols are centred. */
const PEN = 86;
const MIDDLE = 343;

const arrow = [
  [
    [70, MIDDLE],
    [650, MIDDLE],
  ],
  [
    [420, MIDDLE + 240],
    [660, MIDDLE],
    [420, MIDDLE - 240],
  ],
];
const arrowOut = [
  [
    [100, 75],
    [560, 535],
  ],
  [
    [190, 565],
    [590, 565],
    [590, 165],
  ],
];
const tick = [
  [
    [80, 330],
    [290, 120],
    [680, 590],
  ],
];
const cross = [
  [
    [110, MIDDLE - 240],
    [590, MIDDLE + 240],
  ],
  [
    [110, MIDDLE + 240],
    [590, MIDDLE - 240],
  ],
];
const triangle = (centre, half, height) => [
  [centre - half, MIDDLE - height / 2],
  [centre, MIDDLE + height / 2],
  [centre + half, MIDDLE - height / 2],
];

const mapped = (strokes, change) => strokes.map((stroke) => stroke.map(([x, y]) => change(x, y)));
const upsideDown = (corners) => corners.map(([x, y]) => [x, 2 * MIDDLE - y]);

const signs = [
  { sign: '→', width: 760, shapes: arrow.map(inked) },
  { sign: '←', width: 760, shapes: mapped(arrow, (x, y) => [760 - x, y]).map(inked) },
  { sign: '↑', width: 760, shapes: mapped(arrow, (x, y) => [y - MIDDLE + 380, x - 380 + MIDDLE]).map(inked) },
  { sign: '↓', width: 760, shapes: mapped(arrow, (x, y) => [y - MIDDLE + 380, 380 - x + MIDDLE]).map(inked) },
  { sign: '↗', width: 690, shapes: arrowOut.map(inked) },
  { sign: '✓', width: 760, shapes: tick.map(inked) },
  { sign: '✕', width: 700, shapes: cross.map(inked) },
  { sign: '▴', width: 560, shapes: [triangle(280, 200, 340)] },
  { sign: '▾', width: 560, shapes: [upsideDown(triangle(280, 200, 340))] },
  { sign: '▲', width: 760, shapes: [triangle(380, 290, 500)] },
  { sign: '▼', width: 760, shapes: [upsideDown(triangle(380, 290, 500))] },
].sort((a, b) => a.sign.codePointAt(0) - b.sign.codePointAt(0));

/** Converts a stroke to its outline: along one side of the pen, and back along the other. */
function inked(stroke) {
  const sides = stroke.map(([x, y], index) => {
    const [fromX, fromY] = stroke[Math.max(0, index - 1)];
    const [toX, toY] = stroke[Math.min(stroke.length - 1, index + 1)];
    const before = Math.atan2(y - fromY, x - fromX);
    const after = Math.atan2(toY - y, toX - x);
    const isEnd = index === 0 || index === stroke.length - 1;
    const direction = index === 0 ? after : before;
    const turn = isEnd ? 0 : Math.atan2(Math.sin(after - before), Math.cos(after - before)) / 2;
    const reach = PEN / 2 / Math.cos(turn);
    const normal = direction + turn + Math.PI / 2;
    return [reach * Math.cos(normal), reach * Math.sin(normal)];
  });
  const left = stroke.map(([x, y], index) => [x + sides[index][0], y + sides[index][1]]);
  const right = stroke.map(([x, y], index) => [x - sides[index][0], y - sides[index][1]]);
  return [...left, ...right.reverse()];
}

/** Font outlines must run clockwise. */
function clockwise(corners) {
  const area = corners.reduce((sum, [x, y], index) => {
    const [nextX, nextY] = corners[(index + 1) % corners.length];
    return sum + x * nextY - nextX * y;
  }, 0);
  return area > 0 ? corners.toReversed() : corners;
}

const u16 = (...values) => values.flatMap((value) => [(value >> 8) & 255, value & 255]);
const u32 = (...values) => values.flatMap((value) => u16(value >>> 16, value & 0xffff));
const padded = (bytes) => [...bytes, ...Array((4 - (bytes.length % 4)) % 4).fill(0)];

function glyph(shapes) {
  const outlines = shapes.map((shape) => clockwise(shape).map((point) => point.map(Math.round)));
  const points = outlines.flat();
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)];
  const steps = (values) => values.flatMap((value, index) => u16(value - (values[index - 1] ?? 0)));
  let last = -1;
  return padded([
    ...u16(outlines.length, Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)),
    ...u16(...outlines.map((outline) => (last += outline.length))),
    ...u16(0),
    ...points.map(() => 1),
    ...steps(xs),
    ...steps(ys),
  ]);
}

function font() {
  const empty = { width: EM / 2, outline: [] };
  const glyphs = [empty, ...signs.map(({ width, shapes }) => ({ width, outline: glyph(shapes) }))];
  const offsets = glyphs.reduce((list, { outline }) => [...list, list.at(-1) + outline.length], [0]);
  const codes = signs.map(({ sign }) => sign.codePointAt(0));
  const [ascent, descent] = [878, -210];

  // One segment for each symbol, and one that terminates the list.
  const segments = [...codes, 0xffff];
  const count = segments.length;
  const half = 2 ** Math.floor(Math.log2(count));
  const mapping = [
    ...u16(4, 16 + count * 8, 0, count * 2, half * 2, Math.log2(half), (count - half) * 2),
    ...u16(...segments, 0, ...segments),
    ...u16(...codes.map((code, index) => index + 1 - code), 1),
    ...u16(...segments.map(() => 0)),
  ];
  const names = [1, 2, 4, 6].map((id) => [id, id === 2 ? 'Regular' : 'VelloraSigns']);
  const letters = names.map(([, text]) => u16(...[...text].map((letter) => letter.charCodeAt(0))));
  const nameOffsets = letters.map((_, index) => letters.slice(0, index).flat().length);

  const tables = {
    'OS/2': [
      ...u16(4, 600, 400, 5, 0, 650, 600, 0, 75, 650, 600, 0, 350, 50, 300, 0),
      ...Array(10).fill(0),
      ...u32(0, 0, 0, 0),
      ...[...'VLLR'].map((letter) => letter.charCodeAt(0)),
      ...u16(0x40, codes[0], codes.at(-1), ascent, descent, 0, ascent, -descent),
      ...u32(1, 0),
      ...u16(520, 690, 0, 32, 1),
    ],
    cmap: [...u16(0, 1, 3, 1), ...u32(12), ...mapping],
    glyf: glyphs.flatMap(({ outline }) => outline),
    head: [
      ...u32(0x10000, 0x10000, 0, 0x5f0f3cf5),
      ...u16(3, EM),
      ...u32(0, 0, 0, 0),
      ...u16(0, -200, 1000, 800, 0, 8, 2, 1, 0),
    ],
    hhea: [...u32(0x10000), ...u16(ascent, descent, 0, EM, 0, 0, 900, 1, 0, 0, 0, 0, 0, 0, 0, glyphs.length)],
    hmtx: glyphs.flatMap(({ width, outline }) => u16(width, (outline[2] << 8) | outline[3])),
    loca: u32(...offsets),
    maxp: [...u32(0x10000), ...u16(glyphs.length, 40, 4, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0)],
    name: [
      ...u16(0, names.length, 6 + names.length * 12),
      ...names.flatMap(([id], index) => u16(3, 1, 0x409, id, letters[index].length, nameOffsets[index])),
      ...letters.flat(),
    ],
    post: u32(0x30000, 0, 0, 0, 0, 0, 0, 0),
  };

  const list = Object.entries(tables);
  const size = 2 ** Math.floor(Math.log2(list.length));
  let offset = 12 + list.length * 16;
  const directory = list.flatMap(([tag, bytes]) => {
    const entry = [
      ...[...tag].map((letter) => letter.charCodeAt(0)),
      ...u32(checksum(bytes), offset, bytes.length),
    ];
    offset += padded(bytes).length;
    return entry;
  });
  return Buffer.from([
    ...u32(0x10000),
    ...u16(list.length, size * 16, Math.log2(size), (list.length - size) * 16),
    ...directory,
    ...list.flatMap(([, bytes]) => padded(bytes)),
  ]);
}

function checksum(bytes) {
  const buffer = Buffer.from(padded(bytes));
  let sum = 0;
  for (let at = 0; at < buffer.length; at += 4) sum = (sum + buffer.readUInt32BE(at)) >>> 0;
  return sum;
}

const woff = await subsetFont(font(), signs.map(({ sign }) => sign).join(''), { targetFormat: 'woff2' });
await writeFile(new URL('../public/fonts/vellora-signs.woff2', import.meta.url), woff);
console.log(`vellora-signs: ${woff.length} bytes`);
