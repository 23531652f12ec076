import { describe, expect, it } from 'vitest';
import {
  type AuthDraft,
  legalLineParts,
  registerBody,
  signInEntry,
  signInReason,
  validateAuthForm,
} from './sign-in-rules.ts';

const draft: AuthDraft = {
  mode: 'signup',
  name: ' Noa Riva ',
  email: ' Noa@Example.org ',
  password: 'tatuaggio1',
  repeat: 'tatuaggio1',
  isArtist: true,
  studioName: ' Ago Nero ',
  city: '  ',
};

it.each([
  [undefined, 'login', false],
  ['', 'signup', false],
  ['si', 'signup', false],
  [' Tatuatore ', 'signup', true],
  ['artista', 'signup', true],
])('with registrati=%j opens in mode %s, for an artist: %s', (registrati, mode, isArtist) => {
  expect(signInEntry(registrati)).toEqual({ mode, isArtist });
});

describe('the sign-in form', () => {
  it.each<[string, Partial<AuthDraft>, string | null]>([
    ['a name that is too short first', { name: ' N ', email: '', password: '' }, 'name'],
    ['an invalid email address second', { email: 'noa', password: '' }, 'email'],
    ['a missing password third', { password: '', repeat: '' }, 'password'],
    ['a password that is too short', { password: '1234567', repeat: '' }, 'password'],
    ['a repeated password that differs', { repeat: 'Tatuaggio1' }, 'repeat'],
    ['a missing password when signing in', { mode: 'login', password: '' }, 'password'],
    ['nothing else when signing in', { mode: 'login', name: '', password: 'x', repeat: undefined }, null],
    ['no error for a password of spaces', { password: ' '.repeat(8), repeat: ' '.repeat(8) }, null],
  ])('reports %s', (_, change, field) => {
    expect(validateAuthForm({ ...draft, ...change })?.field ?? null).toBe(field);
  });

  it('sends the studio only for artists, and leaves out empty fields', () => {
    const person = { name: 'Noa Riva', email: 'noa@example.org', password: 'tatuaggio1' };
    expect(registerBody(draft)).toEqual({ ...person, intent: 'ARTIST', studioName: 'Ago Nero' });
    expect(registerBody({ ...draft, isArtist: false })).toEqual({ ...person, intent: 'CLIENT' });
  });
});

it.each([
  ['/app/progetti/brief?artista=noa', 'inviare il progetto'],
  ['/app/risultati', 'inviare il progetto'],
  ['/app/progetti', 'vedere i tuoi progetti'],
  ['/app/appuntamenti?verifica=1', 'con l’indirizzo a cui è arrivata l’email'],
  ['/accedi/conferma-email?token=x', 'confermare l’indirizzo'],
  ['/app/cerca', undefined],
])('explains why %s needs a sign-in', (ritorno, reason) => {
  expect(signInReason(ritorno)).toEqual(reason && expect.stringContaining(reason));
});

it('links the legal documents wherever the translated sentence names them', () => {
  expect(legalLineParts('{privacy} und {termini} gelten.', 'AGB', 'Datenschutz')).toEqual([
    { text: 'Datenschutz', link: '/privacy' },
    { text: ' und ' },
    { text: 'AGB', link: '/termini' },
    { text: ' gelten.' },
  ]);
});
