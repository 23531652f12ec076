import { and, eq, gt, inArray, isNotNull, isNull, ne, notExists, or, sql } from 'drizzle-orm';
import { ARCHIVE_REASONS } from '../../src/app/domain/studio-options.ts';
import { forgetAnswersAbout } from '../answers.ts';
import { ownAddress, type Person } from '../auth/person.ts';
import { isKept, isLiveBooking } from '../calendar/entries.ts';
import { tellWhoWantedThem } from '../calendar/open-slots.ts';
import { seatWaiting } from '../calendar/seating.ts';
import { fromNow } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { isAnyOf } from '../database/is-any-of.ts';
import { outbox, sessions, users } from '../database/schema/accounts.ts';
import { alertRules, preregistrations } from '../database/schema/alerts.ts';
import {
  artists,
  pageSlugs,
  profileClaims,
  unclaimedProfiles,
  waitlistEntries,
} from '../database/schema/artists.ts';
import { calendarEntries, openSlotClaims, openSlots } from '../database/schema/calendar.ts';
import { keptReplies, projects, studioRequests, submissions } from '../database/schema/projects.ts';
import { studioGuests, studioMembers, studios } from '../database/schema/studios.ts';
import { Refusal } from '../errors.ts';
import { announceCancellation } from '../exchange/appointment-mails.ts';
import { readDeposit, readDeposits } from '../exchange/deposits.ts';
import { endSearches } from '../exchange/desk-requests.ts';
import {
  clientOf,
  forArtist,
  forClient,
  lockExchanges,
  tellArtist,
  type Exchange,
} from '../exchange/exchange.ts';
import { clientGoneKey, giveUp } from '../exchange/giving-up.ts';
import { bridgeHandOvers } from '../exchange/hand-overs.ts';
import { keepReplies } from '../exchange/kept-replies.ts';
import { isOpenStage, READINGS } from '../exchange/stages.ts';
import { addToThread } from '../exchange/thread-items.ts';
import { enqueueMails } from '../outbox/enqueue.ts';
import { piecesOf } from '../pieces.ts';
import { projectsOf } from '../projects/mine.ts';
import { forgetSenders } from '../projects/taking-back.ts';
import { closeStudio, returnRequests, WITH_NOBODY } from '../studios/desk.ts';
import { belongsTo, isActiveMember } from '../studios/members.ts';

/** Takes the account and all that is the person's alone. What others still work with stays without contacts. */
export async function deleteAccount(db: Database, person: Person): Promise<void> {
  const { personId, studioId, stationId, endsAt } = calendarEntries;
  const isSeated = and(eq(personId, person.id), isNotNull(stationId), gt(endsAt, sql`now()`));
  const seatedIn = await db.selectDistinct({ studioId }).from(calendarEntries).where(isSeated);
  await db.transaction(async (tx) => {
    // Of several calls at once the others find nothing left to do.
    const ofPerson = eq(sessions.userId, person.id);
    await tx.select({ id: sessions.id }).from(sessions).where(ofPerson).orderBy(sessions.id).for('update');
    if (!(await tx.$count(users, eq(users.id, person.id)))) return;
    await forgetAnswersAbout(tx, person);
    await leaveStudios(tx, person.id);
    await leaveProjects(tx, person);
    let requests: Exchange[] = [];
    if (person.artist) {
      // Nobody sends them anything more: it would go along with the page, and its client would hear nothing.
      await tx.select({ id: artists.id }).from(artists).where(eq(artists.id, person.artist.id)).for('update');
      requests = await lockExchanges(tx, eq(submissions.artistId, person.artist.id));
    }
    for (const table of [openSlotClaims, profileClaims]) {
      await tx.delete(table).where(or(eq(table.userId, person.id), ownAddress(person, table.email)));
    }
    await forgetAddress(tx, person);
    await tellClients(tx, person, requests);
    if (person.artist) {
      await keepReplies(tx, eq(submissions.artistId, person.artist.id), { artistGoes: true });
      await bridgeHandOvers(tx, person.artist.id);
      await hideClaimedPage(tx, person.artist.id);
    }
    // From now on the person begins nothing more. What was sent meanwhile would stay behind with name and address.
    await tx.select({ id: users.id }).from(users).where(eq(users.id, person.id)).for('update');
    await leaveProjects(tx, person);
    // With their conversations thousands would take one statement too long.
    for (const ids of piecesOf(requests.map(({ submission }) => submission.id))) {
      await tx.delete(submissions).where(inArray(submissions.id, ids));
    }
    await tx.delete(users).where(eq(users.id, person.id));
    if (person.artist) await freeSlug(tx, person.artist.slug);
  });
  for (const studio of seatedIn) await seatWaiting(db, studio.studioId);
}

