import { expect, it } from 'vitest';
import { calendarFile } from './calendar-file.ts';

it('writes appointments as every calendar reads them', () => {
  const event = {
    id: 'a1',
    startsAt: '2026-05-04T08:00:00.000Z',
    endsAt: '2026-05-04T11:00:00.000Z',
    title: 'Lupo; a colori,\nsul braccio',
    place: `Bottega ${'ò'.repeat(40)}`,
  };
  const file = calendarFile([event], '2026-05-01T10:00:00.000Z');
  expect(file).toContain('\r\nDTSTART:20260504T080000Z\r\nDTEND:20260504T110000Z\r\n');
  expect(file).toContain('\r\nSUMMARY:Lupo\\; a colori\\,\\nsul braccio\r\n');
  const lines = file.split('\r\n');
  expect(lines.every((line) => Buffer.byteLength(line) <= 75)).toBe(true);
  expect(file.replaceAll('\r\n ', '')).toContain(`LOCATION:${event.place}`);
});
