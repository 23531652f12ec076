import { describe, expect, it } from 'vitest';
import type { DirectoryArtist } from '../../../../contract/directory.ts';
import { inCatalogue } from '../translate.ts';
import { artistRowFromDirectory, lineupRowFromSlots } from './artist-rows.ts';

const ARTIST: DirectoryArtist = {
  slug: 'selva-nera',
  displayName: 'Selva Nera',
  photoUrl: null,
  styles: ['Blackwork', 'Dotwork', 'Mandala', 'Lettering'].map((name) => ({
    slug: name.toLowerCase(),
    name,
  })),
  city: 'Milano',
  studioName: 'Officina Corvo',
  where: 'Milano, zona Navigli',
  claimed: true,
  booksStatus: 'OPEN',
  next: { kind: 'FIRST_SLOT', startsAt: '2026-11-09T09:00:00Z', endsAt: null, city: null },
};

describe('an artist’s row in the directory', () => {
  it('shows place, books and next availability for a claimed profile', () => {
    expect(artistRowFromDirectory(ARTIST)).toEqual({
      slug: 'selva-nera',
      name: 'Selva Nera',
      photoUrl: null,
      styles: 'Blackwork · Dotwork · Mandala',
      stylesLine: 'Blackwork · Dotwork · Mandala',
      where: 'Milano · Officina Corvo',
      claimed: true,
      books: 'OPEN',
      next: 'Primo slot · 9 nov',
      nextTone: 'lime',
    });
    expect(artistRowFromDirectory({ ...ARTIST, city: null, studioName: null }).where).toBe('');
  });

  it('shows translated styles, but has the same stock image in every language', () => {
    const artist = { ...ARTIST, styles: [{ slug: 'realismo', name: 'Realismo' }] };
    const english = { locale: 'en', messages: new Map() } as const;
    expect(inCatalogue(english, () => artistRowFromDirectory(artist))).toMatchObject({
      styles: 'Realismo',
      stylesLine: 'Realism',
    });
  });

  it('shows neither books nor availability for an unclaimed profile', () => {
    expect(artistRowFromDirectory({ ...ARTIST, claimed: false })).toMatchObject({
      where: 'Milano, zona Navigli',
      books: null,
      next: 'Profilo esterno ↗',
      nextTone: 'dim',
    });
    expect(artistRowFromDirectory({ ...ARTIST, claimed: false, where: null }).where).toBe('Milano');
  });
});

it.each([
  [0, 'PIENO', true],
  [1, '1 SLOT', false],
  [null, '', false],
])('shows %j free slots as "%s" in a line-up', (slotsFree, meta, full) => {
  expect(lineupRowFromSlots({ slug: 'a', displayName: 'A', slotsFree })).toMatchObject({ meta, full });
});
