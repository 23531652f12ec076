import { and, eq, gt, inArray, isNotNull, max, ne, sql, type Column, type SQL } from 'drizzle-orm';
import type { Instant } from '../../contract/shared.ts';
import type { LocaleCode } from '../../src/app/domain/locales.ts';
import { DAY, endOf, fromNow, isPast, minutesBetween } from '../base/clock.ts';
import { clashes } from '../calendar/availability.ts';
import { isOver, type EntryRow } from '../calendar/entries.ts';
import { longestDay, neededMinutes } from '../calendar/needed-time.ts';
import { readWeek } from '../calendar/working-week.ts';
import type { Database } from '../database/connect.ts';
import { outbox, users } from '../database/schema/accounts.ts';
import { artists, artistSettings, waitlistEntries } from '../database/schema/artists.ts';
import { calendarEntries, openSlotClaims, openSlots } from '../database/schema/calendar.ts';
import { projects, proposals, submissions } from '../database/schema/projects.ts';
import {
  dropWaiting,
  enqueueMail,
  enqueueMails,
  type Mail,
  type Recipient,
  type Untold,
} from '../outbox/enqueue.ts';
import type { TemplateData } from '../outbox/templates.ts';
import { citiesOf, placeLine, workplacesOf } from '../workplaces/workplace.ts';
import { isDue, mayBePaid, readDeposits } from './deposits.ts';
import { wouldGoTo } from './reach.ts';
import { isOpenRequest } from './stages.ts';
import { deadlineOf, WHERE_TO_PAY } from './terms.ts';

/** Whom to write to about an appointment, and what every such mail says. Null when nobody left an address. */
export async function appointmentMail(tx: Database, entry: EntryRow) {
  const [mail] = await appointmentMails(tx, [{ entry }]);
  return mail;
}

/** The same of many at once. Whoever knows where they take place needn't let it be read again. */
async function appointmentMails(tx: Database, moves: readonly Pick<Move, 'entry' | 'place'>[]) {
  const unknown = moves.filter(({ place }) => place === undefined).map(({ entry }) => entry);
  const places = new Map((await workplacesOf(tx, unknown)).map((place, index) => [unknown[index], place]));
  const addressed = moves.map(({ entry }) => entry).filter(hasAddress);
  const parties = await readParties(tx, addressed);
  const depositOf = await readDeposits(
    tx,
    addressed.filter(isDue).flatMap(({ submissionId }) => submissionId ?? []),
  );
  return moves.map(({ entry, place = placeLine(places.get(entry)) }) => {
    const party = parties.get(entry.id);
    const deposit = depositOf(entry.submissionId ?? '');
    return party ? mailOf(entry, party, { place, mayBePaid: mayBePaid(party.paymentLink, deposit) }) : null;
  });
}

const hasAddress = ({ clientUserId, clientEmail }: EntryRow) => clientUserId !== null || Boolean(clientEmail);

type Party = NonNullable<ReturnType<Awaited<ReturnType<typeof readParties>>['get']>>;

/** Who meets at these appointments, and which project they belong to. */
async function readParties(tx: Database, entries: readonly EntryRow[]) {
  const rows = entries.map(({ id, personId, submissionId, clientEmail }) => {
    return { id, personId, submissionId, clientEmail };
  });
  const entry = sql`json_to_recordset(${JSON.stringify(rows)}::json) AS entry("id" uuid, "personId" uuid,
    "submissionId" uuid, "clientEmail" text)`;
  const found = await tx
    .select({
      id: sql<string>`entry."id"`,
      name: users.name,
      email: users.email,
      isPlain: sql<boolean>`${users.emailProvenAt} IS NULL`,
      artist: artists.displayName,
      slug: artists.slug,
      methods: artistSettings.paymentMethods,
      paymentLink: WHERE_TO_PAY.paymentLink,
      token: projects.publicToken,
      senderEmail: projects.contactEmail,
      locale: sql<LocaleCode>`coalesce(${projects.contactLocale}, ${languageAt(sql`entry."clientEmail"`)}, 'it')`,
    })
    .from(entry)
    .innerJoin(users, eq(users.id, sql`entry."personId"`))
    .leftJoin(artists, eq(artists.userId, users.id))
    .leftJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .leftJoin(submissions, eq(submissions.id, sql`entry."submissionId"`))
    .leftJoin(projects, eq(projects.id, submissions.projectId));
  return new Map(found.map(({ id, ...party }) => [id, party]));
}

