import { describe, expect, it } from 'vitest';
import type { SettingRowChange } from '../../../ui/settings-row-model.ts';
import { LINK, SETTINGS, settingsWith } from '../fake-settings.ts';
import { groupOf, SETTINGS_GROUPS } from './settings-groups.ts';
import { intentFor, settingsRows } from './settings-rows.ts';

const NOW = '2026-05-04T10:00:00.000Z';
const rowsOf = (s = SETTINGS, now = NOW, link = LINK) =>
  SETTINGS_GROUPS.flatMap(({ id }) => settingsRows(id, { s, link, tz: 'Europe/Rome', now }));
const row = (id: string, s = SETTINGS, now = NOW) => rowsOf(s, now).find((each) => each.id === id);

describe('the settings rows', () => {
  it('have unique ids', () => {
    const ids = rowsOf(SETTINGS, NOW, { ...LINK, connected: true }).map(({ id }) => id);
    expect(new Set(ids).size).toBe(ids.length);
    expect(ids).toEqual(expect.arrayContaining(['g:pullBusy', 'g:pushEvents']));
    expect(rowsOf().map(({ id }) => id)).not.toContain('g:pullBusy');
  });

  it.each([
    ['can be linked', { googleAvailable: true }, true],
    ['not set up on the server', { googleAvailable: false }, false],
    ['linked before', { googleAvailable: false, connected: true }, true],
    ['link has ended', { googleAvailable: false, ended: true }, true],
  ])('include Google Calendar only if it can be linked or was linked before (%s)', (_when, link, isShown) => {
    expect(rowsOf(SETTINGS, NOW, { ...LINK, ...link }).some(({ id }) => id === 'google')).toBe(isShown);
  });

  it.each([
    ['cancellation', { booking: { cancellationHours: 48 } }, { value: '48' }],
    ['cancellation', { booking: { cancellationHours: 36 } }, { value: 'custom', valueLabel: '36 ORE' }],
    ['cancellation', { booking: { cancellationHours: 96 } }, { value: 'custom', valueLabel: '4 GIORNI' }],
    ['cancellation', { booking: { cancellationHours: 1 } }, { value: 'custom', valueLabel: '1 ORA' }],
    ['defaultBooking', { booking: { defaultBookingMin: 150 } }, { value: '150', valueLabel: '2H 30M' }],
    ['minBudget', { requests: { minProjectCents: 20_000 } }, { value: '20000', valueLabel: '200 €' }],
    ['respondsIn', { requests: { respondsInDays: 1 } }, { value: '1' }],
    ['booksStatus', { books: { status: 'SOON' } }, { value: 'CLOSED' }],
    ['closeAtLimit', {}, { blocked: true }],
    ['payAccount', {}, { linked: false, disabled: true }],
    ['priceRange', {}, { value: '100 – 800 €' }],
    ['payLink', { payments: { link: 'HTTPS://paypal.me/nina/' } }, { items: [{ what: 'paypal.me/nina' }] }],
    ['payLink', { payments: { note: 'Causale: nome' } }, { items: [{ when: 'Causale: nome' }] }],
    ['confirmOnDeposit', {}, { on: false, blocked: true }],
    ['confirmOnDeposit', { payments: { connected: true } }, { on: true }],
    ['email', {}, { value: 'nina@example.org' }],
  ] as const)('show %s for settings with %j', (id, changes, shown) => {
    expect(row(id, settingsWith(changes))).toMatchObject(shown);
  });

  it('allow a stored deposit above the usual maximum', () => {
    const deposit = { ...SETTINGS.booking.deposit, amountCents: 125_000 };
    expect(row('deposit', settingsWith({ booking: { deposit } }))).toMatchObject({ value: 1250, max: 1250 });
  });

  it('offer the next suggested dates, with the stored one among them', () => {
    const days = (s = SETTINGS, now = NOW) => {
      const shown = row('until', s, now);
      return shown?.kind === 'select' ? shown.options.map(({ value }) => value) : [];
    };
    expect(days()).toEqual(['none', '2026-12-31', '2027-01-31', '2027-02-28', 'pick']);
    expect(days(SETTINGS, '2026-12-31T12:00:00.000Z')[1]).toBe('2027-12-31');
    // In Rome this is 23:59 on 10 January.
    const set = settingsWith({ books: { until: '2027-01-10T22:59:00.000Z' } });
    expect(days(set)).toEqual(['none', '2026-12-31', '2027-01-10', '2027-01-31', '2027-02-28', 'pick']);
    expect(row('until', set)).toMatchObject({ value: '2027-01-10' });
  });

  it('find the group named in the URL, ignoring case and accents', () => {
    expect(groupOf(' Disponibilità ')?.id).toBe('disponibilita');
    expect([groupOf('impostazioni'), groupOf(''), groupOf(undefined)]).toEqual([null, null, null]);
  });
});

