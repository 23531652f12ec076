import type { AvailabilityHint as FullHint } from '../../../../contract/shared.ts';
import { unknownCase } from '../cases.ts';
import { formatInCity } from '../catalog/in-city.ts';
import { formatDateRange } from '../dates/date-ranges.ts';
import { formatDayMonth, formatPrepositionDate, monthNameOf } from '../dates/date-texts.ts';
import { DEFAULT_TIME_ZONE } from '../dates/day-keys.ts';
import { joinParts } from '../short-texts.ts';
import { translate } from '../translate.ts';

/** An artist's next availability, of which only the kind has to be known. */
export type AvailabilityHint = Pick<FullHint, 'kind'> & Partial<FullHint>;

export function formatAvailabilityHint(
  hint: AvailabilityHint | null | undefined,
  zone = DEFAULT_TIME_ZONE,
  long = false,
): string {
  if (!hint) return '';
  const { startsAt } = hint;
  switch (hint.kind) {
    case 'FIRST_SLOT':
      if (!startsAt) return '';
      return joinParts(
        long ? translate('Primo slot disponibile') : translate('Primo slot'),
        formatDayMonth(startsAt, zone),
      );
    case 'GUEST_SPOT':
      return joinParts(
        hint.city
          ? translate('Guest spot {where}', { where: formatInCity(hint.city) })
          : translate('Guest spot'),
        hintDates(hint, zone),
      );
    case 'CONVENTION':
      return joinParts(
        hint.city
          ? translate('Convention {where}', { where: formatInCity(hint.city) })
          : translate('Convention'),
        hintDates(hint, zone),
      );
    case 'BOOKS_OPEN':
      return translate('Books aperti');
    case 'BOOKS_OPENING':
      return startsAt
        ? translate('Books aperti {from}', { from: formatPrepositionDate('dal', startsAt, zone) })
        : translate('Books aperti presto');
    case 'BOOKS_OPENING_MONTH':
      return startsAt
        ? translate('Books aperti a {month}', { month: monthNameOf(startsAt, zone) })
        : translate('Books aperti presto');
    default:
      return unknownCase(hint.kind, '');
  }
}

/** The colour of the line that shows the hint. */
export function availabilityHintTone(hint: AvailabilityHint | null | undefined): 'violet' | 'lime' | 'grey' {
  if (hint?.kind === 'GUEST_SPOT') return 'violet';
  return hint?.kind === 'FIRST_SLOT' ? 'lime' : 'grey';
}

function hintDates({ startsAt, endsAt }: AvailabilityHint, zone: string): string {
  return startsAt ? formatDateRange(startsAt, endsAt, zone) : '';
}
