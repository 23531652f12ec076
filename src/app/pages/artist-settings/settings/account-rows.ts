import type { ArtistNotificationKey, SmartRule } from '../../../../../contract/settings.ts';
import type { PaymentMethod } from '../../../../../contract/shared.ts';
import { LOCALE_NAMES, LOCALES } from '../../../domain/locales.ts';
import { PAYMENT_METHOD_LABELS } from '../../../domain/payment-methods.ts';
import { msg, translate } from '../../../domain/translate.ts';
import type { SettingRow } from '../../../ui/settings-row-model.ts';
import { hoursOption, onPayment, option, selectRow, type SettingsRowContext } from './row-parts.ts';

export function paymentRows({ s: { payments, account } }: SettingsRowContext): SettingRow[] {
  const { connected, connectAvailable, viaVellora, autoConfirmOnPayment, methods, link, note } = payments;
  const canConnect = connected || connectAvailable;
  return [
    {
      kind: 'connect',
      id: 'payAccount',
      label: translate('Account pagamenti'),
      linked: connected,
      ...(!canConnect && {
        disabled: true,
        sub: translate('Il collegamento dei pagamenti arriva presto. Per ora le caparre si segnano a mano.'),
      }),
    },
    selectRow(
      'currency',
      translate('Valuta'),
      [option('EUR', 'EUR (€)'), option('USD', 'USD ($)'), option('GBP', 'GBP (£)')],
      account.currency,
    ),
    {
      kind: 'toggle',
      id: 'viaVellora',
      label: translate('Caparre tramite Vellora'),
      sub: translate('Senza account collegato le segni a mano'),
      on: viaVellora,
      ...(!connected && { blocked: true }),
    },
    {
      kind: 'toggle',
      id: 'autoConfirm',
      label: translate('Aggiorna lo stato automaticamente'),
      ...onPayment(payments, {
        on: autoConfirmOnPayment,
        sub: translate('Caparra pagata → booking confermato'),
      }),
    },
    { kind: 'head', id: 'h-declared', label: translate('Come ti pagano') },
    {
      kind: 'chips',
      id: 'methods',
      label: translate('Metodi accettati'),
      sub: translate('Il cliente li legge prima di confermare la data'),
      items: methods.map((method) => option(method, paymentMethodLabel(method))),
    },
    {
      kind: 'list',
      id: 'payLink',
      label: translate('Link per la caparra'),
      empty: translate('Nessun link'),
      single: true,
      items:
        link || note
          ? [
              {
                id: 'link',
                what: link?.replace(/^https?:\/\//i, '').replace(/\/+$/, '') ?? translate('Nessun link'),
                when: note?.trim() || translate('Si apre quando il cliente conferma la data'),
              },
            ]
          : [],
    },
  ];
}

export const paymentMethodLabel = (method: PaymentMethod) => translate(PAYMENT_METHOD_LABELS[method]);

/** A switch, or one that comes with a choice of hours. */
type ArtistNotificationRow =
  | { readonly key: ArtistNotificationKey; readonly label: string; readonly sub?: string }
  | {
      readonly rule: SmartRule;
      readonly label: string;
      readonly hours: readonly number[];
      readonly setting: 'appointmentReminderHours' | 'proposalReminderHours';
    };

export const ARTIST_NOTIFICATION_ROWS: readonly ArtistNotificationRow[] = [
  { key: 'NEW_REQUEST', label: msg('Nuova richiesta') },
  { key: 'CLIENT_REPLY', label: msg('Risposta del cliente') },
  { key: 'DEPOSIT_PAID', label: msg('Caparra pagata'), sub: msg('Il booking passa a confermato') },
  {
    key: 'CANCELLATION',
    label: msg('Cancellazione'),
    sub: msg('Alta priorità: apre il recupero della seduta'),
  },
  {
    rule: 'APPOINTMENT_REMINDER',
    label: msg('Promemoria appuntamento al cliente'),
    hours: [24, 48, 72],
    setting: 'appointmentReminderHours',
  },
  {
    key: 'SLOT_MATCH',
    label: msg('Slot libero con match compatibili'),
    sub: msg('Solo se esistono richieste davvero compatibili'),
  },
  {
    rule: 'PROPOSAL_REMINDER',
    label: msg('Proposta senza risposta'),
    hours: [12, 24, 48],
    setting: 'proposalReminderHours',
  },
  { key: 'DEPOSIT_EXPIRING', label: msg('Caparra in scadenza'), sub: msg('Prima che lo slot si liberi') },
  {
    key: 'BOOKS_LIMIT',
    label: msg('Books pieni o chiusura automatica'),
    sub: msg('Quando raggiungi il limite che hai messo'),
  },
];

export const notificationRowId = (row: ArtistNotificationRow) =>
  'key' in row ? `n:${row.key}` : `r:${row.rule}`;

export function notificationRows({ s: { notifications, payments } }: SettingsRowContext): SettingRow[] {
  const { off, smartRulesOff, marketingOptIn } = notifications;
  const rows = ARTIST_NOTIFICATION_ROWS.map((row): SettingRow => {
    const id = notificationRowId(row);
    const label = translate(row.label);
    if ('rule' in row) {
      return {
        kind: 'timing',
        id,
        label,
        on: !smartRulesOff.includes(row.rule),
        options: row.hours.map(hoursOption),
        value: String(notifications[row.setting]),
      };
    }
    const on = !off.includes(row.key);
    const shown = { on, ...(row.sub && { sub: translate(row.sub) }) };
    return {
      kind: 'toggle',
      id,
      label,
      ...(row.key === 'DEPOSIT_PAID' ? onPayment(payments, shown) : shown),
    };
  });
  return [
    ...rows,
    {
      kind: 'toggle',
      id: 'marketing',
      label: translate('Novità da Vellora'),
      sub: translate('Poche email, solo quando cambia qualcosa.'),
      on: marketingOptIn,
    },
  ];
}

export function accountRows({ s: { account }, locale }: SettingsRowContext): SettingRow[] {
  return [
    { kind: 'text', id: 'email', label: translate('Email'), value: account.email },
    { kind: 'action', id: 'password', label: translate('Cambia password') },
    selectRow(
      'locale',
      translate('Lingua'),
      LOCALES.map((code) => option(code, LOCALE_NAMES[code])),
      locale ?? account.locale ?? 'it',
    ),
    { kind: 'action', id: 'logoutOthers', label: translate('Esci dagli altri dispositivi') },
    { kind: 'action', id: 'logout', label: translate('Esci') },
    { kind: 'danger', id: 'delete', label: translate('Elimina account') },
  ];
}
