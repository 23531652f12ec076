/** The kinds of email that a client can turn on or off. */
import type {
  ClientNotificationKind,
  NotificationCounts,
  NotificationSettings,
} from '../../../../../contract/account.ts';
import { msg } from '../../../domain/translate.ts';

export interface NotificationItem {
  readonly key: ClientNotificationKind;
  readonly label: string;
  readonly sub: string;
  readonly on: boolean;
}

const CLIENT_NOTIFICATION_TEXTS: Readonly<
  Record<ClientNotificationKind, Pick<NotificationItem, 'label' | 'sub'>>
> = {
  PROPOSAL_RECEIVED: {
    label: msg('Proposte dei tatuatori'),
    sub: msg('Quando qualcuno ti propone una data o un prezzo.'),
  },
  INFO_REQUESTED: {
    label: msg('Domande sul tuo brief'),
    sub: msg('Quando un tatuatore ti chiede un dettaglio.'),
  },
  NEW_MESSAGE: { label: msg('Nuovi messaggi'), sub: msg('Le risposte nelle conversazioni.') },
  APPOINTMENT_REMINDER: {
    label: msg('Promemoria appuntamenti'),
    sub: msg('Il giorno prima di ogni appuntamento.'),
  },
  ALERT_MATCH: { label: msg('I miei avvisi'), sub: msg('Quando scatta una delle tue regole.') },
  NEWS: { label: msg('Novità da Vellora'), sub: msg('Poche email, solo quando cambia qualcosa.') },
};

/** Returns all kinds with their settings. A kind without a stored setting is on, except for news. */
export function notificationItems(settings: NotificationSettings | null): NotificationItem[] {
  const kinds = Object.keys(CLIENT_NOTIFICATION_TEXTS) as ClientNotificationKind[];
  return kinds.map((key) => {
    const stored = settings?.items.find((item) => item.key === key);
    return { key, ...CLIENT_NOTIFICATION_TEXTS[key], on: stored?.on ?? key !== 'NEWS' };
  });
}

export function countNotifications(items: readonly NotificationItem[]): NotificationCounts {
  return { on: items.filter(({ on }) => on).length, total: items.length };
}
