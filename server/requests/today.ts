/** The artist's day: three numbers, and what needs an answer or a decision now. */
import { and, asc, count, eq, gte, inArray, isNull, lt, lte, sql } from 'drizzle-orm';
import type { ArtistAttentionCard, ArtistToday } from '../../contract/requests.ts';
import { addDaysToKey, dateKeyToInstant, toDateKey } from '../../src/app/domain/day-keys.ts';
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
  const { stale, fresh } = requestCards(requests, settings.respondsInDays);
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

const card = (
  id: string,
  kind: Card['kind'],
  tone: Card['tone'],
  primary: Card['primary'],
  data: Card['data'] = {},
): Card => ({ id: `${kind}:${id}`, kind, tone, accent: false, primary, alt: null, data });

/** Those that wait longer than the artist promised come first, the oldest on top; the others by their fit. */
function requestCards(requests: readonly RatedRequest[], respondsInDays: number) {
  const waiting = requests.map((request) => {
    const { receivedAt, answeredAt } = request.reading.submission;
    return { ...request, since: answeredAt ?? receivedAt };
  });
  const isStale = ({ since }: { since: string }) => isPast(since, respondsInDays * DAY);
  const toCard =
    (kind: 'REQUEST_STALE' | 'REQUEST_NEW') =>
    (request: (typeof waiting)[number]): Card => {
      const { record, fit, since } = request;
      const { firstName, lastInitial } = record.client;
      return {
        ...card(record.id, kind, kind === 'REQUEST_STALE' ? 'amber' : 'lime', 'OPEN_REQUEST'),
        accent: kind === 'REQUEST_STALE',
        alt: 'DECLINE_REQUEST',
        data: {
          submissionId: record.id,
          ...(kind === 'REQUEST_STALE'
            ? { daysWaiting: Math.floor((Date.now() - Date.parse(since)) / DAY) }
            : { fit: fit.fit, lookingFor: fit.strongSignal !== null }),
          zones: record.zones,
          style: record.styles[0]?.name,
          sizeCm: record.sizeCm ?? undefined,
          client: { firstName, lastInitial },
        },
      };
    };
  return {
    stale: waiting
      .filter(isStale)
      .sort((one, other) => (one.since < other.since ? -1 : 1))
      .map(toCard('REQUEST_STALE')),
    fresh: waiting
      .filter((request) => !isStale(request))
      .sort((one, other) => other.fit.fit - one.fit.fit)
      .map(toCard('REQUEST_NEW')),
  };
}

/** Appointments of the day that are still to be done. */
function countAppointments(db: Database, { userId, timezone }: ArtistRef, date: string): Promise<number> {
  return db.$count(
    calendarEntries,
    and(
      eq(calendarEntries.personId, userId),
      eq(calendarEntries.kind, 'BOOKING'),
      inArray(calendarEntries.status, ['PENDING', 'CONFIRMED']),
      isNull(calendarEntries.removedAt),
      gte(calendarEntries.startsAt, dateKeyToInstant(timezone, date).toISOString()),
      lt(calendarEntries.startsAt, dateKeyToInstant(timezone, addDaysToKey(date, 1)).toISOString()),
    ),
  );
}

/** People who want a freed slot, then those who want to walk in. */
async function claimCards(db: Database, { id, timezone }: ArtistRef, date: string): Promise<Card[]> {
  const claims = await db
    .select({ id: openSlots.id, kind: openSlots.kind, startsAt: openSlots.startsAt, claimCount: count() })
    .from(openSlots)
    .innerJoin(openSlotClaims, eq(openSlotClaims.openSlotId, openSlots.id))
    .where(
      and(
        eq(openSlots.artistId, id),
        eq(openSlots.status, 'OPEN'),
        gte(openSlots.endsAt, dateKeyToInstant(timezone, date).toISOString()),
      ),
    )
    .groupBy(openSlots.id)
    .orderBy(openSlots.startsAt);
  const ofKind = (wanted: 'SLOT' | 'HOURS') =>
    claims
      .filter(({ kind, startsAt }) => kind === wanted && (kind === 'HOURS' || !isPast(startsAt)))
      .map((slot) => ({ ...slot, date: toDateKey(timezone, slot.startsAt) }));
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
  const from = dateKeyToInstant(timezone, today).toISOString();
  const to = dateKeyToInstant(timezone, addDaysToKey(today, GUEST_DAYS)).toISOString();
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
        sql`${calendarEntries.status} <> 'CANCELLED'`,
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
