/** The artist's external calendars: a linked Google Calendar, and others that subscribe to the feed. */
import { and, eq, gt, isNotNull, type SQL } from 'drizzle-orm';
import { ResponseBodyError } from 'openid-client';
import type { CalendarLink, CalendarLinkPatch } from '../../../contract/calendar.ts';
import { MANUAL_HORIZON_DAYS } from '../../../contract/limits.ts';
import { dateKeyToInstant, toDateKey } from '../../../src/app/domain/dates/day-keys.ts';
import { msg } from '../../../src/app/domain/translate.ts';
import type { ArtistRef } from '../../auth/person.ts';
import { seal, unseal } from '../../auth/sealing.ts';
import { addMinutes, DAY, instantOf, isoNow, isPast, MINUTE, NEVER } from '../../base/clock.ts';
import type { Settings } from '../../base/settings.ts';
import { lockCalendar, lockPerson, settleCalendar } from '../../calendar/calendar-writes.ts';
import { endCalendarLink, newCalendarKey } from '../../calendar/outside-calendars.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';
import { busyTimes, calendarLinks } from '../../database/schema/calendar.ts';
import {
  calendarFile,
  type CalendarEvent,
  minutesAhead,
  toCityTimeZone,
} from '../../outbox/calendar-file.ts';
import { cancelQueued, enqueueMail } from '../../outbox/enqueue.ts';
import { citiesOf } from '../../workplaces/workplace.ts';
import { ownEvents } from './exported-appointments.ts';
import { GoogleCalendars, type GoogleEvent } from './google-calendar.ts';

/** How far ahead to sync. Appointments can't be booked any later. */
const HORIZON = (MANUAL_HORIZON_DAYS + 1) * DAY;
/** How long the artist may take on Google's consent page. */
const CONSENT = 15 * MINUTE;
const FEED_PAST = 30 * DAY;
const MAX_PARALLEL = 5;
const INSERT_BATCH_SIZE = 1000;

type Owner = Pick<ArtistRef, 'id' | 'userId' | 'timezone'>;
type BusyTime = typeof busyTimes.$inferInsert;

/** Prefix of the OAuth state if the link was started in the mobile app, which then has to complete it. */
const FOR_APP = 'app.';
export const startedInNativeApp = (query: string) =>
  new URLSearchParams(query).get('state')?.startsWith(FOR_APP) ?? false;

const endCause = (artistId: string) => `calendar ended ${artistId}`;

const ofArtist = (artistId: string) => eq(calendarLinks.artistId, artistId);

export class LinkedCalendars {
  readonly #db: Database;
  readonly #settings: Settings;
  readonly #google: GoogleCalendars | null;

  constructor(db: Database, settings: Settings) {
    this.#db = db;
    this.#settings = settings;
    this.#google = settings.google && new GoogleCalendars(settings.google);
  }

  async read(artistId: string): Promise<CalendarLink> {
    await this.#db
      .insert(calendarLinks)
      .values({ artistId, feedKey: newCalendarKey() })
      .onConflictDoNothing();
    const [row] = await this.#db.select().from(calendarLinks).where(ofArtist(artistId));
    return {
      connected: row.refreshTokenSealed !== null,
      // Unlinking by hand leaves no error, so an error here means that Google has ended the link.
      ended: row.refreshTokenSealed === null && row.lastError !== null,
      googleAvailable: this.#google !== null,
      accountEmail: row.accountEmail,
      pullBusy: row.pullBusy,
      pushEvents: row.pushEvents,
      lastSyncAt: row.lastSyncAt,
      lastError: row.lastError,
      feedUrl: `${this.#settings.apiOrigin}/api/calendars/${row.feedKey}.ics`,
    };
  }

  // The feed

  async renewFeed(artistId: string): Promise<void> {
    await this.#db.update(calendarLinks).set({ feedKey: newCalendarKey() }).where(ofArtist(artistId));
  }

