import type { StudioNotificationKind } from '../../../../../contract/studios.ts';
import { msg, translate } from '../../../domain/translate.ts';
import type { ToggleItem } from '../../../ui/toggle-list-card.ts';

const STUDIO_NOTIFICATION_ROWS: Readonly<
  Record<StudioNotificationKind, { readonly label: string; readonly sub: string }>
> = {
  NEW_REQUEST: { label: msg('Nuova richiesta'), sub: msg('Quando arriva una richiesta allo studio.') },
  REQUEST_UNASSIGNED_24H: {
    label: msg('Richiesta non assegnata da 24 ore'),
    sub: msg('Il promemoria che evita la richiesta dimenticata.'),
  },
  CALENDAR_CONFLICT: {
    label: msg('Conflitto calendario'),
    sub: msg('Due appuntamenti sullo stesso artista.'),
  },
  STATION_CONFLICT: {
    label: msg('Conflitto postazione'),
    sub: msg('Due appuntamenti sulla stessa postazione.'),
  },
  GUEST_ARRIVING: { label: msg('Guest in arrivo'), sub: msg('Tre giorni prima dell’arrivo.') },
  ARTIST_ASSIGNED: {
    label: msg('Artista assegnato'),
    sub: msg('All’artista, quando una richiesta diventa sua.'),
  },
};

export interface NotificationItem extends ToggleItem {
  readonly id: StudioNotificationKind;
}

/** Switches for the studio's notifications. All are on, except for the kinds in `off`. */
export function studioNotificationItems(off: readonly StudioNotificationKind[]): NotificationItem[] {
  const kinds = Object.keys(STUDIO_NOTIFICATION_ROWS) as StudioNotificationKind[];
  return kinds.map((id) => ({
    id,
    label: translate(STUDIO_NOTIFICATION_ROWS[id].label),
    sub: translate(STUDIO_NOTIFICATION_ROWS[id].sub),
    on: !off.includes(id),
  }));
}
