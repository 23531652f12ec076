/** Client for the Google Calendar API: https://developers.google.com/workspace/calendar/api/v3/reference/events */
import { authorizationCodeGrant, buildAuthorizationUrl, refreshTokenGrant } from 'openid-client';
import type { Instant } from '../../../contract/shared.ts';
import { SECOND } from '../../base/clock.ts';
import type { GoogleSettings } from '../../base/settings.ts';
import type { CalendarEvent } from '../../outbox/calendar-file.ts';
import { GoogleSignIn } from '../sign-in/google.ts';

const MAY_WRITE_EVENTS = 'https://www.googleapis.com/auth/calendar.events';
const REQUEST_TIMEOUT = 10 * SECOND;

/** Either a whole day (`date`) or a point in time (`dateTime`). */
interface GoogleTime {
  readonly date?: string;
  readonly dateTime?: string;
}

export interface GoogleEvent {
  readonly id: string;
  readonly summary?: string;
  readonly location?: string;
  readonly start: GoogleTime;
  readonly end: GoogleTime;
  /** `transparent` events don't block their time. */
  readonly transparency?: string;
  readonly extendedProperties?: { readonly private?: Readonly<Record<string, string>> };
  readonly attendees?: readonly { readonly self?: boolean; readonly responseStatus?: string }[];
}

interface EventPage {
  readonly items?: readonly Partial<GoogleEvent>[];
  readonly nextPageToken?: string;
}

const isWhole = (event: Partial<GoogleEvent>): event is GoogleEvent =>
  Boolean(event.id && event.start && event.end);

/**
 * More pages than any calendar has. Without a limit, an endless response would block the sync of all other
 * calendars.
 */
const MOST_PAGES = 40;

export class GoogleCalendars {
  readonly #google: GoogleSignIn;
  readonly #events: string;

  constructor(settings: GoogleSettings) {
    this.#google = new GoogleSignIn(settings);
    const { hostname, origin } = new URL(settings.issuer);
    const host = hostname === 'accounts.google.com' ? 'https://www.googleapis.com' : origin;
    this.#events = `${host}/calendar/v3/calendars/primary/events`;
  }

  /** Returns the URL of Google's consent page. */
  async consentPage(callback: string, state: string): Promise<string> {
    const page = buildAuthorizationUrl(await this.#google.configuration(), {
      redirect_uri: callback,
      scope: `openid email ${MAY_WRITE_EVENTS}`,
      state,
      // Google only returns a refresh token after a new consent.
      access_type: 'offline',
      prompt: 'consent',
    });
    return page.href;
  }

  /** Exchanges the response of Google's consent page for a refresh token, and returns the account's email address. */
  async accept(answer: URL, state: string): Promise<{ refreshToken: string; email: string | null }> {
    const tokens = await authorizationCodeGrant(await this.#google.configuration(), answer, {
      expectedState: state,
      idTokenExpected: true,
    });
    const email = tokens.claims()?.email;
    // The user can refuse each permission separately.
    const isAllowed = tokens.scope?.split(' ').includes(MAY_WRITE_EVENTS);
    if (!isAllowed || !tokens.refresh_token) throw new Error('Google granted no access to the calendar');
    return { refreshToken: tokens.refresh_token, email: typeof email === 'string' ? email : null };
  }

  async open(refreshToken: string): Promise<GoogleCalendar> {
    const { access_token } = await refreshTokenGrant(await this.#google.configuration(), refreshToken);
    return new GoogleCalendar(this.#events, access_token);
  }
}

/** A user's primary calendar. */
class GoogleCalendar {
  readonly #address: string;
  readonly #token: string;

  constructor(address: string, token: string) {
    this.#address = address;
    this.#token = token;
  }

  /** Returns all events that overlap the time, with every occurrence of a recurring event. */
  events(from: Instant, to: Instant): Promise<GoogleEvent[]> {
    return this.#list({ timeMin: from, timeMax: to });
  }

  /** Returns the events created by `write` that end after `from`, however far ahead. */
  copies(from: Instant): Promise<GoogleEvent[]> {
    return this.#list({ timeMin: from, privateExtendedProperty: 'vellora=appointment' });
  }

  async #list(what: Record<string, string>): Promise<GoogleEvent[]> {
    // An event that is moved while the pages are loading can appear on two of them.
    const found = new Map<string, GoogleEvent>();
    const query = new URLSearchParams({ singleEvents: 'true', maxResults: '2500', ...what });
    for (let page = 0; page < MOST_PAGES; page++) {
      const answer = await this.#call('GET', `?${query}`);
      const { items = [], nextPageToken } = (await answer.json()) as EventPage;
      for (const event of items.filter(isWhole)) found.set(event.id, event);
      if (!nextPageToken) return [...found.values()];
      query.set('pageToken', nextPageToken);
    }
    throw new Error(`Google Calendar returned more than ${MOST_PAGES} pages`);
  }

  /** Creates or updates the event with this id. */
  async write(id: string, { startsAt, endsAt, title, place }: CalendarEvent): Promise<void> {
    const event = {
      id,
      // Restores the event if it was deleted: Google Calendar keeps deleted ids.
      status: 'confirmed',
      summary: title,
      location: place ?? '',
      start: { dateTime: startsAt },
      end: { dateTime: endsAt },
      // Marks the event for `copies`. Private properties are hidden from other apps.
      extendedProperties: { private: { vellora: 'appointment' } },
    };
    const answer = await this.#call('PUT', `/${id}`, event, [404]);
    if (answer.status === 404) await this.#call('POST', '', event);
  }

  async remove(id: string): Promise<void> {
    await this.#call('DELETE', `/${id}`, undefined, [404, 410]);
  }

  async #call(method: string, path: string, body?: object, expected: number[] = []): Promise<Response> {
    const answer = await fetch(this.#address + path, {
      method,
      headers: {
        authorization: `Bearer ${this.#token}`,
        ...(body && { 'content-type': 'application/json' }),
      },
      body: body && JSON.stringify(body),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT),
    });
    if (!answer.ok && !expected.includes(answer.status)) {
      throw new Error(`Google Calendar responded to ${method} with ${answer.status}`);
    }
    return answer;
  }
}
