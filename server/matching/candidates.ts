import { inArray, sql, type SQL } from 'drizzle-orm';
import { BUDGET_BANDS, TIMING_DETAILS } from '../../src/app/domain/brief-options.ts';
import { CITIES } from '../../src/app/domain/cities.ts';
import { areBooksOpen } from '../artists/books.ts';
import { ALL_STYLES } from '../artists/cards.ts';
import { DAY, fromNow } from '../base/clock.ts';
import { distinct } from '../catalog/values.ts';
import type { Database } from '../database/connect.ts';
import { artists, artistSettings } from '../database/schema/artists.ts';
import { workWindows } from '../database/schema/calendar.ts';
import { projects, submissions } from '../database/schema/projects.ts';
import type { ProjectRow } from '../exchange/project-access.ts';
import { reachOf, type Place } from '../exchange/reach.ts';
import { REFUSED_STATES } from '../exchange/stages.ts';
import { sizesOf, type ReadWish } from './score.ts';

/** An artist who may fit. */
export interface Candidate {
  readonly id: string;
  /** The shortest way to them, at home or as a guest. */
  readonly distanceKm: number | null;
}

/** So many are compared in every detail. */
const ENOUGH = 200;
/** With fewer than this, artists of other styles are worth showing too. */
const FEW = 50;

type Row = { id: string; km: number | null; notAccepting: string[] };

/**
 * Published artists who take such work, within the client's reach at home or as a guest. Where there are many,
 * the nearest ones with open books: which of several equal ones is different for each project, so that nobody
 * always stands behind the others.
 */
export async function findCandidates(
  db: Database,
  project: ProjectRow,
  wish: ReadWish,
): Promise<Candidate[]> {
  const { places, elsewhere } = reachOf(project);
  const styles = textArray(project.styleSlugs);
  const asksStyle = project.styleSlugs.length > 0;
  // Not by the index of all styles: it would be read anew for each city.
  const inStyle = asksStyle
    ? sql`AND (${artists.styleSlugs} && ${styles} OR ${artists.secondaryStyleSlugs} && ${styles})`
    : sql``;
  const guestInStyle = asksStyle ? sql`AND ${ALL_STYLES} && ${styles}` : sql``;
  const takesIt = takesWork(project);

  const found = new Map<string, Candidate>();
  /** But for those who refuse the project in their own words. */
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
  // Of equal ones the first are shown, which mustn't depend on the quicker answer.
  add(guests);
  // Those who refuse have taken the places of others: these are read now.
  if (found.size < FEW && first.length === ENOUGH) {
    const phrases = distinct(first.flatMap(({ notAccepting }) => notAccepting));
    const refusals = textArray(phrases.filter((phrase) => wish.ruleOut([phrase])));
    await search(sql`${inStyle} AND NOT ${artistSettings.notAccepting} && ${refusals}`);
  }
  if (asksStyle && found.size < FEW) await search(sql``);
  return [...found.values()];
}

/** Whether the artist takes work of this kind, this size and this price. */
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
    ${project.copyOf ? sql`AND ${artists.id} NOT IN (${declinedIdea(project.copyOf)})` : sql``}`;
}

/** Who has said no to the first project, or to one of its copies. */
const declinedIdea = (firstId: string) => sql`
  SELECT ${submissions.artistId} FROM ${submissions} JOIN ${projects} ON ${projects.id} = ${submissions.projectId}
  WHERE ${inArray(submissions.state, REFUSED_STATES)} AND ${firstId} IN (${projects.id}, ${projects.copyOf})`;

const inTurnOf = ({ id }: ProjectRow) => sql`${areBooksOpen} DESC, hashtext(${artists.id}::text || ${id})`;

const ROW = sql`${artists.id}, ${artistSettings.notAccepting} AS "notAccepting"`;

/** City by city, the nearest first: the search ends as soon as there are enough. */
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

/** Artists in places without a known position, or without a place. */
async function artistsElsewhere(db: Database, project: ProjectRow, condition: SQL): Promise<Row[]> {
  const known = textArray(CITIES.map(({ slug }) => slug));
  const { rows } = await db.execute<Row>(sql`
    SELECT ${ROW}, NULL::float8 AS km
    FROM ${artists} JOIN ${artistSettings} ON ${artistSettings.artistId} = ${artists.id}
    WHERE (${artists.citySlug} IS NULL OR ${artists.citySlug} <> ALL (${known})) AND ${condition}
    ORDER BY ${inTurnOf(project)} LIMIT ${ENOUGH}`);
  return rows;
}

/** Artists who come to a place within reach while the client still wants the tattoo. */
async function guestsIn(
  db: Database,
  project: ProjectRow,
  places: readonly Place[],
  condition: SQL,
): Promise<Row[]> {
  const until = fromNow(TIMING_DETAILS[project.timeWindow ?? 'FLEXIBLE'].days * DAY);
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
