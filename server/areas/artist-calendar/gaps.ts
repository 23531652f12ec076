import type { CalendarGap, GapsQuery } from '../../../contract/calendar.ts';
import { fillingLevel } from '../../../src/app/domain/requests/fit.ts';
import type { ArtistRef } from '../../auth/person.ts';
import { instantOf, MINUTE } from '../../base/clock.ts';
import { freeTime } from '../../calendar/availability.ts';
import { spanOfDays } from '../../calendar/days.ts';
import { overlap } from '../../calendar/spans.ts';
import type { Database } from '../../database/connect.ts';
import { citiesOf } from '../../workplaces/workplace.ts';
import { readGapCandidates } from './gap-candidates.ts';

/** The shortest gap that a client could fill, in minutes. */
export const MIN_GAP_MINUTES = 120;
const MOST_CANDIDATES = 10;

/**
 * Returns the gaps on these days, each with the open requests that would fit and whose clients would travel
 * there.
 */
export async function findGaps(
  db: Database,
  artist: ArtistRef,
  { from, days }: GapsQuery,
): Promise<CalendarGap[]> {
  const { userId, timezone } = artist;
  const span = spanOfDays(timezone, from, days);
  const free = await freeTime(db, userId, span, MIN_GAP_MINUTES);
  const requests = free.length ? await readGapCandidates(db, artist) : [];
  const cities = await citiesOf(
    db,
    free.map(({ start }) => ({ personId: userId, startsAt: instantOf(start) })),
  );
  return free.map((gap, index) => {
    const freeMinutes = Math.floor((gap.end - gap.start) / MINUTE);
    const fitting = requests
      .filter(({ offered }) => !offered.some((date) => overlap(date, gap)))
      .filter(({ fits }) => fits(gap.start, freeMinutes, cities[index]));
    return {
      startsAt: instantOf(gap.start),
      endsAt: instantOf(gap.end),
      freeMinutes,
      fitting: fitting.length,
      candidates: fitting
        .slice(0, MOST_CANDIDATES)
        .map((request) => ({ ...request, fitLabel: fillingLevel(request.fit) })),
    };
  });
}
