/** The artist's overview of the day: three counters, and what needs a reply or a decision now. */
import { and, asc, desc, eq, isNotNull, isNull, lte, or, sql, type SQL } from 'drizzle-orm';
import type { ArtistAttentionCard, ArtistToday } from '../../../contract/requests.ts';
import type { Pagination } from '../../../contract/shared.ts';
import { toDateKey } from '../../../src/app/domain/dates/day-keys.ts';
import { daysBetweenInstants } from '../../../src/app/domain/dates/days-ago.ts';
import { booksStatus } from '../../artists/books.ts';
import type { ArtistRef } from '../../auth/person.ts';
import { DAY, isPast, isoNow } from '../../base/clock.ts';
import { isCalendarFull } from '../../calendar/availability.ts';
import { bookedClient } from '../../calendar/client-name.ts';
import { daysOf } from '../../calendar/days.ts';
import type { EntryRow } from '../../calendar/entries.ts';
import { claimedSlots } from '../../calendar/open-slots.ts';
import { readWeek } from '../../calendar/working-week.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { artists, artistSettings, flashDesigns } from '../../database/schema/artists.ts';
import { submissions } from '../../database/schema/projects.ts';
import { dateLostAt, deadlineOf, isDepositDue } from '../../submissions/deposits.ts';
import { choosableDates } from '../../submissions/offered-dates.ts';
import { isBookedElsewhere } from '../../submissions/stages.ts';
import { isLate, WAITS_SINCE } from '../../submissions/waiting-clients.ts';
import { missedSessions } from '../artist-calendar/absences.ts';
import { comingSessions, countAppointments, emptyGuestDays } from '../artist-calendar/agenda.ts';
import { unreadConversations } from './conversations.ts';
import { byFit } from './order.ts';
import { readRequests, type RatedRequest } from './records.ts';
import { readTabs, type IdsByTab } from './tabs.ts';

type Card = ArtistAttentionCard;
type Settings = typeof artistSettings.$inferSelect;

/** How many days ahead to mention empty days of guest spots. */
const GUEST_DAYS = 14;

export async function readToday(
  db: Database,
  artist: ArtistRef,
  { skip = 0, take = Infinity }: Pagination = {},
): Promise<ArtistToday> {
  const { id, userId, timezone } = artist;
  const now = Date.now();
  const [today] = daysOf(timezone, { start: now, end: now + 1 });
  const ahead = { start: today.start, end: today.start + GUEST_DAYS * DAY };
  const [settings] = await db.select().from(artistSettings).where(eq(artistSettings.artistId, id));
  const tabs = await readTabs(db, id);
  const coming = await comingSessions(db, userId);
  const dates = datesToConfirm(artist, coming);
  const [requests, missed, claims, books, guestDays, holds, appointmentsToday, week, conversations] =
    await Promise.all([
      waitingRequests(db, id, tabs),
      missedSessions(db, artist, coming),
      claimCards(db, artist),
      booksCards(db, artist, settings),
      emptyGuestDays(db, artist, ahead),
      expiredHolds(db, id),
      countAppointments(db, userId, today),
      readWeek(db, userId),
      unreadConversations(db, id, tabs),
    ]);
  const cards = [
    ...missed.map((session) => sessionCard(artist, session, 'CLIENT_WHILE_AWAY', 'red')),
    ...movesAsked(artist, coming),
    ...requests.late,
    ...requests.started,
    ...dates.urgent,
    ...claims,
    ...requests.fresh,
    ...requests.patient,
    ...books,
    ...guestDays.map(guestDayCard),
    ...holds,
    ...dates.patient,
  ];
  return {
    date: today.key,
    counters: {
      newRequests: tabs.nuove.length,
      inProgress: tabs['in-corso'].length,
      appointmentsToday,
    },
    conversations,
    keepsNoHours: !week.length,
    attention: await filled(db, artist, cards.slice(skip, skip + take)),
  };
}

/** Loads the requests given by their ids, and replaces them with cards. */
async function filled(
  db: Database,
  { id, timezone }: ArtistRef,
  cards: readonly (Card | string)[],
): Promise<Card[]> {
  const ids = cards.filter((card) => typeof card === 'string');
  const requests = await readRequests(db, id, isAnyOf(submissions.id, ids));
  const cardOf = new Map(requests.map((request) => [request.record.id, requestCard(request, timezone)]));
  return cards.flatMap((card) => (typeof card === 'string' ? (cardOf.get(card) ?? []) : card));
}

