/** Text, date and link of an event that has triggered an alert. */
import type { AlertEvent } from '../../../../../contract/discovery.ts';
import { unknownCase } from '../../../domain/cases.ts';
import { styleInlineName } from '../../../domain/catalog/style-names.ts';
import {
  formatDayMonth,
  formatDayUpper,
  formatPrepositionDate,
  formatPrepositionDay,
  formatUntilDate,
} from '../../../domain/dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, type Instant, zonedParts } from '../../../domain/dates/day-keys.ts';
import { daysBetweenInstants } from '../../../domain/dates/days-ago.ts';
import { formatTime } from '../../../domain/dates/times.ts';
import { formatDistance } from '../../../domain/measures.ts';
import { isItalianLocale, translate } from '../../../domain/translate.ts';

export interface EventRow {
  readonly id: string;
  readonly when: string;
  readonly text: string;
  readonly link: readonly string[] | null;
}

export function eventRow(event: AlertEvent, now: number): EventRow {
  return {
    id: event.id,
    when: eventTimeLabel(event.occurredAt, now),
    text: eventText(event),
    link: eventLink(event),
  };
}

/** Counts calendar days: an event from just before midnight is labelled as yesterday. */
export function eventTimeLabel(at: Instant, now: Instant, zone = DEFAULT_TIME_ZONE): string {
  const days = daysBetweenInstants(at, now, zone);
  if (days <= 0) return translate('OGGI');
  if (days === 1) return translate('IERI');
  if (days < 7) return translate('{n} GIORNI FA', { n: days });
  if (days < 14) return translate('LA SCORSA SETTIMANA');
  if (days < 60) return translate('{n} SETTIMANE FA', { n: Math.floor(days / 7) });
  return formatDayUpper(at, now, zone);
}

export function eventText(event: AlertEvent, zone = DEFAULT_TIME_ZONE): string {
  const who = event.artist?.displayName ?? translate('Un tatuatore');
  const { until, city, startsAt, endsAt } = event.data ?? {};
  switch (event.kind) {
    case 'BOOKS_OPENED':
      return until
        ? translate('{who} ha aperto i books {until}.', { who, until: untilText(until, zone) })
        : translate('{who} ha aperto i books.', { who });
    case 'NEW_FLASH':
      return newFlashText(event);
    case 'GUEST_SPOT': {
      const when = startsAt && endsAt ? stayText(startsAt, endsAt, zone) : '';
      if (city && when) return translate('{who} è in guest a {city} {when}.', { who, city, when });
      if (city) return translate('{who} è in guest a {city}.', { who, city });
      return when
        ? translate('{who} è in guest {when}.', { who, when })
        : translate('{who} è in guest.', { who });
    }
    case 'SLOT_OPEN':
      return startsAt
        ? translate('{who} ha un posto libero {day} alle {time}.', {
            who,
            day: formatPrepositionDate('il', startsAt, zone, true),
            time: formatTime(startsAt, zone),
          })
        : translate('{who} ha un posto libero.', { who });
    case 'FLASH_AVAILABLE':
      return event.artist
        ? translate('Il flash di {who} che aspettavi è di nuovo disponibile.', { who })
        : translate('Il flash che aspettavi è di nuovo disponibile.');
    case 'ARTIST_CLAIMED':
      return translate('{who} ha preso in mano la sua pagina su Vellora.', { who });
    default:
      return unknownCase(event.kind, '');
  }
}

function newFlashText({ artist, data }: AlertEvent): string {
  const style = data?.style ? styleInlineName(data.style) : '';
  // Distances are measured between cities, so within one city there is none to show.
  if (data?.km) {
    const km = formatDistance(data.km);
    return style
      ? translate('Nuovo flash {style} a {km} da te.', { style, km })
      : translate('Nuovo flash a {km} da te.', { km });
  }
  if (artist) {
    const who = artist.displayName;
    return style
      ? translate('Nuovo flash {style} di {who}.', { style, who })
      : translate('Nuovo flash di {who}.', { who });
  }
  return style ? translate('Nuovo flash {style}.', { style }) : translate('Nuovo flash.');
}

function untilText(until: Instant, zone: string): string {
  return isItalianLocale()
    ? `fino ${formatPrepositionDate('al', until, zone, true)}`
    : formatUntilDate(until, zone);
}

/** "dal 7 al 10 novembre", "dal 28 ottobre al 2 novembre", "l’8 maggio" */
function stayText(startsAt: Instant, endsAt: Instant, zone: string): string {
  if (daysBetweenInstants(startsAt, endsAt, zone) < 1) {
    return formatPrepositionDate('il', startsAt, zone, true);
  }
  if (!isItalianLocale()) {
    const [start, end] = [startsAt, endsAt].map((day) => formatDayMonth(day, zone));
    return translate('dal {start} al {end}', { start, end });
  }
  const [first, last] = [startsAt, endsAt].map((day) => zonedParts(zone, day));
  const from =
    first.month === last.month && first.year === last.year
      ? formatPrepositionDay('dal', first.day)
      : formatPrepositionDate('dal', startsAt, zone, true);
  return `${from} ${formatPrepositionDate('al', endsAt, zone, true)}`;
}

export function eventLink({ target, artist }: AlertEvent): readonly string[] | null {
  if (target?.kind === 'FLASH') return ['/app/flash'];
  const slug = artist?.slug ?? target?.slug;
  if (slug) return ['/artisti', slug];
  return target?.kind === 'GUEST_SPOT' ? ['/app/guest-spot'] : null;
}

/** Appends the older events. Pages can overlap, so duplicates are left out. */
export function mergeEvents(held: readonly AlertEvent[], older: readonly AlertEvent[]): AlertEvent[] {
  return [...held, ...older.filter(({ id }) => !held.some((event) => event.id === id))];
}
