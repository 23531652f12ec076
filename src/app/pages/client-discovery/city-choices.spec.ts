import { expect, it } from 'vitest';
import { cityChoices } from './city-choices.ts';

const first = (query: string, current: string | null = null) =>
  cityChoices(query, current)
    .slice(0, 3)
    .map(({ name }) => name);

it.each([
  ['the large cities before anything is typed', '', null, ['Roma', 'Milano', 'Napoli']],
  ['the current city before the large cities', ' ', 'parma', ['Parma', 'Roma', 'Milano']],
  ['a current city that isn’t in the list', '', 'Vaduz', ['Vaduz', 'Roma', 'Milano']],
  ['a large current city in its usual position', '', 'Milano', ['Roma', 'Milano', 'Napoli']],
  ['larger cities first', 'bol', null, ['Bologna', 'Bolzano']],
  ['a city by the second part of its name', 'aquila', null, ["L'Aquila"]],
  ['a city by its name in another language', 'Flor', null, ['Firenze']],
  ['nothing for an unknown name', 'xyz', null, []],
])('the city search offers %s', (_, query, current, names) => expect(first(query, current)).toEqual(names));
