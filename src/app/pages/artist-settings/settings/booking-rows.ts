import type { ArtistSettings } from '../../../../../contract/settings.ts';
import { upperCase } from '../../../domain/intl-formats.ts';
import { formatDuration } from '../../../domain/measures.ts';
import { translate } from '../../../domain/translate.ts';
import { patch, saveFields, saveIntent, sheetIntent, type SettingsChange } from './intents.ts';
import {
  hoursOption,
  NONE,
  numberOrNull,
  onPayment,
  option,
  selectRow,
  type SettingsRow,
  type SettingsRowContext,
} from './row-parts.ts';

const USUAL_NOTICES = [24, 48, 72];

export function bookingRows({ s: { booking, payments } }: SettingsRowContext): SettingsRow[] {
  const { deposit, cancellationHours, bufferMin, maxPerDay, defaultBookingMin } = booking;
  const depositEuros = Math.round(deposit.amountCents / 100);
  const isUsualNotice = USUAL_NOTICES.includes(cancellationHours);
  return [
    {
      kind: 'toggle',
      id: 'confirmOnDeposit',
      label: translate('Conferma con caparra'),
      ...onPayment(payments, {
        on: deposit.confirmOnDeposit,
        sub: translate('Il booking passa a Confermato quando la caparra risulta pagata'),
      }),
      asks: ({ value: confirmOnDeposit }) =>
        saveIntent('payments', { confirmOnDeposit }, changeDeposit({ confirmOnDeposit })),
    },
    {
      kind: 'money',
      id: 'deposit',
      label: translate('Caparra predefinita'),
      value: depositEuros,
      min: 0,
      max: Math.max(1000, depositEuros),
      step: 25,
      asks: ({ value }) => {
        const depositCents = Math.max(0, Math.round(value)) * 100;
        return saveIntent('payments', { depositCents }, changeDeposit({ amountCents: depositCents }));
      },
    },
    selectRow(
      'depositDue',
      translate('Scadenza caparra'),
      [...[24, 48, 72].map(hoursOption), option(NONE, translate('Nessuna scadenza'))],
      deposit.dueHours,
      (value) => {
        const depositDueHours = numberOrNull(value) as 24 | 48 | 72 | null;
        return saveIntent('payments', { depositDueHours }, changeDeposit({ dueHours: depositDueHours }));
      },
    ),
    {
      kind: 'toggle',
      id: 'releaseUnpaid',
      label: translate('Libera lo slot non pagato'),
      sub: translate('Alla scadenza lo slot torna disponibile'),
      on: deposit.releaseUnpaidSlot,
      asks: ({ value: releaseUnpaidSlot }) =>
        saveIntent('payments', { releaseUnpaidSlot }, changeDeposit({ releaseUnpaidSlot })),
    },
    {
      kind: 'select',
      id: 'cancellation',
      label: translate('Preavviso di disdetta'),
      options: [...USUAL_NOTICES.map(hoursOption), option('custom', translate('Personalizzato'))],
      value: isUsualNotice ? String(cancellationHours) : 'custom',
      ...(!isUsualNotice && { valueLabel: noticeLabel(cancellationHours) }),
      asks: ({ value }) =>
        value === 'custom' ? sheetIntent('cancellation', 'cancellation') : noticeIntent(Number(value)),
    },
    {
      kind: 'seg',
      id: 'buffer',
      label: translate('Pausa tra le sedute'),
      options: [option(0), option(30, '30 min'), option(60, '60 min')],
      value: String(bufferMin),
      asks: ({ value }) => {
        const chosen = Number(value) as 0 | 30 | 60;
        return chosen === bufferMin ? null : saveFields('booking', { bufferMin: chosen });
      },
    },
    selectRow(
      'maxPerDay',
      translate('Massimo sedute al giorno'),
      [option(1), option(2), option(3), option(NONE, translate('Nessun limite'))],
      maxPerDay,
      (value) => saveFields('booking', { maxPerDay: numberOrNull(value) as 1 | 2 | 3 | null }),
    ),
    selectRow(
      'defaultBooking',
      translate('Durata predefinita'),
      [
        ...[2, 3, 4].map((n) => option(n * 60, translate('{n} ore', { n }))),
        option(NONE, translate('Nessuna')),
      ],
      defaultBookingMin,
      (value) => saveFields('booking', { defaultBookingMin: numberOrNull(value) as 120 | 180 | 240 | null }),
      (minutes) => upperCase(formatDuration(Number(minutes))),
    ),
  ];
}

function noticeLabel(hours: number): string {
  if (hours >= 72 && hours % 24 === 0) return translate('{n} GIORNI', { n: hours / 24 });
  return hours === 1 ? translate('1 ORA') : translate('{n} ORE', { n: hours });
}

/**
 * Returns an intent that saves how many hours before an appointment clients can still cancel without losing
 * their deposit.
 */
export function noticeIntent(cancellationHours: number) {
  const fields = { cancellationHours };
  return saveIntent('booking', fields, (settings) =>
    patch('booking', fields)(patch('payments', fields)(settings)),
  );
}

function changeDeposit(fields: Partial<ArtistSettings['booking']['deposit']>): SettingsChange {
  return (settings) => patch('booking', { deposit: { ...settings.booking.deposit, ...fields } })(settings);
}
