import { describe, expect, it } from 'vitest';
import type { AlertEvent, AlertRule } from '../../../../../contract/discovery.ts';
import { eventLink, eventText, eventTimeLabel } from './event-texts.ts';
import { fakeRule } from './fake-rule.ts';
import { ruleDescription, ruleStatusLine, ruleTitle } from './rule-texts.ts';

const artist = { slug: 'nina', displayName: 'Nina Ferri' };

it.each<[Partial<AlertRule>, string, string, string]>([
  [
    {},
    'Blackwork entro 50 km',
    'Radar stile · attivo dall’8 mag',
    'Ti scrivo quando compare un flash, un guest spot o un posto libero blackwork entro 50 km da Milano.',
  ],
  [
    { kind: 'GUEST_SPOT_CITY', activeSince: '2024-01-11T10:00:00.000Z' },
    'Guest spot a Milano',
    'Radar città · attivo dall’11 gen 2024',
    'Ti scrivo quando un tatuatore annuncia un guest spot a Milano.',
  ],
  [
    { style: null, radiusKm: null, city: null, active: false },
    'Il tuo stile vicino a te',
    'Radar stile · in pausa',
    'Ti scrivo quando compare un flash, un guest spot o un posto libero del tuo stile.',
  ],
  [
    { kind: 'ARTIST_BOOKS', artist },
    'Nina Ferri apre i books',
    'Apertura books',
    'Ti scrivo quando Nina Ferri apre i books.',
  ],
  [
    { kind: 'WAITLIST', artist },
    'Lista d’attesa di Nina Ferri',
    'In lista dall’8 mag',
    'Ti scrivo appena si libera qualcosa che ti sta.',
  ],
  [
    { kind: 'GUEST_SPOT_CITY', active: false },
    'Guest spot a Milano',
    'Radar città · in pausa',
    'Ti scrivo quando un tatuatore annuncia un guest spot a Milano.',
  ],
  [
    { kind: 'FLASH_AVAILABLE', artist, flash: { title: 'Falena' } },
    'Falena torna disponibile',
    'Flash di Nina Ferri',
    'Ti scrivo una volta sola, se «Falena» di Nina Ferri torna disponibile.',
  ],
  [
    { kind: 'ARTIST_CLAIMED' },
    'Il tatuatore arriva su Vellora',
    'Profilo non rivendicato',
    'Ti scrivo una volta sola, il giorno in cui Il tatuatore prende il controllo della sua pagina.',
  ],
  [{ kind: 'LATER' as never, active: false }, 'Avviso', 'In pausa', ''],
])('describes the alert %o', (change, title, status, description) => {
  const rule = fakeRule(change);
  expect([ruleTitle(rule), ruleStatusLine(rule), ruleDescription(rule)]).toEqual([
    title,
    status,
    description,
  ]);
});

it.each([
  ['2026-05-07T21:50:00Z', '2026-05-07T22:05:00Z', 'IERI'],
  ['2026-05-07T22:05:00Z', '2026-05-08T10:00:00Z', 'OGGI'],
  ['2026-05-08T10:01:00Z', '2026-05-08T10:00:00Z', 'OGGI'],
  ['2026-05-02T10:00:00Z', '2026-05-08T10:00:00Z', '6 GIORNI FA'],
  ['2026-05-01T10:00:00Z', '2026-05-08T10:00:00Z', 'LA SCORSA SETTIMANA'],
  ['2026-04-24T10:00:00Z', '2026-05-08T10:00:00Z', '2 SETTIMANE FA'],
  ['2026-03-10T10:00:00Z', '2026-05-08T10:00:00Z', '8 SETTIMANE FA'],
  ['2026-03-09T10:00:00Z', '2026-05-08T10:00:00Z', '9 MAR'],
  ['2025-12-09T10:00:00Z', '2026-05-08T10:00:00Z', '9 DIC 2025'],
])('labels an event of %s, seen at %s, as %s', (at, now, label) => {
  expect(eventTimeLabel(at, now)).toBe(label);
});

describe('an alert event', () => {
  const style = { slug: 'blackwork', name: 'Blackwork' };
  const [startsAt, endsAt] = ['2026-05-08T08:00:00Z', '2026-05-11T18:00:00Z'];
  it.each<[AlertEvent['kind'], AlertEvent['data'], string]>([
    ['BOOKS_OPENED', { until: startsAt }, 'Nina Ferri ha aperto i books fino all’8 maggio.'],
    ['BOOKS_OPENED', null, 'Nina Ferri ha aperto i books.'],
    ['NEW_FLASH', { style, km: 3.46 }, 'Nuovo flash blackwork a 3,5 km da te.'],
    ['NEW_FLASH', { km: 0 }, 'Nuovo flash di Nina Ferri.'],
    ['NEW_FLASH', { style }, 'Nuovo flash blackwork di Nina Ferri.'],
    ['GUEST_SPOT', { city: 'Bari', startsAt, endsAt }, 'Nina Ferri è in guest a Bari dall’8 all’11 maggio.'],
    ['GUEST_SPOT', { city: 'Bari', startsAt }, 'Nina Ferri è in guest a Bari.'],
    [
      'GUEST_SPOT',
      { startsAt: '2026-04-30T08:00:00Z', endsAt },
      'Nina Ferri è in guest dal 30 aprile all’11 maggio.',
    ],
    ['SLOT_OPEN', { startsAt }, 'Nina Ferri ha un posto libero l’8 maggio alle 10:00.'],
    ['FLASH_AVAILABLE', null, 'Il flash di Nina Ferri che aspettavi è di nuovo disponibile.'],
    ['ARTIST_CLAIMED', null, 'Nina Ferri ha preso in mano la sua pagina su Vellora.'],
  ])('of type %s with %o is described as "%s"', (kind, data, text) => {
    expect(eventText({ id: 'e', kind, occurredAt: startsAt, artist, target: null, data })).toBe(text);
  });

  it.each<[string, Pick<AlertEvent, 'artist' | 'target'>, string[] | null]>([
    ['to the designs', { artist, target: { kind: 'FLASH', slug: null } }, ['/app/flash']],
    ['to its artist', { artist, target: { kind: 'GUEST_SPOT', slug: null } }, ['/artisti', 'nina']],
    ['to the guest spots', { artist: null, target: { kind: 'GUEST_SPOT', slug: null } }, ['/app/guest-spot']],
    ['nowhere', { artist: null, target: null }, null],
  ])('links %s', (_, event, link) => {
    expect(eventLink({ id: 'e', kind: 'NEW_FLASH', occurredAt: startsAt, data: null, ...event })).toEqual(
      link,
    );
  });
});
