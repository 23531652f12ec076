import { describe, expect, it } from 'vitest';
import { booksSentence, type BooksState } from './books.ts';

describe('booksSentence', () => {
  const nextOpeningAt = '2025-12-08T10:00Z';
  it.each<[string, BooksState | null]>([
    [
      'agenda piena fino a marzo',
      { status: 'OPEN', agendaFullUntil: '2025-03-01T10:00Z', until: nextOpeningAt },
    ],
    ['prenotazioni aperte fino a dicembre', { status: 'OPEN', until: nextOpeningAt }],
    ['i books aprono l’8 dicembre', { status: 'SOON', nextOpeningAt }],
    [
      'i books riaprono a dicembre',
      { status: 'CLOSED', nextOpeningAt, nextOpeningMonthOnly: true, guestOnly: true },
    ],
    ['solo durante il guest spot', { status: 'CLOSED', guestOnly: true }],
    ['i books sono chiusi', { status: 'CLOSED', guestOnly: false }],
    ['', null],
  ])('returns %j for %j', (text, books) => {
    expect(booksSentence(books)).toBe(text);
  });
});
