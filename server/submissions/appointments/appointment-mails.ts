import { and, eq, gt, inArray, isNotNull, max, ne, sql, type Column, type SQL } from 'drizzle-orm';
import type { LocaleCode } from '../../../src/app/domain/locales.ts';
import { freeCancellationEnd, saysWhereToPay } from '../../../src/app/domain/requests/proposal-texts.ts';
import { isOpenAccount } from '../../auth/person.ts';
import { DAY, isPast, isoNow, minutesBetween } from '../../base/clock.ts';
import { clashes } from '../../calendar/availability.ts';
import { hasEmail, isOver, type EntryRow } from '../../calendar/entries.ts';
import { longestDay, neededMinutes } from '../../calendar/needed-time.ts';
import { readWeek } from '../../calendar/working-week.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { outbox, users } from '../../database/schema/accounts.ts';
import { artists, artistSettings, waitlistEntries } from '../../database/schema/artists.ts';
import { calendarEntries, openSlotClaims, openSlots } from '../../database/schema/calendar.ts';
import { projects, proposals, submissions } from '../../database/schema/projects.ts';
import { studios } from '../../database/schema/studios.ts';
import {
  cancelQueued,
  enqueueMail,
  enqueueMails,
  type Mail,
  type Recipient,
  type Untold,
} from '../../outbox/enqueue.ts';
import type { AppointmentData } from '../../outbox/request-templates.ts';
import type { TemplateData } from '../../outbox/templates.ts';
import { isPublicStudio } from '../../workplaces/members.ts';
import { agreedPlacesOf, citiesOf, isSameName, placeLine } from '../../workplaces/workplace.ts';
import { readDeposits, type RequestDeposit } from '../deposits.ts';
import { isOpenRequest, wantsDate } from '../stages.ts';
import { WHERE_TO_PAY } from '../terms.ts';
import { wouldGoTo } from '../travel-range.ts';
import { toDeposit } from '../views/replies.ts';
import { askDeskToNotify, type Change, type Known } from './desk-notices.ts';

/** The recipient and common data of emails about an appointment. Null if the client left no email address. */
export async function appointmentMail(tx: Database, entry: EntryRow) {
  const [mail] = await appointmentMails(tx, [entry]);
  return mail;
}

/** Like `appointmentMail`, for many appointments at once. */
async function appointmentMails(tx: Database, entries: readonly EntryRow[]) {
  const places = await agreedPlacesOf(tx, entries);
  const addressed = entries.filter(hasEmail);
  const parties = await readParties(tx, addressed);
  const depositOf = await readDeposits(
    tx,
    addressed.flatMap(({ submissionId }) => submissionId ?? []),
  );
  return entries.map((entry, index) => {
    const party = parties.get(entry.id);
    if (!party) return null;
    const { placeLost } = entry;
    const agreed = placeLine(places[index]);
    const where = placeLost
      ? { place: null, placeBefore: agreed, placeLost }
      : { place: agreed, hasAddress: places[index].address !== null };
    return mailOf(entry, party, where, depositOf(entry.submissionId ?? ''));
  });
}

type Party = NonNullable<ReturnType<Awaited<ReturnType<typeof readParties>>['get']>>;

