/** The artist's day: three numbers, and what needs an answer or a decision now. */
import { and, asc, count, eq, gte, inArray, isNull, lt, lte, ne, sql } from 'drizzle-orm';
import type { ArtistAttentionCard, ArtistToday } from '../../contract/requests.ts';
import { addDaysToKey, dateKeyToInstant, toDateKey } from '../../src/app/domain/day-keys.ts';
import { daysBetweenInstants } from '../../src/app/domain/days-ago.ts';
import { booksStatus } from '../artists/books.ts';
import { isCalendarFull } from '../artists/closing-books.ts';
import type { ArtistRef } from '../auth/person.ts';
import { daysOf } from '../calendar/days.ts';
import { DAY, fromNow, isPast } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { artistSettings, flashDesigns } from '../database/schema/artists.ts';
import {
  calendarEntries,
  openSlotClaims,
  openSlots,
  workingHours,
  workWindows,
} from '../database/schema/calendar.ts';
import { readRequests, type RatedRequest } from './records.ts';
import { countTabs, inTab } from './tabs.ts';

type Card = ArtistAttentionCard;
type Settings = typeof artistSettings.$inferSelect;

/** How far ahead an empty day of a guest spot is worth a word. */
const GUEST_DAYS = 14;

export async function readToday(db: Database, artist: ArtistRef): Promise<ArtistToday> {
  const date = toDateKey(artist.timezone, Date.now());
  const [settings] = await db.select().from(artistSettings).where(eq(artistSettings.artistId, artist.id));
  const requests = await readRequests(db, artist.id, inTab(artist.id, 'nuove'));
  const counts = await countTabs(db, artist.id);
  const { stale, fresh } = requestCards(requests, artist, settings.respondsInDays);
  return {
    date,
    counters: {
      newRequests: counts.nuove,
      inProgress: counts.inCorso,
      appointmentsToday: await countAppointments(db, artist, date),
    },
    attention: [
      ...stale,
      ...(await claimCards(db, artist, date)),
      ...fresh,
      ...(await booksCards(db, artist, settings)),
      ...(await emptyGuestDays(db, artist, date)),
      ...(await expiredHolds(db, artist.id)),
    ],
  };
}

/** When the artist's day begins, or one so many days later. */
const startOf = ({ timezone }: ArtistRef, date: string, daysLater = 0) =>
  dateKeyToInstant(timezone, addDaysToKey(date, daysLater)).toISOString();

const card = (
  id: string,
  kind: Card['kind'],
  tone: Card['tone'],
  primary: Card['primary'],
  data: Card['data'] = {},
): Card => ({ id: `${kind}:${id}`, kind, tone, accent: false, primary, alt: null, data });

/** Those that wait longer than the artist promised come first, the oldest on top; the others by their fit. */
function requestCards(requests: readonly RatedRequest[], { timezone }: ArtistRef, respondsInDays: number) {
  const waiting = requests.map((request) => {
    const { receivedAt, answeredAt } = request.reading.submission;
    return { ...request, since: answeredAt ?? receivedAt };
  });
  const isStale = ({ since }: { since: string }) => isPast(since, respondsInDays * DAY);
  return {
    stale: waiting
      .filter(isStale)
      .sort((one, other) => (one.since < other.since ? -1 : 1))
      .map((request): Card => {
        const daysWaiting = daysBetweenInstants(request.since, Date.now(), timezone);
        return { ...requestCard(request, 'REQUEST_STALE', 'amber', { daysWaiting }), accent: true };
      }),
    fresh: waiting
      .filter((request) => !isStale(request))
      .sort((one, other) => other.fit.fit - one.fit.fit)
      .map((request) => {
        const { fit, strongSignal } = request.fit;
        return requestCard(request, 'REQUEST_NEW', 'lime', { fit, lookingFor: strongSignal !== null });
      }),
  };
}

function requestCard(
  { record }: RatedRequest,
  kind: Card['kind'],
  tone: Card['tone'],
  more: Card['data'],
): Card {
  const { id: submissionId, zones, styles, sizeCm, client } = record;
  const data = { ...more, submissionId, zones, style: styles[0]?.name, sizeCm: sizeCm ?? undefined, client };
  return { ...card(submissionId, kind, tone, 'OPEN_REQUEST', data), alt: 'DECLINE_REQUEST' };
}

/** Appointments of the day that are still to be done. */
function countAppointments(db: Database, artist: ArtistRef, date: string): Promise<number> {
  return db.$count(
    calendarEntries,
    and(
      eq(calendarEntries.personId, artist.userId),
      eq(calendarEntries.kind, 'BOOKING'),
      inArray(calendarEntries.status, ['PENDING', 'CONFIRMED']),
      isNull(calendarEntries.removedAt),
      gte(calendarEntries.startsAt, startOf(artist, date)),
      lt(calendarEntries.startsAt, startOf(artist, date, 1)),
    ),
  );
}

