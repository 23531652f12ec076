import ICAL from 'ical.js';
import { expect, it } from 'vitest';
import { calendarFile } from './calendar-file.ts';

it('writes appointments in a format that other calendars can read', () => {
  const event = {
    id: 'a1',
    startsAt: '2026-05-04T08:00:00.000Z',
    endsAt: '2026-05-04T11:00:00.000Z',
    title: 'Tatuaggio con "Ago; Nero", \\ a colori',
    place: `Bottega ${'ò'.repeat(40)}, Milano`,
  };
  const file = calendarFile([event, { ...event, id: 'a2', place: null }], {
    now: '2026-05-01T10:00:00.000Z',
  });
  const lines = file.split('\r\n');
  expect(lines.every((line) => Buffer.byteLength(line) <= 75)).toBe(true);

  const calendar = new ICAL.Component(ICAL.parse(file));
  const [first, second] = calendar.getAllSubcomponents('vevent').map((each) => new ICAL.Event(each));
  expect(first).toMatchObject({ uid: 'a1@vellora', summary: event.title, location: event.place });
  expect([first.startDate, first.endDate].map((time) => time.toJSDate().toISOString())).toEqual([
    event.startsAt,
    event.endsAt,
  ]);
  expect([second.uid, second.location]).toEqual(['a2@vellora', null]);
  expect(calendar.getFirstPropertyValue('method')).toBe('PUBLISH');
});

it.each([
  ['London Ink Days, Londra', '2026-05-04T09:00:00.000Z'],
  ['Nadel & Faden, Berlino', '2026-05-04T08:00:00.000Z'],
])('converts the start to the time zone of the place: %s', (place, moment) => {
  const event = { id: 'a1', startsAt: '2026-05-04T08:00:00.000Z', endsAt: '2026-05-04T11:00:00.000Z' };
  const calendar = new ICAL.Component(ICAL.parse(calendarFile([{ ...event, title: 'Tatuaggio', place }])));
  const { startDate, duration } = new ICAL.Event(calendar.getAllSubcomponents('vevent')[0]);
  expect([startDate.toJSDate().toISOString(), duration.toSeconds()]).toEqual([moment, 3 * 3600]);
});