function mailOf(
  entry: EntryRow,
  { name, email, isPlain, artist, slug, methods, token, senderEmail, locale }: Party,
  { place, mayBePaid }: { place: string | null; mayBePaid: boolean },
) {
  const { id, startsAt, endsAt, clientUserId, clientEmail } = entry;
  const to: Recipient = clientUserId
    ? { userId: clientUserId, email: senderEmail ?? undefined }
    : { email: clientEmail ?? '', locale };
  // The token opens the project: an address that the artist typed doesn't get it.
  const mayOpen = clientUserId !== null || clientEmail === senderEmail;
  const projectPath = token && mayOpen ? `/app/progetti/${token}` : null;
  // An account with a typed address, old or new, shows the appointment once the address has shown to be its owner's:
  // `verifica` makes the page see to that.
  const path = clientUserId ? '/app/appuntamenti' : (projectPath ?? '/app/appuntamenti?verifica=1');
  const { dueAt, released } = deadlineOf(entry);
  // Where nothing is lost by it, the deadline may have passed.
  const deadline = { dueAt: dueAt && !isPast(dueAt) ? dueAt : null, released };
  // How to pay, but not to whom: that is left to the project, since a mail can't be put right.
  const due = isDue(entry)
    ? { amountCents: entry.depositCents, ...deadline, methods: methods ?? [], mayBePaid }
    : null;
  // Whoever has deleted the account finds no other way to the artist.
  const replyTo = entry.clientGone && !projectPath ? email : undefined;
  const data = {
    id,
    artist: artist ?? name,
    startsAt,
    endsAt,
    place,
    path,
    confirmed: entry.status !== 'PENDING',
    due,
    stranger: !mayOpen,
    // Anybody can sign up as an artist with an address that isn't theirs.
    isPlain,
    hasThread: projectPath !== null,
    byMail: replyTo !== undefined,
  };
  return { to, replyTo, projectPath, threadPath: projectPath && `${projectPath}/${slug}`, data };
}

/**
 * The language of an appointment without a project, if it is known: that of the account with this address, else the one
 * in which somebody last sent a request, asked the artist for a place, or joined the waiting list.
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

/** Their clients know the time now, and needn't be reminded of it at once. */
async function noteTold(tx: Database, ...ids: string[]): Promise<void> {
  await tx.update(calendarEntries).set({ toldAt: fromNow() }).where(inArray(calendarEntries.id, ids));
}

/** What is mailed of an appointment as it stands. Whatever is newer takes back what still waits: it would be wrong. */
export const newsCause = (entryId: string) => `appointment ${entryId}`;
export const consentCause = (entryId: string) => `consent ${entryId}`;

/** Whatever tells the client of a date for the first time, or that it holds. */
const FIRST_NEWS = ['booked', 'deposit-due'] as const;
const isFirstNews = ({ template }: Untold) => FIRST_NEWS.some((name) => name === template);

/** The date that the client still takes for the right one: the news of another never left. */
const toldStart = (untold: readonly Untold[]): Instant | undefined =>
  untold.flatMap(({ data }) => ('startBefore' in data && data.startBefore) || []).at(0);

/** Mails that couldn't leave for as long are given up. */
const LONGEST_WAIT = 30 * DAY;

/** Whether the client may know of the appointment: it is their choice, or word of it has left or is leaving. */
async function mayKnow(tx: Database, { id, offeredDateId, createdAt }: EntryRow): Promise<boolean> {
  return Boolean(offeredDateId) || isPast(createdAt, LONGEST_WAIT) || hasLeft(tx, id, FIRST_NEWS);
}

/** Whether such news was on its way, also to a phone alone: that may have shown it while the mail still waited. */
async function hasLeft(
  tx: Database,
  entryId: string,
  news: readonly Untold['template'][],
  which?: SQL,
): Promise<boolean> {
  const { cause, template, attempts } = outbox;
  const sent = and(eq(cause, newsCause(entryId)), inArray(template, [...news]), gt(attempts, 0), which);
  return (await tx.$count(outbox, sent)) > 0;
}

