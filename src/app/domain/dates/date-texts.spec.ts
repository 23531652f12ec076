import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { inLanguage } from '../in-language.ts';
import { type LocaleCode } from '../locales.ts';
import { inCatalogue } from '../translate.ts';
import { formatWeekdaySet, monthLongName, weekdayShortName } from './calendar-names.ts';
import { formatDateRange, formatDateRangeLong, type DateRangeOptions } from './date-ranges.ts';
import {
  formatDateTime,
  formatDayMonth,
  formatFullDate,
  formatMonthYear,
  formatPrepositionDate,
  formatPrepositionDay,
  formatShortWeekdayDate,
  formatUntilDate,
  formatWeekdayDate,
  formatWeekdayDateUpper,
  formatWeekdayDay,
} from './date-texts.ts';
import { formatDaysAgo } from './days-ago.ts';
import { formatMinutes, formatMinutesRange, formatTimeRange } from './times.ts';

/** In Rome it is already Friday 3 May. */
const LATE = '2024-05-02T22:30:00Z';

describe('a date', () => {
  beforeAll(() => vi.useFakeTimers({ now: Date.parse(LATE), toFake: ['Date'] }));
  afterAll(() => vi.useRealTimers());

  it.each([
    [formatDayMonth, '3 mag', '3. Mai'],
    [formatFullDate, '3 maggio 2024', '3. Mai 2024'],
    [formatWeekdayDate, 'Venerdì 3 maggio', 'Freitag, 3. Mai'],
    [formatShortWeekdayDate, 'Ven 3 mag', 'Fr., 3. Mai'],
    [formatWeekdayDateUpper, 'VEN 3 mag', 'FR 3. Mai'],
    [formatWeekdayDay, 'venerdì 3', 'Freitag, 3.'],
    [formatMonthYear, 'Maggio 2024', 'Mai 2024'],
    [formatDateTime, '3 mag · 00:30', '3. Mai · 00:30'],
  ])('is formatted in Italian and German by %o', (format, italian, german) => {
    expect(format(LATE)).toBe(italian);
    expect(inLanguage('de', () => format(LATE))).toBe(german);
  });

  it('is formatted in the given time zone', () => {
    expect(formatDayMonth(LATE, 'UTC', true)).toBe('2 MAG');
    expect(inLanguage('en', () => formatWeekdayDate(LATE, 'UTC'))).toBe('Thursday 2 May');
  });

  it('includes the year if it is more than eleven months away', () => {
    const [before, after] = ['2023-05-20T12:00Z', '2025-04-20T12:00Z'];
    expect([before, after].map((day) => formatDayMonth(day))).toEqual(['20 mag 2023', '20 apr 2025']);
    expect(formatWeekdayDate(before)).toBe('Sabato 20 maggio 2023');
    expect(formatPrepositionDate('il', '2021-12-08T12:00Z', 'UTC', true)).toBe('l’8 dicembre 2021');
    expect(inLanguage('de', () => formatShortWeekdayDate(before))).toBe('Sa., 20. Mai 2023');
    expect(formatDateRange('2023-04-28T12:00Z', '2023-05-02T12:00Z')).toBe('28 apr – 2 mag 2023');
  });

  it('starts with a lower-case letter within a French sentence', () => {
    const written = (insideSentence: boolean) =>
      inLanguage('fr', () => formatShortWeekdayDate(LATE, undefined, insideSentence));
    expect([written(false), written(true)]).toEqual(['Ven. 3 mai', 'ven. 3 mai']);
  });

  it('elides the Italian preposition only before 8 and 11', () => {
    expect([1, 8, 11, 18].map((day) => formatPrepositionDay('dal', day))).toEqual([
      'dal 1',
      'dall’8',
      'dall’11',
      'dal 18',
    ]);
    expect(formatPrepositionDate('il', '2024-12-08T12:00Z', 'UTC', true)).toBe('l’8 dicembre');
    expect(formatUntilDate('2024-05-11T12:00Z')).toBe('fino all’11 mag');
    const german = { locale: 'de', messages: new Map([['il {day}', 'am {day}']]) } as const;
    expect(inCatalogue(german, () => formatPrepositionDay('il', 8))).toBe('am 8.');
  });
});

