import { MINUTE } from '../../../base/clock.ts';
import { nextStart } from '../../../calendar/availability.ts';
import { readOccupancy, stationsOf } from '../../../calendar/chair-occupancy.ts';
import { daysOf, openHoursOrAllDay } from '../../../calendar/days.ts';
import { subtract, type Span } from '../../../calendar/spans.ts';
import type { StudioTimes } from '../../../calendar/studio-times.ts';
import type { Database } from '../../../database/connect.ts';

interface FreeChair extends Span {
  readonly station: string;
}

/** The times at which a station is free for at least `minutes` while the studio is open, earliest first. */
export async function freeChairs(
  db: Database,
  studio: StudioTimes,
  span: Span,
  minutes: number,
): Promise<FreeChair[]> {
  const days = daysOf(studio.zone, span);
  const opening = openHoursOrAllDay(studio, days);
  const occupancies = await readOccupancy(db, studio.id, span);
  const chairs = await stationsOf(db, studio.id);
  return chairs
    .filter(({ active }) => active)
    .flatMap(({ id, name }) => {
      const taken = occupancies.filter(({ stationId }) => stationId === id);
      const past = { start: -Infinity, end: Math.max(span.start, nextStart()) };
      // Subtract from each span separately: `subtract` would merge the days of a studio without opening hours.
      return opening
        .flatMap((open) => subtract([open], [past, ...taken]))
        .map((free) => ({ ...free, station: name }));
    })
    .filter(({ start, end }) => start < span.end && end - start >= minutes * MINUTE)
    .sort((one, other) => one.start - other.start);
}
