/**
 * Finds the best place and time for a client's session with an artist. The search results, the artist's page and the
 * artist's requests all use it, so that they agree.
 */
import { readOccasions, type Occasion, type Occasions } from '../artists/next-availability.ts';
import { neededMinutes } from '../calendar/needed-time.ts';
import type { Database } from '../database/connect.ts';
import { kmTo, travelRangeOf, type TravelRange } from '../submissions/travel-range.ts';
import { appointmentPoints, type PossibleAppointment, type Wish } from './score.ts';

interface Pair {
  readonly project: Wish;
  readonly artistId: string;
}

export async function readPossibleAppointments(
  db: Database,
  pairs: readonly Pair[],
): Promise<(pair: Pair) => (Occasion & PossibleAppointment) | undefined> {
  const projects = new Set(pairs.map(({ project }) => project));
  // Cache, since an artist's clients come from the same few cities.
  const ranges = new Map<string, TravelRange>();
  const rangeFrom = (project: Wish) => {
    const key = `${project.originCitySlug} ${project.radiusKm}`;
    const range = ranges.get(key) ?? travelRangeOf(project);
    ranges.set(key, range);
    return range;
  };
  const choices = new Map([...projects].map((project) => [project, choiceOf(project, rangeFrom(project))]));
  const sessionOf = ({ project, artistId }: Pair) => ({ artistId, minutes: neededMinutes(project) });
  const occasionsOf = await readOccasions(db, pairs.map(sessionOf), (journey, home) =>
    [...choices.values()].some(({ isBetter }) => isBetter(journey, home)),
  );
  return (pair) => {
    const occasions = occasionsOf(sessionOf(pair));
    return occasions && choices.get(pair.project)?.bestOf(occasions);
  };
}

/** Compares an artist's openings from the client's point of view. */
function choiceOf(project: Wish, range: TravelRange) {
  const appointmentAt = (occasion: Occasion) => {
    const isOther = occasion.flashOnly && project.entryMode !== 'FLASH';
    return { ...occasion, distanceKm: isOther ? undefined : kmTo(range, occasion.citySlug) };
  };
  const points = (occasion: Occasion) => appointmentPoints(project, appointmentAt(occasion));
  const isBetter = (one: Occasion, other: Occasion) => points(one) > points(other);
  return {
    isBetter,
    /**
     * Returns the opening in the artist's home city, unless one at a guest spot or convention suits the client better.
     */
    bestOf: (occasions: Occasions) =>
      appointmentAt(occasions.reduce((best, other) => (isBetter(other, best) ? other : best))),
  };
}
