import { expect, it } from 'vitest';
import { changedFields, withChanges, withListChanges } from './changes.ts';

it('sends only the changed fields, with the previous value of changed lists', () => {
  const before = { bio: 'Linee', city: 'Roma', languages: ['Italiano'] };
  expect(changedFields(before, { ...before, languages: ['Italiano', 'English'] })).toEqual({
    languages: ['Italiano', 'English'],
    from: { languages: ['Italiano'] },
  });
  expect(changedFields(before, { ...before })).toEqual({});
});

it.each([
  ['an addition and a newer removal', ['Nomi'], ['Nomi', 'Viso'], ['Nomi', 'Viso', 'Mani'], ['Nomi', 'Mani']],
  ['a removal and a newer addition', ['Nomi', 'Viso'], ['Nomi'], [], ['Viso']],
  ['the same change on both devices', ['Nomi', 'Mani'], ['Nomi'], ['Nomi', 'Mani'], ['Nomi', 'Mani']],
])('merges lists: %s', (_case, now, before, after, expected) => {
  expect(withListChanges(now, before, after)).toEqual(expected);
});

it('keeps newer values of fields that the user hasn’t changed', () => {
  const before = { bio: 'vecchia', city: 'Roma', languages: ['Italiano'] };
  const now = { bio: 'nuova', city: 'Roma', languages: ['Italiano', 'English'] };
  const after = { ...before, city: 'Milano', languages: ['Italiano', 'Deutsch'] };
  expect(withChanges(now, before, after)).toEqual({
    bio: 'nuova',
    city: 'Milano',
    languages: ['Italiano', 'English', 'Deutsch'],
  });
});
