/** Texts of an appointment, as its client sees it. */
import type { Appointment, Place } from '../../../../../contract/projects.ts';
import { formatDayMonth } from '../../../domain/dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, type Instant } from '../../../domain/dates/day-keys.ts';
import { daysBetweenInstants } from '../../../domain/dates/days-ago.ts';
import { formatTimeRange } from '../../../domain/dates/times.ts';
import { upperCase } from '../../../domain/intl-formats.ts';
import { formatHours, formatHoursOrDays } from '../../../domain/measures.ts';
import { lostPlaceLines } from '../../../domain/place-line.ts';
import { dueLines, freeCancellationEnd } from '../../../domain/requests/proposal-texts.ts';
import { capitalizeFirst, joinParts, quoted } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';

export interface AppointmentRow {
  readonly id: string;
  readonly who: string;
  readonly what: string;
  readonly when: string;
  readonly photoUrl: string | null;
}

/** "FRA 3 GIORNI". Counts calendar days, not periods of 24 hours. */
export function appointmentCountdown(startsAt: Instant, now: Instant, zone = DEFAULT_TIME_ZONE): string {
  const days = daysBetweenInstants(now, startsAt, zone);
  if (days <= 0) return translate('OGGI');
  return days === 1 ? translate('DOMANI') : translate('FRA {n} GIORNI', { n: days });
}

export function appointmentCountLine(
  { startsAt, status }: Appointment,
  now: Instant,
  zone = DEFAULT_TIME_ZONE,
): string {
  const countdown = appointmentCountdown(startsAt, now, zone);
  return joinParts(countdown, status === 'PENDING' ? translate('DA CONFERMARE') : '');
}

/** Says why the appointment isn't certain yet, and how to pay a deposit that is due. Empty if it is certain. */
export function appointmentPendingLines({ status, place, artist, deposit }: Appointment): string[] {
  const name = artist.displayName;
  if (status !== 'PENDING') return [];
  if (!place) return lostPlaceLines(name);
  const due = dueLines(deposit, name);
  return due.length ? due : [translate('{name} deve ancora confermare la data.', { name })];
}

/** "10:00 – 13:00 · 3 ORE" */
export function appointmentTimeLine(
  { startsAt, endsAt, durationMin }: Appointment,
  zone = DEFAULT_TIME_ZONE,
): string {
  return joinParts(formatTimeRange(startsAt, endsAt, zone), upperCase(formatHours(durationMin / 60)));
}

export function clientNoteLine(note: string | null): string {
  const text = note?.trim();
  return text ? quoted(text) : '';
}

export function cancellationPolicyLine(hours: number | null): string {
  return hours
    ? translate('Disdetta gratuita fino a {window} prima.', { window: formatHoursOrDays(hours) })
    : '';
}

export function isPastFreeCancellation({ startsAt, cancellationHours }: Appointment, now: number): boolean {
  return Boolean(cancellationHours) && !freeCancellationEnd(startsAt, cancellationHours, now);
}

export function appointmentRow(
  { id, artist, title, durationMin, startsAt, status }: Appointment,
  zone = DEFAULT_TIME_ZONE,
): AppointmentRow {
  return {
    id,
    who: artist.displayName,
    what: joinParts(
      capitalizeFirst(title ?? ''),
      durationMin > 60 ? formatHours(durationMin / 60) : '',
      status === 'PENDING' ? translate('Da confermare') : '',
    ),
    when: formatDayMonth(startsAt, zone, true),
    photoUrl: artist.photoUrl,
  };
}

/**
 * Searches for the street address if there is one, or else for the coordinates or the names. Null if only the city is
 * known, because the map would open its centre.
 */
export function mapSearchLink(place: Place | null): string | null {
  if (!place) return null;
  const { venue, address, city, lat, lng } = place;
  const isPoint = !address?.trim() && lat !== null && lng !== null;
  if (!isPoint && !venue?.trim() && !address?.trim()) return null;
  const query = isPoint ? `${lat},${lng}` : [venue, address, city].filter((part) => part?.trim()).join(', ');
  return `https://www.google.com/maps/search/?api=1&query=${encodeURIComponent(query)}`;
}
