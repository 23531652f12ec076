import { existsSync } from 'node:fs';
import { describe, expect, it } from 'vitest';
import { STYLE_EXPLANATIONS } from '../domain/catalog/style-explanations.ts';
import {
  bannerPhotoKey,
  fallbackPhotoKey,
  roseKey,
  seedHash,
  STOCK_IMAGES,
  stockKeyOf,
  stockSrcset,
  stockThumbUrl,
  studioPhotoKey,
} from './stock-pictures.ts';

describe('the stock image of a record', () => {
  it.each([
    ['', 0],
    [null, 0],
    ['abc', 96_354],
    // an emoji counts as two UTF-16 code units
    ['🐍', (0xd83d * 31 + 0xdc0d) % 99_991],
  ])('for the seed %j uses the hash %i', (seed, hash) => {
    expect(seedHash(seed)).toBe(hash);
  });

  it('depends on the seed', () => {
    expect([bannerPhotoKey('abc'), studioPhotoKey('abc'), bannerPhotoKey(''), studioPhotoKey(null)]).toEqual([
      'corpse-bride',
      'studio-sofa',
      'panther-arm',
      'studio-sofa',
    ]);
  });

  it.each([
    [[], 'sleeve-japanese-bw'],
    ['Lettering', 'lettering-chest'],
    [['Traditional', 'Lettering'], 'lettering-chest'],
    ['Neo-traditional', 'panther-roses'],
    ['Realismo a colori', 'eye-rose-bw'],
    ['Fine line', 'sleeve-japanese-bw'],
  ])('depends on the styles first: %j gives %s', (styles, key) => {
    expect(fallbackPhotoKey('abc', styles)).toBe(key);
  });
});

describe('the files of stock images', () => {
  it.each([
    ['/img/panther-arm.webp', 'panther-arm'],
    ['/img/panther-arm-320.webp', 'panther-arm'],
    ['/img/eye-rose-bw-160.webp', 'eye-rose-bw'],
    ['/img/constructor.webp', undefined],
    ['/img/panther-arm.webp?v=2', undefined],
    ['/img/Panther-arm.webp', undefined],
    ['/media/panther-arm.webp', undefined],
    [null, undefined],
  ])('are recognised by their path: %j is %j', (path, key) => {
    expect(stockKeyOf(path)).toBe(key);
  });

  it('exist in every width', () => {
    const keys = [
      ...Object.keys(STOCK_IMAGES).map((name) => stockKeyOf(`/img/${name}.webp`)),
      ...Object.keys(STYLE_EXPLANATIONS).map(roseKey),
    ].filter((key) => key !== undefined);
    expect(keys).toHaveLength(16 + 11);
    const paths = keys.flatMap((key) => [
      stockThumbUrl(key),
      ...stockSrcset(key)
        .split(', ')
        .map((source) => source.split(' ')[0]),
    ]);
    expect(paths.filter((path) => !existsSync(`public${path}`))).toEqual([]);
  });
});