/** People who want a freed slot, then those who want to walk in. */
async function claimCards(db: Database, artist: ArtistRef, date: string): Promise<Card[]> {
  const claims = await db
    .select({ id: openSlots.id, kind: openSlots.kind, startsAt: openSlots.startsAt, claimCount: count() })
    .from(openSlots)
    .innerJoin(openSlotClaims, eq(openSlotClaims.openSlotId, openSlots.id))
    .where(
      and(
        eq(openSlots.artistId, artist.id),
        eq(openSlots.status, 'OPEN'),
        gte(openSlots.endsAt, startOf(artist, date)),
      ),
    )
    .groupBy(openSlots.id)
    .orderBy(openSlots.startsAt);
  const ofKind = (wanted: 'SLOT' | 'HOURS') =>
    claims
      .filter(({ kind, startsAt }) => kind === wanted && (kind === 'HOURS' || !isPast(startsAt)))
      .map((slot) => ({ ...slot, date: toDateKey(artist.timezone, slot.startsAt) }));
  return [
    ...ofKind('SLOT').map(({ id: openSlotId, date, claimCount }) =>
      card(openSlotId, 'OPEN_SLOT_CLAIMS', 'lime', 'VIEW_SLOT_CLAIMS', { openSlotId, date, claimCount }),
    ),
    ...ofKind('HOURS').map(({ id, date, claimCount }) =>
      card(id, 'WALKIN_REQUEST', 'lime', 'OPEN_CALENDAR', { date, claimCount }),
    ),
  ];
}

async function booksCards(db: Database, { id, userId }: ArtistRef, settings: Settings): Promise<Card[]> {
  if (booksStatus(settings) === 'OPEN') {
    const hasHours = await db.$count(workingHours, eq(workingHours.personId, userId));
    const isFull = hasHours > 0 && (await isCalendarFull(db, userId, settings.autoCloseHorizonDays));
    return isFull ? [card(id, 'BOOKS_FULL', 'grey', 'OPEN_CALENDAR')] : [];
  }
  if (booksStatus(settings) === 'SOON') return [];
  if (settings.booksClosedBy === 'LIMIT') return [card(id, 'BOOKS_AUTOCLOSED', 'grey', 'OPEN_BOOKS')];
  const since = (settings.booksOpen && settings.booksUntil) || settings.booksClosedAt || fromNow();
  const closedDays = Math.floor((Date.now() - Date.parse(since)) / DAY);
  return [card(id, 'BOOKS_CLOSED', 'grey', 'OPEN_BOOKS', { closedDays })];
}

/** Days of a guest spot on which nobody comes yet. */
async function emptyGuestDays(db: Database, artist: ArtistRef, today: string): Promise<Card[]> {
  const { userId, timezone } = artist;
  const from = startOf(artist, today);
  const to = startOf(artist, today, GUEST_DAYS);
  const stays = await db
    .select({ city: workWindows.city, startsAt: workWindows.startsAt, endsAt: workWindows.endsAt })
    .from(workWindows)
    .where(
      and(
        eq(workWindows.artistId, artist.id),
        eq(workWindows.kind, 'GUEST_SPOT'),
        lt(workWindows.startsAt, to),
        gte(workWindows.endsAt, from),
      ),
    )
    .orderBy(workWindows.startsAt);
  if (!stays.length) return [];
  const appointments = await db
    .select({ startsAt: calendarEntries.startsAt })
    .from(calendarEntries)
    .where(
      and(
        eq(calendarEntries.personId, userId),
        eq(calendarEntries.kind, 'BOOKING'),
        ne(calendarEntries.status, 'CANCELLED'),
        isNull(calendarEntries.removedAt),
        gte(calendarEntries.startsAt, from),
        lt(calendarEntries.startsAt, to),
      ),
    );
  const busyDays = new Set(appointments.map(({ startsAt }) => toDateKey(timezone, startsAt)));
  return stays.flatMap(({ city, startsAt, endsAt }) => {
    const span = {
      start: Math.max(Date.parse(startsAt ?? from), Date.parse(from)),
      end: Math.min(Date.parse(endsAt ?? to), Date.parse(to)),
    };
    return daysOf(timezone, span)
      .filter(({ key }) => !busyDays.has(key))
      .map(({ key: date }) =>
        card(date, 'GUEST_SPOT_EMPTY', 'grey', 'PUBLISH_GUEST_HOURS', {
          date,
          emptyChairs: 1,
          city: city ?? undefined,
        }),
      );
  });
}

/** Designs that the artist reserved by hand for somebody who never came back. */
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
