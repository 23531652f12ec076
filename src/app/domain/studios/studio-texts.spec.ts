import { expect, it } from 'vitest';
import type { StudioCounts } from '../../../../contract/studios.ts';
import {
  consentsSummary,
  dateKeyLongLabel,
  dateKeyUpperLabel,
  formatAgo,
  freeChairHeading,
  freeChairText,
  publicStudioLinkText,
  stationShortName,
  stationsSummary,
  studioRequestsLine,
  studioRoleLabel,
  teamSummary,
} from './studio-texts.ts';

const NOW = Date.parse('2026-03-12T11:00:00Z');
const MINUTE = 60_000;

it.each([
  [-5, 'adesso'],
  [0.5, 'adesso'],
  [59, '59 min fa'],
  [60, '1 ora fa'],
  [24 * 60 + 59, '24 ore fa'],
  [25 * 60, 'ieri'],
  [3 * 24 * 60, '3 giorni fa'],
  [10 * 24 * 60, 'la settimana scorsa'],
])('shows %d minutes ago as "%s"', (minutes, text) => {
  expect(formatAgo(NOW - minutes * MINUTE, NOW)).toBe(text);
});

const NOTHING: StudioCounts = {
  artists: 0,
  managers: 0,
  guests: 0,
  reception: 0,
  stations: 0,
  guestsInProgress: 0,
  guestsUpcoming: 0,
  consentsToSend: 0,
  consentsToPrint: 0,
  consentsToSign: 0,
};
const stay = { startsAt: '2026-03-28', endsAt: '2026-04-02' };
const chair = {
  stationName: 'Postazione 2',
  startsAt: '2026-03-12T13:00:00Z',
  endsAt: '2026-03-12T17:00:00Z',
  candidates: [{ name: 'Ada' }, { name: ' Bo' }],
  obviousRequests: 2.6,
};

it.each([
  [stationShortName('Sedia 04'), 'ST 04'],
  [stationShortName(' Sedia rossa '), 'Sedia rossa'],
  [teamSummary({ ...NOTHING, managers: 2 }), '0 artisti · 2 manager'],
  [stationsSummary(0, true), 'Nessuna sedia'],
  [stationsSummary(3, false), 'Spente · 3 sedie'],
  [stationsSummary(0, false), 'Spente: la prima sedia le accende'],
  [
    consentsSummary({ ...NOTHING, consentsToPrint: 1, consentsToSign: 39, consentsToSend: 1 }),
    '39 da firmare · 1 da stampare · 1 questionario vuoto',
  ],
  [consentsSummary(NOTHING), 'Nessun modulo in sospeso'],
  [studioRequestsLine(1, true), '1 artista · richieste generiche attive'],
  [studioRequestsLine(0, true), 'Richieste generiche attive'],
  [studioRoleLabel('GUEST', stay), 'Guest · 28 mar – 2 apr'],
  [studioRoleLabel('ARTIST', stay), 'Artist'],
  [dateKeyLongLabel('2026-03-12'), 'giovedì 12 marzo'],
  [dateKeyUpperLabel('2026-03-12'), 'GIO 12 MAR'],
  [dateKeyUpperLabel('2026'), ''],
  [freeChairHeading(chair), 'POSTAZIONE 2 · GIO 14:00 – 18:00'],
  [freeChairText(chair), 'Ada e Bo potrebbero riempirla. Tre richieste hanno già una casa ovvia.'],
  [
    freeChairText({ ...chair, candidates: [], obviousRequests: 12 }),
    'Nessuno ha ancora un lavoro che ci stia. 12 richieste hanno già una casa ovvia.',
  ],
  [publicStudioLinkText('https://vellora.example/', 'ago'), 'vellora.example/studi/ago'],
])('returns "%s"', (text, expected) => {
  expect(text).toBe(expected);
});
