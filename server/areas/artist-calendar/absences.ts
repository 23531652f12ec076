import { and, eq, type SQL } from 'drizzle-orm';
import { toDateKey } from '../../../src/app/domain/dates/day-keys.ts';
import type { ArtistRef } from '../../auth/person.ts';
import { daysOf } from '../../calendar/days.ts';
import { beginsWithin, isLiveBooking, type EntryRow } from '../../calendar/entries.ts';
import { spanOf } from '../../calendar/spans.ts';
import { isAbsent, readStudio } from '../../calendar/studio-times.ts';
import { readDaysOff } from '../../calendar/working-week.ts';
import type { Database } from '../../database/connect.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { agreedPlacesOf, asPlanned, isSamePlace, journeys, placeLine } from '../../workplaces/workplace.ts';

/**
 * Returns upcoming appointments that the artist is going to miss: on a day off, absent from the studio, or working
 * somewhere else. A guest spot or convention may have been announced or cancelled after the client had agreed.
 * `place` is the agreed place.
 */
export async function missedSessions(db: Database, artist: ArtistRef, where?: SQL) {
  const { userId, timezone } = artist;
  const { personId, startsAt } = calendarEntries;
  const coming = await db
    .select()
    .from(calendarEntries)
    .where(and(eq(personId, userId), isLiveBooking, beginsWithin({ start: Date.now() }), where))
    .orderBy(startsAt);
  if (!coming.length) return [];
  const isOn = (periods: readonly { startsOn: string; endsOn: string }[]) => (session: EntryRow) =>
    daysOf(timezone, spanOf(session)).some(({ key }) =>
      periods.some(({ startsOn, endsOn }) => startsOn <= key && key <= endsOn),
    );
  const isOff = isOn(await readDaysOff(db, artist));
  const studioIds = new Set(coming.flatMap((session) => session.studioId ?? []));
  const studios = await Promise.all([...studioIds].map((each) => readStudio(db, each)));
  const isElsewhere = (session: EntryRow) =>
    studios.some((studio) => studio?.id === session.studioId && isAbsent(studio, userId, spanOf(session)));
  const isAway = isOn(await readJourneys(db, artist));
  const away = coming.filter((session) => session.journeyId || isAway(session));
  const plans = await agreedPlacesOf(db, away.map(asPlanned));
  const agreed = await agreedPlacesOf(db, coming);
  return coming.flatMap((session, index) => {
    const place = placeLine(agreed[index]);
    const plan = plans[away.indexOf(session)];
    const isMoved = session.placeLost || (place && plan && !isSamePlace(agreed[index], plan));
    return isOff(session) || isElsewhere(session) || isMoved ? { ...session, place } : [];
  });
}

/** Days of the artist's guest spots and conventions. */
async function readJourneys(db: Database, { id, timezone }: ArtistRef) {
  const all = journeys(db);
  const rows = await db
    .select({ startsAt: all.startsAt, endsAt: all.endsAt })
    .from(all)
    .where(eq(all.artistId, id));
  return rows.flatMap(({ startsAt, endsAt }) =>
    startsAt
      ? { startsOn: toDateKey(timezone, startsAt), endsOn: toDateKey(timezone, endsAt ?? startsAt) }
      : [],
  );
}
