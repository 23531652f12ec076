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
import { beginsWithin, isLiveBooking, type EntryRow } from '../../calendar/entries.ts';
import { claimedSlots } from '../../calendar/open-slots.ts';
import { readWeek } from '../../calendar/working-week.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { artists, artistSettings, flashDesigns } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { submissions } from '../../database/schema/projects.ts';
import { isDue, lossOf } from '../../submissions/deposits.ts';
import { requestIds } from '../../submissions/locked-submission.ts';
import { choosableDates } from '../../submissions/offered-dates.ts';
import { isBookedElsewhere } from '../../submissions/stages.ts';
import { isLate, WAITS_SINCE } from '../../submissions/waiting-clients.ts';
import { missedSessions } from '../artist-calendar/absences.ts';
import { countAppointments, emptyGuestDays } from '../artist-calendar/agenda.ts';
import { unreadConversations } from './conversations.ts';
import { byFit } from './order.ts';
import { readRequests, type RatedRequest } from './records.ts';
import { readTabs, type Tabs } from './tabs.ts';

type Card = ArtistAttentionCard;
type Settings = typeof artistSettings.$inferSelect;

/** How many days ahead to mention empty days of guest spots. */
const GUEST_DAYS = 14;

/** A card about a request. The request is only loaded, and `fill` called, when the card is shown. */
interface RequestCard {
  readonly submissionId: string;
  readonly fill: (request: RatedRequest) => Card;
}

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
  const dates = await datesToConfirm(db, artist);
  const [requests, missed, moves, claims, books, guestDays, holds, appointmentsToday, week, conversations] =
    await Promise.all([
      requestCards(db, artist, tabs),
      missedSessions(db, artist),
      movesAsked(db, artist),
      claimCards(db, artist),
      booksCards(db, artist, settings),
      emptyGuestDays(db, artist, ahead),
      expiredHolds(db, id),
      countAppointments(db, userId, today),
      readWeek(db, userId),
      unreadConversations(db, id, tabs),
    ]);
  const { stale, stuck, asked, fresh } = requests;
  const listed = isAnyOf(submissions.id, [...tabs.nuove, ...tabs['in-corso']]);
  const bookedElsewhere = new Set(await requestIds(db, and(listed, isBookedElsewhere)));
  const canWait = ({ submissionId }: RequestCard) => bookedElsewhere.has(submissionId);
  const isPressing = (request: RequestCard) => !canWait(request);
  const cards = [
    ...missed.map((session) => sessionCard(artist, session, 'CLIENT_WHILE_AWAY', 'red')),
    ...moves,
    ...stale,
    ...[...stuck, ...asked].filter(isPressing),
    ...dates.urgent,
    ...claims,
    ...fresh.filter(isPressing),
    ...[...stuck, ...asked, ...fresh].filter(canWait),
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
    attention: await filled(db, id, cards.slice(skip, skip + take)),
  };
}

