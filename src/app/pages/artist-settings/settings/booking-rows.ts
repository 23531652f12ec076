import { formatDuration } from '../../../domain/measures.ts';
import { upperCase } from '../../../domain/platform-formats.ts';
import { translate } from '../../../domain/translate.ts';
import type { SettingRow } from '../../../ui/settings-row-model.ts';
import { hoursOption, NONE, onPayment, option, selectRow, type SettingsRowContext } from './row-parts.ts';

const USUAL_NOTICES = [24, 48, 72];

export function bookingRows({ s: { booking, payments } }: SettingsRowContext): SettingRow[] {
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
    },
    {
      kind: 'money',
      id: 'deposit',
      label: translate('Caparra predefinita'),
      value: depositEuros,
      min: 0,
      max: Math.max(1000, depositEuros),
      step: 25,
    },
    selectRow(
      'depositDue',
      translate('Scadenza caparra'),
      [...[24, 48, 72].map(hoursOption), option(NONE, translate('Nessuna scadenza'))],
      deposit.dueHours,
    ),
    {
      kind: 'toggle',
      id: 'releaseUnpaid',
      label: translate('Libera lo slot non pagato'),
      sub: translate('Alla scadenza lo slot torna disponibile'),
      on: deposit.releaseUnpaidSlot,
    },
    {
      kind: 'select',
      id: 'cancellation',
      label: translate('Preavviso di disdetta'),
      options: [...USUAL_NOTICES.map(hoursOption), option('custom', translate('Personalizzato'))],
      value: isUsualNotice ? String(cancellationHours) : 'custom',
      ...(!isUsualNotice && { valueLabel: noticeLabel(cancellationHours) }),
    },
    {
      kind: 'seg',
      id: 'buffer',
      label: translate('Pausa tra le sedute'),
      options: [option(0), option(30, '30 min'), option(60, '60 min')],
      value: String(bufferMin),
    },
    selectRow(
      'maxPerDay',
      translate('Massimo sedute al giorno'),
      [option(1), option(2), option(3), option(NONE, translate('Nessun limite'))],
      maxPerDay,
    ),
    selectRow(
      'defaultBooking',
      translate('Durata predefinita'),
      [
        ...[2, 3, 4].map((n) => option(n * 60, translate('{n} ore', { n }))),
        option(NONE, translate('Nessuna')),
      ],
      defaultBookingMin,
      (minutes) => upperCase(formatDuration(Number(minutes))),
    ),
  ];
}

function noticeLabel(hours: number): string {
  if (hours >= 72 && hours % 24 === 0) return translate('{n} GIORNI', { n: hours / 24 });
  return hours === 1 ? translate('1 ORA') : translate('{n} ORE', { n: hours });
}
