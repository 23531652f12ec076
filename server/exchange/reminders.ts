/** What happens to offers and appointments with time alone. */
import { and, eq, gt, gte, isNotNull, isNull, lt, lte, max, notExists, or, sql, type SQL } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import { isOpenAccount } from '../auth/person.ts';
import { DAY, fromNow, HOUR, isPast } from '../base/clock.ts';
import { isToCome } from '../calendar/entries.ts';
import { lockPerson } from '../calendar/taking-time.ts';
import type { Database } from '../database/connect.ts';
import { outbox, users } from '../database/schema/accounts.ts';
import { artists, artistSettings } from '../database/schema/artists.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { projects, proposals, submissions, threadItems } from '../database/schema/projects.ts';
import { enqueueMail, forgetTold } from '../outbox/enqueue.ts';
import { appointmentMail, countFitting, newsCause } from './appointment-mails.ts';
import { cancelAppointment } from './appointments.ts';
import { clientOf, isStillHere, lockExchanges } from './exchange.ts';
import { askingCause, readDates, reminderKey } from './offered-dates.ts';

/** A date that can still be lost, as `deadlineOf` has it. */
const isUnpaid = and(
  eq(calendarEntries.depositState, 'DUE'),
  eq(calendarEntries.status, 'PENDING'),
  eq(calendarEntries.depositRelease, true),
  gt(calendarEntries.startsAt, sql`now()`),
  lt(calendarEntries.depositDueAt, calendarEntries.startsAt),
);

/** What has passed before is found only when no server has run, or a backup has come back. */
const START = fromNow();
/** So late is it found only when the jobs have stood still. */
const MISSED = HOUR;

/** Gives artists a day more to say that a deposit has come, where they couldn't or where it was forgotten with a backup. */
export async function extendMissedDeadlines(db: Database): Promise<void> {
  const { id, depositDueAt } = calendarEntries;
  const missed = await db
    .update(calendarEntries)
    .set({ depositDueAt: fromNow(DAY) })
    .where(and(isUnpaid, or(lte(depositDueAt, START), lte(depositDueAt, fromNow(-MISSED)))))
    .returning({ id });
  // Of the new deadline they are warned, too.
  await forgetTold(
    db,
    missed.map(({ id }) => `deposit:${id}`),
  );
}

/** Frees the dates whose deposit hasn't come in time. */
export async function releaseUnpaidDates(db: Database): Promise<void> {
  const isOver = and(isUnpaid, lte(calendarEntries.depositDueAt, sql`now()`));
  const over = await db.select().from(calendarEntries).where(isOver);
  for (const unpaid of over) {
    const { id, submissionId, personId } = unpaid;
    const couldCome = await countFitting(db, unpaid);
    await db.transaction(async (tx) => {
      // The request may just have gone.
      const [exchange = null] = submissionId ? await lockExchanges(tx, eq(submissions.id, submissionId)) : [];
      if (!(await lockPerson(tx, personId))) return;
      // The artist may just have confirmed it.
      const [entry] = await tx
        .select()
        .from(calendarEntries)
        .where(and(eq(calendarEntries.id, id), isOver));
      if (!entry) return;
      await cancelAppointment(tx, entry, exchange, 'DEPOSIT_EXPIRED', couldCome);
    });
  }
}

/** Warnings go out by day: a night may lie between this and the deadline. */
const WARNING = 18 * HOUR;

/**
 * Rows of whom nobody has been told under this key. Who wants no such mail has no row and comes up each time, so
 * all are read: a limit would leave the others out for ever.
 */
const isUntold = (db: Database, key: SQL) =>
  notExists(
    db
      .select({ id: outbox.id })
      .from(outbox)
      .where(sql`${outbox.dedupeKey} = ${key}`),
  );

/** Warns artists of dates that they are about to lose. */
export async function warnOfUnpaidDates(db: Database): Promise<void> {
  const { id, depositDueAt } = calendarEntries;
  const soon = await db
    .select()
    .from(calendarEntries)
    .where(
      and(
        isUnpaid,
        gt(depositDueAt, sql`now()`),
        lte(depositDueAt, fromNow(WARNING)),
        isUntold(db, sql`'deposit:' || ${id}`),
      ),
    );
  for (const { id, personId: userId, clientName, startsAt, depositDueAt } of soon) {
    if (!depositDueAt) continue;
    const data = { id, client: clientName ?? '', startsAt, dueAt: depositDueAt };
    await enqueueMail(db, {
      template: 'deposit-expiring',
      to: { userId },
      data,
      cause: newsCause(id),
      dedupeKey: `deposit:${id}`,
    });
  }
}

/** Nobody is reminded of what they have heard so recently. */
const JUST_HEARD = 12 * HOUR;

/** The longest time before an appointment that an artist can choose for the reminder. */
const EARLIEST_REMINDER = 72 * HOUR;

