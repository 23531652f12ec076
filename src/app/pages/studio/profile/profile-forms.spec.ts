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
  ['blanks around a text', { name: ' A ', bio: 'Linee ' }, {}, []],
  ['a stored name that is too short, beside a new city', { city: 'Roma' }, { city: 'Roma' }, []],
  ['emptied texts', { address: ' ', bio: '' }, { address: null, bio: '' }, []],
  ['a name and a city that are missing', { name: ' ', city: 'R' }, { name: '', city: 'R' }, ['name', 'city']],
  ['a hidden page', { published: false }, { published: false }, []],
  ['a full description with blanks', { bio: `${'x'.repeat(500)}  ` }, { bio: 'x'.repeat(500) }, []],
  ['a longer one', { bio: 'x'.repeat(501) }, { bio: 'x'.repeat(501) }, ['bio']],
])('checks the profile form with %s', (_case, change, patch, problems) => {
  const form = { ...identityFormOf(studio), ...change };
  expect(identityPatch(form, studio)).toEqual(patch);
  expect(identityProblems(form, studio).map(({ field }) => field)).toEqual(problems);
});

it.each<[string, Partial<StudioContactsForm>, object, string[]]>([
  ['what is stored', {}, {}, []],
  ['the same name on Instagram', { instagram: 'https://instagram.com/Ago.Nero/' }, {}, []],
  ['another one', { instagram: '@Filo' }, { instagram: 'filo' }, []],
  ['emptied contacts', { instagram: '', phone: ' ' }, { instagram: null, phone: null }, []],
  ['a link to a post', { instagram: 'instagram.com/p/x' }, {}, ['instagram format']],
  ['a long number', { phone: '1'.repeat(41) }, { phone: '1'.repeat(41) }, ['phone length']],
  ['half an address', { publicEmail: 'ciao@ago' }, { publicEmail: 'ciao@ago' }, ['publicEmail format']],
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