/** Written since the last mail that has left: until then a phone has shown nothing else. */
function isSinceMailed(tx: Database, entryId: string): SQL {
  const { cause, channel, createdAt, sentAt } = outbox;
  const mailed = tx
    .select({ at: max(createdAt) })
    .from(outbox)
    .where(and(eq(cause, newsCause(entryId)), eq(channel, 'MAIL'), isNotNull(sentAt)));
  return sql`${createdAt} > coalesce(${mailed}, '-infinity')`;
}

interface Move {
  readonly entry: EntryRow;
  /** When the client was to come. */
  readonly startBefore?: Instant;
  readonly endBefore?: Instant;
  /** Where the client was to go, when the place has changed. */
  readonly placeBefore?: string | null;
  /** Where the client is to go now, if that is known. */
  readonly place?: string | null;
  /** The client knows. Only what was still to be told is put right. */
  readonly silent?: boolean;
}

/** Hundreds may move at once, while everybody else waits: whatever can be asked of all together is. */
export async function announceMoves(tx: Database, moves: readonly Move[]): Promise<void> {
  const causes = moves.flatMap(({ entry: { id } }) => [newsCause(id), consentCause(id)]);
  const untold = Map.groupBy(await dropWaiting(tx, ...causes), ({ cause }) => cause);
  const mails: Mail<'moved'>[] = [];
  const told: string[] = [];
  const letters = await appointmentMails(tx, moves);
  for (const [index, move] of moves.entries()) {
    const { id } = move.entry;
    const mail = letters[index];
    if (!mail) continue;
    await correctForm(tx, id, mail, untold.get(consentCause(id)));
    const news = await newsOfMove(tx, move, mail, untold.get(newsCause(id)));
    if (!news) continue;
    mails.push(news);
    told.push(id);
  }
  await enqueueMails(tx, mails);
  if (told.length) await noteTold(tx, ...told);
}

type AppointmentMail = ReturnType<typeof mailOf>;

/** Null when the client needn't hear of the move, or is told of the appointment itself. */
async function newsOfMove(
  tx: Database,
  { entry, startBefore, endBefore, placeBefore, silent }: Move,
  { to, replyTo, data: appointment }: AppointmentMail,
  untold: readonly Untold[] = [],
): Promise<Mail<'moved'> | null> {
  const known = toldStart(untold) ?? startBefore;
  if (untold.some(isFirstNews)) {
    // Who hasn't heard of the appointment yet doesn't hear that it was moved.
    await announceAppointment(tx, entry, (await mayKnow(tx, entry)) ? known : undefined);
    return null;
  }
  const earlier = untold.find((each) => each.template === 'moved');
  if (silent && !earlier) return null;
  // The client still knows it from before the earlier move, and perhaps is right again.
  const formerPlace = earlier?.data.placeBefore === undefined ? placeBefore : earlier.data.placeBefore;
  const wrongPlace = formerPlace === appointment.place ? undefined : formerPlace;
  const knownEnd = earlier?.data.endBefore ?? endBefore;
  const isTimeRight = (!known || known === entry.startsAt) && (!knownEnd || knownEnd === entry.endsAt);
  const mayBeShown = () => hasLeft(tx, entry.id, ['moved'], isSinceMailed(tx, entry.id));
  if (isTimeRight && wrongPlace === undefined && !(earlier && (await mayBeShown()))) return null;
  const data = { ...appointment, startBefore: known, endBefore: knownEnd, placeBefore: wrongPlace };
  return { template: 'moved', to, replyTo, cause: newsCause(entry.id), data };
}

/** The link to a consent form stands in no other mail. */
async function correctForm(
  tx: Database,
  entryId: string,
  { to, data }: AppointmentMail,
  untold: readonly Untold[] = [],
): Promise<void> {
  const form = untold.find((each) => each.template === 'consent');
  if (!form) return;
  const { path } = form.data;
  await enqueueMail(tx, { template: 'consent', to, cause: consentCause(entryId), data: { ...data, path } });
}

