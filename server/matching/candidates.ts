import { inArray, sql, type SQL } from 'drizzle-orm';
import { BUDGET_BANDS, TIMING_DETAILS } from '../../src/app/domain/brief/brief-options.ts';
import { CITIES } from '../../src/app/domain/catalog/cities.ts';
import { areBooksOpen } from '../artists/books.ts';
import { ALL_STYLES } from '../artists/cards.ts';
import { DAY, isoNow } from '../base/clock.ts';
import { distinct } from '../catalog/values.ts';
import type { Database } from '../database/connect.ts';
import { artists, artistSettings } from '../database/schema/artists.ts';
import { workWindows } from '../database/schema/calendar.ts';
import { projects, submissions } from '../database/schema/projects.ts';
import type { ProjectRow } from '../submissions/project-access.ts';
import { REFUSED_STATES } from '../submissions/stages.ts';
import { travelRangeOf, type Place } from '../submissions/travel-range.ts';
import { isLate } from '../submissions/waiting-clients.ts';
import { sizesOf, type PreparedWish } from './score.ts';

interface Candidate {
  readonly id: string;
  /** Distance to the nearest place where the artist works, at home or as a guest. Null if unknown. */
  readonly distanceKm: number | null;
}

/** Limit for each search, since every artist found is scored in detail. */
const ENOUGH = 200;
/** If fewer artists than this are found, artists of other styles are included. */
const FEW = 50;

type Row = { id: string; km: number | null; notAccepting: string[] };

/**
 * Finds published artists who take this kind of work, within the client's range at home or as guests. Prefers the
 * nearest, then open books. Ties are broken differently for each project, so that no artist is always left out.
 */
export async function findCandidates(
  db: Database,
  project: ProjectRow,
  wish: PreparedWish,
): Promise<Candidate[]> {
  const { places, elsewhere } = travelRangeOf(project);
  const styles = textArray(project.styleSlugs);
  const asksStyle = project.styleSlugs.length > 0;
  // Doesn't use `ALL_STYLES`, whose index would be scanned again for each city.
  const inStyle = asksStyle
    ? sql`AND (${artists.styleSlugs} && ${styles} OR ${artists.secondaryStyleSlugs} && ${styles})`
    : sql``;
  const guestInStyle = asksStyle ? sql`AND ${ALL_STYLES} && ${styles}` : sql``;
  const takesIt = takesWork(project);

  const found = new Map<string, Candidate>();
  /** Adds artists, except those whose `notAccepting` phrases rule out the project. */
  const add = (rows: Row[]) => {
    for (const { id, km, notAccepting } of rows) {
      const known = found.get(id);
      const isNearer = !known || (km ?? Infinity) < (known.distanceKm ?? Infinity);
      if (isNearer && !wish.ruleOut(notAccepting)) found.set(id, { id, distanceKm: km });
    }
  };
  const search = async (condition: SQL): Promise<Row[]> => {
    const rows = await artistsIn(db, project, places, sql`${takesIt} ${condition}`);
    add(rows);
    if (elsewhere && found.size < ENOUGH) {
      add(await artistsElsewhere(db, project, sql`${takesIt} ${condition}`));
    }
    return rows;
  };

  const [first, guests] = await Promise.all([
    search(inStyle),
    guestsIn(db, project, places, sql`${takesIt} ${guestInStyle}`),
  ]);
  // Always add the guests last, because the order breaks ties later.
  add(guests);
  // Artists who refuse the project have used up the limit. Search again without them.
  if (found.size < FEW && first.length === ENOUGH) {
    const phrases = distinct(first.flatMap(({ notAccepting }) => notAccepting));
    const refusals = textArray(phrases.filter((phrase) => wish.ruleOut([phrase])));
    await search(sql`${inStyle} AND NOT ${artistSettings.notAccepting} && ${refusals}`);
  }
  if (asksStyle && found.size < FEW) await search(sql``);
  return [...found.values()];
}

/**
 * SQL condition: published artists who take work of this kind, size and budget, and haven't received this
 * project. Leaves out those who have declined another copy of it, or should have responded to one by now.
 */