/** What the person left somewhere without the account, or others wrote down of them. */
async function forgetAddress(tx: Database, person: Person): Promise<void> {
  for (const table of [alertRules, waitlistEntries]) {
    await tx.delete(table).where(ownAddress(person, table.email));
  }
  await tx.delete(outbox).where(ownAddress(person, outbox.toEmail));
  await tx.delete(preregistrations).where(ownAddress(person, sql`lower(${preregistrations.email})`));
  // A studio goes on planning with its guest's name.
  await tx.update(studioGuests).set({ email: null }).where(ownAddress(person, studioGuests.email));
  const isInvited = eq(studioMembers.status, 'INVITED');
  await tx.delete(studioMembers).where(and(isInvited, ownAddress(person, studioMembers.email)));
}

/** A studio needs an owner as long as others work in it. One that is left empty closes. */
async function leaveStudios(tx: Database, userId: string): Promise<void> {
  const mine = await tx
    .select({
      studioId: studios.id,
      name: studios.name,
      memberId: studioMembers.id,
      role: studioMembers.role,
    })
    .from(studios)
    .innerJoin(studioMembers, eq(studioMembers.studioId, studios.id))
    .where(belongsTo(userId))
    .orderBy(studios.id)
    .for('no key update', { of: studios });
  for (const { studioId, name, role } of mine) {
    if (role !== 'OWNER') continue;
    const others = await tx
      .select({ role: studioMembers.role })
      .from(studioMembers)
      .where(and(eq(studioMembers.studioId, studioId), isActiveMember, ne(studioMembers.userId, userId)));
    if (others.some((other) => other.role === 'OWNER')) continue;
    if (others.length) throw new Refusal('LAST_OWNER');
    await closeStudio(tx, { id: studioId, name });
  }
  // What the person was to answer waits for somebody else, and so do the clients.
  for (const { memberId, name } of mine) await returnRequests(tx, memberId, name);
  const memberIds = mine.map(({ memberId }) => memberId);
  const { assigneeId, state, submissionId } = studioRequests;
  const own = tx
    .select({ id: submissions.id })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .where(eq(artists.userId, userId));
  // Whoever has left a studio kept what had a date.
  const isKeptByFormer = and(isNull(assigneeId), inArray(submissionId, own));
  const theirs = and(or(inArray(assigneeId, memberIds), isKeptByFormer), eq(state, 'ASSIGNED'));
  // Not every artist ticks off what is over.
  const tattooed = tx
    .select({ submissionId: calendarEntries.submissionId })
    .from(calendarEntries)
    .where(and(eq(calendarEntries.personId, userId), isKept))
    .groupBy(calendarEntries.submissionId)
    .having(sql`max(${calendarEntries.endsAt}) <= now()`);
  await tx
    .update(studioRequests)
    .set({ state: 'ARCHIVED', archivedAt: fromNow(), archiveReason: ARCHIVE_REASONS.tattooed })
    .where(and(theirs, inArray(studioRequests.submissionId, tattooed)));
  await tx.update(studioRequests).set(WITH_NOBODY).where(theirs);
}