/** Loads the artist, the project and the client's language for each appointment. */
async function readParties(tx: Database, entries: readonly EntryRow[]) {
  const rows = entries.map(({ id, personId, submissionId, clientEmail, studioId, deskStudioId }) => ({
    id,
    personId,
    submissionId,
    clientEmail,
    // Once the artist has left, the studio can't help the client any more.
    deskId: studioId === deskStudioId ? deskStudioId : null,
  }));
  const entry = sql`json_to_recordset(${JSON.stringify(rows)}::json) AS entry("id" uuid, "personId" uuid,
    "submissionId" uuid, "clientEmail" text, "deskId" uuid)`;
  const found = await tx
    .select({
      id: sql<string>`entry."id"`,
      name: users.name,
      email: users.email,
      isPlain: sql<boolean>`${users.emailProvenAt} IS NULL`,
      artist: artists.displayName,
      slug: artists.slug,
      publicEmail: sql<string | null>`CASE WHEN ${artists.published} AND ${artists.showPublicEmail}
        THEN ${artists.publicEmail} END`,
      desk: { id: studios.id, name: studios.name, publicEmail: studios.publicEmail },
      whereToPay: WHERE_TO_PAY,
      token: projects.publicToken,
      senderEmail: projects.contactEmail,
      sentAsGuest: projects.sentAsGuest,
      locale: sql<LocaleCode>`coalesce(${projects.contactLocale}, ${languageAt(sql`entry."clientEmail"`)}, 'it')`,
    })
    .from(entry)
    .innerJoin(users, eq(users.id, sql`entry."personId"`))
    .leftJoin(artists, eq(artists.userId, users.id))
    .leftJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .leftJoin(submissions, eq(submissions.id, sql`entry."submissionId"`))
    .leftJoin(projects, eq(projects.id, submissions.projectId))
    .leftJoin(studios, and(eq(studios.id, sql`entry."deskId"`), isPublicStudio));
  return new Map(found.map(({ id, ...party }) => [id, party]));
}

function mailOf(
  entry: EntryRow,
  party: Party,
  where: Pick<AppointmentData, 'place' | 'hasAddress' | 'placeBefore' | 'placeLost'>,
  ofRequest: RequestDeposit,
) {
  const { name, email, isPlain, artist, slug, publicEmail, desk, token, senderEmail, sentAsGuest } = party;
  const { id, startsAt, endsAt, clientUserId, clientEmail } = entry;
  const to: Recipient = clientUserId
    ? { userId: clientUserId, email: senderEmail ?? undefined, sentAsGuest: sentAsGuest ?? false }
    : { email: clientEmail ?? '', locale: party.locale };
  // The token opens the project, so don't send it to another address that the artist typed.
  const mayOpen = clientUserId !== null || clientEmail === senderEmail;
  const projectPath = token && mayOpen ? `/app/progetti/${token}` : null;
  // The client's account only shows the appointment once this email address is verified. `verifica` asks for that.
  const path = clientUserId ? '/app/appuntamenti' : (projectPath ?? '/app/appuntamenti?verifica=1');
  // The payment details are only in the project, where the artist can still correct them.
  const hidden = { paymentLink: null, note: null };
  const deposit = party.whereToPay && toDeposit(entry, party.whereToPay, ofRequest);
  const due = deposit?.state === 'DUE' ? { ...deposit, ...hidden, askWhere: !saysWhereToPay(deposit) } : null;
  // Clients who have deleted their account may reply to the artist's own email address. Others only to public ones.
  const artistEmail = entry.clientGone ? email : publicEmail;
  const replyTo = projectPath ? undefined : (artistEmail ?? desk?.publicEmail ?? undefined);
  const data = {
    id,
    artist: artist ?? name,
    startsAt,
    endsAt,
    ...where,
    path,
    freeUntil: ofRequest.openCents ? freeCancellationEnd(startsAt, entry.cancellationHours) : null,
    confirmed: entry.status !== 'PENDING',
    due,
    stranger: !mayOpen,
    // True if the artist's email address is unverified, and so may be someone else's.
    isPlain,
    hasThread: projectPath !== null,
    byMail: replyTo !== undefined,
    studio: artistEmail ? null : desk?.name,
  };
  return { to, replyTo, projectPath, threadPath: projectPath && `${projectPath}/${slug}`, data };
}

/**
 * The client's language, if known: from the account with this email address, or else from their last project sent as a
 * guest, request for an open slot, or waiting-list entry. For queries that join `artists`.
 */
