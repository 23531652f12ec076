import { expect, it } from 'vitest';
import { cityChoices } from './city-choices.ts';

const first = (query: string, current: string | null = null) =>
  cityChoices(query, current)
    .slice(0, 3)
    .map(({ name }) => name);

it.each([
  ['the large cities before anything is typed', '', null, ['Roma', 'Milano', 'Napoli']],
  ['the current city before them', ' ', 'parma', ['Parma', 'Roma', 'Milano']],
  ['a current city that no list has', '', 'Vaduz', ['Vaduz', 'Roma', 'Milano']],
  ['a current city in its own place', '', 'Milano', ['Roma', 'Milano', 'Napoli']],
  ['large cities first', 'bol', null, ['Bologna', 'Bolzano']],
  ['a name by its second word, without the accent', 'aquila', null, ["L'Aquila"]],
  ['a name in another language', 'Flor', null, ['Firenze']],
  ['nothing', 'xyz', null, []],
])('the city search offers %s', (_, query, current, names) => expect(first(query, current)).toEqual(names));
