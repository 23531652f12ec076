/** Card of a convention, with the artists from its line-up who have a page here. */
import type { Convention } from '../../../../../contract/discovery.ts';
import { type LineupRow, lineupRowFromSlots } from '../../../domain/artists/artist-rows.ts';
import { formatDateRangeLong } from '../../../domain/dates/date-ranges.ts';
import { formatFullDate } from '../../../domain/dates/date-texts.ts';
import { joinParts, joinWithCommas } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';
import { distanceTextNoBreak } from './distance-texts.ts';

export interface ConventionCard {
  readonly id: string;
  readonly name: string;
  readonly coverUrl: string | null;
  readonly when: string;
  readonly place: string;
  readonly count: string;
  readonly lineup: readonly { readonly row: LineupRow; readonly link: readonly string[] }[];
}

export function conventionCard(convention: Convention): ConventionCard {
  const { id, name, coverUrl, startsAt, endsAt, artists } = convention;
  return {
    id,
    name,
    coverUrl,
    when: endsAt ? formatDateRangeLong(startsAt, endsAt) : formatFullDate(startsAt),
    place: conventionPlaceLine(convention),
    count: conventionCountLine(convention),
    lineup: artists.map((artist) => ({ row: lineupRowFromSlots(artist), link: ['/artisti', artist.slug] })),
  };
}

function conventionPlaceLine({ venue, city, distanceKm, edition, tagline }: Convention): string {
  return joinParts(joinWithCommas(venue, city), distanceTextNoBreak(distanceKm), edition, tagline);
}

function conventionCountLine({ onPlatformCount: n, lineupComplete }: Convention): string {
  return joinParts(
    n > 0 ? translate('{n} su Vellora', { n }) : translate('ancora nessuno su Vellora'),
    lineupComplete ? '' : translate('elenco completo in uscita'),
  );
}