export const languageAt = (email: SQL | Column) => sql<LocaleCode | null>`coalesce(
  (SELECT ${users.locale} FROM ${users} WHERE ${users.email} = ${email}),
  (SELECT sent.contact_locale FROM ${projects} sent
    WHERE sent.owner_id IS NULL AND sent.contact_email = ${email} AND sent.sent_at IS NOT NULL
    ORDER BY sent.sent_at DESC LIMIT 1),
  (SELECT ${openSlotClaims.locale}
    FROM ${openSlotClaims} JOIN ${openSlots} ON ${openSlots.id} = ${openSlotClaims.openSlotId}
    WHERE ${openSlots.artistId} = ${artists.id} AND ${openSlotClaims.email} = ${email}
    ORDER BY ${openSlotClaims.createdAt} DESC LIMIT 1),
  (SELECT ${waitlistEntries.locale} FROM ${waitlistEntries}
    WHERE ${waitlistEntries.artistId} = ${artists.id} AND ${waitlistEntries.email} = ${email}))`;

/**
 * Cause of emails about an appointment's current state. A new email replaces those still waiting, which would be
 * outdated.
 */
export const newsCause = (entryId: string) => `appointment ${entryId}`;
export const consentCause = (entryId: string) => `consent ${entryId}`;

/** The emails that say what is new about an appointment. At most one of them is waiting. */
const NEWS = ['booked', 'deposit-due', 'moved'] as const;
type NewsName = (typeof NEWS)[number];
type UnsentNews = Extract<Untold, { readonly template: NewsName }>;
const isNews = (untold: Untold): untold is UnsentNews => NEWS.some((name) => name === untold.template);

/** Emails that can't be sent for this long are given up. */
const LONGEST_WAIT = 30 * DAY;

/**
 * Whether the client can't know about the appointment yet: the artist entered it, and the first email about it is still
 * `unsent`.
 */
async function isUnaware(tx: Database, entry: EntryRow, unsent: UnsentNews | undefined): Promise<boolean> {
  if (!unsent || unsent.template === 'moved') return false;
  return !entry.offeredDateId && !isPast(entry.createdAt, LONGEST_WAIT) && !(await hasLeft(tx, entry.id));
}

/**
 * Whether news about the appointment has been attempted, by email or push. A phone may have shown it while the email
 * was still waiting.
 */
async function hasLeft(tx: Database, entryId: string, where?: SQL): Promise<boolean> {
  const { cause, template, attempts } = outbox;
  const sent = and(eq(cause, newsCause(entryId)), inArray(template, [...NEWS]), gt(attempts, 0), where);
  return (await tx.$count(outbox, sent)) > 0;
}

/**
 * Matches messages created after the last email that was sent. Anything that phones showed before has also reached the
 * client by email.
 */
function isSinceMailed(tx: Database, entryId: string): SQL {
  const { cause, channel, createdAt, sentAt } = outbox;
  const mailed = tx
    .select({ at: max(createdAt) })
    .from(outbox)
    .where(and(eq(cause, newsCause(entryId)), eq(channel, 'MAIL'), isNotNull(sentAt)));
  return sql`${createdAt} > coalesce(${mailed}, '-infinity')`;
}

/** Emails the clients of moved appointments, or the desk that can reach them. */
export async function announceMoves(tx: Database, moves: readonly Change[]): Promise<void> {
  await announce(tx, moves);
  await correctForms(tx, moves);
  await askDeskToNotify(tx, moves);
}

/**
 * Emails the client that an appointment is booked, or that its deposit is due. `isKept` means that the client had asked
 * for another time.
 */
export const announceAppointment = (tx: Database, entry: EntryRow, { isKept = false } = {}): Promise<void> =>
  announce(tx, [{ entry, isBooked: true, isKept }]);

interface News extends Change {
  /** The appointment is new or confirmed, or its date is kept. */
  readonly isBooked?: boolean;
  readonly isKept?: boolean;
}

/** Queries are batched, as hundreds of appointments may move in one transaction. */
async function announce(tx: Database, news: readonly News[]): Promise<void> {
  const entries = news.map(({ entry }) => entry);
  const untold = await cancelQueued(tx, ...entries.map(({ id }) => newsCause(id)));
  const unsent = new Map(untold.filter(isNews).map((mail) => [mail.cause, mail]));
  const letters = await appointmentMails(tx, entries);
  const mails: Mail<NewsName>[] = [];
  for (const [index, each] of news.entries()) {
    const letter = letters[index];
    const mail = letter && (await newsMail(tx, each, letter, unsent.get(newsCause(each.entry.id))));
    if (mail) mails.push(mail);
  }
  await enqueueMails(tx, mails);
  // The clients have just been told the time, so no reminder follows right away.
  const told = mails.map(({ data }) => data.id);
  await tx.update(calendarEntries).set({ toldAt: isoNow() }).where(isAnyOf(calendarEntries.id, told));
}

