import { sql, type SQL } from 'drizzle-orm';
import { ANYWHERE_KM, BUDGET_BANDS, TIMING_DETAILS } from '../../src/app/domain/brief-options.ts';
import { CITIES, findCity } from '../../src/app/domain/cities.ts';
import { areBooksOpen } from '../artists/books.ts';
import type { Stay } from '../artists/next-availability.ts';
import { DAY, fromNow, instantOf } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { artists, artistSettings } from '../database/schema/artists.ts';
import { workWindows } from '../database/schema/calendar.ts';
import { submissions } from '../database/schema/projects.ts';
import { citiesAround } from '../distances.ts';
import type { ProjectRow } from '../projects/access.ts';

/** An artist who may fit, and where the client would find them. */
export interface Candidate {
  readonly id: string;
  readonly distanceKm: number | null;
  /** The guest spot or convention that brings them so near. Null: they are at home there. */
  readonly stay: Stay | null;
}

/** So many are compared in every detail. */
const ENOUGH = 200;
/** With fewer than this, artists of other styles are worth showing too. */
const FEW = 50;

interface Place {
  readonly slug: string;
  readonly km: number | null;
}

/**
 * Published artists who take such work, within the client's reach at home or as a guest. Where there are many,
 * the nearest ones with open books: which of several equal ones is different for each project, so that nobody
 * always stands behind the others.
 */
export async function findCandidates(db: Database, project: ProjectRow): Promise<Candidate[]> {
  const { places, elsewhere } = reachOf(project);
  const styles = project.styleSlugs;
  const inStyle = styles.length ? sql`AND ${artists.styleSlugs} && ${textArray(styles)}` : sql``;
  const takesIt = takesWork(project);

  const found = new Map<string, Candidate>();
  const add = (candidates: Candidate[]) => {
    for (const candidate of candidates) {
      const known = found.get(candidate.id);
      if (!known || isNearer(candidate, known)) found.set(candidate.id, candidate);
    }
  };
  const search = async (condition: SQL) => {
    add(await artistsIn(db, project, places, sql`${takesIt} ${condition}`));
    if (elsewhere && found.size < ENOUGH)
      add(await artistsElsewhere(db, project, sql`${takesIt} ${condition}`));
  };

  add(await guestsIn(db, project, places, sql`${takesIt} ${inStyle}`));
  await search(inStyle);
  if (styles.length && found.size < FEW) await search(sql``);
  return [...found.values()];
}

/** At the same distance somebody at home is easier to reach than a guest. */
function isNearer(one: Candidate, other: Candidate): boolean {
  const away = ({ distanceKm }: Candidate) => distanceKm ?? Infinity;
  return away(one) < away(other) || (away(one) === away(other) && !one.stay);
}

/** Where the client would go. Without a known place of their own every city is as good as another. */
function reachOf({ originCitySlug, radiusKm }: ProjectRow): { places: Place[]; elsewhere: boolean } {
  const origin = findCity(originCitySlug);
  const isAnywhere = radiusKm === null || radiusKm >= ANYWHERE_KM;
  if (!origin) {
    if (originCitySlug && radiusKm === 0)
      return { places: [{ slug: originCitySlug, km: 0 }], elsewhere: false };
    return { places: italianCities().map(({ slug }) => ({ slug, km: null })), elsewhere: true };
  }
  const near = citiesAround(origin, isAnywhere ? Infinity : radiusKm);
  const places = near.filter(({ city }) => !isAnywhere || city.country === 'IT' || city === origin);
  return { places: places.map(({ city, km }) => ({ slug: city.slug, km })), elsewhere: isAnywhere };
}

const italianCities = () => CITIES.filter(({ country }) => country === 'IT');