  /**
   * Returns the appointments of the artist with this feed key as an iCalendar file, or null if the key is
   * unknown.
   */
  async feed(key: string): Promise<string | null> {
    const [owner] = await this.#db
      .select({ userId: artists.userId })
      .from(calendarLinks)
      .innerJoin(artists, eq(artists.id, calendarLinks.artistId))
      .where(eq(calendarLinks.feedKey, key));
    if (!owner) return null;
    return calendarFile(await ownEvents(this.#db, owner.userId, isoNow(-FEED_PAST)), { name: 'Vellora' });
  }

  // The link

  /** Returns the URL of Google's consent page, or null if Google isn't configured on this server. */
  async begin(artistId: string, forApp = false): Promise<string | null> {
    if (!this.#google) return null;
    const linkState = (forApp ? FOR_APP : '') + newCalendarKey();
    const attempt = { linkState, linkStartedAt: isoNow() };
    await this.#db
      .insert(calendarLinks)
      .values({ artistId, feedKey: newCalendarKey(), ...attempt })
      .onConflictDoUpdate({ target: calendarLinks.artistId, set: attempt });
    return this.#google.consentPage(this.#callback(linkState), linkState);
  }

  /**
   * Completes the link with the query string of Google's redirect. Each attempt works once, and only for the
   * artist who started it. Otherwise an artist could send the consent page to somebody else and link that
   * person's calendar.
   */
  async finish(query: string, artistId: string): Promise<void> {
    const state = new URLSearchParams(query).get('state') ?? '';
    const answer = new URL(this.#callback(state) + query);
    const { linkState, linkStartedAt } = calendarLinks;
    const taken = newCalendarKey();
    const attempts = await this.#db
      .update(calendarLinks)
      .set({ linkState: taken })
      .where(and(eq(linkState, state), gt(linkStartedAt, isoNow(-CONSENT)), ofArtist(artistId)))
      .returning({ artistId: calendarLinks.artistId });
    if (!this.#google || !attempts.length) return;
    const { refreshToken, email } = await this.#google.accept(answer, state);
    await this.#db
      .update(calendarLinks)
      .set({
        accountEmail: email,
        refreshTokenSealed: seal(this.#settings.sessionSecret, refreshToken),
        linkState: null,
        lastSyncAt: null,
        lastError: null,
      })
      // In the meantime, the artist may have unlinked the calendar, or the owner of the email address may have
      // taken over the account.
      .where(and(ofArtist(artistId), eq(linkState, taken)));
    await cancelQueued(this.#db, endCause(artistId));
    await this.sync(artistId);
  }

  /** The callback must be on the host that has the session cookies. */
  #callback(state: string): string {
    const { apiOrigin, webOrigin } = this.#settings;
    return `${state.startsWith(FOR_APP) ? apiOrigin : webOrigin}/api/studio/calendar/link/google/callback`;
  }

  async change({ id, userId }: Owner, patch: CalendarLinkPatch): Promise<void> {
    if (!Object.keys(patch).length) return;
    await this.#db.update(calendarLinks).set(patch).where(ofArtist(id));
    // Delete the busy times here, because the sync may fail.
    if (patch.pullBusy === false) await this.#db.delete(busyTimes).where(eq(busyTimes.personId, userId));
    // The setting is saved even if the sync fails.
    await this.sync(id).catch(() => undefined);
  }

  async unlink({ id, userId }: Owner): Promise<void> {
    await this.#db.transaction(async (tx) => {
      await lockCalendar(tx, userId);
      await endCalendarLink(tx, { id, userId });
    });
  }

  // Syncing

  /**
   * Syncs both calendars with each other. A failure is also shown in the artist's settings. If Google has
   * revoked the access, the link ends and the artist is notified.
   */
  async sync(artistId: string): Promise<void> {
    const [found] = await this.#db
      .select({
        sealed: calendarLinks.refreshTokenSealed,
        pushEvents: calendarLinks.pushEvents,
        owner: { id: artists.id, userId: artists.userId, timezone: artists.timezone },
      })
      .from(calendarLinks)
      .innerJoin(artists, eq(artists.id, calendarLinks.artistId))
      .where(and(ofArtist(artistId), isNotNull(calendarLinks.refreshTokenSealed)));
    if (!this.#google || !found?.sealed) return;
    const { sealed, pushEvents, owner } = found;
    // The artist may unlink the calendar while this waits for Google, so only write to this same link.
    const thisLink = and(ofArtist(artistId), eq(calendarLinks.refreshTokenSealed, sealed));
    try {
      const token = unseal(this.#settings.sessionSecret, sealed);
      const calendar = await this.#google.open(token);
      const events = await calendar.events(isoNow(), isoNow(HORIZON));
      await this.#storeBusy(owner, and(thisLink, calendarLinks.pullBusy), events);

      // Also load appointments of the last day, because in another time zone they may not be over yet.
      const own = pushEvents ? await ownEvents(this.#db, owner.userId, isoNow(-DAY)) : [];
      const wanted = own.map(toCityTimeZone).filter(({ endsAt }) => !isPast(endsAt));
      const copies = new Map((await calendar.copies(isoNow())).map((event) => [event.id, event]));
      for (const event of wanted) {
        const id = copyId(event);
        const copy = copies.get(id);
        copies.delete(id);
        if (!copy || !isSame(copy, event)) await calendar.write(id, event);
      }
      for (const id of copies.keys()) await calendar.remove(id);

      await this.#db.update(calendarLinks).set({ lastSyncAt: isoNow(), lastError: null }).where(thisLink);
    } catch (error) {
      if (error instanceof ResponseBodyError && error.error === 'invalid_grant') {
        return this.#end(owner, thisLink);
      }
      const lastError = msg('Google Calendar non risponde.');
      await this.#db.update(calendarLinks).set({ lastError }).where(thisLink);
      throw error;
    }
  }

  async #end({ id, userId }: Owner, thisLink: SQL | undefined): Promise<void> {
    const lastError = msg('Google non ci fa più entrare: scollega il calendario e collegalo di nuovo.');
    await this.#db.transaction(async (tx) => {
      const ended = await tx
        .update(calendarLinks)
        .set({ refreshTokenSealed: null, lastError })
        .where(thisLink)
        .returning({ since: calendarLinks.lastSyncAt });
      for (const data of ended) {
        await enqueueMail(tx, { template: 'calendar-ended', cause: endCause(id), to: { userId }, data });
      }
    });
  }

  /** Stores the busy times of the linked calendar, so that they also block the artist's calendar here. */
  async #storeBusy(
    { userId, timezone }: Owner,
    isWanted: SQL | undefined,
    events: GoogleEvent[],
  ): Promise<void> {
    const taken = events.filter(takesTime).flatMap((event) => toBusy(userId, timezone, event) ?? []);
    const busy = await onClockHere(this.#db, { userId, timezone }, taken);
    await this.#db.transaction(async (tx) => {
      if (!(await lockPerson(tx, userId))) return;
      if (!(await tx.$count(calendarLinks, isWanted))) return;
      await tx.delete(busyTimes).where(eq(busyTimes.personId, userId));
      while (busy.length) await tx.insert(busyTimes).values(busy.splice(0, INSERT_BATCH_SIZE));
      await settleCalendar(tx, userId);
    });
  }

  async syncAll(): Promise<void> {
    const linked = await this.#db
      .select({ artistId: calendarLinks.artistId })
      .from(calendarLinks)
      .where(isNotNull(calendarLinks.refreshTokenSealed));
    const faults: unknown[] = [];
    while (linked.length) {
      const next = linked.splice(0, MAX_PARALLEL);
      const results = await Promise.allSettled(next.map(({ artistId }) => this.sync(artistId)));
      faults.push(...results.flatMap((each) => (each.status === 'rejected' ? [each.reason] : [])));
    }
    if (faults.length)
      throw new Error(`${faults.length} calendars could not be synchronised`, { cause: faults[0] });
  }
}

/** Prefix for the ids of copied appointments. Google only allows digits and the letters a to v. */
const COPY = 'vellora';
const copyId = ({ id }: CalendarEvent) => COPY + id.replaceAll('-', '');
const isCopy = ({ id }: GoogleEvent) => id.startsWith(COPY);

function isSame(copy: GoogleEvent, { startsAt, endsAt, title, place }: CalendarEvent): boolean {
  const at = ({ dateTime }: GoogleEvent['start']) => dateTime && instantOf(dateTime);
  return (
    at(copy.start) === startsAt &&
    at(copy.end) === endsAt &&
    copy.summary === title &&
    (copy.location ?? '') === (place ?? '')
  );
}

function takesTime(event: GoogleEvent): boolean {
  const isDeclined = event.attendees?.some(
    ({ self, responseStatus }) => self && responseStatus === 'declined',
  );
  return !isCopy(event) && !isDeclined && event.transparency !== 'transparent';
}

/**
 * Returns null for reminders, which have no length, and for invalid times. One such event must not stop the
 * others from being stored.
 */
function toBusy(personId: string, zone: string, { id, summary = '', start, end }: GoogleEvent) {
  const at = ({ date = '', dateTime }: GoogleEvent['start']) =>
    Date.parse(dateTime ?? date) &&
    (dateTime ? Date.parse(dateTime) : dateKeyToInstant(zone, date).getTime());
  const [from, to] = [at(start), at(end)];
  if (!(from < to && to < Date.parse(NEVER))) return null;
  const times = { startsAt: instantOf(from), endsAt: instantOf(to), allDay: start.date !== undefined };
  // PostgreSQL can't store null characters in text.
  return { personId, externalId: id, title: summary.replaceAll('\0', ''), ...times };
}

/**
 * Shifts the times so that they read as local time where the artist works that day. Appointments are stored the same
 * way.
 */
async function onClockHere(
  db: Database,
  { userId, timezone }: Omit<Owner, 'id'>,
  times: readonly BusyTime[],
): Promise<BusyTime[]> {
  const dayOf = ({ startsAt }: BusyTime) => toDateKey(timezone, startsAt);
  const oneOfEachDay = new Map(times.map((time) => [dayOf(time), time.startsAt]));
  const sessions = [...oneOfEachDay.values()].map((startsAt) => ({ personId: userId, startsAt }));
  const cities = await citiesOf(db, sessions);
  const cityOn = new Map([...oneOfEachDay.keys()].map((day, index) => [day, cities[index]]));
  return times.map((time) => {
    const ahead = time.allDay ? 0 : minutesAhead(cityOn.get(dayOf(time)), time.startsAt);
    return { ...time, startsAt: addMinutes(time.startsAt, ahead), endsAt: addMinutes(time.endsAt, ahead) };
  });
}
