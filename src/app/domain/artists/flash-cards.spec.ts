import { describe, expect, it } from 'vitest';
import { flashCardModel, ownFlashCardModel } from './flash-cards.ts';

const NOW = Date.parse('2025-05-03T10:00Z');

describe('flash cards', () => {
  const design = { id: 'f1', title: 'Rosa', imageUrl: '', status: 'AVAILABLE', priceCents: 15_000 } as const;
  const artist = { displayName: 'Anna', styles: [{ name: 'Fineline' }, { name: 'Dotwork' }] };

  it('show the design’s style, or the artist’s styles if it has none', () => {
    expect(flashCardModel({ ...design, artist, myRequestToken: 't' }, NOW)).toEqual({
      id: 'f1',
      title: 'Rosa',
      imageUrl: null,
      seed: 'RosaAnna',
      status: 'AVAILABLE',
      expired: false,
      until: '',
      price: '150 €',
      artist: { name: 'Anna', photoUrl: null, styles: 'Fineline · Dotwork' },
      requestable: true,
      mine: true,
      watching: false,
    });
    expect(flashCardModel({ ...design, artist, style: { name: 'Dotwork' } }, NOW).artist.styles).toBe(
      'Dotwork',
    );
  });

  it('select the owner’s fallback image by the title of the design', () => {
    expect(ownFlashCardModel(design, NOW).seed).toBe('mineRosa');
  });
});
