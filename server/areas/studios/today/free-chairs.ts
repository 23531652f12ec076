import { DAY, MINUTE } from '../../../base/clock.ts';
import { nextStart } from '../../../calendar/availability.ts';
import { readOccupancy, stationsOf } from '../../../calendar/chair-occupancy.ts';
import { daysOf, openHoursOrAllDay } from '../../../calendar/days.ts';
import { subtract, type Span } from '../../../calendar/spans.ts';
import type { StudioTimes } from '../../../calendar/studio-times.ts';
import type { Database } from '../../../database/connect.ts';
import { MIN_GAP_MINUTES } from '../../artist-calendar/gaps.ts';

interface FreeChair extends Span {
  readonly station: string;
}

/** The times within a week at which a station is free and the studio is open, earliest first. Skips short gaps. */
export async function freeChairs(db: Database, studio: StudioTimes): Promise<FreeChair[]> {
  const now = Date.now();
  const span = { start: now, end: now + 7 * DAY };
  const days = daysOf(studio.zone, span);
  const opening = openHoursOrAllDay(studio, days);
  const occupancies = await readOccupancy(db, studio.id, span);
  const chairs = await stationsOf(db, studio.id);
  return chairs
    .filter(({ active }) => active)
    .flatMap(({ id, name }) => {
      const taken = occupancies.filter(({ stationId }) => stationId === id);
      const past = { start: -Infinity, end: nextStart() };
      // Subtract from each span separately: `subtract` would merge the days of a studio without opening hours.
      return opening
        .flatMap((open) => subtract([open], [past, ...taken]))
        .map((free) => ({ ...free, station: name }));
    })
    .filter(({ start, end }) => start < span.end && end - start >= MIN_GAP_MINUTES * MINUTE)
    .sort((one, other) => one.start - other.start);
}