/** Drafts go; what was sent stays with the artists, who can no longer tell whose it was. */
async function leaveProjects(tx: Database, person: Person): Promise<void> {
  await tx.delete(projects).where(and(eq(projects.ownerId, person.id), eq(projects.status, 'DRAFT')));
  const ownIds = await forgetSenders(tx, projectsOf(person));
  const mine = inArray(projects.id, ownIds);
  // Nobody should go on working on an answer that has no reader.
  for (const exchange of await lockExchanges(tx, mine)) {
    if (isOpenStage(exchange.stage)) await giveUp(tx, exchange, person.email);
    else if (READINGS[exchange.stage].closed) await leaveMoney(tx, exchange, person.email);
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
        ownAddress(person, calendarEntries.clientEmail),
        isAnyOf(calendarEntries.submissionId, replies),
      ),
    );
  await forgetClients(tx);
}

/** Whoever still has money of the client can answer the mail: the conversation ends here. */
async function leaveMoney(tx: Database, exchange: Exchange, replyTo: string): Promise<void> {
  const { openCents: amountCents } = await readDeposit(tx, exchange.submission.id);
  if (!amountCents) return;
  const data = { ...forArtist(exchange), amountCents };
  const dedupeKey = clientGoneKey(exchange.submission.id);
  await tellArtist(tx, exchange, { template: 'client-gone', data, replyTo, dedupeKey });
}

/** Deleted accounts leave their contacts to an artist only until the appointment is over. */
export async function forgetClients(db: Database): Promise<void> {
  await db
    .update(calendarEntries)
    .set({ clientGone: false, clientName: null, clientEmail: null, clientPhone: null })
    .where(
      and(
        calendarEntries.clientGone,
        or(sql`${calendarEntries.endsAt} < now()`, eq(calendarEntries.status, 'CANCELLED')),
      ),
    );
}

/**
 * Who comes soon must hear that there is nobody to come to, and who waits for an answer that none will come. Whoever
 * may have paid a deposit can answer the mail: it reaches the artist.
 */
async function tellClients(tx: Database, person: Person, requests: readonly Exchange[]): Promise<void> {
  const wayBack = (depositCents: number) => (depositCents ? person.email : undefined);
  const coming = await tx
    .select()
    .from(calendarEntries)
    .where(
      and(eq(calendarEntries.personId, person.id), isLiveBooking, gt(calendarEntries.startsAt, sql`now()`)),
    );
  for (const entry of coming) {
    if (entry.submissionId) {
      const data = { reason: 'ARTIST', startsAt: entry.startsAt };
      await addToThread(tx, entry.submissionId, { side: 'ARTIST', kind: 'CANCELLED', data });
    }
    const depositCents = entry.submissionId ? (await readDeposit(tx, entry.submissionId)).openCents : 0;
    const why = { reason: 'ACCOUNT_DELETED', depositCents } as const;
    await announceCancellation(tx, entry, why, wayBack(depositCents));
  }
  if (!person.artist) return;
  await tellWhoWantedThem(tx, eq(openSlots.artistId, person.artist.id));

  const depositOf = await readDeposits(
    tx,
    requests.map(({ submission }) => submission.id),
  );
  const mails = requests.flatMap((exchange) => {
    const { id, state } = exchange.submission;
    const { openCents } = depositOf(id);
    const to = clientOf(exchange.project);
    // A studio's desk looks for somebody else.
    const isWaiting = isOpenStage(exchange.stage) && exchange.project.entryMode !== 'STUDIO';
    const isOwed = openCents > 0 && state !== 'ACCEPTED';
    if (!to || (!isWaiting && !isOwed)) return [];
    const data = { ...forClient(exchange), depositCents: openCents };
    return { template: 'artist-gone' as const, to, data, replyTo: wayBack(openCents) };
  });
  await enqueueMails(tx, mails);
}

/** A page that was made for the artist before they came does not come back when they leave. */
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
