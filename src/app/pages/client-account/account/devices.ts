/** Names and sort order of the devices that are signed in to the account. */
import type { DeviceSession } from '../../../../../contract/account.ts';
import { formatDayMonth } from '../../../domain/dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, type Instant } from '../../../domain/dates/day-keys.ts';
import { daysBetweenInstants } from '../../../domain/dates/days-ago.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';

type Names = readonly (readonly [pattern: RegExp, name: string])[];

const SYSTEMS: Names = [
  [/iPhone/, 'iPhone'],
  [/iPad/, 'iPad'],
  [/Android/, 'Android'],
  [/Windows/, 'Windows'],
  [/Mac OS X|Macintosh/, 'Mac'],
  [/CrOS/, 'ChromeOS'],
  [/Linux/, 'Linux'],
];

/** Rarer browsers come first, because their user agents also contain the names of common ones. */
const BROWSERS: Names = [
  [/Edg(e|A|iOS)?\//, 'Edge'],
  [/OPR\/|Opera/, 'Opera'],
  [/Firefox\/|FxiOS/, 'Firefox'],
  [/SamsungBrowser/, 'Samsung Internet'],
  [/CriOS|Chrome\//, 'Chrome'],
  [/Safari\//, 'Safari'],
];

/** "Firefox su Mac" */
export function deviceName(userAgent: string | null): string {
  const agent = userAgent ?? '';
  const nameIn = (names: Names) => names.find(([pattern]) => pattern.test(agent))?.[1];
  const os = nameIn(SYSTEMS);
  if (os && isAppShell(agent)) return translate('App Vellora su {os}', { os });
  const browser = nameIn(BROWSERS);
  if (browser && os) return translate('{browser} su {os}', { browser, os });
  return browser ?? os ?? translate('Dispositivo sconosciuto');
}

function isAppShell(agent: string): boolean {
  return /; wv\)/.test(agent) || (/(iPhone|iPad)/.test(agent) && !/Safari\/|CriOS|FxiOS|EdgiOS/.test(agent));
}

/** "Attivo ieri · 93.41.•.•" */
export function sessionSubLine(session: DeviceSession, now: Instant, zone = DEFAULT_TIME_ZONE): string {
  const use = session.current ? translate('Questo dispositivo') : lastUseText(lastUse(session), now, zone);
  return joinParts(use, session.ipMasked);
}

function lastUseText(at: Instant, now: Instant, zone: string): string {
  const days = daysBetweenInstants(at, now, zone);
  if (days <= 0) return translate('Attivo oggi');
  return days === 1
    ? translate('Attivo ieri')
    : translate('Ultimo accesso {date}', { date: formatDayMonth(at, zone) });
}

/** Sorts this device first, then the most recently used ones. */
export function sortSessions(sessions: readonly DeviceSession[]): DeviceSession[] {
  return sessions.toSorted(
    (one, other) => Number(other.current) - Number(one.current) || lastUse(other).localeCompare(lastUse(one)),
  );
}

const lastUse = ({ lastUsedAt, createdAt }: DeviceSession) => lastUsedAt ?? createdAt;
