/** Card of an open slot: time, place, and whether the client has requested it. */
import type { WalkIn } from '../../../../../contract/discovery.ts';
import type { ArtistLine } from '../../../domain/artists/artist-line.ts';
import { type Badge, walkInBadge } from '../../../domain/artists/badges.ts';
import { weekdayLongName } from '../../../domain/dates/calendar-names.ts';
import { formatDayMonth } from '../../../domain/dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, type Instant, endOf, weekdayOf } from '../../../domain/dates/day-keys.ts';
import { daysBetweenInstants } from '../../../domain/dates/days-ago.ts';
import { formatMinutes, formatTime } from '../../../domain/dates/times.ts';
import { joinParts, joinWithCommas } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';
import { distanceText } from './distance-texts.ts';

export interface WalkInCard {
  readonly id: string;
  readonly row: WalkIn;
  readonly badge: Badge;
  readonly when: string;
  readonly note: string;
  readonly line: ArtistLine;
  readonly link: readonly string[];
  readonly cta: string;
  readonly done: boolean;
}

export function walkInCard(row: WalkIn, now: Instant): WalkInCard {
  const { id, kind, artist, claimedByMe: done } = row;
  return {
    id,
    row,
    done,
    badge: walkInBadge(kind),
    when: walkInWhen(row, now),
    note: row.note?.trim() ?? '',
    line: { name: artist.displayName, photoUrl: artist.photoUrl, styles: '', sub: walkInSubLine(row) },
    link: ['/artisti', artist.slug],
    cta: done ? translate('Richiesta mandata') : translate('Lo prendo io'),
  };
}

export function walkInWhen(walkIn: WalkIn, now: Instant): string {
  const zone = walkIn.timezone ?? DEFAULT_TIME_ZONE;
  return walkIn.kind === 'HOURS' ? hoursWhen(walkIn, now, zone) : slotWhen(walkIn, now, zone);
}

/** "Oggi fino alle 19:00", "Domani 10:00 – 19:00" */
function hoursWhen(walkIn: WalkIn, now: Instant, zone: string): string {
  const { startsAt, endsAt, opensAtMin, closesAtMin } = walkIn;
  const timeOf = (minutes: number | null, instant: string | null) => {
    if (minutes !== null) return formatMinutes(minutes);
    return instant ? formatTime(instant, zone) : '';
  };
  const close = timeOf(closesAtMin, endsAt);
  if (walkIn.openNow) return close ? translate('Oggi fino alle {time}', { time: close }) : translate('Oggi');

  const open = timeOf(opensAtMin, startsAt);
  const day = relativeDayLabel(startsAt ?? now, now, zone);
  if (open && close) return `${day} ${open} – ${close}`;
  return close ? translate('{day} fino alle {time}', { day, time: close }) : `${day} ${open}`.trim();
}

/** "Oggi 16:30 – 18:00" */
function slotWhen({ startsAt, endsAt, durationMin }: WalkIn, now: Instant, zone: string): string {
  if (!startsAt) return '';
  const end = endsAt ?? (durationMin ? endOf(startsAt, durationMin) : null);
  const start = `${relativeDayLabel(startsAt, now, zone)} ${formatTime(startsAt, zone)}`;
  return end === null ? start : `${start} – ${formatTime(end, zone)}`;
}

function relativeDayLabel(instant: Instant, now: Instant, zone: string): string {
  const days = daysBetweenInstants(now, instant, zone);
  if (days <= 0) return translate('Oggi');
  if (days === 1) return translate('Domani');
  return days < 7 ? weekdayLongName(weekdayOf(zone, instant)) : formatDayMonth(instant, zone);
}

export function walkInSubLine(walkIn: WalkIn): string {
  const { venue, studioName, city, artist, distanceKm } = walkIn;
  const place = joinWithCommas(venue ?? studioName, city) || joinWithCommas(artist.studioName, artist.city);
  return joinParts(place, distanceText(distanceKm));
}
