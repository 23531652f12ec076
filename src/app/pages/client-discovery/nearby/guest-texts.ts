/** Cards, texts and city filter of the guest spot board. */
import type { GuestSpot } from '../../../../../contract/discovery.ts';
import { midSentenceLabel } from '../../../domain/brief/stored-names.ts';
import { formatDateRange } from '../../../domain/dates/date-ranges.ts';
import { joinParts, joinWithCommas } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { distanceTextNoBreak } from './distance-texts.ts';

export const NEAR_ME_LABEL = msg('Vicino a me');

export interface GuestSpotCard {
  readonly id: string;
  readonly link: readonly string[];
  readonly name: string;
  readonly photoUrl: string | null;
  readonly when: string;
  readonly route: string;
  readonly slots: string;
  readonly isFull: boolean;
}

/** `near` is true if the client hasn't chosen a city. The card then shows the distance. */
export function guestSpotCard(spot: GuestSpot, near: boolean): GuestSpotCard {
  const { id, artist, startsAt, endsAt, distanceKm, slotsFree } = spot;
  return {
    id,
    link: ['/artisti', artist.slug],
    name: artist.displayName,
    photoUrl: artist.photoUrl,
    when: formatDateRange(startsAt, endsAt, undefined, { upper: true, spaced: true }),
    route: joinParts(guestRoute(spot), near ? distanceTextNoBreak(distanceKm) : ''),
    slots: guestSlotsLine(spot),
    isFull: slotsFree !== null && slotsFree <= 0,
  };
}

/** "Palermo → Tredici Aghi, Milano" */
function guestRoute({ venue, city, artist }: GuestSpot): string {
  return [artist.city?.trim(), joinWithCommas(venue, city)].filter(Boolean).join(' → ');
}

function guestSlotsLine({ slotsFree, waitlistOpen }: GuestSpot): string {
  if (slotsFree === null) return '';
  if (slotsFree <= 0)
    return waitlistOpen ? translate('Tutto pieno · lista d’attesa aperta') : translate('Tutto pieno');
  return slotsFree === 1
    ? translate('{n} slot ancora libero', { n: slotsFree })
    : translate('{n} slot ancora liberi', { n: slotsFree });
}

export function guestStyleEmptyText(styleName: string, city: string | null): string {
  const style = midSentenceLabel(styleName);
  return city
    ? translate('Nessun tatuatore in stile {style} in guest spot a {city}, per ora.', { style, city })
    : translate('Nessun tatuatore in stile {style} in guest spot, per ora.', { style });
}

/** Sorts by start date. If `near` is true, spots with the same start date are sorted by distance. */
export function sortGuestSpots(spots: readonly GuestSpot[], near: boolean): GuestSpot[] {
  const km = ({ distanceKm }: GuestSpot) => (near ? (distanceKm ?? Infinity) : 0);
  return spots.toSorted(
    (one, other) =>
      Date.parse(one.startsAt) - Date.parse(other.startsAt) ||
      Number(km(one) > km(other)) - Number(km(one) < km(other)),
  );
}

const GUEST_CITY_CHIPS_MAX = 6;

const isSame = (one: string, other: string | null) => one.toLowerCase() === other?.toLowerCase();

/** Returns the first few cities, and always includes the chosen one. */
export function guestCityChips(cities: readonly string[], chosen: string | null): string[] {
  const names = cities.filter((name) => name && name !== NEAR_ME_LABEL).slice(0, GUEST_CITY_CHIPS_MAX);
  return chosen && !names.some((name) => isSame(name, chosen))
    ? [chosen, ...names.slice(0, GUEST_CITY_CHIPS_MAX - 1)]
    : names;
}
