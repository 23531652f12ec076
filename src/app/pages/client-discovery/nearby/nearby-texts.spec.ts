import { describe, expect, it } from 'vitest';
import type { Convention, GuestSpot, WalkIn } from '../../../../../contract/discovery.ts';
import { inLanguage } from '../../../domain/in-language.ts';
import { claimErrorText, claimInvalidFields } from './claim-form.ts';
import { conventionCard } from './convention-texts.ts';
import { distanceText } from './distance-texts.ts';
import { guestCityChips, guestSpotCard, guestStyleEmptyText, sortGuestSpots } from './guest-texts.ts';
import { walkInSubLine, walkInWhen } from './walk-in-texts.ts';

const NOW = '2027-03-09T09:00:00.000Z';
const artist = { slug: 'nina', displayName: 'Nina Ferri', photoUrl: null, studioName: 'Ago', city: 'Milano' };

const walkIn = (more: Partial<WalkIn>): WalkIn => ({
  ...{ id: '1', kind: 'SLOT', startsAt: null, endsAt: null, durationMin: null, openNow: false },
  ...{ opensAtMin: null, closesAtMin: null, timezone: null, venue: null, studioName: null, city: null },
  ...{ distanceKm: null, note: null, claimedByMe: false, artist },
  ...more,
});

describe('an open slot', () => {
  const tomorrow = '2027-03-10T14:00:00.000Z';
  const hours = { kind: 'HOURS', opensAtMin: 600, closesAtMin: 1140 } as const;
  it.each<[string, Partial<WalkIn>]>([
    ['Domani 15:00 – 16:00', { startsAt: tomorrow, durationMin: 60 }],
    ['Domani 15:00', { startsAt: tomorrow }],
    ['Oggi fino alle 19:00', { ...hours, openNow: true, startsAt: NOW }],
    ['Oggi', { kind: 'HOURS', openNow: true }],
    ['Venerdì 10:00 – 19:00', { ...hours, startsAt: '2027-03-12T09:00:00.000Z' }],
    ['Oggi fino alle 19:00', { ...hours, opensAtMin: null }],
    ['16 mar 10:00 – 19:00', { ...hours, startsAt: '2027-03-16T09:00:00.000Z' }],
  ])('shows its time as "%s"', (text, more) => {
    expect(walkInWhen(walkIn(more), NOW)).toBe(text);
  });

  it('shows its weekday in the user’s language', () => {
    const friday = walkIn({ startsAt: '2027-03-12T14:00:00.000Z' });
    expect(inLanguage('fr', () => walkInWhen(friday, NOW))).toBe('Vendredi 15:00');
  });

  it.each<[string, Partial<WalkIn>]>([
    ['Ago, Milano', {}],
    ['Fiera, Monza · 14 km', { venue: 'Fiera', city: 'Monza', distanceKm: 14 }],
  ])('shows its place as "%s"', (text, more) => expect(walkInSubLine(walkIn(more))).toBe(text));

  it.each([
    [null, ''],
    [0, ''],
    [0.04, '0,1 km'],
    [2, '2 km'],
    [12.4, '12 km'],
  ])('shows a distance of %s km as "%s"', (km, text) => expect(distanceText(km)).toBe(text));
});

it.each([
  [{ name: 'A', email: 'x' }, 'Scrivi nome ed email: il tatuatore ti conferma lì.'],
  [{ name: 'Anna', email: 'a@b' }, 'Controlla l’email: il tatuatore ti conferma lì.'],
  [{ name: ' A ', email: 'a@b.it' }, 'Scrivi il tuo nome: serve al tatuatore per riconoscerti.'],
  [
    { name: 'Anna', email: 'a@b.it', note: 'x'.repeat(501) },
    'La nota è troppo lunga: stai sotto i 500 caratteri.',
  ],
  [{ name: 'Anna', email: ' a@b.it ', note: 'x'.repeat(500) }, ''],
])('validates the walk-in request %j with the error "%s"', (draft, text) => {
  expect(claimErrorText(claimInvalidFields({ note: '', ...draft }))).toBe(text);
});