describe('a change in a settings row', () => {
  const intent = (change: SettingRowChange, s = SETTINGS, link = LINK) =>
    intentFor(change, { s, link, tz: 'Europe/Rome' });
  const select = (id: string, value: string) => ({ kind: 'select', id, value }) as const;
  const toggle = (id: string, value: boolean) => ({ kind: 'toggle', id, value }) as const;

  it.each<[string, SettingRowChange, string, object]>([
    ['rounds a deposit', { kind: 'money', id: 'deposit', value: 12.6 }, 'payments', { depositCents: 1300 }],
    [
      'sets a negative deposit to zero',
      { kind: 'money', id: 'deposit', value: -5 },
      'payments',
      { depositCents: 0 },
    ],
    ['removes a deadline', select('depositDue', 'none'), 'payments', { depositDueHours: null }],
    [
      'closes the books on a date in summer time',
      select('until', '2026-07-10'),
      'books',
      { until: '2026-07-10T21:59:00.000Z' },
    ],
    [
      'closes the books on a date in winter time',
      select('until', '2027-01-10'),
      'books',
      { until: '2027-01-10T22:59:00.000Z' },
    ],
    [
      'opens the books at midnight',
      select('nextOpening', '2026-12-01'),
      'books',
      { nextOpeningAt: '2026-11-30T23:00:00.000Z' },
    ],
    [
      'makes a form field optional, in the order of the form',
      { kind: 'req', id: 'form:EXTRA_NOTES', value: false },
      'requests',
      { formOptional: ['BUDGET', 'EXTRA_NOTES'] },
    ],
    [
      'makes a form field mandatory',
      { kind: 'req', id: 'form:BUDGET', value: true },
      'requests',
      { formOptional: [] },
    ],
    [
      'removes a chip',
      { kind: 'chip-remove', id: 'notAccepting', value: 'Nomi' },
      'requests',
      { notAccepting: [] },
    ],
    ['refuses cover-ups', toggle('acceptsCoverUp', false), 'requests', { acceptsCoverUp: false }],
    ['turns off a notification', toggle('n:CANCELLATION', false), 'notifications', { off: ['CANCELLATION'] }],
    [
      'stops notifying followers',
      toggle('notifyFollowers', false),
      'notifications',
      { smartRulesOff: ['BOOKS_OPENING'] },
    ],
    [
      'sends reminders earlier',
      { kind: 'timing', id: 'r:APPOINTMENT_REMINDER', value: '72' },
      'notifications',
      { appointmentReminderHours: 72 },
    ],
    ['changes the language', select('locale', 'en'), 'locale', { locale: 'en' }],
  ])('is saved correctly when it %s', (_what, change, target, body) => {
    expect(intent(change)).toMatchObject({ type: 'save', target, body });
  });

  it.each<[string, SettingRowChange]>([
    ['a limit that isn’t set', toggle('closeAtLimit', true)],
    ['payments without an account', toggle('viaVellora', true)],
    ['notifications about payments without an account', toggle('n:DEPOSIT_PAID', true)],
    ['a calendar that isn’t linked', toggle('g:pullBusy', false)],
    ['books that already have this status', { kind: 'big', id: 'booksStatus', value: 'OPEN' }],
    ['the same break', { kind: 'seg', id: 'buffer', value: '0' }],
  ])('is ignored for %s', (_what, change) => {
    expect(intent(change)).toBeNull();
  });

  it('shows its effects on other settings before it is saved', () => {
    const after = (change: SettingRowChange, s = SETTINGS) => {
      const found = intent(change, s);
      return found?.type === 'save' ? found.apply(s) : expect.fail('Nothing is saved.');
    };
    const close = { kind: 'big', id: 'booksStatus', value: 'CLOSED' } as const;
    const planned = settingsWith({ books: { nextOpeningAt: '2999-01-01T00:00:00.000Z' } });
    expect(after(close).books.status).toBe('CLOSED');
    expect(after(close, planned).books.status).toBe('SOON');
    expect(intent(close, settingsWith({ books: { status: 'SOON' } }))).toBeNull();

    const limited = settingsWith({ books: { requestLimit: 10, closeAtLimit: true } });
    expect(after(select('requestLimit', 'none'), limited).books).toMatchObject({
      requestLimit: null,
      closeAtLimit: false,
    });
    expect(after(toggle('notifyFollowers', false))).toMatchObject({
      books: { notifyFollowers: false },
      notifications: { smartRulesOff: ['BOOKS_OPENING'] },
    });
    expect(after(select('cancellation', '72'))).toMatchObject({
      booking: { cancellationHours: 72 },
      payments: { cancellationHours: 72 },
    });
  });

  it.each<[SettingRowChange, object]>([
    [select('cancellation', 'custom'), { sheet: 'cancellation' }],
    [select('until', 'pick'), { sheet: 'date', rowId: 'until' }],
    [{ kind: 'chip-add', id: 'methods' }, { sheet: 'methods' }],
    [
      { kind: 'chip-add', id: 'lookingFor' },
      { sheet: 'chip-add', rowId: 'lookingFor' },
    ],
    [
      { kind: 'list-edit', id: 'conventions', item: 'c1' },
      { sheet: 'window', rowId: 'conventions', itemId: 'c1' },
    ],
    [
      { kind: 'day-hours', id: 'days', day: '3' },
      { sheet: 'hours', itemId: '3' },
    ],
    [{ kind: 'connect', id: 'google', linked: false }, { action: 'google-connect' }],
    [{ kind: 'connect', id: 'google', linked: true }, { sheet: 'google' }],
    [{ kind: 'danger', id: 'delete' }, { sheet: 'delete' }],
  ])('with %j opens %j', (change, expected) => {
    expect(intent(change)).toMatchObject(expected);
  });
});
