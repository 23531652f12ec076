import type { ArtistNotificationKey, SmartRule } from '../../../../../contract/settings.ts';
import type { PaymentMethod } from '../../../../../contract/shared.ts';
import { withMember } from '../../../domain/changes.ts';
import { LOCALE_NAMES, LOCALES, type LocaleCode } from '../../../domain/locales.ts';
import { PAYMENT_METHOD_LABELS } from '../../../domain/requests/payment-methods.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { actionIntent, patch, saveFields, saveIntent, saveList, sheetIntent } from './intents.ts';
import {
  hoursOption,
  listRow,
  onPayment,
  option,
  selectRow,
  type SettingsRow,
  type SettingsRowContext,
} from './row-parts.ts';

export function paymentRows({ s: { payments, account } }: SettingsRowContext): SettingsRow[] {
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
      asks: ({ linked }) => (linked ? sheetIntent('paypal', 'payAccount') : actionIntent('paypal-connect')),
    },
    selectRow(
      'currency',
      translate('Valuta'),
      [option('EUR', 'EUR (€)'), option('USD', 'USD ($)'), option('GBP', 'GBP (£)')],
      account.currency,
      (value) => saveFields('account', { currency: value as 'EUR' | 'USD' | 'GBP' }),
    ),
    {
      kind: 'toggle',
      id: 'viaVellora',
      label: translate('Caparre tramite Vellora'),
      sub: translate('Senza account collegato le segni a mano'),
      on: viaVellora,
      ...(!connected && { blocked: true }),
      asks: ({ value }) => saveFields('payments', { viaVellora: value }),
    },
    {
      kind: 'toggle',
      id: 'autoConfirm',
      label: translate('Aggiorna lo stato automaticamente'),
      ...onPayment(payments, {
        on: autoConfirmOnPayment,
        sub: translate('Caparra pagata → booking confermato'),
      }),
      asks: ({ value }) => saveFields('payments', { autoConfirmOnPayment: value }),
    },
    { kind: 'head', id: 'h-declared', label: translate('Come ti pagano') },
    {
      kind: 'chips',
      id: 'methods',
      label: translate('Metodi accettati'),
      sub: translate('Il cliente li legge prima di confermare la data'),
      items: methods.map((method) => option(method, paymentMethodLabel(method))),
      asks: (touch) =>
        touch.kind === 'chip-add'
          ? sheetIntent('methods', 'methods')
          : saveList(
              'payments',
              'methods',
              methods,
              methods.filter((method) => method !== touch.value),
            ),
    },
    listRow('pay-link', {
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
    }),
  ];
}

export const paymentMethodLabel = (method: PaymentMethod) => translate(PAYMENT_METHOD_LABELS[method]);

/** A switch for a notification, or for a reminder with a choice of hours. */
type ArtistNotificationRow =
  | { readonly key: ArtistNotificationKey; readonly label: string; readonly sub?: string }
  | {
      readonly rule: SmartRule;
      readonly label: string;
      readonly hours: readonly number[];
      readonly setting: 'appointmentReminderHours' | 'proposalReminderHours';
    };

const ARTIST_NOTIFICATION_ROWS: readonly ArtistNotificationRow[] = [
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

export function notificationRows({ s: { notifications, payments } }: SettingsRowContext): SettingsRow[] {
  const { off, smartRulesOff, marketingOptIn } = notifications;
  const rows = ARTIST_NOTIFICATION_ROWS.map((row): SettingsRow => {
    const label = translate(row.label);
    if ('rule' in row) {
      const { rule, setting } = row;
      return {
        kind: 'timing',
        id: `r:${rule}`,
        label,
        on: !smartRulesOff.includes(rule),
        options: row.hours.map(hoursOption),
        value: String(notifications[setting]),
        asks: (touch) =>
          touch.kind === 'toggle'
            ? saveList(
                'notifications',
                'smartRulesOff',
                smartRulesOff,
                withMember(smartRulesOff, rule, !touch.value),
              )
            : saveFields('notifications', { [setting]: Number(touch.value) }),
      };
    }
    const { key, sub } = row;
    const shown = { on: !off.includes(key), ...(sub && { sub: translate(sub) }) };
    return {
      kind: 'toggle',
      id: `n:${key}`,
      label,
      ...(key === 'DEPOSIT_PAID' ? onPayment(payments, shown) : shown),
      asks: ({ value }) => saveList('notifications', 'off', off, withMember(off, key, !value)),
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
      asks: ({ value }) => saveFields('notifications', { marketingOptIn: value }),
    },
  ];
}

export function accountRows({ s: { account }, locale: shown }: SettingsRowContext): SettingsRow[] {
  return [
    { kind: 'text', id: 'email', label: translate('Email'), value: account.email },
    {
      kind: 'action',
      id: 'password',
      label: translate('Cambia password'),
      asks: () => sheetIntent('password', 'password'),
    },
    selectRow(
      'locale',
      translate('Lingua'),
      LOCALES.map((code) => option(code, LOCALE_NAMES[code])),
      shown ?? account.locale ?? 'it',
      (value) => {
        const locale = value as LocaleCode;
        return saveIntent('locale', { locale }, patch('account', { locale }));
      },
    ),
    {
      kind: 'action',
      id: 'logoutOthers',
      label: translate('Esci dagli altri dispositivi'),
      asks: () => sheetIntent('logout-others', 'logoutOthers'),
    },
    { kind: 'action', id: 'logout', label: translate('Esci'), asks: () => actionIntent('logout') },
    {
      kind: 'danger',
      id: 'delete',
      label: translate('Elimina account'),
      asks: () => sheetIntent('delete', 'delete'),
    },
  ];
}
