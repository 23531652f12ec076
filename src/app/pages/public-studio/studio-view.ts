/** View models and texts for a studio's page. */
import type { PublicStudio, PublicStudioGuest, PublicStudioMember } from '../../../../contract/directory.ts';
import type { HoursRule } from '../../../../contract/shared.ts';
import { midSentenceLabel, styleLabel } from '../../domain/brief/stored-names.ts';
import {
  type ContactLink,
  displayUrl,
  instagramHandle,
  instagramProfileUrl,
  phoneHref,
  safeExternalUrl,
} from '../../domain/contacts/contact-links.ts';
import { mailtoLink } from '../../domain/contacts/mail-link.ts';
import { weekdayLongName } from '../../domain/dates/calendar-names.ts';
import { formatDateRange } from '../../domain/dates/date-ranges.ts';
import { DEFAULT_TIME_ZONE, type Instant, WEEKDAYS, zonedParts } from '../../domain/dates/day-keys.ts';
import { formatMinutes } from '../../domain/dates/times.ts';
import { studioAddressLine } from '../../domain/place-line.ts';
import { joinParts } from '../../domain/short-texts.ts';
import { msg, translate } from '../../domain/translate.ts';

// Requests

export interface StudioRequestOptions {
  /** The studio accepts requests for one of its artists. */
  readonly direct: boolean;
  /** The studio accepts requests that it assigns to an artist itself. */
  readonly studio: boolean;
}

export function studioRequestOptions(studio: PublicStudio): StudioRequestOptions {
  const { allowDirectArtistRequests, acceptsStudioRequests, team } = studio;
  return {
    direct: allowDirectArtistRequests && membersWithArtistPage(team).length > 0,
    studio: acceptsStudioRequests,
  };
}

export function canRequestStudio(studio: PublicStudio): boolean {
  const { direct, studio: desk } = studioRequestOptions(studio);
  return direct || desk;
}

/** Shown instead of the request buttons. */
export const NO_REQUESTS = msg(
  'Lo studio in questo momento non prende richieste da qui. Puoi scrivere a uno dei suoi artisti dalla sua pagina.',
);

export const MISSING_HINT = msg(
  'Forse ha cambiato nome, o non ha ancora pubblicato la sua pagina. Cerca i suoi artisti nella directory.',
);

export type MemberWithPage = PublicStudioMember & { readonly artistSlug: string };

export function membersWithArtistPage(team: readonly PublicStudioMember[]): MemberWithPage[] {
  return team.filter((member): member is MemberWithPage => !!member.artistSlug);
}

// The studio

export function studioMetaLine(studio: PublicStudio): string {
  const { team, stationsCount } = studio;
  return joinParts(
    studioAddressLine(studio),
    counted(team.length, msg('{n} artista'), msg('{n} artisti')),
    counted(stationsCount, msg('{n} postazione'), msg('{n} postazioni')),
  );
}

function counted(n: number | null, one: string, several: string): string {
  return n ? translate(n === 1 ? one : several, { n }) : '';
}

export function studioPhotoUrls({ photos }: PublicStudio): string[] {
  return photos.map(({ url }) => url).filter((url) => url.trim() !== '');
}

export function studioContacts(studio: PublicStudio): ContactLink[] {
  const handle = instagramHandle(studio.instagram);
  const site = safeExternalUrl(studio.website);
  const email = studio.publicEmail?.trim() ?? '';
  const phone = studio.phone?.trim() ?? '';
  const contacts: ContactLink[] = [
    {
      kind: 'instagram',
      label: 'Instagram',
      href: instagramProfileUrl(handle),
      value: handle,
      external: true,
    },
    { kind: 'website', label: translate('Sito'), href: site, value: displayUrl(site), external: true },
    {
      kind: 'email',
      label: translate('Email'),
      href: email && mailtoLink(email),
      value: email,
      external: false,
    },
    { kind: 'phone', label: translate('Telefono'), href: phoneHref(phone), value: phone, external: false },
  ];
  return contacts.filter(({ href }) => href !== '');
}

// Opening hours

export interface OpeningDayRow {
  readonly weekday: number;
  readonly day: string;
  /** Null if the studio is closed. */
  readonly hours: string | null;
  readonly today: boolean;
}

export function todayWeekday(zone: string, now: Instant = Date.now()): number {
  return zonedParts(zone || DEFAULT_TIME_ZONE, now).weekday;
}

export function openingWeek(rules: readonly HoursRule[], today: number): OpeningDayRow[] {
  if (!rules.length) return [];
  return WEEKDAYS.map((weekday) => {
    const rule = rules.findLast((each) => each.weekday === weekday);
    const isOpen = rule !== undefined && rule.endMin > rule.startMin;
    return {
      weekday,
      day: weekdayLongName(weekday),
      hours: isOpen ? `${formatMinutes(rule.startMin)} – ${formatMinutes(rule.endMin)}` : null,
      today: weekday === today,
    };
  });
}

// Guests

export interface GuestRow {
  readonly key: string;
  readonly name: string;
  readonly sub: string;
  readonly dates: string;
  readonly slug: string | null;
}

export interface GuestSection {
  readonly title: string;
  readonly rows: readonly GuestRow[];
}

export function guestSections({ guests, timezone }: PublicStudio): GuestSection[] {
  const { now, next } = splitGuests(guests);
  const rows = (some: readonly PublicStudioGuest[]) =>
    some.map((guest, index) => ({
      key: `${guest.artistSlug ?? guest.name}-${guest.startsAt}-${index}`,
      name: guest.name,
      sub: guestSubLine(guest),
      dates: guestDates(guest, timezone),
      slug: guest.artistSlug,
    }));
  return [
    { title: msg('Guest in studio ora'), rows: rows(now) },
    { title: msg('Guest in arrivo'), rows: rows(next) },
  ].filter((section) => section.rows.length > 0);
}

function splitGuests(guests: readonly PublicStudioGuest[]) {
  const isHere = ({ state }: PublicStudioGuest) => state === 'IN_PROGRESS';
  return { now: guests.filter(isHere), next: guests.filter((guest) => !isHere(guest)) };
}

function guestSubLine({ city, styles }: PublicStudioGuest): string {
  const from = city?.trim() ? translate('Da {city}', { city: city.trim() }) : '';
  return joinParts(from, ...styles.slice(0, 2).map((style) => midSentenceLabel(styleLabel(style))));
}

function guestDates({ startsAt, endsAt }: PublicStudioGuest, zone = DEFAULT_TIME_ZONE): string {
  return formatDateRange(startsAt, endsAt, zone, { upper: true });
}
