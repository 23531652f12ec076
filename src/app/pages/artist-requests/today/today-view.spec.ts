import { expect, it } from 'vitest';
import type { ArtistAction, ArtistAttentionCard } from '../../../../../contract/requests.ts';
import { inCatalogue } from '../../../domain/translate.ts';
import {
  booksOpenedText,
  booksOpenUntil,
  calendarQuery,
  resolveAttentionAction,
  todayHeading,
} from './today-view.ts';

it('opens the books until the last minute of the thirtieth day', () => {
  const until = booksOpenUntil('2026-05-03');
  expect(until).toBe('2026-06-02T21:59:00.000Z');
  expect(booksOpenedText(until)).toBe('Books aperti fino al 2 giugno');
  expect(booksOpenedText(booksOpenUntil('2026-10-12'))).toBe('Books aperti fino all’11 novembre');
});

it('formats the heading as a full date in the current language', () => {
  expect(todayHeading('2026-05-04')).toBe('Lunedì 4 maggio');
  expect(inCatalogue({ locale: 'de', messages: new Map() }, () => todayHeading('2026-05-04'))).toBe(
    'Montag, 4. Mai',
  );
});

it.each<[ArtistAction, ArtistAttentionCard['data'], string, object]>([
  [
    'VIEW_SLOT_CLAIMS',
    { openSlotId: 's1', date: '2026-05-04' },
    'slot',
    { slot: 's1', giorno: '2026-05-04' },
  ],
  ['VIEW_SLOT_CLAIMS', { date: '2026-05-04' }, 'calendar', { giorno: '2026-05-04' }],
  ['OPEN_CALENDAR', {}, 'calendar', {}],
  ['RESHELF_FLASH', {}, 'none', {}],
  ['OPEN_REQUEST', { flashId: 'f1' }, 'none', {}],
])('maps the action %s with %j to “%s”', (action, data, kind, query) => {
  const resolved = resolveAttentionAction({ data }, action);
  expect(resolved.kind).toBe(kind);
  expect(calendarQuery(resolved)).toEqual(query);
});
