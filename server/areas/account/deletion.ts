import { setTimeout as wait } from 'node:timers/promises';
import { and, eq, inArray, isNull, not, notExists, or, sql } from 'drizzle-orm';
import type { FastifyBaseLogger } from 'fastify';
import { ARCHIVE_REASONS } from '../../../src/app/domain/studios/studio-options.ts';
import {
  ARTIST,
  isOfPerson,
  isOpenAccount,
  matchesOwnEmail,
  PERSON,
  type Person,
} from '../../auth/person.ts';
import { isoNow, SECOND } from '../../base/clock.ts';
import { describeError, HttpError } from '../../base/errors.ts';
import { isNotCancelled } from '../../calendar/entries.ts';
import { tellWhoWantedThem } from '../../calendar/open-slots.ts';
import { seatWaiting } from '../../calendar/seating.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import {
  idempotencyKeys,
  mailLinks,
  outbox,
  pushDevices,
  sessions,
  users,
} from '../../database/schema/accounts.ts';
import { alertRules, preregistrations } from '../../database/schema/alerts.ts';
import {
  artists,
  pageSlugs,
  profileClaims,
  unclaimedProfiles,
  waitlistEntries,
} from '../../database/schema/artists.ts';
import { calendarEntries, calendarLinks, openSlotClaims, openSlots } from '../../database/schema/calendar.ts';
import { keptReplies, projects, studioRequests, submissions } from '../../database/schema/projects.ts';
import { studioGuests, studioMembers, studios } from '../../database/schema/studios.ts';
import { readDeposit } from '../../submissions/deposits.ts';
import { giveUp, tellOfDeposit } from '../../submissions/lifecycle/giving-up.ts';
import { endSearches, WITH_NOBODY } from '../../submissions/lifecycle/studio-requests.ts';
import { lockSubmissions } from '../../submissions/locked-submission.ts';
import { CLOSED_STATES, OPEN_STATES } from '../../submissions/stages.ts';
import { belongsTo, memberName } from '../../workplaces/members.ts';
import { whereProjectsOf } from '../projects/mine.ts';
import { anonymizeProjects } from '../projects/taking-back.ts';
import { closeStudio } from '../studios/requests/request-assignment.ts';
import { tellInvited } from '../studios/team/guests.ts';
import { leaveTeam } from '../studios/team/team-changes.ts';
import { isAlone, lastOwnerOf } from '../studios/team/team.ts';
import { partFromClients } from './parting.ts';

/** How long the response waits for the deletion. After that, the work continues in the background. */
const MAX_WAIT = 3 * SECOND;

/**
 * Deletes an account with all data that belongs to this person alone. Data that others still work with is kept without
 * contact details.
 *
 * First, one transaction closes the account: from then on, nobody can sign in to it, or find, book or message the
 * person. There may be thousands of requests left, so the rest is deleted in small batches. A background job finishes
 * deletions that were interrupted.
 */
export async function deleteAccount(db: Database, person: Person, log: FastifyBaseLogger): Promise<void> {
  await closeAccount(db, person);
  const takenApart = takeApart(db, person.id).catch((error: unknown) => {
    log.error(
      { error: describeError(error) },
      'A closed account could not be deleted yet: a background job will retry',
    );
  });
  await Promise.race([takenApart, wait(MAX_WAIT, undefined, { ref: false })]);
}

export async function endClosedAccounts(db: Database): Promise<void> {
  const closed = await db.select({ id: users.id }).from(users).where(not(isOpenAccount));
  const faults: unknown[] = [];
  for (const { id } of closed) await takeApart(db, id).catch((error: unknown) => faults.push(error));
  if (faults.length)
    throw new Error(`${faults.length} closed accounts could not be deleted`, { cause: faults[0] });
}

async function closeAccount(db: Database, person: Person): Promise<void> {
  const studioIds = await db.transaction(async (tx) => {
    // Concurrent calls wait for this lock, then find the account closed.
    const ofPerson = eq(sessions.userId, person.id);
    await tx.select({ id: sessions.id }).from(sessions).where(ofPerson).orderBy(sessions.id).for('update');
    if (!(await tx.$count(users, and(eq(users.id, person.id), isOpenAccount)))) return [];
    const identifiers = await identifiersOf(tx, person);
    const left = await leaveStudios(tx, person.id);
    await leaveProjects(tx, person);
    // Must run after the locks above are taken. Until then, a concurrent request by an artist may still store a
    // response with the person's details.
    await deleteResponsesContaining(tx, identifiers);
    if (person.artist) await closePage(tx, person.artist.id);
    for (const table of [openSlotClaims, profileClaims, alertRules, waitlistEntries]) {
      await tx.delete(table).where(isOfPerson(person, table));
    }
    const expecting = await forgetAddress(tx, person);
    // Frees the email address: nobody can sign in to the closed account, and the person can sign up again.
    await tx
      .update(users)
      .set({ closedEmail: users.email, email: sql`${users.id}`, googleSubject: null })
      .where(eq(users.id, person.id));
    // Runs again, because the person could still join a studio until the update above.
    const joined = await leaveStudios(tx, person.id);
    for (const table of [sessions, pushDevices, mailLinks, outbox]) {
      await tx.delete(table).where(eq(table.userId, person.id));
    }
    return new Set([...left, ...joined, ...expecting]);
  });
  // This may have freed stations reserved for a guest stay.
  for (const studioId of studioIds) await seatWaiting(db, studioId);
}

