/** The sample artists with their pages and designs, a studio, and everything that they announce. */
import { randomUUID } from 'node:crypto';
import { eq } from 'drizzle-orm';
import { foldAccents, slugify } from '../../src/app/domain/slug.ts';
import { cityColumns, searchText } from '../artists/derived-columns.ts';
import { addMinutes } from '../base/clock.ts';
import { firstFree } from '../calendar/availability.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import {
  artists,
  artistSettings,
  conventions,
  flashDesigns,
  pageSlugs,
  portfolioItems,
  unclaimedProfiles,
  waitlistEntries,
  wantedPosts,
} from '../database/schema/artists.ts';
import { openSlots, unavailablePeriods, workWindows } from '../database/schema/calendar.ts';
import {
  stations,
  studioGuests,
  studioHours,
  studioMembers,
  studioPhotos,
  studios,
} from '../database/schema/studios.ts';
import type { Owner } from '../submissions/locked-submission.ts';
import { ARTISTS, STUDIO_NAME, type SampleArtist } from './artists.ts';
import { onDay } from './days.ts';
import { PHOTOS, type SamplePhoto } from './photos.ts';
import { DESIGNS, PORTFOLIO } from './pictures.ts';

type WaitingRow = typeof waitlistEntries.$inferInsert;

export interface Person extends Owner, SampleArtist {
  readonly email: string;
  readonly slug: string;
  /** The image that represents the artist. It is used nowhere else. */
  readonly emblem: string;
}

/** Email addresses on this host belong to nobody. */
export const SAMPLE_HOST = '@example.org';
export const emailOf = (name: string) => slugify(name.split(' ')[0]) + SAMPLE_HOST;

export async function createSampleArtists(tx: Database, passwordHash: string): Promise<Person[]> {
  const emblems = emblemsOf(ARTISTS);
  const people = ARTISTS.map((artist, index): Person => {
    const names = { email: emailOf(artist.name), slug: slugify(artist.name) };
    return { ...artist, ...names, id: randomUUID(), userId: randomUUID(), emblem: emblems[index] };
  });
  const emailProvenAt = onDay(-200, 9);
  await tx
    .insert(users)
    .values(
      people.map(({ userId, name, email }) => ({ id: userId, name, email, passwordHash, emailProvenAt })),
    );
  await tx.insert(pageSlugs).values(people.map(({ slug }) => ({ slug })));
  await tx.insert(artists).values(
    people.map((person, index) => {
      const { id, userId, slug, name, city, studioName, bio, lookingForText } = person;
      return {
        id,
        userId,
        slug,
        displayName: name,
        ...cityColumns(city),
        studioName,
        bio,
        lookingForText,
        styleSlugs: [...person.styles],
        secondaryStyleSlugs: [...person.also],
        languages: ['Italiano'],
        workMode: studioName ? ('STUDIO' as const) : ('SOLO' as const),
        contactsSeen: true,
        onboarded: true,
        published: true,
        firstPublishedAt: onDay(-180 + index, 12),
        logoUrl: `/img/${person.emblem}.webp`,
        coverUrl: `/img/${drawingsOf(person, people)[0].key}.webp`,
        searchText: searchText(city, name, studioName),
      };
    }),
  );
  await tx.insert(artistSettings).values(
    people.map(({ id, settings, reopensInDays }) => ({
      ...settings,
      artistId: id,
      nextOpeningAt: reopensInDays ? onDay(reopensInDays, 0) : null,
      booksClosedAt: settings.booksOpen === false ? onDay(-9, 18) : null,
    })),
  );
  return people;
}

/** The drawings in the artist's styles, those in the main style first. */
function portfolioOf({ styles, also }: SampleArtist) {
  const own = [...styles, ...also];
  const rank = (image: (typeof PORTFOLIO)[number]) => own.findIndex((style) => image.styles.includes(style));
  return PORTFOLIO.filter((image) => rank(image) >= 0).sort((one, other) => rank(one) - rank(other));
}

