import { and, eq, getTableColumns, inArray, not, sql } from 'drizzle-orm';
import { isOfPerson, matchesOwnEmail, type Person } from '../../auth/person.ts';
import { isoNow } from '../../base/clock.ts';
import { STATUS_NOW, statusNow, type EntryRow } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { pushDevices, sessions, users } from '../../database/schema/accounts.ts';
import { alertEvents, alertRules, preregistrations } from '../../database/schema/alerts.ts';
import {
  artists,
  artistSettings,
  flashDesigns,
  portfolioItems,
  profileClaims,
  waitlistEntries,
  wantedPosts,
} from '../../database/schema/artists.ts';
import {
  busyTimes,
  calendarEntries,
  calendarLinks,
  consents,
  openSlotClaims,
  openSlots,
  unavailablePeriods,
  workingHours,
  workWindows,
} from '../../database/schema/calendar.ts';
import {
  keptReplies,
  offeredDates,
  projectReferences,
  projects,
  proposals,
  submissions,
  threadItems,
  type StoredItem,
} from '../../database/schema/projects.ts';
import { studioGuests, studioMembers, studios } from '../../database/schema/studios.ts';
import { depositOf } from '../../submissions/deposits.ts';
import { isSender } from '../../submissions/project-access.ts';
import { ENDED_AT_FORMER_STUDIO } from '../../submissions/views/former-studios.ts';
import { isFormThere } from '../consents/forms.ts';
import { whereProjectsOf } from '../projects/mine.ts';
import { textFor } from '../threads/threads.ts';

/** Collects all data about a person for export. Leaves out tokens and other secrets. */
export async function exportAccount(db: Database, person: Person) {
  const { name, email, locale, notificationsOff, createdAt } = users;
  const [account] = await db
    .select({ name, email, locale, notificationsOff, createdAt })
    .from(users)
    .where(eq(users.id, person.id));
  return {
    exportedAt: isoNow(),
    account,
    projects: await exportProjects(db, person),
    appointments: await exportAppointments(db, person),
    alerts: await exportAlerts(db, person),
    waitingLists: await exportWaitingLists(db, person),
    walkIns: await exportWalkIns(db, person),
    pageClaims: await exportPageClaims(db, person),
    preregistrations: await exportPreregistrations(db, person),
    studios: await exportStudios(db, person),
    stays: await exportStays(db, person),
    devices: await exportDevices(db, person.id),
    phones: await exportPhones(db, person.id),
    artist: person.artist && (await exportArtist(db, person.id, person.artist.id)),
  };
}

async function exportProjects(db: Database, person: Person) {
  const { publicToken, ownerId, ...columns } = getTableColumns(projects);
  const own = await db
    .select({ ...columns, studio: studios.name })
    .from(projects)
    .leftJoin(studios, eq(studios.id, projects.targetStudioId))
    .where(whereProjectsOf(person));
  const projectIds = own.map(({ id }) => id);
  const references = await db
    .select()
    .from(projectReferences)
    .where(inArray(projectReferences.projectId, projectIds))
    .orderBy(projectReferences.position);

  const { id, projectId, state, receivedAt, question, answerText, answerAttachments } = submissions;
  const replies = await db
    .select({
      id,
      projectId,
      artist: artists.displayName,
      state,
      receivedAt,
      question,
      answerText,
      answerAttachments,
    })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .where(inArray(submissions.projectId, projectIds))
    .orderBy(submissions.receivedAt);
  const replyIds = replies.map((reply) => reply.id);
  const offers = await db.select().from(proposals).where(inArray(proposals.submissionId, replyIds));
  const dates = await db.select().from(offeredDates).where(inArray(offeredDates.submissionId, replyIds));
  const items = await db
    .select()
    .from(threadItems)
    .where(inArray(threadItems.submissionId, replyIds))
    .orderBy(threadItems.seq);
  const readable = <Item extends Pick<StoredItem, 'kind' | 'text'>>(item: Item) => ({
    ...item,
    text: textFor('CLIENT', item),
  });
  const messages = items.map(readable);
  const kept = await db.select().from(keptReplies).where(inArray(keptReplies.projectId, projectIds));

  return own.map(({ contactName, contactEmail, contactPhone, sentAsGuest, ...project }) => {
    const isOwn = isSender(person, { sentAsGuest, contactEmail });
    return {
      ...project,
      ...(isOwn && { contactName, contactEmail, contactPhone }),
      references: references
        .filter((each) => each.projectId === project.id)
        .map(({ name, ...photo }) => ({ ...photo, ...(isOwn && { name }) })),
      replies: replies
        .filter((each) => each.projectId === project.id)
        .map((reply) => ({
          ...reply,
          proposals: offers.filter((each) => each.submissionId === reply.id),
          dates: dates.filter((each) => each.submissionId === reply.id),
          messages: messages.filter((each) => each.submissionId === reply.id),
        })),
      formerReplies: kept
        .filter((each) => each.projectId === project.id)
        .map(({ reply, sessions, messages }) => ({ ...reply, sessions, messages: messages.map(readable) })),
    };
  });
}

