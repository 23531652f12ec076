/** View models for an artist's tour dates, contacts and work. */
import type { ClaimedArtist, TourEntry } from '../../../../contract/directory.ts';
import type { Flash } from '../../../../contract/discovery.ts';
import { type FlashCard, flashCardModel } from '../../domain/artists/flash-cards.ts';
import {
  type ContactLink,
  displayUrl,
  instagramHandle,
  instagramProfileUrl,
  safeExternalUrl,
} from '../../domain/contacts/contact-links.ts';
import { mailtoLink } from '../../domain/contacts/mail-link.ts';
import { isValidEmail } from '../../domain/contacts/typed-email.ts';
import { parseUrl } from '../../domain/contacts/web-link.ts';
import { monthShortName, weekdayShortName } from '../../domain/dates/calendar-names.ts';
import { formatDateRange } from '../../domain/dates/date-ranges.ts';
import { DEFAULT_TIME_ZONE, type Instant, zonedParts } from '../../domain/dates/day-keys.ts';
import { upperCase } from '../../domain/intl-formats.ts';
import { DOT_SEPARATOR, joinParts } from '../../domain/short-texts.ts';
import { translate } from '../../domain/translate.ts';

// Tour dates

export interface TourRow {
  readonly key: string;
  readonly place: string;
  readonly kind: string;
  readonly when: string;
}

export function tourRow(
  entry: TourEntry,
  index = 0,
  zone = DEFAULT_TIME_ZONE,
  now: Instant = Date.now(),
): TourRow {
  const { kind, eventSlug, title, startsAt } = entry;
  return {
    key: `${kind}-${eventSlug ?? title}-${startsAt ?? index}`,
    place: tourPlace(entry),
    kind: tourKind(entry),
    when: tourDates(entry, zone, now),
  };
}

function tourPlace({ kind, city, venue, title }: TourEntry): string {
  switch (kind) {
    case 'BASE':
      return joinParts(city, venue ?? translate('sede fissa')) || title;
    case 'GUEST_SPOT':
      return joinParts(city, venue) || title;
    case 'CONVENTION':
      return title || joinParts(city, venue);
  }
}

function tourKind({ kind, role }: TourEntry): string {
  if (role === 'ANNOUNCED_GUEST') return translate('Ospite annunciato');
  switch (kind) {
    case 'BASE':
      return translate('Studio');
    case 'GUEST_SPOT':
      return translate('Guest spot');
    case 'CONVENTION':
      return translate('Convention');
  }
}

function tourDates(
  { kind, role, weekdays, startsAt, endsAt }: TourEntry,
  zone: string,
  now: Instant,
): string {
  if (!startsAt) return kind === 'BASE' ? weekdayRangeLabel(weekdays) : '';
  if (role !== 'ANNOUNCED_GUEST') {
    return formatDateRange(startsAt, endsAt, zone, { upper: true, yearIfNotCurrent: true, now });
  }
  const { month, year } = zonedParts(zone, startsAt);
  return `${capitals(monthShortName(month))} ${year}`;
}

/**
 * Formats consecutive days as a range ("MAR–SAB"), even if it wraps around the end of the week, and any
 * others as a list ("LUN · MER").
 */
export function weekdayRangeLabel(weekdays: readonly number[] = []): string {
  const days = [...new Set(weekdays)].filter((day) => day >= 1 && day <= 7).sort((a, b) => a - b);
  if (days.length % 7 === 0) return translate('TUTTO L’ANNO');
  const name = (day: number) => capitals(weekdayShortName(day));
  const starts = days.filter((day) => !days.includes(day === 1 ? 7 : day - 1));
  if (days.length === 1 || starts.length > 1) return days.map(name).join(DOT_SEPARATOR);
  const last = ((starts[0] + days.length - 2) % 7) + 1;
  return `${name(starts[0])}–${name(last)}`;
}

/** Converts to upper case and removes the full stop of French and German abbreviations. */
const capitals = (text: string) => upperCase(text).replace(/\.$/, '');

// Contacts

/** Returns at most one contact of each kind. */
export function artistContacts(socials: ClaimedArtist['socials'], publicEmail: string | null): ContactLink[] {
  const contacts = new Map<string, ContactLink>();
  const add = (contact: ContactLink) => {
    if (!contacts.has(contact.kind)) contacts.set(contact.kind, contact);
  };
  for (const link of socials) {
    const handle = instagramFromLink(link);
    const site = safeExternalUrl(link.url);
    if (handle) {
      const href = instagramProfileUrl(handle);
      add({ kind: 'instagram', label: 'Instagram', value: handle, href, external: true });
    } else if (site) {
      add({ kind: 'website', label: translate('Sito'), value: displayUrl(site), href: site, external: true });
    }
  }
  const email = publicEmail?.trim() ?? '';
  if (isValidEmail(email)) {
    add({ kind: 'email', label: translate('Email'), value: email, href: mailtoLink(email), external: false });
  }
  return [...contacts.values()];
}

function instagramFromLink({ url, label }: ClaimedArtist['socials'][number]): string {
  const { hostname = '', pathname = '' } = parseUrl(url) ?? {};
  if (!/(^|\.)instagram\.com$/i.test(hostname)) return '';
  const shown = label.trim();
  return instagramHandle(shown.startsWith('@') ? shown : decoded(pathname.split('/').find(Boolean)));
}

function decoded(segment = ''): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    return segment;
  }
}

// Work and flash designs

export function portfolioTiles(
  portfolio: ClaimedArtist['portfolio'],
  healed: boolean,
  count = 6,
): ClaimedArtist['portfolio'] {
  return portfolio.filter((photo) => photo.healed === healed).slice(0, count);
}

export function portfolioEmptyText(healed: boolean): string {
  return healed
    ? translate('Ancora nessun lavoro guarito da mostrare.')
    : translate('Ancora nessun lavoro fresco da mostrare.');
}

interface FlashTerms {
  /** The artist currently accepts requests for flash designs. */
  readonly requestable: boolean;
  /** The visitor has an alert for the day on which the artist's books open. */
  readonly watching: boolean;
}

export function publicFlashCards(
  flash: readonly Flash[],
  { requestable, watching }: FlashTerms,
  now: Instant = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): FlashCard[] {
  return flash
    .filter(({ status }) => status === 'AVAILABLE')
    .map((design) => flashCardModel({ ...design, requestable, watchedByMe: watching }, now, zone));
}