type AppointmentMail = ReturnType<typeof mailOf>;

/** Returns the email that replaces the `unsent` one, or null if there is nothing that the client needs to know. */
async function newsMail(
  tx: Database,
  { entry, silent, isBooked, isKept, ...before }: News,
  letter: AppointmentMail,
  unsent: UnsentNews | undefined,
): Promise<Mail<NewsName> | null> {
  if (silent && !unsent) return null;
  const { to, replyTo, projectPath } = letter;
  const mail = { to, replyTo, cause: newsCause(entry.id) };
  // The unsent email also says what the client knew before it.
  const known = (await isUnaware(tx, entry, unsent)) ? {} : { ...before, ...unsent?.data };
  const changes = changesSince(known, letter.data);
  const isAsKnown = Object.values(changes).every((value) => value === undefined);
  const data = { ...letter.data, ...changes, isKept: isKept && isAsKnown };
  if (!isBooked && (!unsent || unsent.template === 'moved')) {
    if (isAsKnown && !(unsent && (await hasLeft(tx, entry.id, isSinceMailed(tx, entry.id))))) return null;
    return { ...mail, template: 'moved', data };
  }
  if (data.due) {
    const deposit = { ...data, ...data.due, path: payAt(letter) };
    return { ...mail, template: 'deposit-due', data: deposit };
  }
  // Only the client may know whom else they have asked, so leave this out if the artist typed the email address.
  const asked = data.confirmed && projectPath ? await stillAsked(tx, entry) : [];
  const isPlain = data.isPlain || asked.some((artist) => artist.isPlain);
  const booked = { ...data, others: asked.map(({ name }) => name), isPlain };
  return { ...mail, template: 'booked', data: booked };
}

/** Returns the time and place that the client knows, as far as they are no longer right. */
function changesSince({ startBefore, endBefore, placeBefore }: Known, appointment: AppointmentData): Known {
  const { startsAt, endsAt, place, placeLost, placeBefore: agreedPlace } = appointment;
  const isMoved = (startBefore ?? startsAt) !== startsAt;
  const time = isMoved || (endBefore ?? endsAt) !== endsAt ? { startBefore, endBefore } : {};
  // If the appointment has lost its place, the email names the place that the client knows for this time.
  if (placeLost) return { ...time, placeBefore: isMoved ? agreedPlace : (placeBefore ?? agreedPlace) };
  return { ...time, placeBefore: isSameName(placeBefore, place) ? undefined : placeBefore };
}

/** Sends unsent consent forms again with the new details, as no other email has the link to them. */
async function correctForms(tx: Database, moves: readonly Change[]): Promise<void> {
  const causes = moves.map(({ entry }) => consentCause(entry.id));
  for (const { template, cause, data } of await cancelQueued(tx, ...causes)) {
    const mail = await appointmentMail(tx, moves[causes.indexOf(cause)].entry);
    if (!mail || template !== 'consent') continue;
    await enqueueMail(tx, { template, to: mail.to, cause, data: { ...mail.data, path: data.path } });
  }
}

/** The project page has the payment details. If there are none, the client has to ask the artist. */
const payAt = ({ projectPath, threadPath, data }: AppointmentMail) =>
  (data.due?.askWhere ? threadPath : projectPath) ?? data.path;

/** Reminds the client to pay the deposit. `dedupeKey` allows only one such reminder. */
export async function remindOfDeposit(tx: Database, entry: EntryRow, dedupeKey: string): Promise<void> {
  const mail = await appointmentMail(tx, entry);
  if (!mail?.data.due) return;
  const { to, replyTo } = mail;
  const data = { ...mail.data, ...mail.data.due, path: payAt(mail) };
  const cause = newsCause(entry.id);
  await enqueueMail(tx, { template: 'deposit-reminder', to, replyTo, cause, dedupeKey, data });
}