/** Picks a different image for each artist, in one of their styles if any is left. */
function emblemsOf(people: readonly SampleArtist[]): string[] {
  const choices = people.map((person) => [
    ...portfolioOf(person).map(({ key }) => key),
    ...DESIGNS.filter(({ style }) => person.styles.includes(style)).map(({ key }) => `flash-${key}`),
  ]);
  const others = [...DRAWN_STYLES.map((style) => `style-${style}`), ...choices.flat()];
  const takers = (key: string) => choices.filter((keys) => keys.includes(key)).length;
  const emblems: string[] = [];
  for (const keys of choices) {
    const free = keys
      .filter((key) => !emblems.includes(key))
      .sort((one, other) => takers(one) - takers(other));
    emblems.push(free[0] ?? others.find((key) => !emblems.includes(key)) ?? keys[0]);
  }
  return emblems;
}
const DRAWN_STYLES = [
  'trash-polka',
  'realismo',
  'illustrativo',
  'neo-traditional',
  'black-and-grey',
  'acquerello',
];

/** An artist who works in the design's style and doesn't use it as their own `emblem`. */
function sellerOf(design: (typeof DESIGNS)[number], people: readonly Person[]): Person {
  const masters = people.filter(
    ({ styles, emblem }) => styles.includes(design.style) && emblem !== `flash-${design.key}`,
  );
  return masters[DESIGNS.indexOf(design) % masters.length];
}

/** The drawings in an artist's portfolio. Leaves out the artist's `emblem` and the designs that they sell. */
function drawingsOf(person: Person, people: readonly Person[]) {
  const sold = DESIGNS.filter((design) => sellerOf(design, people) === person).map(
    ({ key }) => `flash-${key}`,
  );
  return portfolioOf(person).filter(({ key }) => key !== person.emblem && !sold.includes(key));
}

/**
 * Gives each photo to a few artists of its style, starting with those who have the fewest. No artist gets the
 * same subject twice.
 */
function photosOf(people: readonly Person[]): Map<Person, SamplePhoto[]> {
  const walls = new Map(people.map((person) => [person, [] as SamplePhoto[]]));
  for (const photo of PHOTOS) {
    [...walls]
      .filter(([{ styles, also }]) => [...styles, ...also].includes(photo.style))
      .filter(([, wall]) => !wall.some(({ subject }) => subject === photo.subject))
      .sort(([, one], [, other]) => one.length - other.length)
      .slice(0, ARTISTS_PER_PHOTO)
      .forEach(([, wall]) => wall.push(photo));
  }
  return walls;
}
const ARTISTS_PER_PHOTO = 4;
const MOST_PICTURES = 12;

/**
 * Creates the designs and portfolios. `files` holds the path of each photo. Returns the ids of the designs by
 * their titles.
 */
export async function hangWork(
  tx: Database,
  people: readonly Person[],
  files: ReadonlyMap<SamplePhoto, string>,
): Promise<Map<string, string>> {
  const designs = DESIGNS.map((design, index) => {
    const { key, title, style, euros, sizeCm, status } = design;
    return {
      id: randomUUID(),
      artistId: sellerOf(design, people).id,
      title,
      status,
      sizeCm,
      imageUrl: `/img/flash-${key}.webp`,
      styleSlug: style,
      priceCents: euros * 100,
      reservedUntil: status === 'RESERVED' ? onDay(1, 12) : null,
      createdAt: onDay(-index - 1, 11),
    };
  });
  await tx.insert(flashDesigns).values(designs);

  const photos = photosOf(people);
  await tx.insert(portfolioItems).values(
    people.flatMap((person) => {
      const onSkin = (photos.get(person) ?? []).map((photo) => {
        return { ...photo, imageUrl: files.get(photo) ?? '', styleSlug: photo.style };
      });
      const drawn = drawingsOf(person, people).map(({ key, styles, ...drawing }) => ({
        ...drawing,
        imageUrl: `/img/${key}.webp`,
        styleSlug: styles.find((style) => person.styles.includes(style)) ?? styles[0],
        healed: false,
      }));
      return [...onSkin, ...drawn]
        .slice(0, MOST_PICTURES)
        .map(({ imageUrl, alt, styleSlug, zone, sizeCm, hours, healed }, position) => ({
          artistId: person.id,
          imageUrl,
          alt,
          styleSlug,
          zoneSlug: zone,
          sizeCm,
          hours,
          healed,
          position,
        }));
    }),
  );
  return new Map(designs.map(({ id, title }) => [title, id]));
}

/**
 * An artist's station in the studio, `day` days from today. Null if the artist doesn't work there on that
 * day.
 */
export type SeatOf = (person: Owner, day: number) => { studioId: string; stationId: string } | null;

/** The guest's stay, in days from today. */
const GUEST_DAYS = { first: 10, last: 14 };

