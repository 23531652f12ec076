/** View models for clients who have asked for an open slot, and for those who would fit it. */
import type { OpenSlotClaim, OpenSlotMatch } from '../../../../../contract/calendar.ts';
import { formatDayMonth } from '../../../domain/dates/date-texts.ts';
import type { Instant } from '../../../domain/dates/day-keys.ts';
import { daysBetweenInstants, formatDaysAgo } from '../../../domain/dates/days-ago.ts';
import { formatTime } from '../../../domain/dates/times.ts';
import { formatHours } from '../../../domain/measures.ts';
import { fillingLevel, type CompatibilityLevel } from '../../../domain/requests/fit.ts';
import { firstWord, formatShortName, joinParts } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';
import { projectWhat } from '../gaps/gap-cards.ts';
import { type ContactLink, contactLinks } from './booking-view.ts';

export interface ClaimView {
  readonly name: string;
  readonly firstName: string;
  readonly when: string;
  readonly contact: string;
  readonly links: readonly ContactLink[];
  readonly note: string;
  readonly source: OpenSlotClaim;
}

export function claimView(source: OpenSlotClaim, now: Instant, zone: string): ClaimView {
  const { email, phone, createdAt } = source;
  const name = source.name.trim();
  return {
    name,
    firstName: firstWord(name) || name,
    when: claimWhen(createdAt, now, zone),
    contact: joinParts(email?.trim(), phone?.trim()),
    links: contactLinks(email, phone),
    note: source.note?.trim() ?? '',
    source,
  };
}

/** "oggi, 14:05", or only the date if it was before yesterday. */
function claimWhen(instant: Instant, now: Instant, zone: string): string {
  return daysBetweenInstants(instant, now, zone) <= 1
    ? `${formatDaysAgo(instant, now, zone)}, ${formatTime(instant, zone)}`
    : formatDayMonth(instant, zone);
}

export interface MatchView {
  /** Identifies the request or the waiting list entry among the offers that were sent. */
  readonly key: string;
  readonly who: string;
  readonly what: string;
  /** Null for clients on the waiting list. */
  readonly fit: CompatibilityLevel | null;
  readonly cta: string;
  readonly submissionIds: string[];
  readonly waitlistIds: string[];
}

export function matchView(match: OpenSlotMatch): MatchView | null {
  const { kind, submissionId, waitlistId, client, clientName, note, noticeHours } = match;
  const id = kind === 'WAITLIST' ? waitlistId : submissionId;
  if (!id) return null;
  const who = formatShortName(client) || clientName.trim();
  const minutes = match.neededMinutes ?? (match.neededHours ?? 0) * 60;
  const length = minutes ? formatHours(minutes / 60) : '';
  const isWaiting = kind === 'WAITLIST';
  return {
    key: `${isWaiting ? 'w' : 'r'}:${id}`,
    who,
    what: isWaiting
      ? joinParts(note, length, noticeText(noticeHours))
      : joinParts(projectWhat(match.zones, match.style), length),
    fit: isWaiting ? null : fillingLevel(match.fit),
    cta: translate('Proponi a {name}', {
      name: firstWord(client?.firstName) || firstWord(clientName) || who,
    }),
    submissionIds: isWaiting ? [] : [id],
    waitlistIds: isWaiting ? [id] : [],
  };
}

/** How much notice a client on the waiting list needs. */
function noticeText(hours: number | null): string {
  if (!hours || hours < 0) return translate('anche all’ultimo momento');
  return hours === 1 ? translate('preavviso di 1 ora') : translate('preavviso di {n} ore', { n: hours });
}