/** Returns each request's deposit, keyed by its first appointment. Listed only once, so that totals are right. */
function depositsOf(entries: readonly EntryRow[]) {
  const created = entries.toSorted((one, other) => Date.parse(one.createdAt) - Date.parse(other.createdAt));
  const ofRequests = Map.groupBy(created, ({ id, submissionId }) => submissionId ?? id);
  const asked = [...ofRequests.values()].filter((dates) => dates.some(({ depositCents }) => depositCents));
  return new Map(asked.map((dates) => [dates[0], depositOf(dates)]));
}

async function exportAppointments(db: Database, person: Person) {
  const { startsAt, endsAt, title, priceCents, clientName, clientEmail, clientPhone } = calendarEntries;
  const rows = await db
    .select({
      appointment: {
        artist: sql<string>`coalesce(${artists.displayName}, ${users.name})`,
        startsAt,
        endsAt,
        status: STATUS_NOW,
        title,
        priceCents,
        rescheduleText: calendarEntries.rescheduleText,
      },
      entry: calendarEntries,
      contacts: { clientName, clientEmail, clientPhone },
      consent: { state: consents.state, isMinor: consents.isMinor, signedAt: consents.signedAt },
      sentAsGuest: sql<boolean>`coalesce(${projects.sentAsGuest}, true)`,
    })
    .from(calendarEntries)
    .innerJoin(users, eq(users.id, calendarEntries.personId))
    .leftJoin(artists, eq(artists.userId, calendarEntries.personId))
    .leftJoin(consents, isFormThere)
    .leftJoin(submissions, eq(submissions.id, calendarEntries.submissionId))
    .leftJoin(projects, eq(projects.id, submissions.projectId))
    .where(isOfPerson(person, { userId: calendarEntries.clientUserId, email: clientEmail }))
    .orderBy(startsAt);
  const deposits = depositsOf(rows.map(({ entry }) => entry));
  return rows.map(({ appointment, entry, contacts, consent, sentAsGuest }) => ({
    ...appointment,
    deposit: deposits.get(entry),
    ...(isSender(person, { sentAsGuest, contactEmail: contacts.clientEmail }) && contacts),
    consent,
  }));
}

async function exportAlerts(db: Database, person: Person) {
  const { kind, target, styleSlug, radiusKm, city, active, createdAt } = alertRules;
  const { kind: event, occurredAt, data } = alertEvents;
  return {
    rules: await db
      .select({ kind, target, styleSlug, radiusKm, city, active, createdAt })
      .from(alertRules)
      .where(isOfPerson(person, alertRules)),
    events: await db
      .select({ event, occurredAt, data })
      .from(alertEvents)
      .where(eq(alertEvents.userId, person.id)),
  };
}

function exportWaitingLists(db: Database, person: Person) {
  const { name, email, phone, note, neededHours, noticeHours, createdAt } = waitlistEntries;
  return db
    .select({ artist: artists.displayName, name, email, phone, note, neededHours, noticeHours, createdAt })
    .from(waitlistEntries)
    .innerJoin(artists, eq(artists.id, waitlistEntries.artistId))
    .where(isOfPerson(person, waitlistEntries));
}

function exportWalkIns(db: Database, person: Person) {
  const { name, email, phone, note, createdAt } = openSlotClaims;
  return db
    .select({
      artist: artists.displayName,
      startsAt: openSlots.startsAt,
      name,
      email,
      phone,
      note,
      createdAt,
    })
    .from(openSlotClaims)
    .innerJoin(openSlots, eq(openSlots.id, openSlotClaims.openSlotId))
    .innerJoin(artists, eq(artists.id, openSlots.artistId))
    .where(isOfPerson(person, openSlotClaims));
}

function exportPageClaims(db: Database, person: Person) {
  const { unclaimedSlug: page, email, instagram, name, status, createdAt } = profileClaims;
  return db
    .select({ page, email, instagram, name, status, createdAt })
    .from(profileClaims)
    .where(isOfPerson(person, profileClaims));
}

function exportPreregistrations(db: Database, person: Person) {
  const { tokenHash, trapped, ...columns } = getTableColumns(preregistrations);
  return db
    .select(columns)
    .from(preregistrations)
    .where(matchesOwnEmail(person, sql`lower(${preregistrations.email})`));
}

