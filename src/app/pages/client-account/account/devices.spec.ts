import { expect, it } from 'vitest';
import type { DeviceSession } from '../../../../../contract/account.ts';
import { deviceName, sessionSubLine, sortSessions } from './devices.ts';

const ANDROID = 'Mozilla/5.0 (Linux; Android 16; Pixel 9';
const IPHONE =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 19_0 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko)';

it.each([
  [`${ANDROID}; wv) AppleWebKit/537.36 Chrome/140 Mobile Safari/537.36`, 'App Vellora su Android'],
  [`${IPHONE} Mobile/15E148`, 'App Vellora su iPhone'],
  [`${IPHONE} CriOS/140 Mobile/15E148 Safari/604.1`, 'Chrome su iPhone'],
  ['Mozilla/5.0 (Windows NT 10.0) Chrome/140 Safari/537.36 Edg/140', 'Edge su Windows'],
  [`${ANDROID}) SamsungBrowser/28 Chrome/130 Mobile Safari/537.36`, 'Samsung Internet su Android'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 15) Version/19 Safari/605.1', 'Safari su Mac'],
  ['X11; Linux', 'Linux'],
  ['Firefox/140', 'Firefox'],
  ['curl', 'Dispositivo sconosciuto'],
  [null, 'Dispositivo sconosciuto'],
])('shows the user agent %s as "%s"', (agent, name) => expect(deviceName(agent)).toBe(name));

const session = (id: string, lastUsedAt: string | null, current = false): DeviceSession => ({
  id,
  current,
  lastUsedAt,
  userAgent: null,
  createdAt: '2026-05-03T10:00:00.000Z',
  ipMasked: '93.41.•.•',
});

it.each([
  [session('now', null, true), 'Questo dispositivo · 93.41.•.•'],
  [session('late', '2026-05-07T21:50:00.000Z'), 'Attivo ieri · 93.41.•.•'],
  [session('ahead', '2026-05-08T10:01:00.000Z'), 'Attivo oggi · 93.41.•.•'],
  [session('never', null), 'Ultimo accesso 3 mag · 93.41.•.•'],
])('shows when the session %o was last used', (device, line) => {
  expect(sessionSubLine(device, '2026-05-07T22:05:00Z')).toBe(line);
});

it('lists this device first, then the most recently used ones', () => {
  const devices = [
    session('old', null),
    session('new', '2026-05-07T10:00:00.000Z'),
    session('this', null, true),
  ];
  expect(sortSessions(devices).map(({ id }) => id)).toEqual(['this', 'new', 'old']);
});
