import { describe, expect, it } from 'vitest';
import { CITIES, CITY_ALIASES, cityByName, cityCoords, cityKey, citySlug, findCity } from './cities.ts';
import { unknownCityText } from './city-hint.ts';

describe('cities', () => {
  it.each([
    ['MILANO ', 'Milano'],
    ['Milan', 'Milano'],
    ['Florenz', 'Firenze'],
    ['Gênes', 'Genova'],
    ['Nápoles', 'Napoli'],
    ['Bozen', 'Bolzano'],
    ["Reggio nell'Emilia", 'Reggio Emilia'],
    ['Forli', 'Forlì'],
    ['l aquila', "L'Aquila"],
    ['Sesto', 'Sesto San Giovanni'],
    ['Monza e Brianza', 'Monza'],
  ])('recognise %j as %s', (typed, name) => {
    expect(cityByName(typed)?.name).toBe(name);
  });

  it('are only found by their slug or name', () => {
    expect(findCity('reggio-calabria')).toBe(findCity('Reggio Calabria'));
    expect(citySlug(' Città di Castello')).toBe('citta-di-castello');
    expect([findCity(''), findCity('Atlantide'), cityByName('constructor'), cityCoords('Atlantide')]).toEqual(
      [null, null, null, null],
    );
    expect(cityCoords('Lugano')).toEqual({ lat: 46.0037, lng: 8.9511 });
  });

  it('cause a warning once the typed text can’t become a listed name', () => {
    const typed = ['', 'Bo', 'Reggio', 'Milan', 'Sarzana', 'La Spezia (SP)'];
    expect(typed.filter(unknownCityText)).toEqual(['Sarzana', 'La Spezia (SP)']);
  });

  it('have unique keys and slugs, and every alias belongs to one of them', () => {
    expect(CITIES).toHaveLength(132);
    const keys = new Set(CITIES.map(({ name }) => cityKey(name)));
    expect(keys.size).toBe(132);
    expect(new Set(CITIES.map(({ slug }) => slug)).size).toBe(132);
    expect(Object.values(CITY_ALIASES).filter((key) => !keys.has(key))).toEqual([]);
  });
});
