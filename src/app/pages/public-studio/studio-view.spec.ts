import { describe, expect, it } from 'vitest';
import type { PublicStudio } from '../../../../contract/directory.ts';
import { openingHoursSpecs, studioSeoMeta, tattooParlorJsonLd } from './studio-seo.ts';
import {
  canRequestStudio,
  guestSections,
  openingWeek,
  studioContacts,
  studioMetaLine,
} from './studio-view.ts';

const member = {
  memberId: 'm',
  name: 'Nina',
  photoUrl: null,
  avatarUrl: null,
  styles: [],
  booksStatus: null,
};
const STUDIO: PublicStudio = {
  slug: 'ago',
  name: 'Ago',
  city: 'Milano',
  address: 'Via Nera 1',
  timezone: 'Europe/Rome',
  logoUrl: '/img/logo.webp',
  coverUrl: null,
  photos: [],
  bio: null,
  instagram: null,
  website: null,
  publicEmail: null,
  phone: null,
  hours: [],
  team: [{ ...member, artistSlug: 'nina' }],
  guests: [],
  stationsCount: 0,
  allowDirectArtistRequests: true,
  acceptsStudioRequests: false,
};

it('leaves out counts of zero', () => {
  expect(studioMetaLine(STUDIO)).toBe('Via Nera 1, Milano · 1 artista');
  expect(studioMetaLine({ ...STUDIO, team: [], stationsCount: 2 })).toBe('Via Nera 1, Milano · 2 postazioni');
});

it('accepts no requests for artists if none has a page', () => {
  expect(canRequestStudio(STUDIO)).toBe(true);
  expect(canRequestStudio({ ...STUDIO, team: [{ ...member, artistSlug: null }] })).toBe(false);
});

it('leaves out invalid contacts', () => {
  const contacts = studioContacts({ ...STUDIO, instagram: '@@ago', website: 'ago', phone: '02 5' });
  expect(contacts.map(({ value }) => value)).toEqual(['@ago', '02 5']);
});

describe('the opening hours', () => {
  const rule = (weekday: 1 | 2 | 5 | 6, startMin: number, endMin: number) => ({ weekday, startMin, endMin });
  const rules = [rule(5, 600, 1440), rule(2, 600, 1200), rule(1, 600, 1200), rule(6, 600, 600)];

  it('list all days of the week and mark today', () => {
    const week = openingWeek(rules, 5);
    expect(week.map(({ hours }) => hours)).toEqual([
      '10:00 – 20:00',
      '10:00 – 20:00',
      null,
      null,
      '10:00 – 24:00',
      null,
      null,
    ]);
    expect(week.filter(({ today }) => today)).toMatchObject([{ weekday: 5, day: 'Venerdì' }]);
    expect(openingWeek([], 5)).toEqual([]);
  });

  it('are grouped by equal hours for search engines', () => {
    expect(openingHoursSpecs(rules)).toMatchObject([
      { dayOfWeek: ['Monday', 'Tuesday'], opens: '10:00', closes: '20:00' },
      { dayOfWeek: ['Friday'], opens: '10:00', closes: '23:59' },
    ]);
  });
});

it('lists upcoming guests in a section of their own', () => {
  const guest = {
    artistSlug: null,
    name: 'Luka',
    startsAt: '2027-01-28T09:00:00Z',
    endsAt: '2027-02-02T18:00:00Z',
    city: 'Trieste',
    styles: ['Dotwork', 'Blackwork', 'Sketch'].map((name) => ({ name, slug: name.toLowerCase() })),
  };
  const sections = guestSections({ ...STUDIO, guests: [{ ...guest, state: 'UPCOMING' }] });
  expect(sections).toMatchObject([
    {
      title: 'Guest in arrivo',
      rows: [{ sub: 'Da Trieste · dotwork · blackwork', dates: '28 GEN – 2 FEB' }],
    },
  ]);
});

describe('the metadata of a studio', () => {
  it('uses the logo as the image only if there are no photos', () => {
    const image = (studio: PublicStudio) => tattooParlorJsonLd(studio, 'https://a.it')['image'];
    expect(image(STUDIO)).toBe('https://a.it/img/logo.webp');
    const photos = [{ url: '/b.webp' }, { url: 'https://c.it/d.webp' }, { url: ' ' }];
    expect(image({ ...STUDIO, coverUrl: '/b.webp', photos })).toEqual([
      'https://a.it/b.webp',
      'https://c.it/d.webp',
    ]);
  });

  it.each([
    ['Lugano', 'CH'],
    ['Roma', 'IT'],
    ['Posto Ignoto', undefined],
  ])('places %s in the right country', (city, addressCountry) => {
    expect(tattooParlorJsonLd({ ...STUDIO, city })['address']).toMatchObject({ addressCountry });
  });

  it.each([
    [2560, 1280],
    [900, 900],
  ])('shows a cover that is %i pixels wide at %i pixels in link previews', (width, shared) => {
    const cover = (size: number) => `/media/${'a'.repeat(32)}-${size}.webp`;
    expect(studioSeoMeta({ ...STUDIO, coverUrl: cover(width) }).image).toContain(cover(shared));
  });

  it.each([
    [40, 'Ago, studio di tatuaggi a Milano.'],
    [41, 'xxxx'],
    [400, 'xxxx'],
  ])('describes a studio whose own text has %i characters', (length, start) => {
    const { description } = studioSeoMeta({ ...STUDIO, bio: 'x'.repeat(length) });
    expect(description.slice(0, start.length)).toBe(start);
    expect(description.length).toBeLessThanOrEqual(300);
  });
});