/** Tells the client of a new date: that it stands, or what it still lacks. `known` is the one that they had in mind. */
export async function announceAppointment(tx: Database, entry: EntryRow, known?: Instant): Promise<void> {
  const cause = newsCause(entry.id);
  const untold = await dropWaiting(tx, cause);
  const mail = await appointmentMail(tx, entry);
  if (!mail) return;
  const { to, replyTo } = mail;
  const { due } = mail.data;
  const startBefore = known ?? toldStart(untold);
  if (due) {
    // The project leads to where it is paid.
    const path = mail.projectPath ?? mail.data.path;
    const data = { ...mail.data, ...due, startBefore, path };
    await enqueueMail(tx, { template: 'deposit-due', to, replyTo, cause, data });
  } else {
    const data = { ...mail.data, startBefore };
    await enqueueMail(tx, { template: 'booked', to, replyTo, cause, data });
  }
  await noteTold(tx, entry.id);
}

type Cancellation = Pick<TemplateData<'cancelled'>, 'reason' | 'isPaid' | 'depositCents'>;

export async function announceCancellation(
  tx: Database,
  entry: EntryRow,
  why: Cancellation,
  replyTo?: string,
): Promise<void> {
  const cause = newsCause(entry.id);
  const untold = await dropWaiting(tx, cause, consentCause(entry.id));
  // Whoever has never heard of it needn't read that it was called off, nor whoever didn't come.
  if (isOver(entry) || (untold.some(isFirstNews) && !(await mayKnow(tx, entry)))) return;
  const mail = await appointmentMail(tx, entry);
  if (!mail) return;
  const { id, artist, place, stranger, isPlain } = mail.data;
  const startsAt = toldStart(untold) ?? entry.startsAt;
  const endsAt = endOf(startsAt, minutesBetween(entry.startsAt, entry.endsAt));
  // The agenda no longer shows it. In the project stand the other dates.
  const path = mail.projectPath ?? '/app/cerca';
  const hasMoney = why.depositCents && why.reason !== 'ACCOUNT_DELETED';
  const data = {
    ...why,
    artist,
    startsAt,
    path,
    stranger,
    isPlain,
    threadPath: hasMoney ? mail.threadPath : null,
    byMail: replyTo !== undefined,
    entry: { id, endsAt, place },
  };
  await enqueueMail(tx, { template: 'cancelled', to: mail.to, cause, data, replyTo });
}

/** Tells the artist of a date that was lost, and in the same mail whether its time would do for open requests. */
export async function tellOfFreedTime(
  tx: Database,
  entry: EntryRow,
  reason: 'ARTIST' | 'DEPOSIT_EXPIRED',
  count: number,
): Promise<void> {
  const { personId: userId, startsAt, clientName } = entry;
  const to = { userId };
  if (reason === 'DEPOSIT_EXPIRED') {
    const data = { client: clientName ?? '', startsAt, count };
    await enqueueMail(tx, { template: 'deposit-expired', to, data });
  } else if (count) {
    await enqueueMail(tx, { template: 'slot-match', to, data: { startsAt, count } });
  }
}

/**
 * The artist's other open requests that need no more time than the appointment did, and whose clients would come. On days
 * off, or where something else stands, its time can't be offered.
 */
export async function countFitting(tx: Database, entry: EntryRow): Promise<number> {
  const { id, personId, startsAt, endsAt, submissionId } = entry;
  if (isPast(startsAt)) return 0;
  if ((await clashes(tx, { personId, startsAt, endsAt, ignoreEntryId: id })).length) return 0;
  const newest = sql`(
    SELECT json_build_object('estimatedHours', ${proposals.estimatedHours}, 'sessions', ${proposals.sessions})
    FROM ${proposals} WHERE ${proposals.submissionId} = ${submissions.id}
    ORDER BY ${proposals.sentAt} DESC LIMIT 1)`;
  const open = await tx
    .select({
      sizeCm: projects.sizeCm,
      originCitySlug: projects.originCitySlug,
      radiusKm: projects.radiusKm,
      planned: sql<{ estimatedHours: number | null; sessions: number | null } | null>`${newest}`,
    })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .where(
      and(
        eq(artists.userId, personId),
        isOpenRequest,
        submissionId ? ne(submissions.id, submissionId) : undefined,
      ),
    );
  const minutes = minutesBetween(startsAt, endsAt);
  const longest = longestDay(await readWeek(tx, personId));
  const [city] = await citiesOf(tx, { personId }, [startsAt]);
  return open.filter(
    ({ planned, ...project }) =>
      neededMinutes({ ...planned, ...project }, longest) <= minutes && wouldGoTo(project, city),
  ).length;
}