/** Creates the studio of the first artists, with a receptionist and a guest who arrives soon. */
export async function openStudio(
  tx: Database,
  people: readonly Person[],
  desk: { userId: string; name: string; email: string },
): Promise<SeatOf> {
  const inHouse = people.filter(({ studioName }) => studioName);
  const owner = inHouse[1];
  const [{ id: studioId }] = await tx
    .insert(studios)
    .values({
      slug: slugify(STUDIO_NAME),
      name: STUDIO_NAME,
      ...cityColumns('Milano'),
      city: 'Milano',
      published: true,
      address: 'Via dell’Inchiostro 13',
      publicEmail: 'ciao.trediciaghi@example.org',
      phone: '+39 02 0000131',
      createdBy: owner.userId,
      coverUrl: '/img/studio-vetrina.webp',
      logoUrl: '/img/studio-tavolo.webp',
      stationsEnabled: true,
      bio: 'Quattro postazioni, un divano rosso e nessuna fretta. Scrivici cosa hai in mente: ti diciamo chi di noi può farlo.',
    })
    .returning({ id: studios.id });

  const guest = people[people.length - 1];
  const members = [
    { ...owner, role: 'OWNER' as const, title: 'Titolare' },
    ...inHouse
      .filter((each) => each !== owner)
      .map((each) => ({ ...each, role: 'ARTIST' as const, title: null })),
    { ...desk, role: 'RECEPTION' as const, title: 'Reception' },
    { ...guest, role: 'GUEST' as const, title: null },
  ].map(({ userId, email, name, role, title }) => ({
    id: randomUUID(),
    studioId,
    userId,
    email,
    name,
    role,
    title,
    status: 'ACTIVE' as const,
    joinedAt: onDay(-120, 10),
  }));
  await tx.insert(studioMembers).values(members);
  await tx.update(artists).set({ studioId }).where(eq(artists.studioName, STUDIO_NAME));

  const places = ['Vetrina', 'Specchio', 'Cortile', 'Soppalco'].map((name, position) => {
    return { id: randomUUID(), studioId, name, position };
  });
  await tx.insert(stations).values(places);
  const open = [1, 2, 3, 4, 5, 6].map((weekday) => ({ studioId, weekday, startMin: 600, endMin: 1260 }));
  await tx.insert(studioHours).values(open);
  const photos = ['studio-sofa', 'studio-tavolo', 'studio-vetrina'];
  await tx
    .insert(studioPhotos)
    .values(photos.map((key, position) => ({ studioId, url: `/img/${key}.webp`, position })));
  await tx.insert(studioGuests).values({
    studioId,
    memberId: members[members.length - 1].id,
    name: guest.name,
    city: guest.city,
    email: guest.email,
    startsAt: onDay(GUEST_DAYS.first, 0),
    endsAt: onDay(GUEST_DAYS.last, 23),
    stationId: places[inHouse.length].id,
    works: ['CUSTOM', 'FLASH'],
    slotsTotal: 8,
  });
  return ({ id }, day) => {
    const isStaying = id === guest.id && GUEST_DAYS.first <= day && day <= GUEST_DAYS.last;
    const place = isStaying ? inHouse.length : inHouse.findIndex((each) => each.id === id);
    return place < 0 ? null : { studioId, stationId: places[place].id };
  };
}

/**
 * A convention. Its `days` are counted from today, and it opens and closes at the same `hours` on each of
 * them.
 */
interface Fair {
  readonly name: string;
  readonly city: string;
  readonly venue: string;
  readonly days: readonly number[];
  readonly hours: readonly [opens: number, closes: number];
}

const FAIR: Fair = {
  name: 'Inchiostro in Fiera',
  city: 'Bologna',
  venue: 'Padiglione 9',
  days: [17, 18, 19],
  hours: [11, 20],
};
/** Known only from the artists who go there: it isn't in the table of conventions. */
const NIGHT: Fair = {
  name: 'Notte degli Aghi',
  city: 'Milano',
  venue: 'Ex Filatoio',
  days: [2, 3],
  hours: [19, 23],
};

/**
 * Creates guest spots, conventions, open slots, days off, wanted posts, waiting lists and unclaimed pages.
 */
