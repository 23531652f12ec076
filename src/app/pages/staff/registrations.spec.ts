import { expect, it } from 'vitest';
import type { PreRegistration } from '../../../../contract/preregistrations.ts';
import { matchesPreRegQuery, preRegRow, preRegSummary, preRegTallies, sortPreRegs } from './registrations.ts';

const person = (change: Partial<PreRegistration> = {}): PreRegistration => ({
  id: 'a',
  createdAt: '2026-05-08T10:00:00.000Z',
  completedAt: null,
  source: null,
  name: 'Niccolò Ferri',
  email: 'nico@example.org',
  city: 'Forlì',
  instagram: '@nico.ferri',
  phone: '+39 333 1234567',
  answers: {},
  ...change,
});

it('counts registrations by progress and by source', () => {
  const all = ['b', 'a', null, 'a', '', 'b', 'c'].map((source) => person({ source }));
  all[0] = person({
    source: 'b',
    completedAt: '2026-05-08T10:05:00.000Z',
    answers: { involvement: ['BETA', 'CALL'] },
  });
  expect(preRegSummary(all)).toEqual({
    total: 7,
    completed: 1,
    beta: 1,
    call: 1,
    sources: [
      { source: 'a', count: 2 },
      { source: 'b', count: 2 },
      { source: null, count: 2 },
      { source: 'c', count: 1 },
    ],
  });
});

it('sorts options by number of answers, and ignores artists who didn’t answer', () => {
  const answers: PreRegistration['answers'][] = [
    { books: 'CLOSED' },
    { books: 'OPEN' },
    { books: 'CLOSED' },
    {},
    { books: 'LATER' },
  ];
  const tallies = preRegTallies(answers.map((each) => person({ answers: each })));
  expect(tallies).toHaveLength(15);
  const books = tallies.find(({ id }) => id === 'books');
  expect(books?.answered).toBe(4);
  expect(books?.rows.map(({ id, count, share }) => [id, count, share])).toEqual([
    ['CLOSED', 2, 0.5],
    ['OPEN', 1, 0.25],
    ['SOME_DATES', 0, 0],
    ['WAITLIST', 0, 0],
  ]);
});

it.each([
  ['NICCOLO', true],
  ['forlì', true],
  ['@nico.f', true],
  ['  ', true],
  ['@', true],
  ['@forli', false],
  ['Milano', false],
])('with the search "%s" finds an artist: %s', (query, found) => {
  expect(matchesPreRegQuery(person(), query)).toBe(found);
});

it('shows an artist’s progress and contact details', () => {
  expect(preRegRow(person({ phone: null, instagram: null }))).toMatchObject({
    progress: 'contacts',
    handle: '',
    instagramUrl: '',
    tel: '',
    source: 'diretto',
    when: '8 mag · 12:00',
  });
  const half = preRegRow(person({ answers: { workMode: 'OWNER', teamSize: '' } }));
  expect([half.progress, half.tel, half.answers]).toEqual([
    'partial',
    'tel:+393331234567',
    [{ id: 'workMode', label: 'Come lavori?', text: 'Ho uno studio', long: false }],
  ]);
});

it('sorts registrations newest first, with invalid dates last', () => {
  const at = (id: string, createdAt: string) => person({ id, createdAt });
  const all = [at('a', 'x'), at('b', '2026-01-01'), at('c', '2026-02-01'), at('d', '2026-02-01')];
  expect(sortPreRegs(all).map(({ id }) => id)).toEqual(['d', 'c', 'b', 'a']);
});
