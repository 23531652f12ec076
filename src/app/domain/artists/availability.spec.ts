import { describe, expect, it } from 'vitest';
import { formatAvailabilityHint, type AvailabilityHint } from './availability.ts';

describe('formatAvailabilityHint', () => {
  it.each<[string, AvailabilityHint]>([
    ['Primo slot · 9 nov', { kind: 'FIRST_SLOT', startsAt: '2025-11-09T10:00Z' }],
    ['', { kind: 'FIRST_SLOT', startsAt: null }],
    [
      'Guest spot ad Ancona · 7–10 nov',
      { kind: 'GUEST_SPOT', city: 'Ancona', startsAt: '2025-11-07T10:00Z', endsAt: '2025-11-10T10:00Z' },
    ],
    ['Guest spot a Empoli', { kind: 'GUEST_SPOT', city: 'Empoli' }],
    ['Convention · 9 nov', { kind: 'CONVENTION', startsAt: '2025-11-09T10:00Z' }],
    ['Books aperti dal 1 dic', { kind: 'BOOKS_OPENING', startsAt: '2025-12-01T10:00Z' }],
    ['Books aperti presto', { kind: 'BOOKS_OPENING' }],
    ['Books aperti a dicembre', { kind: 'BOOKS_OPENING_MONTH', startsAt: '2025-12-01T10:00Z' }],
  ])('returns %j for %j', (text, hint) => {
    expect(formatAvailabilityHint(hint)).toBe(text);
  });

  it('adds “disponibile” in the long form', () => {
    const hint = { kind: 'FIRST_SLOT', startsAt: '2025-11-09T10:00Z' } as const;
    expect(formatAvailabilityHint(hint, 'Europe/Rome', true)).toBe('Primo slot disponibile · 9 nov');
  });
});
