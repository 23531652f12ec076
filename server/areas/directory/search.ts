import { and, asc, eq, inArray, ne, or, sql, type AnyColumn, type SQL } from 'drizzle-orm';
import type { DirectoryArtist, DirectoryQuery, DirectoryResult } from '../../../contract/directory.ts';
import { joinWithCommas } from '../../../src/app/domain/short-texts.ts';
import { foldAccents } from '../../../src/app/domain/slug.ts';
import { areBooksOpen } from '../../artists/books.ts';
import { ALL_STYLES, artistBadge, BADGE } from '../../artists/cards.ts';
import { cityColumns } from '../../artists/derived-columns.ts';
import { nextAvailability } from '../../artists/next-availability.ts';
import { NEVER } from '../../base/clock.ts';
import { citiesAround, type NearCity } from '../../base/distances.ts';
import { knownStyle, stylesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { artists, artistSettings, unclaimedProfiles } from '../../database/schema/artists.ts';
import { studioMembers, studios } from '../../database/schema/studios.ts';
import { belongsTo, isPublicStudio } from '../../workplaces/members.ts';
import { studioElsewhere } from '../../workplaces/workplace.ts';
import { dateToSit } from './next-dates.ts';
import { isVisibleUnclaimed } from './unclaimed.ts';

type Table = typeof artists | typeof unclaimedProfiles;

/**
 * One page of all artists: those with an account first, by the next date on which one can sit with them, then
 * the pages that still wait for their artist.
 */
export async function searchDirectory(db: Database, query: DirectoryQuery): Promise<DirectoryResult> {
  const { page = 1, pageSize = 18, availability = 'all', style } = query;
  const members = membersLike(query, await findColleagues(db, query));
  const others =
    availability === 'all' ? and(isVisibleUnclaimed, ...asWished(unclaimedProfiles, query)) : NOBODY;
  // Counts find a style by its index. The list is full long before: it reads artists in its own order.
  const counted = and(members, style ? sql`${ALL_STYLES} @> ARRAY[${knownStyle(style)}]` : undefined);
  // Each count for itself reads indexes alone.
  const bookable = availability === 'books_open' ? null : db.$count(artists, and(counted, hasOpenBooks));
  const [claimedCount, openCount, unclaimedCount, items] = await Promise.all([
    db.$count(artists, counted),
    bookable,
    db.$count(unclaimedProfiles, others),
    readMembers(db, members, { ...query, page, pageSize }),
  ]);
  const start = (page - 1) * pageSize;
  if (items.length < pageSize && unclaimedCount) {
    const offset = Math.max(0, start - claimedCount);
    items.push(...(await readOthers(db, others, query, { offset, limit: pageSize - items.length })));
  }
  const total = claimedCount + unclaimedCount;
  const hasMore = start + pageSize < total;
  const bookableCount = openCount ?? claimedCount;
  return { items, page, hasMore, total, claimedCount, bookableCount, unclaimedCount };
}

const NOBODY = sql`false`;
const hasOpenBooks = sql`${artists.id} IN (
  SELECT ${artistSettings.artistId} FROM ${artistSettings} WHERE ${areBooksOpen})`;

function membersLike(query: DirectoryQuery, colleagues: readonly string[]): SQL | undefined {
  // As one value: a common word such as "tattoo" finds thousands.
  const isColleague = sql`${artists.id} = ANY(${sql.param(`{${colleagues.join()}}`)}::uuid[])`;
  return and(
    artists.published,
    ...asWished(artists, query, colleagues.length ? isColleague : undefined),
    query.availability === 'books_open' ? hasOpenBooks : undefined,
  );
}

function isNear(table: Table, { withinKm, lat, lng }: DirectoryQuery): SQL | undefined {
  if (withinKm === undefined) return undefined;
  if (lat === undefined || lng === undefined) return NOBODY;
  const cities = citiesAround({ lat, lng }, withinKm).map(({ city }) => city.slug);
  return inArray(table.citySlug, cities);
}

/**
 * Who works in a studio with these words in its name: not every artist repeats it on their page. Read on its
 * own, since most searches find no studio, and then the index of the artists' texts answers them alone.
 */
async function findColleagues(db: Database, query: DirectoryQuery): Promise<string[]> {
  // Not every database knows the small letter of an accented one.
  const name = sql`lower(regexp_replace(normalize(${studios.name}, NFD), '[\u0300-\u036f]', '', 'g'))`;
  const words = withWords(name, query);
  if (!words.length) return [];
  const found = await db
    .selectDistinct({ id: artists.id })
    .from(studios)
    .innerJoin(studioMembers, eq(studioMembers.studioId, studios.id))
    .innerJoin(artists, belongsTo(artists.userId))
    .where(and(isPublicStudio, ne(studioMembers.role, 'GUEST'), ...words));
  return found.map(({ id }) => id);
}

function withWords(text: AnyColumn | SQL, { q = '' }: DirectoryQuery): SQL[] {
  // Phones write “D’Angelo” by themselves, keyboards "D'Angelo": any one letter may stand there.
  const words = foldAccents(q).replaceAll('’', "'").split(/\s+/).filter(Boolean);
  const patternOf = (word: string) => `%${word.replace(/[\\%_]/g, '\\$&').replaceAll("'", '_')}%`;
  // The index knows no shorter ones. Asked for them as well, it would seem to find few, and bring everybody.
  const isShort = (word: string) => word.split("'").every((part) => part.length < 3);
  return words.map((word) => sql`${isShort(word) ? sql`(${text} || '')` : text} LIKE ${patternOf(word)}`);
}

/** Of the style, at home in the city, and with every word of the search in name, studio or city, or else `found`. */
function asWished(table: Table, query: DirectoryQuery, found?: SQL): (SQL | undefined)[] {
  const { style, city } = query;
  const wished = style && sql`ARRAY[${knownStyle(style)}]`;
  const words = withWords(table.searchText, query);
  return [
    wished
      ? or(
          sql`${table.styleSlugs} @> ${wished}`,
          'secondaryStyleSlugs' in table ? sql`${table.secondaryStyleSlugs} @> ${wished}` : undefined,
        )
      : undefined,
    city ? eq(table.citySlug, cityColumns(city).citySlug ?? '') : undefined,
    isNear(table, query),
    words.length ? or(and(...words), found) : undefined,
  ];
}

/** Cities by their distance from the caller. None unless that is asked for and known. */
function citiesByDistance({ sort, lat, lng }: DirectoryQuery): readonly NearCity[] {
  return sort === 'near' && lat !== undefined && lng !== undefined
    ? citiesAround({ lat, lng }, Infinity)
    : [];
}

/** How far the home of a row is. Unknown for places without a known position. */
function distanceOf(table: Table, cities: readonly NearCity[]): SQL<number | null> {
  if (!cities.length) return sql`NULL::int`;
  const distances = Object.fromEntries(cities.map(({ city, km }) => [city.slug, km]));
  return sql`(${JSON.stringify(distances)}::jsonb ->> ${table.citySlug})::int`;
}

/** So many artists at least are put in order by what their calendars say now. */
const COMPARED = 40;

const NEARBY_KM = 100;

type PageQuery = DirectoryQuery & { readonly page: number; readonly pageSize: number };

/**
 * The kept dates say which artists stand on these few pages; in which order they stand there is read from
 * their calendars, which the answer needs anyway.
 */
async function readMembers(
  db: Database,
  which: SQL | undefined,
  query: PageQuery,
): Promise<DirectoryArtist[]> {
  const { page, pageSize } = query;
  const pages = Math.ceil(COMPARED / pageSize);
  const pageAmongThem = (page - 1) % pages;
  const rows = await readRows(db, which, query, {
    offset: (page - 1 - pageAmongThem) * pageSize,
    limit: pages * pageSize,
  });
  const next = await nextAvailability(
    db,
    rows.map(({ badge }) => badge.id),
  );
  return rows
    .map((row) => {
      const availability = next.get(row.badge.id);
      const date = availability && dateToSit(availability);
      return { ...row, hint: availability?.hint ?? null, date: date ?? NEVER };
    })
    .sort(
      (one, other) =>
        (one.km ?? Infinity) - (other.km ?? Infinity) ||
        compareTexts(one.date, other.date) ||
        compareTexts(one.badge.slug, other.badge.slug),
    )
    .slice(pageAmongThem * pageSize, (pageAmongThem + 1) * pageSize)
    .map(({ badge, studioName, studioCity, hint }) => {
      const { slug, displayName, photoUrl, styles, city, booksStatus } = artistBadge(badge);
      return {
        slug,
        displayName,
        photoUrl,
        styles,
        city,
        studioName: joinWithCommas(studioName, studioCity) || null,
        where: null,
        claimed: true,
        booksStatus,
        next: hint,
      };
    });
}

interface Stretch {
  readonly offset: number;
  readonly limit: number;
}

async function readRows(
  db: Database,
  which: SQL | undefined,
  query: DirectoryQuery,
  { offset, limit }: Stretch,
) {
  const cities = citiesByDistance(query);
  const km = distanceOf(artists, cities);
  const read = (condition: SQL | undefined) =>
    db
      .select({ badge: BADGE, studioName: artists.studioName, studioCity: studioElsewhere, km })
      .from(artists)
      .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
      .where(condition)
      .orderBy(asc(km), asc(artists.nextDate), asc(artists.slug))
      .limit(limit)
      .offset(offset);
  // Around a city there nearly always are enough, and of each place only the first ones can stand on these pages.
  const around = cities.filter((city) => city.km <= NEARBY_KM).map(({ city }) => city.slug);
  const firstOfEach = sql`${artists.id} IN (
    SELECT found.id FROM unnest(${sql.param(around)}::text[]) AS home(slug), LATERAL (
      SELECT ${artists.id} FROM ${artists} WHERE ${and(which, sql`${artists.citySlug} = home.slug`)}
      ORDER BY ${artists.nextDate}, ${artists.slug} LIMIT ${offset + limit}) AS found)`;
  const nearby = around.length ? await read(firstOfEach) : [];
  return nearby.length === limit ? nearby : read(which);
}

const compareTexts = (one: string, other: string) => (one < other ? -1 : Number(one > other));

async function readOthers(
  db: Database,
  which: SQL | undefined,
  query: DirectoryQuery,
  { offset, limit }: Stretch,
): Promise<DirectoryArtist[]> {
  const { slug, displayName, styleSlugs, city, whereText } = unclaimedProfiles;
  const rows = await db
    .select({ slug, displayName, styleSlugs, city, where: whereText })
    .from(unclaimedProfiles)
    .where(which)
    .orderBy(asc(distanceOf(unclaimedProfiles, citiesByDistance(query))), asc(slug))
    .limit(limit)
    .offset(offset);
  return rows.map(({ styleSlugs, ...page }) => ({
    ...page,
    styles: stylesOf(styleSlugs),
    photoUrl: null,
    studioName: null,
    claimed: false,
    booksStatus: null,
    next: null,
  }));
}
