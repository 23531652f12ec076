import { toDateKey, type DateKey } from '../../../../src/app/domain/dates/day-keys.ts';
import { readOccupancy } from '../../../calendar/chair-occupancy.ts';
import { daysOf, hoursOn, spanOfDays, type Day } from '../../../calendar/days.ts';
import { overlap } from '../../../calendar/spans.ts';
import { readStudio } from '../../../calendar/studio-times.ts';
import type { Database } from '../../../database/connect.ts';

interface ChairDay {
  readonly isTaken: boolean;
  /** Names of the artists who work there, if known to the studio. */
  readonly occupants: string[];
  /** The first day within four weeks on which the studio is open and the station is free. */
  readonly nextFreeDate: DateKey | null;
}

/** How many days ahead to look for a free day. */
const DAYS_AHEAD = 28;

/** Returns a function for the state of each station on `day`. The default is today. */
export async function chairsOn(
  db: Database,
  studioId: string,
  day?: DateKey,
): Promise<(stationId: string) => ChairDay> {
  const studio = await readStudio(db, studioId);
  const { zone, hours } = studio;
  const span = spanOfDays(zone, day ?? toDateKey(zone, Date.now()), DAYS_AHEAD);
  const days = daysOf(zone, span);
  const open = days.filter((day) => !hours.length || hoursOn(studio, day));
  const occupancies = await readOccupancy(db, studioId, span);
  return (id) => {
    const here = occupancies.filter(({ stationId }) => stationId === id);
    const onDay = (day: Day) => here.filter((occupancy) => overlap(occupancy, day));
    const now = onDay(days[0]);
    return {
      isTaken: now.length > 0,
      occupants: [...new Set(now.flatMap(({ who }) => who ?? []))],
      nextFreeDate: open.find((day) => !onDay(day).length)?.key ?? null,
    };
  };
}
