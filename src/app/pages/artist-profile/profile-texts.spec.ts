import { expect, it } from 'vitest';
import { fakeProfile } from './fake-profile.ts';
import { availabilitySummary, missingFieldsLine, urlWithoutScheme } from './profile-texts.ts';

it.each([
  [['BIO', 'COVER'], 'Mancano ancora la foto di copertina e la bio.'],
  [['BIO', 'CITY', 'PHOTO'], 'Mancano ancora la foto, la città e la bio.'],
  [['STYLES'], 'Mancano ancora gli stili.'],
  [[], 'Non manca niente.'],
] as const)('describes missing fields %j as %j', (missing, line) => {
  expect(missingFieldsLine(missing)).toBe(line);
});

const CHANGES = 'Orari, giorni liberi, guest spot e convention si cambiano nelle impostazioni.';
it.each([
  [{}, `I books sono aperti. ${CHANGES}`],
  [
    { books: { status: 'SOON', nextOpeningAt: '2990-03-08T23:00:00.000Z' } },
    `I books sono chiusi e riaprono il 9 mar 2990. ${CHANGES}`,
  ],
  [
    { books: { status: 'CLOSED', nextOpeningAt: '2020-03-08T23:00:00.000Z' } },
    `I books sono chiusi. ${CHANGES}`,
  ],
  [
    { next: { kind: 'FIRST_SLOT', startsAt: '2990-03-08T10:00:00.000Z', endsAt: null, city: null } },
    `I books sono aperti. Prossima data: primo slot · 8 mar 2990. ${CHANGES}`,
  ],
] as const)('summarises the availability of a profile with %j', (profile, text) => {
  expect(availabilitySummary(fakeProfile(profile))).toBe(text);
});

it('shortens a URL to its host and path', () => {
  expect(urlWithoutScheme(' https://vellora.example/artisti/nina// ')).toBe('vellora.example/artisti/nina');
});
