import { describe, expect, it } from 'vitest';
import { flashAction, flashHoldText, type FlashHold } from './flash-status.ts';

const NOW = Date.parse('2026-05-03T10:00Z');

describe('flashHoldText', () => {
  it.each<[string, FlashHold]>([
    ['fino al 12 mag', { status: 'AVAILABLE', availableUntil: '2026-05-12T10:00Z' }],
    ['books chiusi', { status: 'AVAILABLE', availableUntil: '2026-05-12T10:00Z', requestable: false }],
    ['tenuta fino alle 23:00', { status: 'RESERVED', reservedUntil: '2026-05-03T21:00Z' }],
    ['tenuta fino a domani', { status: 'RESERVED', reservedUntil: '2026-05-03T22:30Z' }],
    ['tenuta fino all’8 mag', { status: 'RESERVED', reservedUntil: '2026-05-08T10:00Z' }],
    ['', { status: 'RESERVED', reservedUntil: '2026-05-03T10:00Z' }],
    ['', { status: 'SOLD', reservedUntil: '2026-05-08T10:00Z' }],
  ])('returns %j for %j', (text, flash) => {
    expect(flashHoldText(flash, NOW)).toBe(text);
  });
});

describe('flashAction', () => {
  it('offers the owner the next status', () => {
    const actions = (['AVAILABLE', 'RESERVED', 'SOLD', 'ARCHIVED'] as const).map(
      (status) => flashAction(status, 'artist').action,
    );
    expect(actions).toEqual(['RESERVE', 'SELL', 'ARCHIVE', 'RESTORE']);
  });

  it.each([
    ['AVAILABLE', {}, 'REQUEST'],
    ['AVAILABLE', { requestable: false }, 'NOTIFY_BOOKS'],
    ['AVAILABLE', { requestable: false, watching: true }, 'WATCHING'],
    ['RESERVED', { mine: true, watching: true }, 'MINE'],
    ['RESERVED', { watching: true }, 'WATCHING'],
    ['RESERVED', {}, 'NOTIFY'],
    ['SOLD', { watching: true }, 'SIMILAR'],
  ] as const)('with status %s and %o returns %s for clients', (status, options, action) => {
    expect(flashAction(status, 'client', options)).toMatchObject({ action, primary: action === 'REQUEST' });
  });
});
