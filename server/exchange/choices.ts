/** The client decides on a proposal: takes a date, asks for another one, or gives up. */
import { and, eq, ne, type SQL } from 'drizzle-orm';
import { clashes } from '../calendar/availability.ts';
import { fromNow, isPast } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { offeredDates, submissions } from '../database/schema/projects.ts';
import { Refusal } from '../errors.ts';
import { bookExchange, depositDue, fromExchange } from './appointments.ts';
import { forArtist, lockExchange, lockPerson, tellArtist, type Exchange } from './exchange.ts';
import { releaseDesigns } from './flash-holds.ts';
import { newestProposal, withdrawDates } from './offered-dates.ts';
import { checkMove } from './stages.ts';
import { addToThread } from './thread-items.ts';

/**
 * Makes an offered date the appointment. Offered dates hold no time: of several clients who want the same hour
 * the first gets it. Answers the request's id, also when this date is chosen already.
 */
export async function chooseDate(db: Database, which: SQL | undefined, dateId: string): Promise<string> {
  const { id, isFree } = await db.transaction(async (tx) => {
    const exchange = await lockExchange(tx, which);
    const { id } = exchange.submission;
    if (await isChosen(tx, id, dateId)) return { id, isFree: true };
    checkMove('chooseDate', exchange.stage);
    return { id, isFree: await takeDate(tx, exchange, dateId) };
  });
  // Refused only now: that the date is gone has to stay stored.
  if (!isFree) throw new Refusal('SLOT_TAKEN');
  return id;
}

async function isChosen(tx: Database, submissionId: string, dateId: string): Promise<boolean> {
  const { offeredDateId, status } = calendarEntries;
  const booked = and(
    eq(calendarEntries.submissionId, submissionId),
    eq(offeredDateId, dateId),
    ne(status, 'CANCELLED'),
  );
  return (await tx.$count(calendarEntries, booked)) > 0;
}

async function takeDate(tx: Database, exchange: Exchange, dateId: string): Promise<boolean> {
  const { submission, artist } = exchange;
  await lockPerson(tx, artist.userId);
  const thisDate = and(eq(offeredDates.id, dateId), eq(offeredDates.submissionId, submission.id));
  const [date] = await tx.select().from(offeredDates).where(thisDate);
  if (!date) throw new Refusal('NOT_FOUND');
  const { startsAt, endsAt } = date;
  if (date.status !== 'OFFERED' || isPast(startsAt)) return false;
  const inTheWay = await clashes(tx, { personId: artist.userId, startsAt, endsAt });
  await tx
    .update(offeredDates)
    .set({ status: inTheWay.length ? 'TAKEN' : 'CHOSEN' })
    .where(thisDate);
  if (inTheWay.length) return false;

  const proposal = await newestProposal(tx, submission.id);
  const deposit = depositDue(proposal, startsAt);
  await bookExchange(tx, exchange, 'CLIENT', {
    ...fromExchange(exchange, proposal),
    ...deposit,
    startsAt,
    endsAt,
    offeredDateId: dateId,
    status: deposit.depositState === 'DUE' ? 'PENDING' : 'CONFIRMED',
  });
  const data = { ...forArtist(exchange), what: 'DATE' as const, startsAt };
  await tellArtist(tx, exchange, { template: 'client-reply', data });
  return true;
}

/** Asks the artist for another proposal. Asked already, it stays so until the next one comes. */
export function requestChange(db: Database, which: SQL | undefined): Promise<string> {
  return db.transaction(async (tx) => {
    const exchange = await lockExchange(tx, which);
    const { id, changeRequestedAt } = exchange.submission;
    checkMove('requestChange', exchange.stage);
    if (changeRequestedAt) return id;
    await tx.update(submissions).set({ changeRequestedAt: fromNow() }).where(eq(submissions.id, id));
    await addToThread(tx, id, { side: 'CLIENT', kind: 'CHANGE_REQUESTED' });
    const data = { ...forArtist(exchange), what: 'CHANGE' as const };
    await tellArtist(tx, exchange, { template: 'client-reply', data });
    return id;
  });
}

/** Ends the request for good: only the client could begin it anew. */
export function withdraw(db: Database, which: SQL | undefined): Promise<string> {
  return db.transaction(async (tx) => {
    const exchange = await lockExchange(tx, which);
    const { id } = exchange.submission;
    if (exchange.stage === 'withdrawn') return id;
    checkMove('withdraw', exchange.stage);
    await tx
      .update(submissions)
      .set({ state: 'WITHDRAWN', closedAt: fromNow(), changeRequestedAt: null })
      .where(eq(submissions.id, id));
    await withdrawDates(tx, [id]);
    await releaseDesigns(tx, id);
    await addToThread(tx, id, { side: 'CLIENT', kind: 'WITHDRAWN', data: { reason: null } });
    const { client } = forArtist(exchange);
    await tellArtist(tx, exchange, { template: 'withdrawn', data: { client } });
    return id;
  });
}
