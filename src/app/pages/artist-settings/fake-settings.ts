import type { CalendarLink } from '../../../../contract/calendar.ts';
import type { ArtistSettings } from '../../../../contract/settings.ts';

/** Settings of a new artist who works from Monday to Friday. */
export const SETTINGS: ArtistSettings = {
  timezone: 'Europe/Rome',
  booking: {
    deposit: { amountCents: 5000, dueHours: 48, confirmOnDeposit: true, releaseUnpaidSlot: true },
    cancellationHours: 48,
    bufferMin: 0,
    maxPerDay: null,
    defaultBookingMin: 180,
  },
  requests: {
    accepting: { custom: true, flash: true, coverUp: true, consultation: true },
    lookingFor: [],
    notAccepting: ['Nomi'],
    minSizeCm: null,
    minProjectCents: null,
    sizeRangeCm: { max: 300 },
    priceRange: { minCents: 10_000, maxCents: 80_000 },
    form: { optional: ['BUDGET'] },
    respondsInDays: 3,
  },
  availability: {
    rules: [1, 2, 3, 4, 5].map((weekday) => ({
      weekday: weekday as 1,
      ...{ startMin: 600, endMin: 1200, work: 'CUSTOM' },
    })),
    workdays: [1, 2, 3, 4, 5],
    window: { startMin: 600, endMin: 1200 },
    unavailable: [],
    guestSpots: [],
    conventions: [],
  },
  books: {
    status: 'OPEN',
    until: null,
    requestLimit: null,
    closeAtLimit: false,
    autoCloseWhenFull: false,
    autoCloseHorizonDays: 30,
    nextOpeningAt: null,
    flashWhenBooksClosed: false,
    notifyFollowers: true,
  },
  payments: {
    connected: false,
    connectAvailable: false,
    onlinePayouts: false,
    viaVellora: false,
    autoConfirmOnPayment: true,
    methods: ['CASH'],
    link: null,
    note: null,
    cancellationHours: 48,
  },
  notifications: {
    off: [],
    smartRulesOff: [],
    appointmentReminderHours: 24,
    proposalReminderHours: 48,
    marketingOptIn: false,
  },
  account: {
    email: 'nina@example.org',
    currency: 'EUR',
    locale: 'it',
    hasPassword: true,
    payoutConnected: false,
  },
};

export const LINK: CalendarLink = {
  connected: false,
  googleAvailable: true,
  accountEmail: null,
  pullBusy: true,
  pushEvents: true,
  lastSyncAt: null,
  ended: false,
  lastError: null,
  feedUrl: 'https://vellora.example/api/calendars/secret.ics',
};

type Deep<T> = { [Key in keyof T]?: T[Key] extends readonly unknown[] | null ? T[Key] : Partial<T[Key]> };

/** Returns `SETTINGS` with some fields changed. */
export function settingsWith(changes: Deep<ArtistSettings>): ArtistSettings {
  const merged = Object.entries(changes).map(([part, fields]) => {
    const before = SETTINGS[part as keyof ArtistSettings];
    return [part, typeof before === 'object' ? { ...before, ...(fields as object) } : fields];
  });
  return { ...SETTINGS, ...Object.fromEntries(merged) };
}