/** Reminds clients of what is coming. Who has heard of it since then knows. */
export async function remindOfAppointments(db: Database): Promise<void> {
  const { id, startsAt, createdAt, toldAt } = calendarEntries;
  const ahead = sql`make_interval(hours => coalesce(${artistSettings.appointmentReminderHours}, 24))`;
  // A new time is told anew.
  const dedupeKey = sql<string>`'appointment:' || ${id} || ':' || extract(epoch FROM ${startsAt})::bigint`;
  const coming = await db
    .select({ entry: calendarEntries, dedupeKey })
    .from(calendarEntries)
    .innerJoin(users, eq(users.id, calendarEntries.personId))
    .leftJoin(artists, eq(artists.userId, calendarEntries.personId))
    .leftJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(
      and(
        isToCome,
        isOpenAccount,
        or(isNotNull(calendarEntries.clientUserId), isNotNull(calendarEntries.clientEmail)),
        lte(startsAt, fromNow(EARLIEST_REMINDER)),
        sql`${startsAt} - ${ahead} BETWEEN greatest(${createdAt}, ${toldAt}) AND now()`,
        or(isNull(toldAt), lte(toldAt, fromNow(-JUST_HEARD))),
        sql`coalesce('APPOINTMENT_REMINDER' <> ALL (${artistSettings.smartRulesOff}), true)`,
        isUntold(db, dedupeKey),
      ),
    );
  for (const { entry, dedupeKey } of coming) {
    const mail = await appointmentMail(db, entry);
    const cause = newsCause(entry.id);
    if (mail) await enqueueMail(db, { template: 'appointment-reminder', ...mail, cause, dedupeKey });
  }
}

/** No reminder comes later than this after the last word, so a server that stood still doesn't dig up old ones. */
const LATEST_REMINDER = 7 * DAY;

/** The last date on offer begins so soon that whoever wants it has to choose. */
const LAST_CHANCE = DAY;

/**
 * Reminds clients of proposals that they haven't answered: after the artist's time, or before the last date has gone.
 * The time counts from the last word in the conversation, or from when a date of the same project was cancelled.
 */
export async function remindOfProposals(db: Database): Promise<void> {
  const { id, submissionId, sentAt } = proposals;
  const { createdAt } = threadItems;
  const chosen = alias(submissions, 'chosen');
  const asked = alias(submissions, 'asked');
  // What was said in all the conversations that nobody has ever answered would take minutes to read.
  const lately = db
    .select({ submissionId: asked.id, at: max(createdAt).as('last_item') })
    .from(threadItems)
    .innerJoin(submissions, eq(submissions.id, threadItems.submissionId))
    .innerJoin(asked, eq(asked.projectId, submissions.projectId))
    // A date that another artist has called off, too, leaves the client to choose anew.
    .where(
      and(
        gte(createdAt, fromNow(-LATEST_REMINDER)),
        or(eq(asked.id, submissions.id), eq(threadItems.kind, 'CANCELLED')),
      ),
    )
    .groupBy(asked.id)
    .as('lately');
  const lastWord = sql`greatest(${sentAt}, ${lately.at})`;
  const hours = artistSettings.proposalReminderHours;
  const waiting = await db
    .select({
      id,
      submissionId,
      project: projects,
      artist: artists.displayName,
      isPlain: sql<boolean>`${users.emailProvenAt} IS NULL`,
      isDue: sql<boolean>`${lastWord} + make_interval(hours => ${hours}) <= now()`,
    })
    .from(proposals)
    .innerJoin(lately, eq(lately.submissionId, submissionId))
    .innerJoin(submissions, eq(submissions.id, submissionId))
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .innerJoin(users, eq(users.id, artists.userId))
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(
      and(
        sql`${lastWord} <= ${fromNow(-JUST_HEARD)}`,
        eq(submissions.state, 'QUOTED'),
        isStillHere,
        isNull(submissions.changeRequestedAt),
        // Who has a date with another artist has chosen.
        notExists(
          db
            .select({ id: chosen.id })
            .from(chosen)
            .where(and(eq(chosen.projectId, projects.id), eq(chosen.state, 'ACCEPTED'))),
        ),
        sql`'PROPOSAL_REMINDER' <> ALL (${artistSettings.smartRulesOff})`,
        isUntold(db, sql`'proposal:' || ${id}`),
      ),
    );
  const dates = await readDates(
    db,
    waiting.map((proposal) => proposal.submissionId),
  );
  for (const { id, submissionId, project, artist, isPlain, isDue } of waiting) {
    const last = dates.findLast(({ proposalId, status }) => proposalId === id && status === 'OFFERED');
    // Without a date to choose it is the artist's turn.
    if (!last || !(isDue || isPast(last.startsAt, -LAST_CHANCE))) continue;
    const to = clientOf(project);
    const data = { token: project.publicToken, artist, isPlain };
    const [cause, dedupeKey] = [askingCause(submissionId), reminderKey(id)];
    if (to) await enqueueMail(db, { template: 'proposal-reminder', to, data, cause, dedupeKey });
  }
}
