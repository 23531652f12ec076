import type { StudioGuest, WorkKind } from '../../../../../contract/studio-team.ts';
import { type Badge, guestBadge } from '../../../domain/artists/badges.ts';
import { formatDateRange } from '../../../domain/dates/date-ranges.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { stockImageStyles } from '../team/members.ts';

export const GUEST_WORK_OPTIONS: readonly { readonly value: WorkKind; readonly label: string }[] = [
  { value: 'CUSTOM', label: msg('Progetti custom') },
  { value: 'FLASH', label: msg('Flash') },
  { value: 'WALK_IN', label: msg('Walk-in') },
];

export interface GuestRow {
  readonly id: string;
  readonly name: string;
  readonly when: string;
  readonly meta: string;
  /** Null if the guest isn't coming, or hasn't accepted yet. */
  readonly badge: Badge | null;
  readonly photoUrl: string | null;
  readonly styles: string;
}

export function guestRow(guest: StudioGuest, zone: string): GuestRow {
  const { id, name, city, startsAt, endsAt, stationName, state, photoUrl, styles, asked } = guest;
  const isComing = guest.expected !== false && guest.accepted !== false;
  return {
    id,
    name,
    when: formatDateRange(startsAt, endsAt, zone, { upper: true, spaced: true }),
    meta: joinParts(
      city,
      guest.expected === false
        ? translate('Non è più nel team')
        : isComing || asked
          ? (stationName ?? translate('Da assegnare'))
          : translate('Invito scaduto'),
      asked &&
        translate('{dates}: deve ancora accettare', {
          dates: formatDateRange(asked.startsAt, asked.endsAt, zone),
        }),
    ),
    badge: isComing ? guestBadge(state === 'IN_PROGRESS') : null,
    photoUrl,
    styles: stockImageStyles(styles),
  };
}

/** Current guests first, then upcoming ones, both in order of arrival. */
export function sortGuests(guests: readonly StudioGuest[]): StudioGuest[] {
  const rank = ({ state, startsAt }: StudioGuest) => (state === 'IN_PROGRESS' ? '0' : '1') + startsAt;
  return guests.toSorted((one, other) => (rank(one) < rank(other) ? -1 : 1));
}

export function guestSlotsLabel(slots: number): string {
  if (slots <= 0) return translate('DA DECIDERE');
  return slots === 1 ? translate('1 SLOT') : translate('{n} SLOT', { n: slots });
}

/** Explains what happens when a stay is cancelled. */
export function guestRemovalNote({
  name,
  memberId,
  accepted,
}: Pick<StudioGuest, 'name' | 'memberId' | 'accepted'>): string {
  return [
    translate('Le date di {name} escono dal calendario e non partono più promemoria.', { name }),
    memberId &&
      accepted !== false &&
      translate('Resta nel team come guest: se ha già prenotazioni qui, l’agenda le segnala fuori date.'),
    translate('Non si recupera.'),
  ]
    .filter(Boolean)
    .join(' ');
}