const spot = (id: string, more: Partial<GuestSpot> = {}): GuestSpot => ({
  ...{ id, startsAt: '2027-03-28T10:00:00.000Z', endsAt: '2027-03-31T10:00:00.000Z' },
  ...{ venue: 'Bottega', city: 'Torino', distanceKm: null, slotsFree: null, waitlistOpen: false, artist },
  ...more,
});

describe('the guest spot board', () => {
  it('shows the dates, route and free slots of a guest spot', () => {
    expect(guestSpotCard(spot('1', { distanceKm: 126, slotsFree: 1 }), true)).toMatchObject({
      when: '28 – 31 MAR',
      route: 'Milano → Bottega, Torino · 126\u00a0km',
      slots: '1 slot ancora libero',
      isFull: false,
    });
    expect(
      guestSpotCard(spot('1', { distanceKm: 126, slotsFree: 0, waitlistOpen: true }), false),
    ).toMatchObject({
      route: 'Milano → Bottega, Torino',
      slots: 'Tutto pieno · lista d’attesa aperta',
      isFull: true,
    });
  });

  it('sorts guest spots with the same start date by distance, unless a city is chosen', () => {
    const spots = [
      spot('a'),
      spot('b', { distanceKm: 12 }),
      spot('c', { startsAt: '2027-03-01T10:00:00.000Z' }),
    ];
    const order = (near: boolean) => sortGuestSpots(spots, near).map(({ id }) => id);
    expect([order(true), order(false)]).toEqual([
      ['c', 'b', 'a'],
      ['c', 'a', 'b'],
    ]);
  });

  const eight = ['A', 'B', 'C', 'D', 'E', 'F', 'G', 'H'];
  it.each([
    [null, ['A', 'B', 'C', 'D', 'E', 'F']],
    ['G', ['G', 'A', 'B', 'C', 'D', 'E']],
    ['b', ['A', 'B', 'C', 'D', 'E', 'F']],
  ])('with the city %s chosen, offers the cities %j', (chosen, chips) =>
    expect(guestCityChips(eight, chosen)).toEqual(chips),
  );

  it('writes a style in lower case within a sentence, except in German', () => {
    expect(guestStyleEmptyText('Blackwork', 'Roma')).toBe(
      'Nessun tatuatore in stile blackwork in guest spot a Roma, per ora.',
    );
    expect(inLanguage('de', () => guestStyleEmptyText('Blackwork', null))).toContain(' Blackwork ');
  });
});

it('shows a convention’s dates, place and line-up, and leaves out what isn’t known yet', () => {
  const convention: Convention = {
    ...{ id: '1', name: 'Notte', coverUrl: null, startsAt: '2027-02-13T10:00:00.000Z', endsAt: null },
    ...{ venue: null, city: 'Bergamo', distanceKm: 46, edition: null, tagline: ' ' },
    ...{ onPlatformCount: 0, lineupComplete: false, artists: [] },
  };
  expect(conventionCard(convention)).toMatchObject({
    when: '13 febbraio 2027',
    place: 'Bergamo · 46\u00a0km',
    count: 'ancora nessuno su Vellora · elenco completo in uscita',
  });
  const full = { slug: 'nina', displayName: 'Nina Ferri', slotsFree: 0 };
  const known = {
    ...convention,
    endsAt: '2027-02-15T10:00:00.000Z',
    onPlatformCount: 1,
    lineupComplete: true,
  };
  expect(conventionCard({ ...known, artists: [full] })).toMatchObject({
    when: '13–15 febbraio 2027',
    count: '1 su Vellora',
    lineup: [{ row: { meta: 'PIENO', full: true }, link: ['/artisti', 'nina'] }],
  });
});
