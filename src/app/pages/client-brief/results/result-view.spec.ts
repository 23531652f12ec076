import { describe, expect, it } from 'vitest';
import { emptyAnswers } from '../brief-answers.ts';
import { fakeMatch } from '../fake-project.ts';
import {
  briefLine,
  closedBooksNote,
  filterMatches,
  nearLimitKm,
  notifyState,
  type ResultFilter,
  resultView,
  visibleFilterChips,
} from './result-view.ts';
import { sendErrorOf, validateContact } from './send-contact.ts';
import { HttpErrorResponse } from '@angular/common/http';

const open = fakeMatch('open', { distanceKm: 60, flashCount: 2 });
const closed = fakeMatch('closed', { distanceKm: null, reasons: [{ code: 'HEALED_PROOF' }] });
closed.artist.booksStatus = 'CLOSED';
const near = fakeMatch('near', { distanceKm: 12 });
const all = [open, closed, near];

describe('filters', () => {
  it.each([
    [[], ['open', 'closed', 'near']],
    [['open'], ['open', 'near']],
    [['open', 'flash'], ['open']],
    [['near'], ['near']],
    [['healed', 'open'], []],
  ] as [ResultFilter[], string[]][])('%o leave %o', (filters, left) => {
    expect(filterMatches(all, new Set(filters), null).map(({ artist }) => artist.id)).toEqual(left);
  });

  it('are offered only if they would narrow down the list', () => {
    const ids = (matches: typeof all, chosen: ResultFilter[] = []) =>
      visibleFilterChips(matches, new Set(chosen), null).map(({ id }) => id);
    expect(ids(all)).toEqual(['open', 'near', 'flash', 'healed']);
    expect(ids([open])).toEqual([]);
    expect(ids([open], ['near'])).toEqual(['near']);
  });

  it.each([
    [0, 15],
    [50, 50],
    [150, 50],
    [null, 50],
  ])('with a radius of %s km count up to %s km as nearby', (radius, km) =>
    expect(nearLimitKm(radius)).toBe(km),
  );
});

describe('a matching artist', () => {
  it('shows the distance, or the city if the distance is unknown', () => {
    expect([near, closed].map((match) => resultView(match, new Set()).place)).toEqual(['12 KM', 'Monza']);
  });

  it('offers an alert unless the books are open', () => {
    expect([null, 'OPEN', 'SOON', 'CLOSED'].map((books) => notifyState(books as never, false))).toEqual([
      'none',
      'none',
      'off',
      'off',
    ]);
    expect(resultView(closed, new Set(['closed'])).notify).toBe('on');
    expect(resultView({ ...closed, alertActive: true }, new Set()).notify).toBe('on');
  });

  it.each([
    ['CLOSED', 'GUEST_SPOT', 3, 'I books sono chiusi, ma durante il guest spot ci sono 3 slot.'],
    ['CLOSED', 'CONVENTION', undefined, 'I books sono chiusi, ma alla convention si può prenotare.'],
    ['CLOSED', 'FIRST_SLOT', 3, ''],
    ['SOON', 'GUEST_SPOT', 3, ''],
  ] as const)(
    'with books %s and a %s says whether booking is still possible',
    (books, kind, slotsFree, note) => {
      expect(closedBooksNote(books, { kind, slotsFree })).toBe(note);
    },
  );
});

it('summarises the brief in one line', () => {
  const answers = {
    ...emptyAnswers(),
    zoneSlugs: ['avambraccio-sx'],
    sizeCm: 22,
    styleUnsure: true,
    budgetBand: 'UNKNOWN' as const,
    timeWindow: 'WITHIN_3_MONTHS' as const,
    radiusKm: 50 as const,
  };
  expect(briefLine(answers)).toBe('Avambraccio sx · 22 cm · stile da definire · entro 3 mesi · fino a 50 km');
});

describe('the sender’s contact details', () => {
  const fine = { name: 'Gi', email: 'a@b.it', phone: '' };

  it.each([
    [fine, []],
    [{ ...fine, name: ' G ' }, ['name']],
    [{ ...fine, name: 'x'.repeat(121), phone: '1'.repeat(41) }, ['name', 'phone']],
    [{ ...fine, email: 'a@b.i' }, ['email']],
    [{ ...fine, email: 'a b@c.it' }, ['email']],
    [{ name: '', email: '', phone: '1'.repeat(40) }, ['name', 'email']],
  ])('%o have errors in %o', (contact, fields) => {
    expect(Object.keys(validateContact(contact))).toEqual(fields);
  });

  it.each([
    [{ code: 'CONTACT_REQUIRED', message: 'Name and email, please' }, true, false],
    [{ code: 'INVALID', message: 'Servono Nome ed email' }, true, false],
    [{ code: 'INVALID', message: 'Altro' }, false, false],
    [{ code: 'BRIEF_INCOMPLETE', message: 'x', missing: ['ZONE'] }, false, true],
  ])('are requested again after the error %o: %s', (body, needsContact, fix) => {
    const error = new HttpErrorResponse({ status: 400, error: { statusCode: 400, ...body } });
    expect(sendErrorOf(error)).toMatchObject({ needsContact, fix });
  });
});
