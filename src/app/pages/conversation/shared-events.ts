import type { ThreadItemData } from '../../../../contract/threads.ts';
import { formatDateTimeLong, formatDayMonth, formatPrepositionDate } from '../../domain/dates/date-texts.ts';
import { formatCm } from '../../domain/measures.ts';
import { formatMoney } from '../../domain/money.ts';
import { joinParts, quoted } from '../../domain/short-texts.ts';
import { midSentenceLabel } from '../../domain/brief/stored-names.ts';
import { styleDisplayName } from '../../domain/catalog/style-names.ts';
import { isItalianLocale, translate } from '../../domain/translate.ts';
import { zonesText } from '../../domain/brief/project-texts.ts';
import { estimatedHoursText, sessionsText } from '../../domain/requests/proposal-texts.ts';
import type { TimelineContext, TimelineSide } from './timeline.ts';

/** Event texts that are the same for client and artist. */
export const SHARED_EVENTS = {
  BRIEF_RECEIVED: ({ data, context }) => [
    translate('BRIEF RICEVUTO'),
    briefSummaryLine({ ...context, sizeCm: context.sizeCm ?? data.sizeCm ?? null }),
  ],
  PROPOSAL_SENT: ({ text, data }) => [
    translate('PROPOSTA INVIATA'),
    [proposalSummaryLine(data), text && quoted(text)].filter(Boolean).join('\n'),
  ],
  SLOT_OFFERED: ({ data, zone }) => [translate('NUOVA DATA PROPOSTA'), dateText(data.slot?.startsAt, zone)],
  DATE_CHOSEN: ({ data, zone }) => [translate('DATA SCELTA'), dateText(data.startsAt, zone)],
  BOOKED: ({ data, zone }) => [translate('APPUNTAMENTO CONFERMATO'), dateText(data.startsAt, zone)],
  DEPOSIT_DUE: ({ data, zone }) => [
    translate('CAPARRA DA VERSARE'),
    joinParts(moneyText(data.amountCents), dueText(data.dueAt, zone)),
  ],
  DEPOSIT_PAID: ({ data }) => [translate('CAPARRA PAGATA'), moneyText(data.amountCents)],
  DEPOSIT_DROPPED: ({ data }) =>
    data.reason === 'NEVER_PAID'
      ? [translate('CAPARRA NON VERSATA'), moneyText(data.amountCents)]
      : [
          translate('CAPARRA NON PIÙ VALIDA'),
          joinParts(moneyText(data.amountCents), translate('mai arrivata, restituita o persa')),
        ],
  RESCHEDULE_REQUESTED: ({ data, zone }) => [
    translate('SPOSTAMENTO RICHIESTO'),
    dateText(data.startsAt, zone),
  ],
  RESCHEDULED: ({ data, zone }) => [translate('APPUNTAMENTO SPOSTATO'), dateText(data.to, zone)],
  CANCELLED: ({ data, zone }) => [
    translate('APPUNTAMENTO ANNULLATO'),
    data.reason === 'DEPOSIT_EXPIRED'
      ? translate('Caparra non confermata in tempo')
      : dateText(data.startsAt, zone),
  ],
} satisfies TimelineSide['events'];

/** "Avambraccio sx · fineline · 12 cm" */
export function briefSummaryLine({ zones, styles, sizeCm }: TimelineContext): string {
  const style = styles.length ? midSentenceLabel(styleDisplayName(styles[0])) : '';
  return joinParts(zonesText(zones), style, sizeCm ? formatCm(sizeCm) : '');
}

/** "450 € · 3 h · 1 seduta" */
export function proposalSummaryLine({ quoteCents, estimatedHours, sessions }: ThreadItemData): string {
  return joinParts(
    moneyText(quoteCents),
    isNumber(estimatedHours) ? estimatedHoursText(estimatedHours, sessions) : '',
    isNumber(sessions) && sessions ? sessionsText(sessions) : '',
  );
}

function moneyText(cents: number | null | undefined): string {
  return isNumber(cents) ? formatMoney(cents) : '';
}

function dueText(dueAt: string | null | undefined, zone: string): string {
  if (!isInstant(dueAt)) return '';
  return isItalianLocale()
    ? `entro ${formatPrepositionDate('il', dueAt, zone)}`
    : translate('entro il {date}', { date: formatDayMonth(dueAt, zone) });
}

function dateText(instant: string | null | undefined, zone: string): string {
  return isInstant(instant) ? formatDateTimeLong(instant, zone) : '';
}

/** Old records may lack fields that newer ones have. */
function isNumber(value: number | null | undefined): value is number {
  return Number.isFinite(value);
}

function isInstant(text: string | null | undefined): text is string {
  return !Number.isNaN(Date.parse(text ?? ''));
}
