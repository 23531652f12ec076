import { expect, it } from 'vitest';
import { DAY, HOUR, isoNow } from '../base/clock.ts';
import { depositOf, type RequestDeposit } from './deposits.ts';

type Entry = Parameters<typeof depositOf>[0][number];

const entry = (
  status: Entry['status'],
  depositState: Entry['depositState'],
  { days = 5, cents = 5000, reason = 'ARTIST' } = {},
): Entry => ({
  status,
  depositState,
  depositCents: depositState === 'NONE' ? 0 : cents,
  startsAt: isoNow(days * DAY),
  endsAt: isoNow(days * DAY + HOUR),
  cancelledAt: status === 'CANCELLED' ? isoNow() : null,
  cancelReason: status === 'CANCELLED' ? reason : null,
  cancellationHours: 48,
  placeLost: false,
});

const PAST = { days: -2 };
const LOST = { amountCents: 5000, isPaid: true, mayBeLost: true };
const LATE = { reason: 'DEPOSIT_EXPIRED' };

const CASES: [string, Entry[], Partial<RequestDeposit>][] = [
  ['no date yet', [], { paidCents: 0, dueCents: 0, unconfirmedCents: 0, openCents: 0 }],
  ['to be paid', [entry('PENDING', 'DUE')], { dueCents: 5000, unconfirmedCents: 0, openCents: 5000 }],
  ['still unpaid after the session', [entry('PENDING', 'DUE', PAST)], { dueCents: 0, openCents: 0 }],
  ['paid', [entry('CONFIRMED', 'PAID_VERIFIED')], { paidCents: 5000, dueCents: 0, openCents: 5000 }],
  [
    'paid, and the session is over',
    [entry('CONFIRMED', 'PAID_VERIFIED', PAST)],
    { paidCents: 5000, openCents: 0 },
  ],
  [
    'paid for a past date that was never confirmed',
    [entry('PENDING', 'PAID_VERIFIED', PAST)],
    { paidCents: 5000, openCents: 5000 },
  ],
  [
    'paid, and cancelled',
    [entry('CANCELLED', 'PAID_VERIFIED')],
    { paidCents: 5000, openCents: 5000, held: { amountCents: 5000, isPaid: true } },
  ],
  [
    'paid, and the client never came',
    [entry('CANCELLED', 'PAID_VERIFIED', PAST)],
    { paidCents: 5000, openCents: 5000, held: LOST },
  ],
  [
    'paid, and the artist wasn’t there',
    [{ ...entry('CANCELLED', 'PAID_VERIFIED', PAST), placeLost: true }],
    { held: { amountCents: 5000, isPaid: true } },
  ],
  [
    'paid, and the next session cancelled late, after a further one',
    [
      entry('CANCELLED', 'PAID_VERIFIED', { days: 1 }),
      { ...entry('CANCELLED', 'PAID_VERIFIED', { days: 30 }), cancelledAt: isoNow(-9 * DAY) },
    ],
    { held: LOST },
  ],
  [
    'cancelled before the artist confirmed the payment',
    [entry('CANCELLED', 'DUE')],
    { unconfirmedCents: 5000, lateCents: 0, openCents: 5000 },
  ],
  ['missed', [entry('CANCELLED', 'DUE', LATE)], { unconfirmedCents: 5000, lateCents: 5000 }],
  [
    'missed, and due again for another date',
    [entry('CANCELLED', 'DUE', LATE), entry('PENDING', 'DUE', { cents: 8000 })],
    { unconfirmedCents: 5000, lateCents: 0, dueCents: 8000, openCents: 8000 },
  ],
  [
    'missed, then paid for another date',
    [entry('CANCELLED', 'DUE', LATE), entry('CONFIRMED', 'PAID_VERIFIED')],
    { paidCents: 5000, unconfirmedCents: 0, lateCents: 0 },
  ],
  [
    'paid once for two sessions, of which the first was cancelled',
    [entry('CANCELLED', 'PAID_VERIFIED'), entry('CONFIRMED', 'NONE')],
    { paidCents: 5000, openCents: 5000 },
  ],
  [
    'paid once for two sessions, and used up by the second',
    [entry('CANCELLED', 'PAID_VERIFIED'), entry('CONFIRMED', 'NONE', PAST)],
    { paidCents: 5000, openCents: 0 },
  ],
  [
    'paid only for the second session, which was cancelled',
    [entry('COMPLETED', 'NONE', PAST), entry('CANCELLED', 'PAID_VERIFIED')],
    { paidCents: 5000, openCents: 5000 },
  ],
  [
    'refunded',
    [{ ...entry('CANCELLED', 'NONE'), depositCents: 5000 }],
    { paidCents: 0, unconfirmedCents: 0, droppedCents: 5000, openCents: 0 },
  ],
];

it.each(CASES)('derives the deposit of a request from its appointments: %s', (_, entries, expected) =>
  expect(depositOf(entries)).toMatchObject(expected),
);