describe('a date range', () => {
  const range = (locale: LocaleCode, start: string, end: string | null, options?: DateRangeOptions) =>
    inLanguage(locale, () =>
      formatDateRange(`${start}T12:00Z`, end && `${end}T12:00Z`, 'UTC', {
        now: Date.UTC(2025, 5),
        ...options,
      }),
    );

  it.each<[LocaleCode, string, string, string]>([
    ['it', '7 nov', '7–10 nov', '28 ott – 2 nov'],
    ['en', '7 Nov', '7–10 Nov', '28 Oct – 2 Nov'],
    ['es', '7 nov', '7–10 nov', '28 oct – 2 nov'],
    ['fr', '7 nov.', '7–10 nov.', '28 oct. – 2 nov.'],
    ['de', '7. Nov.', '7.–10. Nov.', '28. Okt. – 2. Nov.'],
  ])('is formatted in the language %s', (locale, day, within, across) => {
    expect(range(locale, '2025-11-07', null)).toBe(day);
    expect(range(locale, '2025-11-07', '2025-11-07')).toBe(day);
    expect(range(locale, '2025-11-07', '2025-11-10')).toBe(within);
    expect(range(locale, '2025-10-28', '2025-11-02')).toBe(across);
  });

  it('can have capitals, spaces around the dash, and the year if it isn’t the current one', () => {
    expect(range('de', '2025-06-12', '2025-06-14', { upper: true })).toBe('12.–14. JUNI');
    expect(range('it', '2025-11-07', '2025-11-10', { upper: true, spaced: true })).toBe('7 – 10 NOV');
    expect(range('fr', '2025-11-07', '2025-11-10', { spaced: true })).toBe('7 – 10 nov.');
    expect(range('it', '2025-12-30', '2026-01-02', { yearIfNotCurrent: true })).toBe('30 dic – 2 gen 2026');
    expect(range('en', '2025-12-30', '2026-01-02')).toBe('30 Dec – 2 Jan');
    expect(range('it', '2025-11-07', null, { yearIfNotCurrent: true })).toBe('7 nov');
  });

  it('has a long form with the year', () => {
    const long = (locale: LocaleCode, start: string, end: string) =>
      inLanguage(locale, () => formatDateRangeLong(start, end, 'UTC'));
    expect(long('it', '2025-11-07', '2025-11-07')).toBe('7 novembre 2025');
    expect(long('it', '2025-11-07', '2025-11-10')).toBe('7–10 novembre 2025');
    expect(long('it', '2025-12-30', '2026-01-02')).toBe('30 dicembre 2025 – 2 gennaio 2026');
    expect(long('en', '2025-11-07', '2025-11-10')).toBe('7–10 November 2025');
    expect(long('es', '2025-10-28', '2025-11-02')).toBe('28 de octubre – 2 de noviembre de 2025');
  });
});

describe('formatDaysAgo', () => {
  const now = Date.UTC(2025, 5, 30, 22, 10);
  const ago = (days: number) => formatDaysAgo(now - days * 86_400_000, now);

  it('counts calendar days, weeks and months', () => {
    expect([-3, 0, 1, 2, 7, 14, 59, 60, 89, 90].map(ago)).toEqual([
      'oggi',
      'oggi',
      'ieri',
      '2 giorni fa',
      'la settimana scorsa',
      '2 settimane fa',
      '8 settimane fa',
      '2 mesi fa',
      '2 mesi fa',
      '3 mesi fa',
    ]);
    expect(formatDaysAgo('2025-06-30T21:50Z', now)).toBe('ieri');
  });

  it('uses the current language', () => {
    expect(inLanguage('en', () => [0, 1, 3, 7, 20, 60].map(ago))).toEqual([
      'today',
      'yesterday',
      '3 days ago',
      'last week',
      '2 weeks ago',
      '2 months ago',
    ]);
  });
});

describe('formatting times and weekdays', () => {
  it('converts minutes since midnight to times', () => {
    expect([570, 1440, 1560, -20].map(formatMinutes)).toEqual(['09:30', '24:00', '02:00', '00:00']);
    expect([formatMinutesRange(540, 1440), formatMinutesRange(570, 780)]).toEqual(['9–24', '09:30–13']);
    expect(formatTimeRange('2025-05-03T07:00Z', '2025-05-03T11:30Z')).toBe('09:00 – 13:30');
  });

  it('joins three or more consecutive weekdays', () => {
    expect(
      [
        [5, 1, 2, 3, 3, 4],
        [6, 7],
        [1, 3, 5],
        [0, 8],
      ].map(formatWeekdaySet),
    ).toEqual(['Lun–Ven', 'Sab, Dom', 'Lun, Mer, Ven', '']);
  });

  it('uses the names of the current language', () => {
    expect(inLanguage('es', () => [weekdayShortName(1), monthLongName(12)])).toEqual(['Lun', 'diciembre']);
  });
});