const card = (
  id: string,
  kind: Card['kind'],
  tone: Card['tone'],
  primary: Card['primary'],
  data: Card['data'] = {},
): Card => ({ id: `${kind}:${id}`, kind, tone, accent: false, primary, alt: null, data });

/** Matches requests that have a proposal, but no date left to choose. */
async function lacksDates(db: Database, ids: readonly string[]): Promise<SQL | undefined> {
  const dates = await choosableDates(db, ids);
  const choosable = new Set(dates.map(({ submissionId }) => submissionId));
  const others = ids.filter((id) => !choosable.has(id));
  return and(isAnyOf(submissions.id, others), eq(submissions.state, 'QUOTED'));
}

/**
 * Returns the ids of requests that need the artist's attention:
 * - `late`: the client has waited longer than the artist promised. Longest waiting first.
 * - `started` and `fresh`: requests with a proposal, and new ones. The best matches among new ones come first.
 * - `patient`: the client has a date with another artist.
 */
async function waitingRequests(
  db: Database,
  artistId: string,
  tabs: IdsByTab,
): Promise<Record<'late' | 'started' | 'fresh' | 'patient', string[]>> {
  const { id, state, receivedAt, changeRequestedAt } = submissions;
  const asksAnew = and(isAnyOf(id, tabs['in-corso']), isNotNull(changeRequestedAt));
  const requests = await db
    .select({ id, state, since: WAITS_SINCE, isLate, isPatient: sql<boolean>`${isBookedElsewhere}` })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(or(isAnyOf(id, tabs.nuove), asksAnew, await lacksDates(db, tabs['in-corso'])))
    .orderBy(isNotNull(changeRequestedAt), desc(receivedAt), id);
  const idsOf = (some: typeof requests) => some.map((request) => request.id);
  const late = requests.filter((request) => request.isLate);
  const inTime = requests.filter((request) => !request.isLate);
  const started = idsOf(inTime.filter((request) => request.state !== 'NEW'));
  const fresh = await byFit(db, artistId, idsOf(inTime.filter((request) => request.state === 'NEW')));
  const patient = new Set(idsOf(inTime.filter((request) => request.isPatient)));
  return {
    late: idsOf(late.sort((one, other) => (one.since < other.since ? -1 : 1))),
    started: started.filter((id) => !patient.has(id)),
    fresh: fresh.filter((id) => !patient.has(id)),
    patient: [...started, ...fresh].filter((id) => patient.has(id)),
  };
}

function requestCard({ details, record, fit }: RatedRequest, zone: string): Card {
  const { id: submissionId, state, zones, styles, client, needs } = record;
  const [style, sizeCm] = [styles[0]?.name, record.sizeCm ?? undefined];
  const cardOf = (kind: Card['kind'], tone: Card['tone'], more: Card['data'] = {}): Card => {
    const data = { ...more, submissionId, state, zones, style, sizeCm, client };
    return { ...card(submissionId, kind, tone, 'OPEN_REQUEST', data), alt: 'DECLINE_REQUEST' };
  };
  if (details.isLate) {
    const daysWaiting = daysBetweenInstants(details.waitsSince, Date.now(), zone);
    return { ...cardOf('REQUEST_STALE', 'amber', { daysWaiting }), accent: true };
  }
  if (needs) return cardOf(needs === 'DATES' ? 'DATES_NEEDED' : 'CHANGE_ASKED', 'amber');
  return cardOf('REQUEST_NEW', 'lime', { fit: fit.fit, lookingFor: fit.strongSignal !== null });
}

/**
 * Appointments that clients have asked to move, until the artist moves them or writes to the client. Without
 * a conversation, the artist can instead note that the date stays.
 */
function movesAsked(artist: ArtistRef, coming: readonly EntryRow[]): Card[] {
  const asked = coming.filter((session) => session.rescheduleRequestedAt);
  return asked.map((session) => {
    const hasThread = session.submissionId && !session.clientGone;
    const data = { text: session.rescheduleText ?? undefined };
    const card = sessionCard(artist, session, 'MOVE_ASKED', 'amber', data);
    return { ...card, alt: hasThread ? null : 'KEEP_DATE' };
  });
}

/**
 * Dates that the artist still has to confirm, most of them once the deposit has arrived. Only those that
 * start within a day, or whose deposit is due by then (`urgent`), come before new requests. The others may
 * only just have been chosen.
 */
