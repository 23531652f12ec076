import { expect, it } from 'vitest';
import { fakeStudio } from '../fake-studio.ts';
import {
  type StudioContactsForm,
  type StudioIdentityForm,
  contactsFormOf,
  contactsPatch,
  contactsProblems,
  identityFormOf,
  identityPatch,
  identityProblems,
  tidyContact,
} from './profile-forms.ts';

const studio = fakeStudio({
  name: 'A',
  address: 'Via Savona 12',
  bio: 'Linee',
  phone: '02 123456',
  instagram: 'ago.nero',
});

it.each<[string, Partial<StudioIdentityForm>, object, string[]]>([
  ['spaces around a text', { name: ' A ', bio: 'Linee ' }, {}, []],
  ['a new city and a stored name that is too short', { city: 'Roma' }, { city: 'Roma' }, []],
  ['cleared texts', { address: ' ', bio: '' }, { address: null, bio: '' }, []],
  [
    'a missing name and a city that is too short',
    { name: ' ', city: 'R' },
    { name: '', city: 'R' },
    ['name', 'city'],
  ],
  ['a hidden page', { published: false }, { published: false }, []],
  [
    'a description of maximum length with trailing spaces',
    { bio: `${'x'.repeat(500)}  ` },
    { bio: 'x'.repeat(500) },
    [],
  ],
  ['a description that is too long', { bio: 'x'.repeat(501) }, { bio: 'x'.repeat(501) }, ['bio']],
])('checks the profile form with %s', (_case, change, patch, problems) => {
  const form = { ...identityFormOf(studio), ...change };
  expect(identityPatch(form, studio)).toEqual(patch);
  expect(identityProblems(form, studio).map(({ field }) => field)).toEqual(problems);
});

it.each<[string, Partial<StudioContactsForm>, object, string[]]>([
  ['unchanged values', {}, {}, []],
  ['the same Instagram name as a URL', { instagram: 'https://instagram.com/Ago.Nero/' }, {}, []],
  ['another Instagram name', { instagram: '@Filo' }, { instagram: 'filo' }, []],
  ['cleared contacts', { instagram: '', phone: ' ' }, { instagram: null, phone: null }, []],
  ['a link to an Instagram post', { instagram: 'instagram.com/p/x' }, {}, ['instagram format']],
  ['a phone number that is too long', { phone: '1'.repeat(41) }, { phone: '1'.repeat(41) }, ['phone length']],
  [
    'an incomplete email address',
    { publicEmail: 'ciao@ago' },
    { publicEmail: 'ciao@ago' },
    ['publicEmail format'],
  ],
])('checks the contact form with %s', (_case, change, patch, problems) => {
  const form = { ...contactsFormOf(studio), ...change };
  expect(contactsPatch(form, studio)).toEqual(patch);
  expect(contactsProblems(form, studio).map(({ field, kind }) => `${field} ${kind}`)).toEqual(problems);
});

it('normalises a contact on blur', () => {
  expect(tidyContact('instagram', 'instagram.com/Ago.Nero?x=1')).toBe('@ago.nero');
  expect(tidyContact('instagram', 'ago nero')).toBe('ago nero');
  expect(tidyContact('website', ' ago.it ')).toBe('ago.it');
});
