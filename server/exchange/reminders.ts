/** What clients are reminded of. */
import { and, eq, gte, isNotNull, isNull, lte, max, notExists, or, sql } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import { isOpenAccount } from '../auth/person.ts';
import { DAY, fromNow, HOUR, isPast } from '../base/clock.ts';
import { isToCome } from '../calendar/entries.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { artists, artistSettings } from '../database/schema/artists.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { projects, proposals, submissions, threadItems } from '../database/schema/projects.ts';
import { enqueueMail, isUntold } from '../outbox/enqueue.ts';
import { appointmentMail, newsCause } from './appointment-mails.ts';
import { clientOf, isStillHere } from './exchange.ts';
import { askingCause, readDates, reminderKey } from './offered-dates.ts';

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
