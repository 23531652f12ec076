import { and, eq, gt, isNotNull, lte, sql } from 'drizzle-orm';
import { toDateKey, type DateKey } from '../../src/app/domain/day-keys.ts';
import { instantOf } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { artists } from '../database/schema/artists.ts';
import { studioGuests, studioMembers } from '../database/schema/studios.ts';
import { memberName } from '../studios/members.ts';
import { daysOf, spanOfDays, type Day } from './days.ts';
import { readSeated } from './person-calendar.ts';
import { overlap, spanOf, type Span } from './spans.ts';
import { readStudio } from './studio-times.ts';

interface ChairDay {
  readonly isTaken: boolean;
  /** Who works there, as far as the studio knows their names. */
  readonly occupants: string[];
  /** The first day from then on, within four weeks, on which the studio is open and nobody sits there. */
  readonly nextFreeDate: DateKey | null;
}

/** So many days ahead a free one is looked for. */
const AHEAD = 28;

/** The chairs of a studio on a day, by their ids: today unless another one is named. */
export async function chairsOn(
  db: Database,
  studioId: string,
  stationIds: readonly string[],
  day?: DateKey,
): Promise<Map<string, ChairDay>> {
  const studio = await readStudio(db, studioId);
  if (!studio) return new Map();
  const { zone, hours } = studio;
  const span = spanOfDays(zone, day ?? toDateKey(zone, Date.now()), AHEAD);
  const days = daysOf(zone, span);
  const open = days.filter(({ weekday }) => !hours.length || hours.some((rule) => rule.weekday === weekday));
  const sitters = await readSitters(db, studioId, span);
  return new Map(
    stationIds.map((id) => {
      const here = sitters.filter(({ stationId }) => stationId === id);
      const onDay = (day: Day) => here.filter((sitter) => overlap(sitter, day));
      const now = onDay(days[0]);
      return [
        id,
        {
          isTaken: now.length > 0,
          occupants: [...new Set(now.flatMap(({ who }) => who ?? []))],
          nextFreeDate: open.find((day) => !onDay(day).length)?.key ?? null,
        },
      ];
    }),
  );
}

/** Who has which chair, for an appointment or a whole stay. */
export async function readSitters(db: Database, studioId: string, span: Span) {
  return [...(await readSeated(db, studioId, span)), ...(await readStaying(db, studioId, span))];
}

/** The guests who have a chair for their whole stay. */
export async function readStaying(db: Database, studioId: string, { start, end }: Span) {
  const { stationId, memberId, name, startsAt, endsAt } = studioGuests;
  const rows = await db
    .select({
      personId: studioMembers.userId,
      stationId,
      startsAt,
      endsAt,
      who: sql<string>`coalesce(${memberName}, ${name})`,
    })
    .from(studioGuests)
    .leftJoin(studioMembers, eq(studioMembers.id, memberId))
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(
      and(
        eq(studioGuests.studioId, studioId),
        isNotNull(stationId),
        lte(startsAt, instantOf(end)),
        gt(endsAt, instantOf(start)),
      ),
    )
    .orderBy(startsAt);
  return rows.map(({ startsAt, endsAt, ...stay }) => ({ ...stay, ...spanOf({ startsAt, endsAt }) }));
}