export async function announce(tx: Database, of: (name: string) => Person): Promise<void> {
  const stay = (name: string, city: string, venue: string, from: number, to: number) => ({
    artistId: of(name).id,
    kind: 'GUEST_SPOT' as const,
    title: venue,
    venue,
    ...cityColumns(city),
    startsAt: onDay(from, 10),
    endsAt: onDay(to, 19),
  });
  const going = (name: string, { days, hours: [opens, closes], ...fair }: Fair, walkIns = false) => ({
    id: randomUUID(),
    artistId: of(name).id,
    kind: 'CONVENTION' as const,
    title: fair.name,
    venue: fair.venue,
    ...cityColumns(fair.city),
    startsAt: onDay(days[0], opens),
    endsAt: onDay(days[days.length - 1], closes),
    walkIns,
  });
  const atWalkIns = [
    { ...going('Ettore Balducchi', FAIR, true), fair: FAIR },
    { ...going('Samuele Ortensi', NIGHT, true), fair: NIGHT },
  ];
  await tx
    .insert(workWindows)
    .values([
      ...atWalkIns,
      going('Assunta Del Gaiso', FAIR),
      going('Corrado Fenoglietto', FAIR),
      going('Elio Maccagni', NIGHT),
    ]);
  await tx
    .insert(workWindows)
    .values([
      stay('Luka Cossuttin', 'Milano', STUDIO_NAME, GUEST_DAYS.first, GUEST_DAYS.last),
      stay('Miriam Ofelli', 'Bologna', 'Sotto i portici', 20, 23),
      stay('Salvo Privitelli', 'Roma', 'Cantina Nera', 8, 11),
      stay('Gaspare Lo Verdello', 'Torino', 'Officina del Segno', 33, 36),
    ]);
  const { name, city, venue, days, hours } = FAIR;
  await tx.insert(conventions).values({
    name,
    city,
    venue,
    nameKey: foldAccents(name),
    citySlug: slugify(city),
    edition: 'Terza edizione',
    startsAt: onDay(days[0], hours[0]),
    endsAt: onDay(days[days.length - 1], hours[1]),
    tagline: 'Tre giorni di aghi, stampe e pazienza.',
    coverUrl: '/img/panther-roses.webp',
  });
  const openDays = atWalkIns.flatMap(
    ({
      id,
      artistId,
      fair: {
        days,
        hours: [opens, closes],
      },
    }) =>
      days.map((day) => ({
        artistId,
        kind: 'HOURS' as const,
        windowId: id,
        startsAt: onDay(day, opens),
        endsAt: onDay(day, closes),
      })),
  );
  const session = (name: string, day: number, hour: number, status: 'OPEN' | 'FILLED' = 'OPEN') => ({
    artistId: of(name).id,
    startsAt: onDay(day, hour),
    endsAt: onDay(day, hour + 3),
    status,
  });
  await tx
    .insert(openSlots)
    .values([
      session('Miriam Ofelli', 20, 15),
      session('Miriam Ofelli', 22, 10),
      session('Salvo Privitelli', 9, 10, 'FILLED'),
      session('Corrado Fenoglietto', 18, 15),
      session('Assunta Del Gaiso', 17, 12, 'FILLED'),
    ]);
  const freed = [
    'Elio Maccagni',
    'Samuele Ortensi',
    'Flavia Cerquoni',
    'Alba Pautassone',
    'Noemi Fantuzzoli',
  ].map((name) => ({ artistId: of(name).id, personId: of(name).userId, minutes: 120 }));
  const free = await firstFree(tx, freed);
  const freeHours = freed.flatMap((session) => {
    const { artistId, minutes } = session;
    const startsAt = free.get(session);
    return startsAt
      ? [{ artistId, startsAt, endsAt: addMinutes(startsAt, minutes), note: 'Si è liberato un posto.' }]
      : [];
  });
  await tx.insert(openSlots).values(openDays);
  if (freeHours.length) await tx.insert(openSlots).values(freeHours);

  const [startsOn, endsOn] = [40, 49].map((day) => onDay(day, 12).slice(0, 10));
  await tx
    .insert(unavailablePeriods)
    .values({ personId: of('Irene Bortolan').userId, startsOn, endsOn, note: 'Ferie' });

  await tx.insert(wantedPosts).values(wantedBy(of));
  const waiting = (name: string, artist: string, sinceDays: number, needs: Partial<WaitingRow>) => ({
    name,
    artistId: of(artist).id,
    email: `${slugify(name.split(' ')[0])}.attesa@example.org`,
    createdAt: onDay(-sinceDays, 16),
    ...needs,
  });
  await tx
    .insert(waitlistEntries)
    .values([
      waiting('Giulia Ferrantini', 'Irene Bortolan', 45, { neededHours: 3, notifiedAt: onDay(-12, 10) }),
      waiting('Bartolomeo Santacaterina', 'Irene Bortolan', 34, { noticeHours: 48 }),
      waiting('Paolo Crivellin', 'Irene Bortolan', 6, { neededHours: 2, noticeHours: 24 }),
      waiting('Anita Morselli', 'Tommaso Ghelfi', 20, { neededHours: 6 }),
    ]);

  const unclaimed = [
    {
      displayName: 'Ada Remoldini',
      city: 'Lecce',
      instagram: 'ada.remoldini',
      styleSlugs: ['fineline', 'acquerello'],
    },
    { displayName: 'Fausto Gherbizzi', city: 'Parma', styleSlugs: ['traditional'] },
    { displayName: 'Orsola Vettorin', city: 'Treviso', styleSlugs: ['dotwork', 'geometrico'] },
  ].map((page) => ({
    ...page,
    ...cityColumns(page.city),
    slug: slugify(page.displayName),
    whereText: page.city,
  }));
  await tx.insert(pageSlugs).values(unclaimed.map(({ slug }) => ({ slug })));
  await tx
    .insert(unclaimedProfiles)
    .values(unclaimed.map((page) => ({ ...page, searchText: searchText(page.city, page.displayName) })));
}

