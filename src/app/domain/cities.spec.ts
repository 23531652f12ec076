import { describe, expect, it } from 'vitest';
import { CITIES, CITY_ALIASES, cityByName, cityCoords, cityKey, citySlug, findCity } from './cities.ts';
import { cityHint } from './city-hint.ts';

describe('cities', () => {
  it.each([
    ['MILANO ', 'Milano'],
    ['Milan', 'Milano'],
    ['Bozen', 'Bolzano'],
    ["Reggio nell'Emilia", 'Reggio Emilia'],
    ['Forli', 'Forlì'],
    ['l aquila', "L'Aquila"],
    ['Sesto', 'Sesto San Giovanni'],
    ['Monza e Brianza', 'Monza'],
  ])('%j is %s', (typed, name) => {
    expect(cityByName(typed)?.name).toBe(name);
  });

  it('are found by slug or name, and nothing else is', () => {
    expect(findCity('reggio-calabria')).toBe(findCity('Reggio Calabria'));
    expect(citySlug(' Città di Castello')).toBe('citta-di-castello');
    expect([findCity(''), findCity('Atlantide'), cityByName('constructor'), cityCoords('Atlantide')]).toEqual(
      [null, null, null, null],
    );
    expect(cityCoords('Lugano')).toEqual({ lat: 46.0037, lng: 8.9511 });
  });

  it('are missed once what is typed can become none of them', () => {
    const typed = ['', 'Bo', 'Reggio', 'Milan', 'Sarzana', 'La Spezia (SP)'];
    expect(typed.filter(cityHint)).toEqual(['Sarzana', 'La Spezia (SP)']);
  });

  it('each have a key and a slug of their own, and every alias leads to one', () => {
    expect(CITIES).toHaveLength(132);
    const keys = new Set(CITIES.map(({ name }) => cityKey(name)));
    expect(keys.size).toBe(132);
    expect(new Set(CITIES.map(({ slug }) => slug)).size).toBe(132);
    expect(Object.values(CITY_ALIASES).filter((key) => !keys.has(key))).toEqual([]);
  });
});
