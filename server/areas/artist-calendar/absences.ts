import type { ArtistRef } from '../../auth/person.ts';
import { daysOf } from '../../calendar/days.ts';
import type { EntryRow } from '../../calendar/entries.ts';
import { spanOf } from '../../calendar/spans.ts';
import { isAbsent, readStudio } from '../../calendar/studio-times.ts';
import { readDaysOff } from '../../calendar/working-week.ts';
import type { Database } from '../../database/connect.ts';
import { checkPlaces, placeLine } from '../../workplaces/workplace.ts';

/**
 * Returns those of the appointments that the artist is going to miss: on a day off, absent from the studio, or working
 * somewhere else. A guest spot or convention may have been announced or cancelled after the client had agreed.
 * `place` is the agreed place.
 */
export async function missedSessions(db: Database, artist: ArtistRef, coming: readonly EntryRow[]) {
  const { userId, timezone } = artist;
  if (!coming.length) return [];
  const daysOff = await readDaysOff(db, artist);
  const isOff = (session: EntryRow) =>
    daysOf(timezone, spanOf(session)).some(({ key }) =>
      daysOff.some(({ startsOn, endsOn }) => startsOn <= key && key <= endsOn),
    );
  const studioIds = new Set(coming.flatMap((session) => session.studioId ?? []));
  const studios = await Promise.all([...studioIds].map((each) => readStudio(db, each)));
  const isElsewhere = (session: EntryRow) =>
    studios.some((studio) => studio.id === session.studioId && isAbsent(studio, userId, spanOf(session)));
  // Ignore the journey for which an appointment was agreed: another one may take the artist elsewhere that day.
  const places = await checkPlaces(
    db,
    coming.map((session) => ({ ...session, journeyId: null })),
  );
  return coming.flatMap((session, index) => {
    const { agreed, plan, isThere } = places[index];
    const place = placeLine(agreed);
    const isTravelling = session.journeyId ?? plan.journeyId;
    const isMoved = session.placeLost || (place && isTravelling && !isThere);
    return isOff(session) || isElsewhere(session) || isMoved ? { ...session, place } : [];
  });
}
