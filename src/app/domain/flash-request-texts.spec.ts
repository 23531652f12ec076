import { expect, it } from 'vitest';
import { flashRequestHoldLine } from './flash-request-texts.ts';

const NOW = '2026-05-04T10:00:00.000Z';

it.each([
  [null, 'Richiesta per il flash «Lupo».'],
  [NOW, 'Richiesta per il flash «Lupo».'],
  ['2026-05-04T16:30:00.000Z', 'Il flash «Lupo» è tenuto per te fino alle 18:30.'],
  // After midnight in Rome, not yet in London.
  ['2026-05-04T22:30:00.000Z', 'Il flash «Lupo» è tenuto per te fino a domani.'],
  ['2026-05-08T10:00:00.000Z', 'Il flash «Lupo» è tenuto per te fino all’8 mag.'],
])('a design held until %s: %s', (holdUntil, text) =>
  expect(flashRequestHoldLine('Lupo', holdUntil, NOW)).toBe(text),
);
