import { and, eq, gte, isNull, lte, max, or, sql } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import { shortClient } from '../../../src/app/domain/short-texts.ts';
import { isOpenAccount } from '../../auth/person.ts';
import { DAY, HOUR, isoNow, isPast } from '../../base/clock.ts';
import { HAS_EMAIL, isUpcoming } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { artists, artistSettings } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { projects, proposals, submissions, threadItems } from '../../database/schema/projects.ts';
import { enqueueMail, isNotNotified } from '../../outbox/enqueue.ts';
import { clientOf, isStillHere } from '../locked-submission.ts';
import { askingCause, newestProposals, readDates, reminderKey } from '../offered-dates.ts';
import { wantsDate } from '../stages.ts';
import { isArtistsTurn, LATE_FROM, TODAY, WAITS_SINCE } from '../waiting-clients.ts';
import { appointmentMail, newsCause } from './appointment-mails.ts';

/** No reminder is sent this soon after the client was told the time, or after the last message about a proposal. */
const JUST_HEARD = 12 * HOUR;

/** The longest time before an appointment that an artist can choose for the reminder. */
const EARLIEST_REMINDER = 72 * HOUR;

/** Reminds clients of upcoming appointments, unless they have been told the time since the reminder became due. */
export async function remindOfAppointments(db: Database): Promise<void> {
  const { id, startsAt, createdAt, toldAt } = calendarEntries;
  const ahead = sql`make_interval(hours => coalesce(${artistSettings.appointmentReminderHours}, 24))`;
  // The key includes the start time, so that a moved appointment gets another reminder.
  const dedupeKey = sql<string>`'appointment:' || ${id} || ':' || extract(epoch FROM ${startsAt})::bigint`;
  const coming = await db
    .select({ entry: calendarEntries, dedupeKey })
    .from(calendarEntries)
    .innerJoin(users, eq(users.id, calendarEntries.personId))
    .leftJoin(artists, eq(artists.userId, calendarEntries.personId))
    .leftJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(
      and(
        isUpcoming,
        isOpenAccount,
        HAS_EMAIL,
        lte(startsAt, isoNow(EARLIEST_REMINDER)),
        sql`${startsAt} - ${ahead} BETWEEN greatest(${createdAt}, ${toldAt}) AND now()`,
        or(isNull(toldAt), lte(toldAt, isoNow(-JUST_HEARD))),
        sql`coalesce('APPOINTMENT_REMINDER' <> ALL (${artistSettings.smartRulesOff}), true)`,
        isNotNotified(db, dedupeKey),
      ),
    );
  for (const { entry, dedupeKey } of coming) {
    const mail = await appointmentMail(db, entry);
    const cause = newsCause(entry.id);
    if (mail) await enqueueMail(db, { template: 'appointment-reminder', ...mail, cause, dedupeKey });
  }
}

/** Artists get no reminders of older requests, because reading all unanswered conversations would take too long. */
const OLDEST_REQUEST = 180 * DAY;

/**
 * Reminds artists of clients who have waited longer than promised. Sends each artist one email a day, about the clients
 * for whom the promised time ended the day before. So each client is named only once.
 */
export async function remindOfWaitingClients(db: Database): Promise<void> {
  const dedupeKey = sql<string>`'waiting:' || ${artists.id} || ':' || ${TODAY}`;
  const { title, zoneSlugs, styleSlugs, sizeCm, contactName } = projects;
  const waiting = await db
    .select({
      userId: artists.userId,
      dedupeKey,
      request: { id: submissions.id, title, zoneSlugs, styleSlugs, sizeCm },
      client: contactName,
    })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(
      and(
        isArtistsTurn,
        gte(submissions.receivedAt, isoNow(-OLDEST_REQUEST)),
        sql`${LATE_FROM} = ${TODAY}`,
        isStillHere,
        isNotNotified(db, dedupeKey),
      ),
    )
    .orderBy(WAITS_SINCE);
  for (const [userId, theirs] of Map.groupBy(waiting, (each) => each.userId)) {
    const requests = theirs.map(({ request, client }) => ({ ...request, client: shortClient(client) }));
    const [{ dedupeKey }] = theirs;
    await enqueueMail(db, { template: 'clients-waiting', to: { userId }, data: { requests }, dedupeKey });
  }
}

/**
 * Maximum time between the last message and its reminder. A server that was down would otherwise send outdated
 * reminders.
 */
const LATEST_REMINDER = 7 * DAY;

/** Latest time for a reminder: this long before the latest offered date. */
const LAST_CHANCE = DAY;

/**
 * Reminds clients of unanswered proposals, after the delay set by the artist or shortly before the latest offered date.
 * The delay starts with the last message, or when a date for the same project is cancelled.
 */
export async function remindOfProposals(db: Database): Promise<void> {
  const { id, submissionId, sentAt } = proposals;
  const { createdAt } = threadItems;
  const asked = alias(submissions, 'asked');
  // Only recent messages, because reading all unanswered conversations would take minutes.
  const lately = db
    .select({ submissionId: asked.id, at: max(createdAt).as('last_item') })
    .from(threadItems)
    .innerJoin(submissions, eq(submissions.id, threadItems.submissionId))
    .innerJoin(asked, eq(asked.projectId, submissions.projectId))
    // Includes dates cancelled by another artist, as the client then has to choose again.
    .where(
      and(
        gte(createdAt, isoNow(-LATEST_REMINDER)),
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
        sql`${lastWord} <= ${isoNow(-JUST_HEARD)}`,
        eq(submissions.state, 'QUOTED'),
        isStillHere,
        isNull(submissions.changeRequestedAt),
        wantsDate,
        sql`'PROPOSAL_REMINDER' <> ALL (${artistSettings.smartRulesOff})`,
        isNotNotified(db, sql`'proposal:' || ${id}`),
      ),
    );
  const ids = waiting.map((proposal) => proposal.submissionId);
  const [newest, dates] = [await newestProposals(db, ids), await readDates(db, ids)];
  for (const { id, submissionId, project, artist, isPlain, isDue } of waiting) {
    if (newest.get(submissionId)?.id !== id) continue;
    const offered = dates.filter(({ proposalId }) => proposalId === id);
    const last = offered.findLast(({ status }) => status === 'OFFERED');
    if (!isDue && !(last && isPast(last.startsAt, -LAST_CHANCE))) continue;
    const to = clientOf(project);
    const lostDates = last ? 0 : offered.length;
    const data = { token: project.publicToken, artist, isPlain, lostDates };
    const [cause, dedupeKey] = [askingCause(submissionId), reminderKey(id)];
    if (to) await enqueueMail(db, { template: 'proposal-reminder', to, data, cause, dedupeKey });
  }
}
