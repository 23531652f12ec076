import { and, desc, eq, inArray, sql } from 'drizzle-orm';
import type { Match, ProjectFit, SuggestedArtist } from '../../contract/projects.ts';
import { artistCard, CARD, pageAt } from '../artists/cards.ts';
import { isDesignFree } from '../artists/designs.ts';
import { isoNow, NEVER } from '../base/clock.ts';
import { HttpError } from '../base/errors.ts';
import type { Database } from '../database/connect.ts';
import { isAnyOf } from '../database/is-any-of.ts';
import { alertRules } from '../database/schema/alerts.ts';
import { artists, artistSettings, flashDesigns } from '../database/schema/artists.ts';
import { submissions } from '../database/schema/projects.ts';
import type { ProjectRow } from '../submissions/project-access.ts';
import { readArtistWork } from './artist-work.ts';
import { findCandidates } from './candidates.ts';
import { readPossibleAppointments } from './possible-appointments.ts';
import { prepareWish } from './score.ts';

const MAX_MATCHES = 50;

/** Number of artists whose calendars are read: those with the best possible scores. */
const FINALISTS = 70;

interface Scored extends Pick<Match, 'score' | 'fitLabel' | 'checks' | 'reasons' | 'distanceKm' | 'next'> {
  readonly id: string;
  readonly from: string;
}

/** Returns the artists who suit the project, best first. Leaves out those who already have it. */
async function rankArtists(db: Database, project: ProjectRow): Promise<Scored[]> {
  const wish = prepareWish(project);
  const candidates = await findCandidates(db, project, wish);
  const work = await readArtistWork(
    db,
    candidates.map(({ id }) => id),
  );
  const now = { from: isoNow(), isFree: true };
  const finalists = candidates
    .flatMap(({ id: artistId, distanceKm }) => {
      const theirs = work.get(artistId);
      if (!theirs) return [];
      const atBest = wish.matchOf(theirs, { ...now, distanceKm }).score;
      return [{ artistId, project, work: theirs, atBest }];
    })
    .sort((one, other) => other.atBest - one.atBest)
    .slice(0, FINALISTS);

  const appointmentOf = await readPossibleAppointments(db, finalists);
  return finalists
    .flatMap((finalist) => {
      const appointment = appointmentOf(finalist);
      // The artist is within reach only during a guest spot that is already fully booked.
      if (appointment?.distanceKm === undefined) return [];
      const { distanceKm, hint: next, from } = appointment;
      const { isWished, ...match } = wish.matchOf(finalist.work, appointment);
      return [{ id: finalist.artistId, distanceKm, next, from: from ?? NEVER, ...match }];
    })
    .sort((one, other) => other.score - one.score || one.from.localeCompare(other.from))
    .slice(0, MAX_MATCHES);
}

export async function matchesOf(db: Database, project: ProjectRow, userId: string | null): Promise<Match[]> {
  const ranked = await rankArtists(db, project);
  if (!ranked.length) return [];
  const ids = ranked.map(({ id }) => id);
  const cards = await db
    .select({
      card: CARD,
      city: artists.city,
      flashCount: sql<number>`CASE WHEN ${artistSettings.acceptsFlash} THEN (
        SELECT count(*)::int FROM ${flashDesigns}
        WHERE ${flashDesigns.artistId} = ${artists.id} AND ${isDesignFree}) ELSE 0 END`,
    })
    .from(artists)
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(isAnyOf(artists.id, ids));
  const cardOf = new Map(cards.map((row) => [row.card.id, row]));
  const alerted = userId ? await watchedBooks(db, userId, ids) : new Set();

  return ranked.flatMap(({ id, from, ...match }) => {
    const row = cardOf.get(id);
    if (!row) return [];
    const { card, flashCount } = row;
    const city = match.next?.city ?? row.city;
    return [{ artist: artistCard(card), city, flashCount, alertActive: alerted.has(id), ...match }];
  });
}

/** Returns those artists for whom the user has set an alert for open books. */
async function watchedBooks(db: Database, userId: string, artistIds: string[]): Promise<Set<string>> {
  const { target, kind, active } = alertRules;
  const rows = await db
    .select({ target })
    .from(alertRules)
    .where(and(eq(alertRules.userId, userId), eq(kind, 'ARTIST_BOOKS'), active, inArray(target, artistIds)));
  return new Set(rows.map((row) => row.target));
}

/** How far away suggested artists may be if the client wasn't asked for a distance. */
const NEARBY_KM = 150;

/**
 * Suggests more artists for the project, leaving out weak matches. Clients who wrote to one artist directly may have
 * given neither a city nor a distance, so this first looks near the artist who declined.
 */
export async function suggestionsFor(
  db: Database,
  project: ProjectRow,
  limit: number,
): Promise<SuggestedArtist[]> {
  const rankGood = async (wanted: ProjectRow) =>
    (await rankArtists(db, wanted)).filter(({ fitLabel }) => fitLabel !== 'POSSIBILE');
  const { originCitySlug, radiusKm } = project;
  const near = await rankGood({
    ...project,
    originCitySlug: originCitySlug ?? (await cityOfRefusal(db, project.id)),
    radiusKm: radiusKm ?? NEARBY_KM,
  });
  // If the client has given both, a second search would find nothing new.
  const isFinal = near.length > 0 || (originCitySlug !== null && radiusKm !== null);
  const ranked = (isFinal ? near : await rankGood(project)).slice(0, limit);
  const { id, slug, displayName } = artists;
  const ids = ranked.map((match) => match.id);
  const names = await db.select({ id, slug, displayName }).from(artists).where(isAnyOf(id, ids));
  return ranked.flatMap(({ id, next }) => {
    const artist = names.find((each) => each.id === id);
    return artist ? [{ artist, next }] : [];
  });
}

/** Returns the city of the artist who declined the project. Of several, prefers one who had others suggested. */
async function cityOfRefusal(db: Database, projectId: string): Promise<string | null> {
  const [artist] = await db
    .select({ citySlug: artists.citySlug })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .where(and(eq(submissions.projectId, projectId), eq(submissions.state, 'DECLINED')))
    .orderBy(desc(submissions.suggestAlternatives), submissions.receivedAt)
    .limit(1);
  return artist?.citySlug ?? null;
}

/** Returns how well one artist suits the project. The brief may be unfinished. */
export async function fitOf(db: Database, project: ProjectRow, slug: string): Promise<ProjectFit> {
  const [artist] = await db
    .select({ artistId: artists.id, lookingForText: artists.lookingForText })
    .from(artists)
    .where(pageAt(slug));
  if (!artist) throw new HttpError('NOT_FOUND');
  const { artistId, lookingForText } = artist;
  const work = (await readArtistWork(db, [artistId])).get(artistId);
  const wish = prepareWish(project);
  const pair = { project, artistId };
  const appointment = (await readPossibleAppointments(db, [pair]))(pair);
  if (!work || !appointment) throw new HttpError('NOT_FOUND');
  // Don't list points in favour of an artist who refuses the work.
  if (wish.isRefused(work)) return { rows: [], seekMatch: false };
  const { checks, isWished } = wish.matchOf(work, appointment);
  return { rows: checks, seekMatch: isWished || wish.isNamedIn(lookingForText) };
}