/** Whether the artist takes work of this kind, this size and this price. */
function takesWork(project: ProjectRow): SQL {
  const { acceptsCustom, acceptsCoverUp, minSizeCm, maxSizeCm, priceMinCents, minProjectCents } =
    artistSettings;
  const { sizeCm } = project;
  const mostCents = BUDGET_BANDS.find(({ id }) => id === project.budgetBand)?.maxCents ?? null;
  return sql`${artists.published} AND ${acceptsCustom}
    ${project.hasExistingTattoo ? sql`AND ${acceptsCoverUp}` : sql``}
    ${sizeCm === null ? sql`` : sql`AND ${sizeCm} BETWEEN coalesce(${minSizeCm}, 0) AND ${maxSizeCm}`}
    ${mostCents === null ? sql`` : sql`AND greatest(${priceMinCents}, ${minProjectCents}) <= ${mostCents}`}
    AND NOT EXISTS (SELECT FROM ${submissions}
      WHERE ${submissions.projectId} = ${project.id} AND ${submissions.artistId} = ${artists.id})`;
}

const inTurnOf = ({ id }: ProjectRow) => sql`${areBooksOpen} DESC, hashtext(${artists.id}::text || ${id})`;

/** City by city, the nearest first: the search ends as soon as there are enough. */
async function artistsIn(
  db: Database,
  project: ProjectRow,
  places: Place[],
  condition: SQL,
): Promise<Candidate[]> {
  const { rows } = await db.execute<{ id: string; km: number | null }>(sql`
    SELECT found.id, place.km
    FROM (SELECT * FROM ${placeRows(places)} ORDER BY km) AS place
    CROSS JOIN LATERAL (
      SELECT ${artists.id} FROM ${artists} JOIN ${artistSettings} ON ${artistSettings.artistId} = ${artists.id}
      WHERE ${artists.citySlug} = place.slug AND ${condition}
      ORDER BY ${inTurnOf(project)} LIMIT ${ENOUGH}
    ) AS found
    LIMIT ${ENOUGH}`);
  return rows.map(({ id, km }) => ({ id, distanceKm: km, stay: null }));
}

/** Artists in places without a known position, or without a place. */
async function artistsElsewhere(db: Database, project: ProjectRow, condition: SQL): Promise<Candidate[]> {
  const known = textArray(CITIES.map(({ slug }) => slug));
  const { rows } = await db.execute<{ id: string }>(sql`
    SELECT ${artists.id} FROM ${artists} JOIN ${artistSettings} ON ${artistSettings.artistId} = ${artists.id}
    WHERE (${artists.citySlug} IS NULL OR ${artists.citySlug} <> ALL (${known})) AND ${condition}
    ORDER BY ${inTurnOf(project)} LIMIT ${ENOUGH}`);
  return rows.map(({ id }) => ({ id, distanceKm: null, stay: null }));
}

/** Artists who come to a place within reach while the client still wants the tattoo. */
async function guestsIn(
  db: Database,
  project: ProjectRow,
  places: Place[],
  condition: SQL,
): Promise<Candidate[]> {
  const until = fromNow(TIMING_DETAILS[project.timeWindow ?? 'FLEXIBLE'].days * DAY);
  const { kind, startsAt, endsAt, city } = workWindows;
  const { rows } = await db.execute<{ id: string; km: number | null } & Stay>(sql`
    SELECT DISTINCT ON (${artists.id}) ${artists.id}, place.km, ${kind}, ${city},
      ${startsAt} AS "startsAt", ${endsAt} AS "endsAt"
    FROM ${placeRows(places)}
    JOIN ${workWindows} ON ${workWindows.citySlug} = place.slug
    JOIN ${artists} ON ${artists.id} = ${workWindows.artistId}
    JOIN ${artistSettings} ON ${artistSettings.artistId} = ${artists.id}
    WHERE ${endsAt} > now() AND ${startsAt} < ${until} AND NOT ${workWindows.flashOnly} AND ${condition}
    ORDER BY ${artists.id}, place.km, ${startsAt}
    LIMIT ${ENOUGH}`);
  return rows.map(({ id, km, kind, city, startsAt, endsAt }) => ({
    id,
    distanceKm: km,
    stay: { kind, city, startsAt: instantOf(startsAt), endsAt: endsAt && instantOf(endsAt) },
  }));
}

const placeRows = (places: readonly Place[]) =>
  sql`unnest(${textArray(places.map(({ slug }) => slug))}, ${sql.param(places.map(({ km }) => km))}::float8[]) AS place(slug, km)`;

const textArray = (values: readonly string[]) => sql`${sql.param([...values])}::text[]`;