function datesToConfirm(
  artist: ArtistRef,
  coming: readonly EntryRow[],
): Record<'urgent' | 'patient', Card[]> {
  const endOf = (date: EntryRow) => deadlineOf(date) ?? date.startsAt;
  const cardOf = (date: EntryRow) =>
    sessionCard(artist, date, isDepositDue(date) ? 'DEPOSIT_DUE' : 'UNCONFIRMED', 'amber', {
      lostAt: dateLostAt(date),
    });
  const isUrgent = (date: EntryRow) => isPast(endOf(date), -DAY);
  const dates = coming
    // Appointments that have to be moved have their own card.
    .filter(({ status, placeLost }) => status === 'PENDING' && !placeLost)
    .sort((one, other) => Date.parse(endOf(one)) - Date.parse(endOf(other)));
  return {
    urgent: dates.filter(isUrgent).map(cardOf),
    patient: dates.filter((date) => !isUrgent(date)).map(cardOf),
  };
}

function sessionCard(
  { timezone }: ArtistRef,
  { id, startsAt, ...entry }: Pick<EntryRow, 'id' | 'startsAt' | 'clientName' | 'submissionId'>,
  kind: Card['kind'],
  tone: Card['tone'],
  more: Card['data'] = {},
): Card {
  const date = toDateKey(timezone, startsAt);
  const data = { ...more, appointmentId: id, date, client: bookedClient(entry) };
  return card(id, kind, tone, 'OPEN_CALENDAR', data);
}

/** Freed sessions that clients have asked for, and then walk-in days. */
async function claimCards(db: Database, { id, timezone }: ArtistRef): Promise<Card[]> {
  const slots = (await claimedSlots(db, eq(artists.id, id))).map(({ id, kind, startsAt, claims }) => {
    const data = { date: toDateKey(timezone, startsAt), claimCount: claims };
    return kind === 'SLOT'
      ? card(id, 'OPEN_SLOT_CLAIMS', 'lime', 'VIEW_SLOT_CLAIMS', { ...data, openSlotId: id })
      : card(id, 'WALKIN_REQUEST', 'lime', 'OPEN_CALENDAR', data);
  });
  const ofKind = (wanted: Card['kind']) => slots.filter(({ kind }) => kind === wanted);
  return [...ofKind('OPEN_SLOT_CLAIMS'), ...ofKind('WALKIN_REQUEST')];
}

async function booksCards(db: Database, { id, userId }: ArtistRef, settings: Settings): Promise<Card[]> {
  if (booksStatus(settings) === 'OPEN') {
    const isFull = await isCalendarFull(db, userId, settings.autoCloseHorizonDays);
    return isFull ? [card(id, 'BOOKS_FULL', 'grey', 'OPEN_CALENDAR')] : [];
  }
  const { booksClosedBy, nextOpeningAt } = settings;
  // Don't remind the artist before the planned opening. After that, a reminder is needed, because the books
  // have to be opened by hand.
  if (nextOpeningAt && !isPast(nextOpeningAt)) return [];
  if (booksClosedBy === 'LIMIT' || booksClosedBy === 'FULL') {
    const data = { calendarFull: booksClosedBy === 'FULL' };
    return [card(id, 'BOOKS_AUTOCLOSED', 'grey', 'OPEN_BOOKS', data)];
  }
  const since = (settings.booksOpen && settings.booksUntil) || settings.booksClosedAt || isoNow();
  const closedDays = Math.floor((Date.now() - Date.parse(since)) / DAY);
  return [card(id, 'BOOKS_CLOSED', 'grey', 'OPEN_BOOKS', { closedDays })];
}

function guestDayCard({ date, city }: { date: string; city: string }): Card {
  const data = { date, emptyChairs: 1, city };
  return card(date, 'GUEST_SPOT_EMPTY', 'grey', 'PUBLISH_GUEST_HOURS', data);
}

/** Designs that the artist reserved by hand, and whose reservation has expired. */
async function expiredHolds(db: Database, artistId: string): Promise<Card[]> {
  const designs = await db
    .select({ flashId: flashDesigns.id, flashTitle: flashDesigns.title })
    .from(flashDesigns)
    .where(
      and(
        eq(flashDesigns.artistId, artistId),
        eq(flashDesigns.status, 'RESERVED'),
        isNull(flashDesigns.heldBy),
        lte(flashDesigns.reservedUntil, sql`now()`),
      ),
    )
    .orderBy(asc(flashDesigns.reservedUntil));
  return designs.map((design) => card(design.flashId, 'FLASH_HOLD_EXPIRED', 'grey', 'RESHELF_FLASH', design));
}
