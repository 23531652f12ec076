import { describe, expect, it } from 'vitest';
import { inCatalogue } from '../translate.ts';
import { flashSpecLine, wantedSpecLine } from './spec-lines.ts';
import { wantedCardSpecLine, wantedLinkLine } from './wanted-cards.ts';

describe('the summary of a wanted post', () => {
  const arms = [{ name: 'Braccio sx intero' }, { name: 'Braccio dx' }, { name: 'Polso sx' }];

  it('names each zone once, without its side', () => {
    expect(wantedSpecLine({ places: arms, sizeMinCm: 10, sizeMaxCm: 15, reducedRate: true })).toBe(
      'Braccio o polso · 10–15 cm · tariffa ridotta',
    );
    const english = { locale: 'en', messages: new Map([['Braccio', 'Arm']]) } as const;
    expect(
      inCatalogue(english, () => wantedSpecLine({ places: arms, styles: [{ name: 'Giapponese' }] })),
    ).toBe('Arm or polso · Japanese');
    expect(wantedCardSpecLine({ places: [], zones: arms.slice(0, 1), priceNote: ' 80 €/h ' })).toBe(
      'Braccio · 80 €/h',
    );
  });

  it.each([
    [null, null, ''],
    [0, 12, '12 cm'],
    [12, null, '12+ cm'],
    [10, 25, '10+ cm'],
    [12, 12, '12 cm'],
  ])('shows a size from %s to %s cm as %j', (sizeMinCm, sizeMaxCm, text) => {
    expect(wantedSpecLine({ sizeMinCm, sizeMaxCm })).toBe(text);
  });

  it('has a link text with the city, if it is known', () => {
    expect(wantedLinkLine({ city: ' ', artist: { city: 'Bologna' } })).toBe('Bologna · vedi profilo');
    expect(wantedLinkLine({})).toBe('vedi profilo');
  });
});

it('the summary of a flash design contains style, size and price', () => {
  expect(
    flashSpecLine({ styles: [{ name: 'Fineline' }], sizeMinCm: 8, sizeMaxCm: 20, priceCents: 15_000 }),
  ).toBe('Fineline · 8–20 cm · 150 € · prezzo e misura già fissati');
});
