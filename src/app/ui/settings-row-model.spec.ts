import { describe, expect, it } from 'vitest';
import { selectText, type SelectRow, weekDayRows } from './settings-row-model.ts';

const NOTICE: SelectRow = {
  kind: 'select',
  id: 'notice',
  label: 'Preavviso',
  options: [{ value: 'H48', label: '48 ore' }],
  value: 'H48',
};

describe('the value of a select row', () => {
  it.each([
    [{}, '48 ORE'],
    [{ value: 'altro' }, 'ALTRO'],
    [{ value: null }, ''],
    [{ valueLabel: '36 ore' }, '36 ore'],
  ])('with %j is shown as "%s"', (change, text) => {
    expect(selectText({ ...NOTICE, ...change })).toBe(text);
  });
});

it('the rows of a week show hours on open days only', () => {
  const days = weekDayRows([1, 2, 3, 4, 5], '10:00', '20:00');
  expect(days.map(({ on }) => on)).toEqual([true, true, true, true, true, false, false]);
  expect(days[0]).toEqual({ id: '1', name: 'LUN', fullName: 'Lunedì', hours: '10:00 – 20:00', on: true });
  expect(days[6].hours).toBe('Chiuso');
});
