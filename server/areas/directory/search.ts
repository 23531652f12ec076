import { and, asc, eq, inArray, ne, or, sql, type AnyColumn, type SQL } from 'drizzle-orm';
import type { DirectoryArtist, DirectoryQuery, DirectoryResult } from '../../../contract/directory.ts';
import { findCity } from '../../../src/app/domain/catalog/cities.ts';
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
import { isAnyOf } from '../../database/is-any-of.ts';
import { artists, artistSettings, unclaimedProfiles } from '../../database/schema/artists.ts';
import { studioMembers, studios } from '../../database/schema/studios.ts';
import { belongsTo, isPublicStudio } from '../../workplaces/members.ts';
import { studioElsewhere } from '../../workplaces/workplace.ts';
import { sortingDate } from './next-dates.ts';
import { isVisibleUnclaimed } from './unclaimed.ts';

type Table = typeof artists | typeof unclaimedProfiles;

/** Returns one page of the directory: artists with an account first, by next available date, then unclaimed pages. */
export async function searchDirectory(db: Database, query: DirectoryQuery): Promise<DirectoryResult> {
  const { page = 1, pageSize = 18, availability = 'all', style } = query;
  const members = membersLike(query, await findColleagues(db, query));
  const others =
    availability === 'all' ? and(isVisibleUnclaimed, ...asWished(unclaimedProfiles, query)) : NOBODY;
  // Lets the counts use the style index. The list doesn't need it, as it reads artists in sort order and stops early.
  const counted = and(members, style ? sql`${ALL_STYLES} @> ARRAY[${knownStyle(style)}]` : undefined);
  // Separate counts can be answered from indexes alone.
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
  return and(
    artists.published,
    ...asWished(artists, query, colleagues.length ? isAnyOf(artists.id, colleagues) : undefined),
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
 * Finds artists by the name of their studio, which some don't repeat on their page. This is a separate query because
 * most searches match no studio. The text index on artists is then enough.
 */
async function findColleagues(db: Database, query: DirectoryQuery): Promise<string[]> {
  // Removes accents before lower-casing, because some databases can't lower-case accented letters.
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
  // Phones type “D’Angelo”, keyboards "D'Angelo", so any character matches in place of the apostrophe.
  const words = foldAccents(q).replaceAll('’', "'").split(/\s+/).filter(Boolean);
  const patternOf = (word: string) => `%${word.replace(/[\\%_]/g, '\\$&').replaceAll("'", '_')}%`;
  // The index can't find shorter words. `|| ''` keeps PostgreSQL from trying, because it would read every row.
  const isShort = (word: string) => word.split("'").every((part) => part.length < 3);
  return words.map((word) => sql`${isShort(word) ? sql`(${text} || '')` : text} LIKE ${patternOf(word)}`);
}

/**
 * Conditions for style, city, distance and search words. All words must appear in name, studio or city, unless the row
 * matches `found`.
 */
function asWished(table: Table, query: DirectoryQuery, found?: SQL): (SQL | undefined)[] {
  const { style, city } = query;
  const wished = style && sql`ARRAY[${knownStyle(style)}]`;
  const words = withWords(table.searchText, query);
  const place = findCity(query.q);
  return [
    wished
      ? or(
          sql`${table.styleSlugs} @> ${wished}`,
          'secondaryStyleSlugs' in table ? sql`${table.secondaryStyleSlugs} @> ${wished}` : undefined,
        )
      : undefined,
    city ? eq(table.citySlug, cityColumns(city).citySlug ?? '') : undefined,
    isNear(table, query),
    words.length ? or(and(...words), found, place ? eq(table.citySlug, place.slug) : undefined) : undefined,
  ];
}

/** Cities sorted by distance from the caller. Empty unless the query asks for it and gives a position. */
function citiesByDistance({ sort, lat, lng }: DirectoryQuery): readonly NearCity[] {
  return sort === 'near' && lat !== undefined && lng !== undefined
    ? citiesAround({ lat, lng }, Infinity)
    : [];
}

/** Distance to the artist's city in km. Null if the city's position is unknown. */
function distanceOf(table: Table, cities: readonly NearCity[]): SQL<number | null> {
  if (!cities.length) return sql`NULL::int`;
  const distances = Object.fromEntries(cities.map(({ city, km }) => [city.slug, km]));
  return sql`(${JSON.stringify(distances)}::jsonb ->> ${table.citySlug})::int`;
}

/** Artists are sorted by live availability in batches of at least this size. */
const COMPARED = 40;

const NEARBY_KM = 100;

type PageQuery = DirectoryQuery & { readonly page: number; readonly pageSize: number };

/**
 * The stored dates decide which artists are on these pages. Their order on the pages comes from the calendars, which
 * the response needs anyway.
 */
async function readMembers(
  db: Database,
  where: SQL | undefined,
  query: PageQuery,
): Promise<DirectoryArtist[]> {
  const { page, pageSize } = query;
  const pages = Math.ceil(COMPARED / pageSize);
  const pageAmongThem = (page - 1) % pages;
  const rows = await readRows(db, where, query, {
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
      const date = availability && sortingDate(availability);
      return { ...row, hint: availability?.hint ?? null, date: date ?? NEVER };
    })
    .sort(
      (one, other) =>
        (one.km ?? Infinity) - (other.km ?? Infinity) ||
        compareTexts(one.date, other.date) ||
        compareTexts(one.badge.slug, other.badge.slug),
    )
    .slice(pageAmongThem * pageSize, (pageAmongThem + 1) * pageSize)
    .map(({ badge, studioName, studioCity, hint }) => ({
      ...artistBadge(badge),
      studioName: joinWithCommas(studioName, studioCity) || null,
      where: null,
      claimed: true,
      next: hint,
    }));
}

interface Stretch {
  readonly offset: number;
  readonly limit: number;
}

async function readRows(
  db: Database,
  where: SQL | undefined,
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
  // Cities nearby nearly always have enough artists. Of each city, only the first ones can appear on these pages.
  const around = cities.filter((city) => city.km <= NEARBY_KM).map(({ city }) => city.slug);
  const firstOfEach = sql`${artists.id} IN (
    SELECT found.id FROM unnest(${sql.param(around)}::text[]) AS home(slug), LATERAL (
      SELECT ${artists.id} FROM ${artists} WHERE ${and(where, sql`${artists.citySlug} = home.slug`)}
      ORDER BY ${artists.nextDate}, ${artists.slug} LIMIT ${offset + limit}) AS found)`;
  const nearby = around.length ? await read(firstOfEach) : [];
  return nearby.length === limit ? nearby : read(where);
}

const compareTexts = (one: string, other: string) => (one < other ? -1 : Number(one > other));

async function readOthers(
  db: Database,
  where: SQL | undefined,
  query: DirectoryQuery,
  { offset, limit }: Stretch,
): Promise<DirectoryArtist[]> {
  const { slug, displayName, styleSlugs, city, whereText } = unclaimedProfiles;
  const rows = await db
    .select({ slug, displayName, styleSlugs, city, where: whereText })
    .from(unclaimedProfiles)
    .where(where)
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
