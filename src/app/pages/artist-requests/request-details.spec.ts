import { expect, it } from 'vitest';
import { fakeRequestDetail } from './fake-request.ts';
import {
  clientAnswerCard,
  referenceThumbs,
  requestContactLinks,
  requestName,
  requestQuotes,
  requestSpecLines,
  sortFitChecks,
  strongSignalText,
} from './request-details.ts';

const named = (...names: string[]) => names.map((name) => ({ slug: name.toLowerCase(), name }));

it('drops styles, and then zones, from a first line that is too long', () => {
  const line = (zones: string[], styles: string[]) =>
    requestSpecLines(fakeRequestDetail({ zones, styles: named(...styles), sizeCm: 12 }))[0];
  expect(line(['Polso sx'], ['Fineline', 'Minimal'])).toBe('POLSO SX · FINELINE + MINIMAL · 12\u00a0CM');
  expect(line(['Polso sx', 'Mano sx'], ['Fineline', 'Minimal'])).toBe(
    'POLSO SX + MANO SX · FINELINE · 12\u00a0CM',
  );
  expect(line(['Interno avambraccio sx', 'Mano sx'], ['Fineline', 'Minimal'])).toBe(
    'INTERNO AVAMBRACCIO SX · FINELINE · 12\u00a0CM',
  );
  expect(requestSpecLines(fakeRequestDetail({ timeWindow: 'ASAP', radiusKm: 50 }))[1]).toBe(
    'BUDGET DA VALUTARE · APPENA POSSIBILE · FINO A 50 KM',
  );
});

it('quotes the client only once if idea and notes are the same', () => {
  expect(requestQuotes({ conceptText: 'Un lupo', notes: '“Un lupo”' })).toEqual([
    { label: null, text: '«Un lupo»' },
  ]);
  expect(requestQuotes({ conceptText: 'Un lupo', notes: 'Niente colore' })).toEqual([
    { label: 'PROGETTO', text: '«Un lupo»' },
    { label: 'NOTE', text: '«Niente colore»' },
  ]);
  expect(requestQuotes({ conceptText: '«»', notes: ' ' })).toEqual([]);
});

it('shows the client’s title for the request, unless a quote repeats it', () => {
  const source = { kind: 'FLASH' as const, title: 'Bussola', priceCents: 20_000 };
  const name = (title: string | null) => requestName({ title, source, conceptText: 'Un lupo' });
  expect([' Rondine ', 'Bussola', 'Un lupo', null].map(name)).toEqual(['Rondine', '', '', '']);
});

it('always quotes the title of the wanted post that the client responded to', () => {
  const source = { kind: 'WANTED' as const, title: 'Bestiario', priceCents: null };
  const post = { label: 'WANTED', text: '«Bestiario»' };
  expect(requestQuotes({ source, conceptText: 'Bestiario', notes: null })).toEqual([post]);
  expect(requestQuotes({ source, conceptText: 'Un lupo', notes: 'Niente colore' })).toEqual([
    post,
    { label: 'PROGETTO', text: '«Un lupo»' },
    { label: 'NOTE', text: '«Niente colore»' },
  ]);
});

it('doesn’t count the photo of the body part as a reference', () => {
  const kinds = ['REFERENCE', 'ZONE_PHOTO', 'REFERENCE'] as const;
  const references = kinds.map((kind, index) => ({ url: `/${index}`, kind }));
  expect(referenceThumbs({ references }).map(({ alt }) => alt)).toEqual([
    'Reference 1',
    'Foto della zona',
    'Reference 2',
  ]);
});

it('escapes the client’s email address, so that a link can’t add other recipients', () => {
  const links = (email: string | null, phone: string | null, contactVisible = true) =>
    requestContactLinks({ contactVisible, contact: { email, phone } }).map(({ href }) => href);
  expect(links('marta+ink@example.org', '+39 333 12-34')).toEqual([
    'mailto:marta%2Bink@example.org',
    'tel:+393331234',
  ]);
  expect(links('x@y.it?bcc=evil%40z.it', '+39 12')).toEqual(['mailto:x@y.it%3Fbcc%3Devil%2540z.it']);
  expect(links('marta@example.org', '333 1234', false)).toEqual([]);
});

it('shows the client’s answer until the artist reacts to it', () => {
  const at = '2026-05-05T10:00:00.000Z';
  const answer = { text: 'Eccola', attachments: ['/a.png'], question: 'Mi mandi una foto?', at };
  expect(clientAnswerCard({ state: 'NEW', answer }, at)).toEqual({
    tag: 'HA RISPOSTO · ADESSO',
    text: '«Eccola»',
    photos: ['/a.png'],
    question: 'Hai chiesto: «Mi mandi una foto?»',
  });
  expect(clientAnswerCard({ state: 'QUOTED', answer }, at)).toBeNull();
  expect(
    clientAnswerCard({ state: 'NEW', answer: { ...answer, text: ' ', attachments: [] } }, at),
  ).toBeNull();
});

it('sorts the fit checks, and never ends a text with two full stops', () => {
  const checks = ['X', 'COVERUP', 'Y', 'STYLE'].map((code) => ({ code, ok: true }));
  expect(sortFitChecks(checks).map(({ code }) => code)).toEqual(['STYLE', 'COVERUP', 'X', 'Y']);
  expect(strongSignalText(' schiene intere. ')).toBe('È tra i lavori che stai cercando: schiene intere.');
});
