/** Texts for the conflicts of an appointment in a studio. */
import type { BookingConflict } from '../../../../../contract/shared.ts';
import { dayNumberText, noonOfKey } from '../../../domain/dates/calendar-days.ts';
import { monthLongName } from '../../../domain/dates/calendar-names.ts';
import {
  formatDayMonthLong,
  formatPrepositionDate,
  formatPrepositionDay,
} from '../../../domain/dates/date-texts.ts';
import { type DateKey, parseDateKey } from '../../../domain/dates/day-keys.ts';
import { formatTime } from '../../../domain/dates/times.ts';
import { isItalianLocale, translate } from '../../../domain/translate.ts';

/** Whether the time is impossible for every artist. */
export const isHardConflict = ({ rule }: BookingConflict): boolean =>
  rule === 'STATION_DOUBLE' || rule === 'OUTSIDE_STUDIO_HOURS';

/** Texts for the conflicts, grouped into those of the station and those of the artist. */
export function conflictCards(
  conflicts: readonly BookingConflict[],
  artist: string,
  day: DateKey,
  zone: string,
): { readonly station: string[]; readonly person: string[] } {
  const lines = (ofStation: boolean) => [
    ...new Set(
      conflicts
        .filter(({ rule }) => (rule === 'STATION_DOUBLE') === ofStation)
        .map((conflict) => studioConflictLine(conflict, artist, day, zone)),
    ),
  ];
  return { station: lines(true), person: lines(false) };
}

export function studioConflictLine(
  conflict: BookingConflict,
  artist: string,
  day: DateKey,
  zone: string,
): string {
  const { rule, otherName: other, startsAt, endsAt, workFrom, workTo, guestFrom, guestTo } = conflict;
  const taken = { from: formatTime(startsAt, zone), to: formatTime(endsAt, zone) };
  const hours = workFrom && workTo ? { from: workFrom, to: workTo } : null;
  const when = dayText(day);
  const who = artist.trim() || translate('L’artista');
  switch (rule) {
    case 'STATION_DOUBLE': {
      const station = conflict.stationName ?? translate('La postazione');
      return other
        ? translate('{station} è già occupata dalle {from} alle {to} da {other}.', {
            station,
            other,
            ...taken,
          })
        : translate('{station} è già occupata dalle {from} alle {to}.', { station, ...taken });
    }
    case 'OUTSIDE_STUDIO_HOURS':
      return hours
        ? translate('Lo studio il {when} è aperto dalle {from} alle {to}.', { when, ...hours })
        : translate('Lo studio il {when} è chiuso.', { when });
    case 'ARTIST_DOUBLE':
      return other
        ? translate('{who} ha già {other} dalle {from} alle {to}.', { who, other, ...taken })
        : translate('{who} ha già un impegno dalle {from} alle {to}.', { who, ...taken });
    case 'GUEST_OUTSIDE':
      return guestFrom && guestTo
        ? translate('{who} è qui {range}: il {when} non è in negozio, qualunque postazione tu scelga.', {
            who,
            when,
            range: stayText(guestFrom, guestTo),
          })
        : translate('{who} il {when} non è in negozio, qualunque postazione tu scelga.', { who, when });
    default:
      return hours
        ? translate('{who} il {when} lavora dalle {from} alle {to}.', { who, when, ...hours })
        : translate('{who} il {when} non lavora: non è in negozio, qualunque postazione tu scelga.', {
            who,
            when,
          });
  }
}

const dayText = (day: DateKey) => formatDayMonthLong(noonOfKey(day), 'UTC');

/** "dal 3 al 9 maggio", "dal 28 aprile al 3 maggio" */
function stayText(from: DateKey, to: DateKey): string {
  const [first, last] = [parseDateKey(from), parseDateKey(to)];
  const isOneMonth = first.month === last.month;
  if (isItalianLocale()) {
    const start = isOneMonth
      ? formatPrepositionDay('dal', first.day)
      : formatPrepositionDate('dal', noonOfKey(from), 'UTC', true);
    return `${start} ${formatPrepositionDate('al', noonOfKey(to), 'UTC', true)}`;
  }
  return isOneMonth
    ? translate('dal {from} al {to} {month}', {
        from: dayNumberText(first.day),
        to: dayNumberText(last.day),
        month: monthLongName(last.month),
      })
    : translate('dal {from} al {to}', { from: dayText(from), to: dayText(to) });
}