function takesWork(project: ProjectRow): SQL {
  const { acceptsCustom, acceptsCoverUp, minSizeCm, maxSizeCm, priceMinCents, minProjectCents } =
    artistSettings;
  const sizes = sizesOf(project);
  const mostCents = BUDGET_BANDS.find(({ id }) => id === project.budgetBand)?.maxCents ?? null;
  return sql`${artists.published} AND ${acceptsCustom}
    ${project.hasExistingTattoo ? sql`AND ${acceptsCoverUp}` : sql``}
    ${sizes.length ? sql`AND ${Math.min(...sizes)} >= coalesce(${minSizeCm}, 0) AND ${Math.max(...sizes)} <= ${maxSizeCm}` : sql``}
    ${mostCents === null ? sql`` : sql`AND greatest(${priceMinCents}, ${minProjectCents}) <= ${mostCents}`}
    AND NOT EXISTS (SELECT FROM ${submissions}
      WHERE ${submissions.projectId} = ${project.id} AND ${submissions.artistId} = ${artists.id})
    ${project.copyOf ? sql`AND ${artists.id} NOT IN (${refusedOrLate(project.copyOf)})` : sql``}`;
}

/** The artists who declined the original project or one of its copies, or are late with their response. */
const refusedOrLate = (firstId: string) => sql`
  SELECT ${submissions.artistId} FROM ${submissions} JOIN ${projects} ON ${projects.id} = ${submissions.projectId}
    JOIN ${artists} ON ${artists.id} = ${submissions.artistId}
    JOIN ${artistSettings} ON ${artistSettings.artistId} = ${artists.id}
  WHERE ${firstId} IN (${projects.id}, ${projects.copyOf})
    AND (${inArray(submissions.state, REFUSED_STATES)} OR ${isLate})`;

const inTurnOf = ({ id }: ProjectRow) => sql`${areBooksOpen} DESC, hashtext(${artists.id}::text || ${id})`;

const ROW = sql`${artists.id}, ${artistSettings.notAccepting} AS "notAccepting"`;

/** Searches city by city, the nearest first, and stops as soon as the limit is reached. */
async function artistsIn(
  db: Database,
  project: ProjectRow,
  places: readonly Place[],
  condition: SQL,
): Promise<Row[]> {
  const { rows } = await db.execute<Row>(sql`
    SELECT found.*, place.km
    FROM (SELECT * FROM ${placeRows(places)} ORDER BY km) AS place
    CROSS JOIN LATERAL (
      SELECT ${ROW} FROM ${artists} JOIN ${artistSettings} ON ${artistSettings.artistId} = ${artists.id}
      WHERE ${artists.citySlug} = place.slug AND ${condition}
      ORDER BY ${inTurnOf(project)} LIMIT ${ENOUGH}
    ) AS found
    LIMIT ${ENOUGH}`);
  return rows;
}

/** Finds artists without a city, or in a city whose position is unknown. */
async function artistsElsewhere(db: Database, project: ProjectRow, condition: SQL): Promise<Row[]> {
  const known = textArray(CITIES.map(({ slug }) => slug));
  const { rows } = await db.execute<Row>(sql`
    SELECT ${ROW}, NULL::float8 AS km
    FROM ${artists} JOIN ${artistSettings} ON ${artistSettings.artistId} = ${artists.id}
    WHERE (${artists.citySlug} IS NULL OR ${artists.citySlug} <> ALL (${known})) AND ${condition}
    ORDER BY ${inTurnOf(project)} LIMIT ${ENOUGH}`);
  return rows;
}

/** Finds artists who will work as guests in a city within range, during the client's time frame. */
async function guestsIn(
  db: Database,
  project: ProjectRow,
  places: readonly Place[],
  condition: SQL,
): Promise<Row[]> {
  const until = isoNow(TIMING_DETAILS[project.timeWindow ?? 'FLEXIBLE'].days * DAY);
  const { startsAt, endsAt } = workWindows;
  const { rows } = await db.execute<Row>(sql`
    SELECT ${ROW}, min(place.km) AS km
    FROM ${placeRows(places)}
    JOIN ${workWindows} ON ${workWindows.citySlug} = place.slug
    JOIN ${artists} ON ${artists.id} = ${workWindows.artistId}
    JOIN ${artistSettings} ON ${artistSettings.artistId} = ${artists.id}
    WHERE ${endsAt} > now() AND ${startsAt} < ${until} AND NOT ${workWindows.flashOnly} AND ${condition}
    GROUP BY ${artists.id}, ${artistSettings.artistId}
    ORDER BY min(place.km), ${inTurnOf(project)} LIMIT ${ENOUGH}`);
  return rows;
}

const placeRows = (places: readonly Place[]) =>
  sql`unnest(${textArray(places.map(({ slug }) => slug))}, ${sql.param(places.map(({ km }) => km))}::float8[]) AS place(slug, km)`;

const textArray = (values: readonly string[]) => sql`${sql.param([...values])}::text[]`;