function wantedBy(of: (name: string) => Person): (typeof wantedPosts.$inferInsert)[] {
  return [
    {
      artistId: of('Nadia Sorrenti').id,
      title: 'Insetti notturni',
      city: 'Milano',
      styleSlugs: ['blackwork'],
      zoneSlugs: ['sterno', 'coscia-dx', 'coscia-sx'],
      sizeMinCm: 15,
      sizeMaxCm: 30,
      moodSlugs: ['insetti', 'dark'],
      reducedRate: true,
      priceNote: 'Tariffa ridotta per tre pezzi',
      expiresAt: onDay(40, 20),
      description:
        'Sto disegnando una serie di falene e coleotteri. Cerco tre persone con spazio libero e poca fretta.',
    },
    {
      artistId: of('Rosalia Cutricchio').id,
      title: 'Teste di moro',
      city: 'Palermo',
      styleSlugs: ['illustrativo'],
      zoneSlugs: ['polpaccio-dx', 'polpaccio-sx'],
      sizeMinCm: 16,
      sizeMaxCm: 24,
      moodSlugs: ['ironico'],
      sessions: 2,
      description: 'Una coppia di teste di moro, una per gamba. Il disegno c’è già, mancano le gambe.',
    },
    {
      artistId: of('Irene Bortolan').id,
      title: 'Erbe di montagna',
      city: 'Milano',
      styleSlugs: ['fineline'],
      zoneSlugs: ['costato-sx', 'costato-dx'],
      sizeMinCm: 12,
      sizeMaxCm: 20,
      moodSlugs: ['botanico'],
      description: 'Genziana, arnica, stella alpina: vorrei farle crescere lungo un costato.',
    },
    {
      artistId: of('Irene Bortolan').id,
      title: 'Felce lungo il braccio',
      styleSlugs: ['fineline'],
      zoneSlugs: ['braccio-sx-intero'],
      sizeMinCm: 25,
      sizeMaxCm: 30,
      createdAt: onDay(-50, 10),
      expiresAt: onDay(-3, 20),
    },
    {
      artistId: of('Agnese Zamboletti').id,
      title: 'Bestiario',
      city: 'Bologna',
      styleSlugs: ['blackwork', 'illustrativo'],
      sizeMinCm: 12,
      sizeMaxCm: 18,
      moodSlugs: ['medievale', 'animali'],
      priceNote: '180 € a bestia',
      description: 'Lumache cavaliere, conigli armati, leoni che non hanno mai visto un leone.',
    },
    {
      artistId: of('Pietro Cavazzuti').id,
      title: 'Primo braccio polinesiano',
      city: 'Bologna',
      styleSlugs: ['polinesiano'],
      zoneSlugs: ['braccio-dx-intero'],
      sizeMinCm: 40,
      sizeMaxCm: 60,
      sessions: 5,
      reducedRate: true,
      description: 'Un braccio intero, dal disegno all’ultima seduta, da fotografare passo per passo.',
    },
  ];
}
