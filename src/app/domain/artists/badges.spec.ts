import { describe, expect, it } from 'vitest';
import type { FlashStatus } from '../../../../contract/discovery.ts';
import type { StudioRole } from '../../../../contract/studios.ts';
import {
  booksBadge,
  consentBadge,
  flashStatusBadge,
  freeSlotsText,
  projectBadge,
  roleBadge,
  unreadBadgeText,
  walkInBadge,
} from './badges.ts';

describe('badges', () => {
  it('show the books of claimed profiles only', () => {
    expect(booksBadge('OPEN')).toEqual({ label: 'APERTI', tone: 'lime-solid', size: 'books' });
    expect(booksBadge('SOON', { size: 'std', claimed: null })).toEqual({
      label: 'PRESTO',
      tone: 'amber',
      size: 'std',
    });
    expect(booksBadge('OPEN', { claimed: false })).toBeNull();
    expect(booksBadge(null)).toBeNull();
    expect(booksBadge('OPEN', { claimed: false, unclaimed: 'label', size: 'card' })).toEqual({
      label: 'NON RIVENDICATO',
      tone: 'neutral',
      size: 'std',
    });
  });

  it('show a project’s status, or how many actions it needs', () => {
    const label = (state: Parameters<typeof projectBadge>[0]) => projectBadge(state).label;
    expect(label({ draft: true, booked: true })).toBe('BOZZA');
    expect(label({ booked: true, actions: 2 })).toBe('PRENOTATO');
    expect([1, 2.7, -1, null].map((actions) => label({ actions }))).toEqual([
      '1 AZIONE',
      '2 AZIONI',
      'IN ATTESA',
      'IN ATTESA',
    ]);
  });

  it('show a consent form as printed until it is signed', () => {
    expect(consentBadge('TO_SEND', true).label).toBe('STAMPATO · DA FIRMARE');
    expect(consentBadge('SIGNED', true).label).toBe('FIRMATO IN STUDIO');
    expect(consentBadge('SENT').tone).toBe('lime-solid');
  });

  it('show unknown values unchanged', () => {
    expect(flashStatusBadge('LOST' as FlashStatus)).toEqual({ label: 'LOST', tone: 'neutral', size: 'std' });
    expect(roleBadge('COOK' as StudioRole)).toEqual({ label: 'COOK', tone: 'neutral', size: 'std' });
    expect([walkInBadge('SLOT').label, walkInBadge('HOURS').label]).toEqual(['DISDETTA', 'WALK-IN']);
  });

  it('show the number of free slots', () => {
    expect([null, 0, 1, 4].map(freeSlotsText)).toEqual(['', 'PIENO', '1 SLOT', '4 SLOT']);
  });
});

it('shows the number of unread items, and no badge for 0', () => {
  expect([undefined, -1, 0, 1, 2.7].map(unreadBadgeText)).toEqual([null, null, null, '1 NUOVO', '2 NUOVI']);
});