/** Studio memberships and invitations. */
function exportStudios(db: Database, person: Person) {
  const { email, name, role, status, title, invitedAt, joinedAt } = studioMembers;
  return db
    .select({ studio: studios.name, email, name, role, status, title, invitedAt, joinedAt })
    .from(studioMembers)
    .innerJoin(studios, eq(studios.id, studioMembers.studioId))
    .where(isOfPerson(person, studioMembers));
}

function exportStays(db: Database, person: Person) {
  const { name, email, city, startsAt, endsAt, works } = studioGuests;
  return db
    .select({ studio: studios.name, name, email, city, startsAt, endsAt, works })
    .from(studioGuests)
    .innerJoin(studios, eq(studios.id, studioGuests.studioId))
    .leftJoin(studioMembers, eq(studioMembers.id, studioGuests.memberId))
    .where(isOfPerson(person, { userId: studioMembers.userId, email }));
}

function exportDevices(db: Database, userId: string) {
  const { userAgent, ip, createdAt, lastUsedAt } = sessions;
  return db
    .select({ userAgent, ip, createdAt, lastUsedAt })
    .from(sessions)
    .where(eq(sessions.userId, userId));
}

/** Phones that receive push notifications. */
function exportPhones(db: Database, userId: string) {
  const { platform, createdAt } = pushDevices;
  return db.select({ platform, createdAt }).from(pushDevices).where(eq(pushDevices.userId, userId));
}

async function exportArtist(db: Database, userId: string, artistId: string) {
  const { searchText, ...profile } = getTableColumns(artists);
  const [page] = await db.select(profile).from(artists).where(eq(artists.id, artistId));
  const [settings] = await db.select().from(artistSettings).where(eq(artistSettings.artistId, artistId));
  return {
    profile: page,
    settings,
    portfolio: await db.select().from(portfolioItems).where(eq(portfolioItems.artistId, artistId)),
    flash: await db.select().from(flashDesigns).where(eq(flashDesigns.artistId, artistId)),
    wanted: await db.select().from(wantedPosts).where(eq(wantedPosts.artistId, artistId)),
    guestSpotsAndConventions: await db.select().from(workWindows).where(eq(workWindows.artistId, artistId)),
    calendar: await exportCalendar(db, userId),
    workingHours: await db.select().from(workingHours).where(eq(workingHours.personId, userId)),
    daysOff: await db.select().from(unavailablePeriods).where(eq(unavailablePeriods.personId, userId)),
    linkedCalendar: await exportLinkedCalendar(db, userId, artistId),
    ...(await exportWords(db, artistId)),
  };
}

async function exportLinkedCalendar(db: Database, userId: string, artistId: string) {
  const { accountEmail } = calendarLinks;
  const [link] = await db
    .select({ accountEmail })
    .from(calendarLinks)
    .where(eq(calendarLinks.artistId, artistId));
  const { startsAt, endsAt, allDay, title } = busyTimes;
  const busy = await db
    .select({ startsAt, endsAt, allDay, title })
    .from(busyTimes)
    .where(eq(busyTimes.personId, userId))
    .orderBy(startsAt);
  return { ...link, busy };
}

/** Messages and proposals that the artist wrote, without the clients' messages and names. */
async function exportWords(db: Database, artistId: string) {
  const isOwn = and(eq(submissions.artistId, artistId), not(ENDED_AT_FORMER_STUDIO));
  const { submissionId, text, attachments, createdAt, seq, kind, side } = threadItems;
  // Other texts on the artist's side may come from a colleague or a studio.
  const isMessage = and(eq(side, 'ARTIST'), inArray(kind, ['TEXT', 'INFO_REQUESTED']));
  return {
    messages: await db
      .select({ submissionId, text, attachments, createdAt })
      .from(threadItems)
      .innerJoin(submissions, eq(submissions.id, submissionId))
      .where(and(isOwn, isMessage))
      .orderBy(seq),
    proposals: await db
      .select(getTableColumns(proposals))
      .from(proposals)
      .innerJoin(submissions, eq(submissions.id, proposals.submissionId))
      .where(isOwn)
      .orderBy(proposals.sentAt),
  };
}

/** The artist's calendar, without the clients' names. */
async function exportCalendar(db: Database, userId: string) {
  const { personId, startsAt } = calendarEntries;
  const entries = await db.select().from(calendarEntries).where(eq(personId, userId)).orderBy(startsAt);
  const deposits = depositsOf(entries);
  return entries.map((entry) => {
    const { kind, startsAt, endsAt, title, priceCents, notes } = entry;
    const status = statusNow(entry);
    return { kind, status, startsAt, endsAt, title, priceCents, notes, deposit: deposits.get(entry) };
  });
}