/**
 * Unpublishes the artist's page, so that it receives no new requests. They would be deleted with the page, and their
 * clients never notified.
 */
async function closePage(tx: Database, artistId: string): Promise<void> {
  const own = eq(artists.id, artistId);
  await tx.select({ id: artists.id }).from(artists).where(own).for('update');
  await tx.update(artists).set({ published: false }).where(own);
  await hideClaimedPage(tx, artistId);
  await tx.delete(calendarLinks).where(eq(calendarLinks.artistId, artistId));
  await tellWhoWantedThem(tx, eq(openSlots.artistId, artistId));
}

/** Deletes what is left of a closed account. Safe to run concurrently. */
async function takeApart(db: Database, id: string): Promise<void> {
  const [account] = await db
    .select({
      id: users.id,
      email: sql<string>`${users.closedEmail}`,
      emailProven: PERSON.emailProven,
      artist: ARTIST,
    })
    .from(users)
    .leftJoin(artists, eq(artists.userId, users.id))
    .where(and(eq(users.id, id), not(isOpenAccount)));
  if (!account) return;
  await partFromClients(db, account);
  await db.transaction(async (tx) => {
    const own = eq(users.id, id);
    const [left] = await tx.select({ id: users.id }).from(users).where(own).for('update');
    if (!left) return;
    // A project that was sent just as the account closed would keep the person's name and email address.
    await leaveProjects(tx, { ...account, emailProven: false });
    await tx.delete(users).where(own);
    if (account.artist) await freeSlug(tx, account.artist.slug);
  });
}

/**
 * Deletes records that contain the person's email address but don't belong to their account, whoever entered them.
 * Returns the ids of the studios that expected the person as a guest.
 */
async function forgetAddress(tx: Database, person: Person): Promise<string[]> {
  await tx.delete(outbox).where(matchesOwnEmail(person, outbox.toEmail));
  await tx.delete(preregistrations).where(matchesOwnEmail(person, sql`lower(${preregistrations.email})`));
  // The studio keeps its guest's name for planning, but no longer expects them.
  const stays = await tx
    .update(studioGuests)
    .set({ email: null, expected: false, stationId: null })
    .where(matchesOwnEmail(person, studioGuests.email))
    .returning({ studioId: studioGuests.studioId });
  const isInvited = eq(studioMembers.status, 'INVITED');
  await tx.delete(studioMembers).where(and(isInvited, matchesOwnEmail(person, studioMembers.email)));
  return stays.map(({ studioId }) => studioId);
}

/**
 * Throws if the person is the last owner of a studio with other members. Closes studios that are left without members.
 * Returns the ids of the person's studios.
 */
async function leaveStudios(tx: Database, userId: string): Promise<string[]> {
  const mine = await tx
    .select({
      studioId: studios.id,
      name: studios.name,
      memberId: studioMembers.id,
      memberName,
    })
    .from(studios)
    .innerJoin(studioMembers, eq(studioMembers.studioId, studios.id))
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(belongsTo(userId))
    .orderBy(studios.id)
    .for('no key update', { of: studios });
  for (const { studioId, name, memberId } of mine) {
    const team = await tx.select().from(studioMembers).where(eq(studioMembers.studioId, studioId));
    const lastOwner = lastOwnerOf(team);
    if (lastOwner?.id !== memberId) continue;
    if (!isAlone(lastOwner, team)) throw new HttpError('LAST_OWNER');
    await closeStudio(tx, { id: studioId, name });
    await tellInvited(tx, studioId);
  }
  for (const { memberId } of mine) await leaveTeam(tx, memberId);
  const studioIds = mine.map(({ studioId }) => studioId);
  const memberIds = mine.map(({ memberId }) => memberId);
  // Requests that the person assigned now show the studio's name instead of theirs.
  for (const { studioId, name, memberName } of mine) {
    const isGiver = eq(studioRequests.assignedByName, memberName);
    await tx
      .update(studioRequests)
      .set({ assignedByName: name })
      .where(and(eq(studioRequests.studioId, studioId), isGiver));
  }
  await tx.delete(studioMembers).where(inArray(studioMembers.id, memberIds));
  const { assigneeId, state, submissionId } = studioRequests;
  const own = tx
    .select({ id: submissions.id })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .where(eq(artists.userId, userId));
  // Former members of a studio keep their requests with an appointment. These requests have no assignee.
  const theirs = and(isNull(assigneeId), isAnyOf(submissionId, own), eq(state, 'ASSIGNED'));
  // Some artists never mark past appointments as completed.
  const tattooed = tx
    .select({ submissionId: calendarEntries.submissionId })
    .from(calendarEntries)
    .where(and(eq(calendarEntries.personId, userId), isNotCancelled))
    .groupBy(calendarEntries.submissionId)
    .having(sql`max(${calendarEntries.endsAt}) <= now()`);
  await tx
    .update(studioRequests)
    .set({ state: 'ARCHIVED', archivedAt: isoNow(), archiveReason: ARCHIVE_REASONS.tattooed })
    .where(and(theirs, inArray(studioRequests.submissionId, tattooed)));
  await tx.update(studioRequests).set(WITH_NOBODY).where(theirs);
  return studioIds;
}