async function filled(
  db: Database,
  artistId: string,
  cards: readonly (Card | RequestCard)[],
): Promise<Card[]> {
  const ids = cards.flatMap((card) => ('fill' in card ? card.submissionId : []));
  const requests = await readRequests(db, artistId, isAnyOf(submissions.id, ids));
  const requestOf = new Map(requests.map((request) => [request.record.id, request]));
  return cards.flatMap((card) => {
    if (!('fill' in card)) return card;
    const request = requestOf.get(card.submissionId);
    return request ? card.fill(request) : [];
  });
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
 * Groups the requests that need the artist's attention. Those that have waited longer than the artist
 * promised (`stale`) are sorted by waiting time, longest first, and new ones (`fresh`) by match score.
 */
async function requestCards(
  db: Database,
  { id: artistId, timezone }: ArtistRef,
  tabs: Tabs,
): Promise<Record<'stale' | 'stuck' | 'asked' | 'fresh', RequestCard[]>> {
  const { id, receivedAt, changeRequestedAt } = submissions;
  const asksAnew = and(isAnyOf(id, tabs['in-corso']), isNotNull(changeRequestedAt));
  const requests = await db
    .select({ id, changeRequestedAt, since: WAITS_SINCE, isLate })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(or(isAnyOf(id, tabs.nuove), asksAnew, await lacksDates(db, tabs['in-corso'])))
    .orderBy(desc(receivedAt), id);
  const ofNew = new Set(tabs.nuove);
  const isWaiting = (request: (typeof requests)[number]) =>
    ofNew.has(request.id) || request.changeRequestedAt !== null;
  const stuck = requests.filter((request) => !isWaiting(request));
  const waiting = requests.filter(isWaiting);
  const inTime = waiting.filter((request) => !request.isLate);
  const fresh = inTime.flatMap((request) => (ofNew.has(request.id) ? request.id : []));
  return {
    stale: waiting
      .filter((request) => request.isLate)
      .sort((one, other) => (one.since < other.since ? -1 : 1))
      .map(({ id, since }) => {
        const daysWaiting = daysBetweenInstants(since, Date.now(), timezone);
        return {
          submissionId: id,
          fill: (request) => ({
            ...requestCard(request, 'REQUEST_STALE', 'amber', { daysWaiting }),
            accent: true,
          }),
        };
      }),
    stuck: stuck.map(({ id }) => ({
      submissionId: id,
      fill: (request) => requestCard(request, 'DATES_NEEDED', 'amber'),
    })),
    asked: inTime
      .filter((request) => request.changeRequestedAt)
      .map(({ id }) => ({
        submissionId: id,
        fill: (request) => requestCard(request, 'CHANGE_ASKED', 'amber'),
      })),
    fresh: (await byFit(db, artistId, fresh)).map((submissionId) => ({
      submissionId,
      fill: (request) => {
        const { fit, strongSignal } = request.fit;
        return requestCard(request, 'REQUEST_NEW', 'lime', { fit, lookingFor: strongSignal !== null });
      },
    })),
  };
}

function requestCard(
  { record }: RatedRequest,
  kind: Card['kind'],
  tone: Card['tone'],
  more: Card['data'] = {},
): Card {
  const { id: submissionId, state, zones, styles, client } = record;
  const [style, sizeCm] = [styles[0]?.name, record.sizeCm ?? undefined];
  const data = { ...more, submissionId, state, zones, style, sizeCm, client };
  return { ...card(submissionId, kind, tone, 'OPEN_REQUEST', data), alt: 'DECLINE_REQUEST' };
}

/**
 * Appointments that clients have asked to move, until the artist moves them or writes to the client. Without
 * a conversation, the artist can instead note that the date stays.
 */
async function movesAsked(db: Database, artist: ArtistRef): Promise<Card[]> {
  const { id, personId, startsAt, clientName, clientGone, submissionId, rescheduleRequestedAt } =
    calendarEntries;
  const asked = await db
    .select({ id, startsAt, clientName, clientGone, submissionId, text: calendarEntries.rescheduleText })
    .from(calendarEntries)
    .where(
      and(
        eq(personId, artist.userId),
        isLiveBooking,
        isNotNull(rescheduleRequestedAt),
        beginsWithin({ start: Date.now() }),
      ),
    )
    .orderBy(startsAt);
  return asked.map(({ clientGone, text, ...session }) => {
    const hasThread = session.submissionId && !clientGone;
    const card = sessionCard(artist, session, 'MOVE_ASKED', 'amber', { text: text ?? undefined });
    return { ...card, alt: hasThread ? null : 'KEEP_DATE' };
  });
}

/**
 * Dates that the artist still has to confirm, most of them once the deposit has arrived. Only those that
 * start or expire within a day (`urgent`) come before new requests. The others may only just have been
 * chosen.
 */
async function datesToConfirm(
  db: Database,
  artist: ArtistRef,
): Promise<Record<'urgent' | 'patient', Card[]>> {
  const { personId, status, placeLost, startsAt } = calendarEntries;
  const dates = await db
    .select()
    .from(calendarEntries)
    .where(
      and(
        eq(personId, artist.userId),
        isLiveBooking,
        eq(status, 'PENDING'),
        // Those that have to be moved have a card of their own.
        eq(placeLost, false),
        beginsWithin({ start: Date.now() }),
      ),
    )
    .orderBy(startsAt);
  const endOf = (date: EntryRow) => lossOf(date) ?? date.startsAt;
  const cardOf = (date: EntryRow) =>
    sessionCard(artist, date, isDue(date) ? 'DEPOSIT_DUE' : 'UNCONFIRMED', 'amber', { lostAt: lossOf(date) });
  const isUrgent = (date: EntryRow) => isPast(endOf(date), -DAY);
  dates.sort((one, other) => Date.parse(endOf(one)) - Date.parse(endOf(other)));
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

function guestDayCard({ date, city }: { date: string; city: string | null }): Card {
  const data = { date, emptyChairs: 1, city: city ?? undefined };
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
