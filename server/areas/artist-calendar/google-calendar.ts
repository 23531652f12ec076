/** Google's side of a linked calendar: https://developers.google.com/workspace/calendar/api/v3/reference/events */
import { authorizationCodeGrant, buildAuthorizationUrl, refreshTokenGrant } from 'openid-client';
import type { Instant } from '../../../contract/shared.ts';
import { SECOND } from '../../base/clock.ts';
import type { GoogleSettings } from '../../base/settings.ts';
import type { CalendarEvent } from '../../outbox/calendar-file.ts';
import { Google } from '../sign-in/google.ts';

const MAY_WRITE_EVENTS = 'https://www.googleapis.com/auth/calendar.events';
const PATIENCE = 10 * SECOND;

/** A day of the calendar, or a moment. */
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
  /** `transparent` leaves its time free. */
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

/** More than any calendar has: answers without an end would keep everybody else's waiting. */
const MOST_PAGES = 40;

export class GoogleCalendars {
  readonly #google: Google;
  readonly #events: string;

  constructor(settings: GoogleSettings) {
    this.#google = new Google(settings);
    const { hostname, origin } = new URL(settings.issuer);
    const host = hostname === 'accounts.google.com' ? 'https://www.googleapis.com' : origin;
    this.#events = `${host}/calendar/v3/calendars/primary/events`;
  }

  /** The page on which somebody allows the link. */
  async consentPage(callback: string, state: string): Promise<string> {
    const page = buildAuthorizationUrl(await this.#google.configuration(), {
      redirect_uri: callback,
      scope: `openid email ${MAY_WRITE_EVENTS}`,
      state,
      // Only a consent that is given anew comes with a token that lasts.
      access_type: 'offline',
      prompt: 'consent',
    });
    return page.href;
  }

  /** What the answer of that page gives: the key to the calendar, and whose it is. */
  async accept(answer: URL, state: string): Promise<{ refreshToken: string; email: string | null }> {
    const tokens = await authorizationCodeGrant(await this.#google.configuration(), answer, {
      expectedState: state,
      idTokenExpected: true,
    });
    const email = tokens.claims()?.email;
    // Each permission can be refused by itself.
    const isAllowed = tokens.scope?.split(' ').includes(MAY_WRITE_EVENTS);
    if (!isAllowed || !tokens.refresh_token) throw new Error('The calendar was not shared');
    return { refreshToken: tokens.refresh_token, email: typeof email === 'string' ? email : null };
  }

  async open(refreshToken: string): Promise<GoogleCalendar> {
    const { access_token } = await refreshTokenGrant(await this.#google.configuration(), refreshToken);
    return new GoogleCalendar(this.#events, access_token);
  }
}

/** Somebody's main calendar. */
class GoogleCalendar {
  readonly #address: string;
  readonly #token: string;

  constructor(address: string, token: string) {
    this.#address = address;
    this.#token = token;
  }

  /** Every event that touches the time, repeated ones one by one. */
  events(from: Instant, to: Instant): Promise<GoogleEvent[]> {
    return this.#list({ timeMin: from, timeMax: to });
  }

  /** What `write` has put there, however far ahead. */
  copies(from: Instant): Promise<GoogleEvent[]> {
    return this.#list({ timeMin: from, privateExtendedProperty: 'vellora=appointment' });
  }

  async #list(what: Record<string, string>): Promise<GoogleEvent[]> {
    // What is moved meanwhile may stand on two pages.
    const found = new Map<string, GoogleEvent>();
    const query = new URLSearchParams({ singleEvents: 'true', maxResults: '2500', ...what });
    for (let page = 0; page < MOST_PAGES; page++) {
      const answer = await this.#call('GET', `?${query}`);
      const { items = [], nextPageToken } = (await answer.json()) as EventPage;
      for (const event of items.filter(isWhole)) found.set(event.id, event);
      if (!nextPageToken) return [...found.values()];
      query.set('pageToken', nextPageToken);
    }
    throw new Error('Google Calendar sends pages without end');
  }

  /** Writes the event under this id, whether or not there is one. */
  async write(id: string, { startsAt, endsAt, title, place }: CalendarEvent): Promise<void> {
    const event = {
      id,
      // One that was deleted keeps its id, and comes back with this.
      status: 'confirmed',
      summary: title,
      location: place ?? '',
      start: { dateTime: startsAt },
      end: { dateTime: endsAt },
      // By which `copies` finds it. Nobody else sees it.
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
      signal: AbortSignal.timeout(PATIENCE),
    });
    if (!answer.ok && !expected.includes(answer.status)) {
      throw new Error(`Google Calendar answered ${method} with ${answer.status}`);
    }
    return answer;
  }
}
