import { HttpErrorResponse } from '@angular/common/http';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { ITALIAN, setMessageSource } from '../../domain/translate.ts';
import {
  briefIncompleteError,
  calendarConflictError,
  errorCode,
  errorText,
  fileNameFromDisposition,
  httpStatus,
  isWrongPasswordError,
  path,
  queryParams,
  studioConflictsError,
} from './http.ts';

const failure = (status: number, error?: unknown) => new HttpErrorResponse({ status, error });
const refusal = (code: string, details = {}) =>
  failure(409, { code, statusCode: 409, message: 'No.', ...details });

describe('building a request', () => {
  it('leaves out empty query parameters and joins lists', () => {
    const query = { none: null, missing: undefined, text: '', list: [], zero: 0, no: false, two: ['a', 'b'] };
    expect(queryParams(query).toString()).toBe('zero=0&no=false&two=a,b');
    expect(queryParams().toString()).toBe('');
  });

  it('encodes the values in a path, so that each stays one segment', () => {
    expect(path`/artists/${'a/b?c#d'}/claims/${'è'}`).toBe('/artists/a%2Fb%3Fc%23d/claims/%C3%A8');
  });
});

describe('a failed request', () => {
  afterEach(() => setMessageSource(() => ITALIAN));

  const english = new Map([
    ['Risorsa non trovata', 'Not found'],
    ['Riprova.', 'Try again.'],
  ]);

  it.each([
    ['one message', failure(404, { message: 'Risorsa non trovata' }), 'Risorsa non trovata', 'Not found'],
    [
      'several messages',
      failure(400, { message: ['Risorsa non trovata', ' ', 7, 'Riprova.'] }),
      'Risorsa non trovata Riprova.',
      'Not found Try again.',
    ],
    [
      'a message without a translation',
      failure(400, { message: ['Risorsa non trovata', 'Solo in italiano'] }),
      'Risorsa non trovata Solo in italiano',
      'fallback',
    ],
    ['an empty message', failure(500, { message: '' }), 'fallback', 'fallback'],
    ['an HTML page from a proxy', failure(502, '<html>'), 'fallback', 'fallback'],
    ['no response', failure(0, { message: 'Risorsa non trovata' }), 'fallback', 'fallback'],
    ['an error in the app itself', new Error('Risorsa non trovata'), 'fallback', 'fallback'],
  ])('shows the right message in Italian and in English: %s', (_, error, inItalian, inEnglish) => {
    expect(errorText(error, 'fallback')).toBe(inItalian);
    setMessageSource(() => ({ locale: 'en', messages: english }));
    expect(errorText(error, 'fallback')).toBe(inEnglish);
  });

  it.each([
    ['2026-12-24T17:42:00', 'Troppe immagini in poco tempo. Riprova dopo le 17:42.'],
    ['2026-12-25T09:05:00', 'Troppe immagini in poco tempo. Riprova domani dopo le 09:05.'],
  ])('says when to retry after a rate limit: %s', (until, text) => {
    vi.useFakeTimers({ now: new Date('2026-12-24T16:50:00'), toFake: ['Date'] });
    const message = 'Troppe immagini in poco tempo.';
    const limit = { code: 'RATE_LIMITED', statusCode: 429, message, until: new Date(until).toISOString() };
    expect(errorText(failure(429, limit))).toBe(text);
    vi.useRealTimers();
  });

  it('has an error code only if the response comes from the API', () => {
    expect(errorCode(refusal('SLOT_TAKEN'))).toBe('SLOT_TAKEN');
    expect(errorCode(failure(400, { error: 'Bad Request', statusCode: 400 }))).toBeNull();
    expect(errorCode(failure(400, { code: 'SLOT_TAKEN' }))).toBeNull();
    expect(errorCode(new Error())).toBeNull();
    expect([httpStatus(failure(0)), httpStatus(new Error())]).toEqual([0, null]);
    expect(isWrongPasswordError(failure(401, { code: 'WRONG_PASSWORD' }))).toBe(true);
    expect(isWrongPasswordError(failure(401))).toBe(false);
  });

  it('provides the details of a calendar conflict or an incomplete brief', () => {
    const ofArtist = refusal('BOOKING_CONFLICT', { conflict: null, slotIndex: 1 });
    const ofStudio = refusal('BOOKING_CONFLICT', { conflicts: [] });
    const ofBrief = refusal('BRIEF_INCOMPLETE', { missing: ['ZONE'] });
    const found = [ofArtist, ofStudio, ofBrief].map((error) => [
      calendarConflictError(error)?.slotIndex,
      studioConflictsError(error)?.conflicts,
      briefIncompleteError(error)?.missing,
    ]);
    expect(found).toEqual([
      [1, undefined, undefined],
      [undefined, [], undefined],
      [undefined, undefined, ['ZONE']],
    ]);
  });
});

it.each([
  [`attachment; filename="a.json"; filename*=UTF-8''i%20miei%20dati.json`, 'i miei dati.json'],
  [`attachment; filename="a.json"; filename*=UTF-8''%E0%A4%A`, 'a.json'],
  ['attachment; filename=a.json; size=3', 'a.json'],
  ['attachment', 'fallback'],
  [null, 'fallback'],
])('reads the file name from the Content-Disposition header %s', (header, name) => {
  expect(fileNameFromDisposition(header, 'fallback')).toBe(name);
});
