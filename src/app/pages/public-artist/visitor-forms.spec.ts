import { describe, expect, it } from 'vitest';
import { FORM_ERRORS, claimDoneText, claimForm, joinErrors, waitlistForm } from './visitor-forms.ts';

describe('the waiting list form', () => {
  const form = (more: object) =>
    waitlistForm({ name: ' Marta ', email: ' marta@example.org', hours: '', days: '', ...more });

  it.each([
    [{}, {}],
    [
      { hours: 'circa 3 ore', days: '0' },
      { neededHours: 3, noticeHours: 0 },
    ],
    [
      { hours: '2,5', days: '-5' },
      { neededHours: 2, noticeHours: 120 },
    ],
    [{ name: 'a'.repeat(130) }, { name: 'a'.repeat(120) }],
  ])('accepts %o', (typed, sent) => {
    expect(form(typed)).toEqual({
      ok: true,
      value: { name: 'Marta', email: 'marta@example.org', ...sent },
    });
  });

  it.each([
    [{ hours: '0' }, ['hours']],
    [{ hours: '25' }, ['hours']],
    [{ hours: 'boh', days: '31' }, ['hours', 'days']],
    [{ name: ' ', email: 'x' }, ['name', 'email']],
  ])('rejects %o', (typed, fields) => {
    const result = form(typed);
    expect(result.ok ? [] : Object.keys(result.errors)).toEqual(fields);
  });
});

it('joins all error messages into one line', () => {
  expect(joinErrors({ name: FORM_ERRORS.name, email: FORM_ERRORS.email })).toBe(
    'Scrivi il tuo nome. Serve un indirizzo email valido.',
  );
});

it.each([
  ['@@nina.ink', 'nina.ink'],
  [' https://www.instagram.com/nina.ink/?igsh=x', 'nina.ink'],
  ['nina ink', null],
  ['nina-ink', null],
  ['n'.repeat(31), null],
])('parses the Instagram name %j in a claim as %j', (typed, instagram) => {
  const result = claimForm({ instagram: typed, email: 'nina@example.org' });
  expect(result.ok && result.value.instagram).toBe(instagram ?? false);
});

it('confirms a message to the Instagram account on the profile, not to the typed one', () => {
  expect(claimDoneText('altro', '@ada')).toContain('@ada');
  expect(claimDoneText('altro')).toContain('@altro');
});