/** Deletes the person's drafts. Sent projects stay with the artists, without the sender's details. */
async function leaveProjects(
  tx: Database,
  person: Pick<Person, 'id' | 'email' | 'emailProven'>,
): Promise<void> {
  await tx.delete(projects).where(and(eq(projects.ownerId, person.id), eq(projects.status, 'DRAFT')));
  const ownIds = await anonymizeProjects(tx, whereProjectsOf(person));
  const mine = inArray(projects.id, ownIds);
  // Withdraws open requests, so that no artist works on a reply that nobody will read.
  for (const locked of await lockSubmissions(tx, mine)) {
    const { id, state } = locked.submission;
    if (OPEN_STATES.includes(state)) await giveUp(tx, locked, person.email);
    else if (CLOSED_STATES.includes(state)) {
      const { openCents } = await readDeposit(tx, id);
      if (openCents) await tellOfDeposit(tx, locked, openCents, person.email);
    }
  }
  await tx.delete(keptReplies).where(inArray(keptReplies.projectId, ownIds));
  await endSearches(tx, ownIds);

  const replies = tx
    .select({ id: submissions.id })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .where(mine);
  await tx
    .update(calendarEntries)
    .set({ clientGone: true, calendarKey: null })
    .where(
      or(
        and(eq(calendarEntries.clientUserId, person.id), isNull(calendarEntries.submissionId)),
        matchesOwnEmail(person, calendarEntries.clientEmail),
        isAnyOf(calendarEntries.submissionId, replies),
      ),
    );
  await tx
    .update(calendarEntries)
    .set({ clientUserId: null })
    .where(eq(calendarEntries.clientUserId, person.id));
  // Projects that other people sent as guests continue without the account.
  await tx
    .update(projects)
    .set({ ownerId: null })
    .where(and(eq(projects.ownerId, person.id), or(mine, projects.sentAsGuest)));
  await forgetClients(tx);
}

/** Erases the contact details of clients who deleted their account, once the appointment is over or cancelled. */
export async function forgetClients(db: Database): Promise<void> {
  await db
    .update(calendarEntries)
    .set({ clientGone: false, clientName: null, clientEmail: null, clientPhone: null, rescheduleText: null })
    .where(
      and(
        calendarEntries.clientGone,
        or(sql`${calendarEntries.endsAt} < now()`, eq(calendarEntries.status, 'CANCELLED')),
      ),
    );
}

/** Hides the page that staff made for the artist before they signed up, so that it doesn't reappear. */
async function hideClaimedPage(tx: Database, artistId: string): Promise<void> {
  await tx
    .update(unclaimedProfiles)
    .set({ hiddenAt: sql`coalesce(${unclaimedProfiles.hiddenAt}, now())` })
    .where(eq(unclaimedProfiles.artistId, artistId));
}

async function freeSlug(tx: Database, slug: string): Promise<void> {
  const unclaimed = tx.select().from(unclaimedProfiles).where(eq(unclaimedProfiles.slug, slug));
  await tx.delete(pageSlugs).where(and(eq(pageSlugs.slug, slug), notExists(unclaimed)));
}

/**
 * Texts that identify a person in responses stored for other users. Responses to the person are deleted with
 * the account.
 */
async function identifiersOf(db: Database, person: Person): Promise<string[]> {
  const requests = await db
    .select({ id: submissions.id, name: projects.contactName })
    .from(projects)
    .leftJoin(submissions, eq(submissions.projectId, projects.id))
    .where(whereProjectsOf(person));
  const identifiers = [person.name, person.email, ...requests.flatMap(({ id, name }) => [id, name])];
  return [...new Set(identifiers)].filter((text) => text !== null);
}

async function deleteResponsesContaining(tx: Database, identifiers: readonly string[]): Promise<void> {
  const containsOne = identifiers.map(
    (text) => sql`strpos(${idempotencyKeys.body}, ${JSON.stringify(text)}) > 0`,
  );
  await tx.delete(idempotencyKeys).where(or(sql`false`, ...containsOne));
}
