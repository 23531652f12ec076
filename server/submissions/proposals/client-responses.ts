/** The client's responses to a proposal: choosing a date, asking for another proposal, or withdrawing the request. */
import { and, eq, type SQL } from 'drizzle-orm';
import { isPast, isoNow, MINUTE } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { clashes } from '../../calendar/availability.ts';
import { lockCalendar } from '../../calendar/calendar-writes.ts';
import { isNotCancelled } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { offeredDates, submissions } from '../../database/schema/projects.ts';
import { cancelQueued } from '../../outbox/enqueue.ts';
import { citiesOf, isSameCity } from '../../workplaces/workplace.ts';
import { bookSubmission } from '../appointments/appointments.ts';
import { giveUp } from '../lifecycle/giving-up.ts';
import { lockSubmission, tellArtist, type LockedSubmission } from '../locked-submission.ts';
import { checkMove } from '../stages.ts';
import { addToThread } from '../thread-items.ts';
import { changeCause, offerCause } from '../undo.ts';

/**
 * Books an offered date. Offered dates don't reserve any time: of several clients, the first gets it. Returns the
 * request's id, even if the date was already chosen. Throws if the artist will no longer be in `city`, where the
 * client expects the appointment.
 */
export function chooseDate(
  db: Database,
  where: SQL | undefined,
  dateId: string,
  city?: string | null,
): Promise<string> {
  return db.transaction(async (tx) => {
    const locked = await lockSubmission(tx, where);
    const { id } = locked.submission;
    if (await isChosen(tx, id, dateId)) return id;
    checkMove('chooseDate', locked.submission.state);
    await takeDate(tx, locked, dateId, city);
    return id;
  });
}

async function isChosen(tx: Database, submissionId: string, dateId: string): Promise<boolean> {
  const ofRequest = eq(calendarEntries.submissionId, submissionId);
  const booked = and(ofRequest, eq(calendarEntries.offeredDateId, dateId), isNotCancelled);
  return (await tx.$count(calendarEntries, booked)) > 0;
}

async function takeDate(
  tx: Database,
  locked: LockedSubmission,
  dateId: string,
  city?: string | null,
): Promise<void> {
  const { submission, artist } = locked;
  await lockCalendar(tx, artist.userId);
  const thisDate = and(eq(offeredDates.id, dateId), eq(offeredDates.submissionId, submission.id));
  const [date] = await tx.select().from(offeredDates).where(thisDate);
  if (!date) throw new HttpError('NOT_FOUND');
  // The artist has withdrawn or replaced this offer. "Taken" would be wrong, as the time may still be free.
  if (date.status === 'WITHDRAWN') throw new HttpError('STATE_CHANGED');
  const { startsAt, endsAt } = date;
  const isOffered = date.status === 'OFFERED' && !isPast(startsAt);
  const inTheWay = await clashes(tx, { personId: artist.userId, startsAt, endsAt });
  if (!isOffered || inTheWay.length) throw new HttpError('SLOT_TAKEN');
  const [goesTo] = await citiesOf(tx, [{ personId: artist.userId, submissionId: submission.id, startsAt }]);
  if (city && goesTo && !isSameCity(city, goesTo)) throw new HttpError('STATE_CHANGED');
  await tx.update(offeredDates).set({ status: 'CHOSEN' }).where(thisDate);
  await cancelQueued(tx, offerCause(dateId));

  const chosen = { startsAt, endsAt, offeredDateId: dateId };
  const { depositState, depositCents } = await bookSubmission(tx, locked, 'CLIENT', chosen);
  const dueCents = depositState === 'DUE' ? depositCents : undefined;
  const data = { what: 'DATE' as const, startsAt, dueCents };
  await tellArtist(tx, locked, { template: 'client-reply', data });
}

/** Delay of the email that the client wants another proposal, because a message with the details may follow. */
const DETAILS_FOLLOW = 5 * MINUTE;

/** Asks the artist for another proposal. Has no effect if the client is already waiting for one. */
export function requestChange(db: Database, where: SQL | undefined): Promise<string> {
  return db.transaction(async (tx) => {
    const locked = await lockSubmission(tx, where);
    const { id, state, changeRequestedAt } = locked.submission;
    checkMove('requestChange', state);
    if (changeRequestedAt) return id;
    await tx.update(submissions).set({ changeRequestedAt: isoNow() }).where(eq(submissions.id, id));
    await addToThread(tx, id, { side: 'CLIENT', kind: 'CHANGE_REQUESTED' });
    const data = { what: 'CHANGE' as const };
    const later = { cause: changeCause(id), sendAfter: isoNow(DETAILS_FOLLOW) };
    await tellArtist(tx, locked, { template: 'client-reply', data, ...later });
    return id;
  });
}

/** Withdraws the request for good: the artist can't reopen it. */
export function withdraw(db: Database, where: SQL | undefined): Promise<string> {
  return db.transaction(async (tx) => {
    const locked = await lockSubmission(tx, where);
    const { id, state } = locked.submission;
    if (state === 'WITHDRAWN') return id;
    await giveUp(tx, locked);
    return id;
  });
}
