import { and, eq, inArray, sql } from 'drizzle-orm';
import type { Match, ProjectFit, SuggestedArtist } from '../../contract/projects.ts';
import { artistCard, CARD, pageAt } from '../artists/cards.ts';
import { isDesignFree } from '../artists/designs.ts';
import { nextAvailability, stayStart } from '../artists/next-availability.ts';
import { neededMinutes } from '../calendar/needed-time.ts';
import { fromNow, NEVER } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { alertRules } from '../database/schema/alerts.ts';
import { artists, artistSettings, flashDesigns } from '../database/schema/artists.ts';
import { cityDistanceKm } from '../distances.ts';
import { Refusal } from '../errors.ts';
import type { ProjectRow } from '../projects/access.ts';
import { readArtistWork } from './artist-work.ts';
import { findCandidates, type Candidate } from './candidates.ts';
import { readWish } from './score.ts';

const MAX_MATCHES = 50;

/** Calendars are read only for those who could still be among the best. */
const FINALISTS = 70;

interface Scored extends Pick<Match, 'score' | 'fitLabel' | 'checks' | 'reasons' | 'distanceKm' | 'next'> {
  readonly id: string;
  readonly from: string;
}

/** The artists who suit the project, best first. Those who already have it are left out. */
async function rankArtists(db: Database, project: ProjectRow): Promise<Scored[]> {
  const candidates = await findCandidates(db, project);
  const work = await readArtistWork(
    db,
    candidates.map(({ id }) => id),
  );
  const wish = readWish(project);
  const known = candidates.flatMap((candidate) => {
    const theirs = work.get(candidate.id);
    return theirs ? [{ ...candidate, work: theirs }] : [];
  });

  const availableFrom = fromNow();
  const finalists = known
    .map((each) => ({ ...each, atBest: wish.matchOf(each.work, { ...each, availableFrom }).score }))
    .sort((one, other) => other.atBest - one.atBest)
    .slice(0, FINALISTS);

  const atHome = finalists.filter(({ stay }) => !stay).map(({ id }) => id);
  const session = neededMinutes({ sizeCm: project.sizeCm, estimatedHours: null, sessions: null });
  const availability = await nextAvailability(db, atHome, session);
  const whenOf = ({ id, stay }: Candidate) =>
    stay ? { hint: stay, from: stayStart(stay) } : (availability.get(id) ?? { hint: null, from: null });
  return finalists
    .map(({ work, atBest, ...candidate }) => {
      const { id, distanceKm } = candidate;
      const { hint: next, from } = whenOf(candidate);
      const { isWished, ...match } = wish.matchOf(work, { distanceKm, availableFrom: from });
      return { id, distanceKm, next, from: from ?? NEVER, ...match };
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
      flashCount: sql<number>`CASE WHEN ${artistSettings.acceptsFlash} THEN (
        SELECT count(*)::int FROM ${flashDesigns}
        WHERE ${flashDesigns.artistId} = ${artists.id} AND ${isDesignFree}) ELSE 0 END`,
    })
    .from(artists)
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(inArray(artists.id, ids));
  const cardOf = new Map(cards.map((row) => [row.card.id, row]));
  const alerted = userId ? await watchedBooks(db, userId, ids) : new Set();

  return ranked.flatMap(({ id, from, ...match }) => {
    const row = cardOf.get(id);
    if (!row) return [];
    return [
      { artist: artistCard(row.card), flashCount: row.flashCount, alertActive: alerted.has(id), ...match },
    ];
  });
}

/** Of these artists, those whose books the person has an alert on. */
async function watchedBooks(db: Database, userId: string, artistIds: string[]): Promise<Set<string>> {
  const { target, kind, active } = alertRules;
  const rows = await db
    .select({ target })
    .from(alertRules)
    .where(and(eq(alertRules.userId, userId), eq(kind, 'ARTIST_BOOKS'), active, inArray(target, artistIds)));
  return new Set(rows.map((row) => row.target));
}

/** Who else could take the project. */
export async function suggestionsFor(
  db: Database,
  project: ProjectRow,
  limit: number,
): Promise<SuggestedArtist[]> {
  const ranked = (await rankArtists(db, project)).slice(0, limit);
  const { id, slug, displayName } = artists;
  const names = await db
    .select({ id, slug, displayName })
    .from(artists)
    .where(
      inArray(
        id,
        ranked.map((each) => each.id),
      ),
    );
  return ranked.flatMap(({ id, next }) => {
    const artist = names.find((each) => each.id === id);
    return artist ? [{ artist: { slug: artist.slug, displayName: artist.displayName }, next }] : [];
  });
}

/** How well one artist suits the project, whatever the client has answered so far. */
export async function fitOf(db: Database, project: ProjectRow, slug: string): Promise<ProjectFit> {
  const [artist] = await db
    .select({ id: artists.id, citySlug: artists.citySlug, lookingForText: artists.lookingForText })
    .from(artists)
    .where(pageAt(slug));
  if (!artist) throw new Refusal('NOT_FOUND');
  const work = (await readArtistWork(db, [artist.id])).get(artist.id);
  if (!work) throw new Refusal('NOT_FOUND');
  const { from = null } = (await nextAvailability(db, [artist.id])).get(artist.id) ?? {};
  const wish = readWish(project);
  const { checks, isWished } = wish.matchOf(work, {
    distanceKm: cityDistanceKm(project.originCitySlug, artist.citySlug),
    availableFrom: from,
  });
  return { rows: checks, seekMatch: isWished || wish.isNamedIn(artist.lookingForText) };
}