/** Returns the other artists who have an open request for the same project. */
function stillAsked(tx: Database, { submissionId }: EntryRow) {
  const project = sql`(SELECT booked.project_id FROM ${submissions} AS booked WHERE booked.id = ${submissionId})`;
  return tx
    .select({ name: artists.displayName, isPlain: sql<boolean>`${users.emailProvenAt} IS NULL` })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .innerJoin(users, eq(users.id, artists.userId))
    .where(and(eq(submissions.projectId, project), isOpenRequest, isOpenAccount))
    .orderBy(artists.displayName);
}

type Cancellation = Pick<
  TemplateData<'cancelled'>,
  'reason' | 'returnedTo' | 'isPaid' | 'mayBeLost' | 'depositCents'
>;

/** `replyTo` is the artist's own email address, for clients who can't reach the artist in any other way. */
export async function announceCancellation(
  tx: Database,
  entry: EntryRow,
  why: Cancellation,
  replyTo?: string,
): Promise<void> {
  const cause = newsCause(entry.id);
  const unsent = (await cancelQueued(tx, cause, consentCause(entry.id))).find(isNews);
  // The cancellation of a past appointment is only news if the request returns to the studio.
  if (isOver(entry) && !why.returnedTo) return;
  if (await isUnaware(tx, entry, unsent)) return;
  const mail = await appointmentMail(tx, entry);
  if (!mail) return;
  const { id, artist, place, stranger, isPlain } = mail.data;
  const { startBefore: startsAt = entry.startsAt, endBefore: endsAt = entry.endsAt } = unsent?.data ?? {};
  // The appointment is gone from the agenda, so link to the project, which shows the remaining dates.
  const path = mail.projectPath ?? '/app/cerca';
  const isArtistGone = why.reason === 'ACCOUNT_DELETED';
  const data = {
    ...why,
    artist,
    startsAt,
    path,
    stranger,
    isPlain,
    threadPath: why.depositCents && !isArtistGone ? mail.threadPath : null,
    byMail: replyTo !== undefined,
    entry: { id, endsAt, place },
  };
  await enqueueMail(tx, {
    template: 'cancelled',
    to: mail.to,
    cause,
    data,
    // Artists who delete their account only get replies about a deposit.
    replyTo: replyTo ?? (isArtistGone ? undefined : mail.replyTo),
  });
}

/**
 * Counts the artist's other open requests that would fit into the appointment's time, and whose clients would come.
 * Returns 0 if the time can't be offered, e.g. on a day off. Too slow to run while the calendar is locked.
 */
export async function countFitting(tx: Database, entry: EntryRow): Promise<number> {
  const { id, personId, startsAt, endsAt, submissionId } = entry;
  if (isPast(startsAt)) return 0;
  if ((await clashes(tx, { personId, startsAt, endsAt, ignoreEntryId: id })).length) return 0;
  const estimatedHours = sql<number | null>`(
    SELECT ${proposals.estimatedHours} FROM ${proposals} WHERE ${proposals.submissionId} = ${submissions.id}
    ORDER BY ${proposals.sentAt} DESC LIMIT 1)`;
  const open = await tx
    .select({
      sizeCm: projects.sizeCm,
      originCitySlug: projects.originCitySlug,
      radiusKm: projects.radiusKm,
      estimatedHours,
    })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .where(
      and(
        eq(artists.userId, personId),
        wantsDate,
        submissionId ? ne(submissions.id, submissionId) : undefined,
      ),
    );
  const minutes = minutesBetween(startsAt, endsAt);
  const longest = longestDay(await readWeek(tx, personId));
  const [city] = await citiesOf(tx, [{ personId, startsAt }]);
  return open.filter((request) => neededMinutes(request, longest) <= minutes && wouldGoTo(request, city))
    .length;
}
