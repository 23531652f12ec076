import { describe, expect, it } from 'vitest';
import type { WorkingHoursRule } from '../../../../../contract/calendar.ts';
import { SETTINGS, settingsWith } from '../fake-settings.ts';
import { outsideLead, outsideRows } from './outside-appointments.ts';
import { copyHoursIntent, dayIntent, usualHoursIntent } from './week-intents.ts';
import { usualWindow, weekRules, withWeek } from './week.ts';

const rule = (weekday: number, start: number, end: number) =>
  ({ weekday, startMin: start * 60, endMin: end * 60, work: 'CUSTOM' }) as WorkingHoursRule;
const text = (rules: readonly WorkingHoursRule[]) =>
  rules.map(({ weekday, startMin, endMin }) => `${weekday} ${startMin / 60}-${endMin / 60}`);
const withRules = (...rules: WorkingHoursRule[]) =>
  withWeek(settingsWith({ availability: { window: null } }), rules);

describe('the working week', () => {
  it.each([
    ['from the rules', [rule(3, 9, 13)], [5], ['3 9-13']],
    ['from the first rule of a day', [rule(2, 9, 13), rule(2, 14, 18), rule(8, 9, 13)], [], ['2 9-13']],
    ['from the working days', [], [5, 1, 1], ['1 10-20', '5 10-20']],
    ['none', [], [], []],
  ])('lists each working day with its hours (%s)', (_case, rules, days, expected) => {
    const workdays = days as (1 | 5)[];
    expect(text(weekRules({ rules, workdays, window: null }))).toEqual(expected);
  });

  it('has the most frequent hours as its usual ones, or on a tie those of the earliest day', () => {
    const hours = (...rules: WorkingHoursRule[]) => usualWindow(rules, { startMin: 0, endMin: 60 });
    expect(hours(rule(1, 10, 19), rule(2, 9, 18), rule(3, 9, 18), rule(4, 10, 19)).startMin).toBe(600);
    expect(hours()).toEqual({ startMin: 0, endMin: 60 });
  });
});

describe('the rows for working hours', () => {
  const late = withRules(...[1, 2, 3, 4].map((day) => rule(day, 10, 20)), rule(5, 10, 22));

  it('change only the days with the usual hours, after a check by the server', () => {
    const intent = usualHoursIntent(late, { endMin: 1140 });
    expect(intent).toMatchObject({ type: 'check-hours', window: { startMin: 600, endMin: 1140 } });
    expect(intent?.type === 'check-hours' && text(intent.body.rules)).toEqual([
      ...['1 10-19', '2 10-19', '3 10-19', '4 10-19'],
      '5 10-22',
    ]);
    expect(usualHoursIntent(late, { startMin: 1200 })).toBeNull();
    expect(usualHoursIntent(withRules(), { startMin: 660 })).toMatchObject({ type: 'local' });
  });

  it('copy the usual hours to all days, and save a toggled day without a check', () => {
    expect(copyHoursIntent(late)).toMatchObject({ type: 'check-hours' });
    expect(copyHoursIntent(SETTINGS)).toMatchObject({ type: 'save', target: 'schedule' });
    expect(copyHoursIntent(withRules())).toBeNull();
    const saturday = dayIntent(late, '6', true);
    expect(saturday?.type === 'save' && saturday.apply(late).availability.rules.at(-1)).toMatchObject({
      weekday: 6,
      startMin: 600,
      endMin: 1200,
    });
    expect(dayIntent(withRules(rule(1, 10, 20)), '1', false)).toMatchObject({ body: { rules: [] } });
    expect([dayIntent(late, '8', true), dayIntent(late, '1', true)]).toEqual([null, null]);
  });
});

it('lists the appointments outside the new hours', () => {
  const appointment = (startsAt: string, projectWord: string | null, firstName = 'Marta') => ({
    ...{ appointmentId: startsAt, startsAt, endsAt: startsAt.replace('T16', 'T18'), projectWord },
    client: firstName ? { firstName, lastInitial: 'R' } : null,
  });
  const rows = outsideRows(
    [
      appointment('2026-05-07T16:30:00.000Z', 'Avambraccio sx'),
      appointment('2026-06-03T16:00:00.000Z', 'Marta'),
      appointment('2026-05-08T16:00:00.000Z', null, ''),
    ],
    'Europe/Rome',
    '2026-05-04T10:00:00.000Z',
  );
  expect(rows.map(({ who, when }) => `${who}, ${when}`)).toEqual([
    'Marta R. · avambraccio sx, GIO 7 · 18:30 – 20:30',
    'Marta R., MER 3 giu · 18:00 – 20:00',
    'Appuntamento, VEN 8 · 18:00 – 20:00',
  ]);
  expect(outsideLead(3, { startMin: 570, endMin: 1080 })).toBe(
    'Con la giornata 9:30 – 18:00, 3 appuntamenti restano fuori.',
  );
  expect(outsideLead(1, null)).toBe('Con i nuovi orari, un appuntamento resta fuori.');
});
