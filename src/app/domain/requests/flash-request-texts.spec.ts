import { expect, it } from 'vitest';
import { flashRequestLine } from './flash-request-texts.ts';

const NOW = '2026-05-04T10:00:00.000Z';

it.each([
  [null, 'Richiesta per il flash «Lupo».'],
  [NOW, 'Richiesta per il flash «Lupo».'],
  ['2026-05-04T16:30:00.000Z', 'Il flash «Lupo» è tenuto per te fino alle 18:30.'],
  // Already tomorrow in Rome, but not yet in London.
  ['2026-05-04T22:30:00.000Z', 'Il flash «Lupo» è tenuto per te fino a domani.'],
  ['2026-05-08T10:00:00.000Z', 'Il flash «Lupo» è tenuto per te fino all’8 mag.'],
])('the text for a design held until %s is “%s”', (holdUntil, text) =>
  expect(flashRequestLine({ title: 'Lupo', holdUntil, taken: false }, NOW)).toBe(text),
);

it('says that another client has taken the design', () => {
  const design = { title: 'Lupo', holdUntil: null, taken: true };
  expect(flashRequestLine(design, NOW)).toBe('Il flash «Lupo» l’ha preso un altro cliente.');
});
