/** Texts for proposals: price, hours, dates, deposit and terms. */
import type {
  Deposit,
  HeldDeposit,
  LeftDeposit,
  OfferedSlot,
  Proposal,
  ProposalDeposit,
} from '../../../../contract/projects.ts';
import type { Instant } from '../../../../contract/shared.ts';
import { webLink } from '../contacts/web-link.ts';
import { formatDayMonth, formatDayMonthLong, formatWeekdayDate, slotWhenText } from '../dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, HOUR_MS } from '../dates/day-keys.ts';
import { formatTime, formatTimeRange } from '../dates/times.ts';
import { formatDecimal, formatHoursOrDays } from '../measures.ts';
import { formatMoney } from '../money.ts';
import { DOT_SEPARATOR, joinParts, sentence } from '../short-texts.ts';
import { msg, translate } from '../translate.ts';
import { PAYMENT_METHOD_LABELS } from './payment-methods.ts';

export interface ProposalFigures {
  readonly price: string | null;
  readonly hours: string | null;
  readonly hoursCaption: string;
}

export interface SlotOption {
  readonly day: string;
  readonly time: string;
}

export interface MoneyRow {
  readonly value: string;
  readonly caption: string;
  /** `lime` for a paid amount, `warn` for one that is still due. */
  readonly tone: 'lime' | 'warn' | 'text';
}

/** 3 means three or more. */
const isOpenEnded = (sessions: number) => sessions >= 3;

/** Returns the hours of all sessions together. `hours` is the length of each session. */
export function estimatedHoursText(hours: number, sessions?: number | null): string {
  const count = sessions || 1;
  return `${formatDecimal(hours * count)}${isOpenEnded(count) ? '+' : ''} h`;
}

export function sessionsText(count: number): string {
  if (isOpenEnded(count)) return translate('3+ sedute');
  return count === 1 ? translate('{n} seduta', { n: count }) : translate('{n} sedute', { n: count });
}

export function proposalFigures({
  quoteCents,
  estimatedHours,
  sessions,
}: Pick<Proposal, 'quoteCents' | 'estimatedHours' | 'sessions'>): ProposalFigures {
  return {
    price: quoteCents === null ? null : formatMoney(quoteCents),
    hours: estimatedHours === null ? null : estimatedHoursText(estimatedHours, sessions),
    hoursCaption: joinParts(translate('totali'), sessions ? sessionsText(sessions) : ''),
  };
}

/** Returns the dates that can still be chosen, soonest first. */
export function offeredSlots(slots: readonly OfferedSlot[] | undefined): OfferedSlot[] {
  return (slots ?? [])
    .filter(({ status }) => status === 'OFFERED')
    .sort((a, b) => Date.parse(a.startsAt) - Date.parse(b.startsAt));
}

/** Says that none of the `count` dates of a proposal can be chosen any more. */
export function lostDatesText(count: number, artist: string): string {
  const text =
    count === 1
      ? msg('La data proposta non vale più: {name} può mandartene altre.')
      : msg('Le date proposte non valgono più: {name} può mandartene altre.');
  return translate(text, { name: artist });
}

export function slotChipLabel({ startsAt }: OfferedSlot, zone = DEFAULT_TIME_ZONE): string {
  return formatDayMonth(startsAt, zone);
}

/** Includes the city, because artists travel. */
export function slotOption({ startsAt, endsAt, place }: OfferedSlot, zone = DEFAULT_TIME_ZONE): SlotOption {
  return {
    day: formatWeekdayDate(startsAt, zone),
    time: joinParts(formatTimeRange(startsAt, endsAt, zone), place?.city),
  };
}

export function cancellationText(hours: number | null): string {
  return hours && hours > 0 ? translate('fino a {window} prima', { window: formatHoursOrDays(hours) }) : '';
}

/** Returns the end of free cancellation. Null if the terms don't mention it, or if that time has passed. */
export function freeCancellationEnd(
  startsAt: Instant,
  hours: number | null,
  now = Date.now(),
): Instant | null {
  const end = Date.parse(startsAt) - (hours ?? 0) * HOUR_MS;
  return hours && end >= now ? new Date(end).toISOString() : null;
}

export function hasDeposit<D extends { readonly amountCents: number }>(
  deposit: D | null | undefined,
): deposit is D {
  return !!deposit && deposit.amountCents > 0;
}

/** Returns the URL where the deposit is paid, or null if it is paid already or can't be paid online. */
export function paymentPage(deposit: ProposalDeposit | Deposit | null | undefined): string | null {
  if (!hasDeposit(deposit) || ('state' in deposit && deposit.state !== 'DUE')) return null;
  return webLink(deposit.paymentLink);
}

export function confirmLabel(deposit: ProposalDeposit | null): string {
  return deposit && paymentPage(deposit)
    ? translate('Paga {amount} e conferma', { amount: formatMoney(deposit.amountCents) })
    : translate('Conferma appuntamento');
}

/** Adds the artist's deadline for confirming the deposit. After that, the client loses the date. */
export function withLoss(text: string, lostAt: Instant | undefined): string {
  if (!lostAt) return text;
  const loss = translate('Da confermare entro: {when}, altrimenti la data torna libera', {
    when: slotWhenText(lostAt),
  });
  return `${text} ${sentence(loss)}`;
}

/** Payment pages don't report back to the app, so the artist has to confirm the deposit. */
export const awaitedDepositText = (artist: string, { amountCents }: Pick<Deposit, 'amountCents'>): string =>
  translate('{name} conferma la data quando riceve la caparra di {amount}.', {
    name: artist,
    amount: formatMoney(amountCents),
  });

/** Terms of a deposit that is due, for pages and emails. */
export const deadlineLines = (
  { dueAt, released, mayBePaid }: Pick<Deposit, 'dueAt' | 'released' | 'mayBePaid'>,
  artist: string,
): string[] => [
  ...(mayBePaid ? [alreadyPaidText(artist)] : []),
  ...(dueAt ? [deadlineText(dueAt, released, artist)] : []),
  ...(released ? [translate('Senza caparra la data torna libera.')] : []),
];

/** A date that wasn't released at the deadline stays until the artist cancels it. */
const deadlineText = (dueAt: Instant, released: boolean | undefined, artist: string): string =>
  released || Date.parse(dueAt) > Date.now()
    ? translate('Da versare entro: {when}', { when: slotWhenText(dueAt) })
    : translate('La data resta tua finché {artist} non la annulla.', { artist });

export const saysWhereToPay = (deposit: Deposit): boolean =>
  Boolean(paymentPage(deposit) ?? deposit.note?.trim());

/** Says what a deposit that is due is for, and by when, how and where to pay it. Empty for any other deposit. */
export function dueLines(deposit: Deposit | null, artist: string): string[] {
  if (!hasDeposit(deposit) || deposit.state !== 'DUE') return [];
  return [
    awaitedDepositText(artist, deposit),
    ...deadlineLines(deposit, artist),
    depositHowTo(deposit),
    saysWhereToPay(deposit) ? '' : translate('Chiedi a {artist} dove versarla.', { artist }),
  ].filter(Boolean);
}

/**
 * Returns the payment methods and the artist's note. The note is needed with a payment page too, as it may say which
 * reference to give.
 */
export function depositHowTo(
  deposit: Pick<ProposalDeposit, 'amountCents' | 'methods' | 'note'> | null,
): string {
  if (!hasDeposit(deposit)) return '';
  const methods = deposit.methods
    .map((method) => translate(PAYMENT_METHOD_LABELS[method] ?? method))
    .join(DOT_SEPARATOR);
  const howTo = methods && translate('Come versarla: {methods}.', { methods });
  return [howTo, deposit.note?.trim()].filter(Boolean).join(' ');
}

/** Text for a cancelled appointment. `isLate` if the deposit wasn't confirmed in time. */
export function cancelledText(startsAt: Instant, isLate = false): string {
  const text = isLate
    ? msg(
        'L’appuntamento del {date} alle {time} è stato annullato: la caparra non è stata confermata in tempo.',
      )
    : msg('L’appuntamento del {date} alle {time} è stato annullato.');
  return translate(text, {
    date: formatDayMonthLong(startsAt, DEFAULT_TIME_ZONE),
    time: formatTime(startsAt, DEFAULT_TIME_ZONE),
  });
}

/** Texts about a deposit that isn't for a current appointment. `isOver` if there won't be another appointment. */
export function heldDepositLines(
  { amountCents, isPaid, mayBeLost = false }: HeldDeposit,
  artist: string,
  isOver = false,
): string[] {
  const amount = formatMoney(amountCents);
  if (isPaid && (isOver || mayBeLost)) {
    return [
      translate('Hai versato una caparra di {amount}: per parlarne scrivi a {artist}.', { amount, artist }),
    ];
  }
  return isPaid
    ? [translate('Caparra versata: {amount}', { amount }), keptDepositText(artist)]
    : [translate('Caparra: {amount}', { amount }), unconfirmedDepositText(artist)];
}

/** Text about a deposit with the previous artist, for the studio's desk or the artist who took over the request. */
export function leftDepositText({ artist, amountCents, isPaid }: LeftDeposit): string {
  const values = { amount: formatMoney(amountCents), artist: artist.displayName };
  return isPaid
    ? translate('Il cliente ha versato una caparra di {amount} a {artist}.', values)
    : translate('Il cliente può aver versato una caparra di {amount} a {artist}.', values);
}

/** Prefilled at the beginning of the proposal's note. */
export const paidToColleagueText = ({ artist, amountCents }: LeftDeposit): string =>
  translate('Hai già versato una caparra di {amount} a {artist}.', {
    amount: formatMoney(amountCents),
    artist: artist.displayName,
  });

export const keptDepositText = (artist: string): string =>
  translate(
    'Per la prossima data con {artist} non serve un’altra caparra. Se vuoi indietro quella che hai versato, scrivi a {artist}.',
    { artist },
  );

export const unconfirmedDepositText = (artist: string): string =>
  `${translate('{artist} non ha confermato la caparra.', { artist })} ${alreadyPaidText(artist)}`;

export const alreadyPaidText = (artist: string): string =>
  translate('Se l’hai già versata, non versarla di nuovo: scrivi a {artist}.', { artist });

/** Returns the deposit and the remaining amount, or only the price if there is no deposit. */
export function depositRows(quoteCents: number | null, deposit: Deposit | null): MoneyRow[] {
  if (!hasDeposit(deposit) || deposit.state === 'NONE') {
    return quoteCents === null ? [] : [moneyRow(quoteCents, translate('stima totale'))];
  }
  const remaining =
    deposit.remainingCents ?? (quoteCents === null ? null : Math.max(0, quoteCents - deposit.amountCents));
  return [
    depositRow(deposit),
    ...(remaining === null ? [] : [moneyRow(remaining, translate('residuo stimato'))]),
  ];
}

function depositRow({ state, amountCents }: Deposit): MoneyRow {
  if (state === 'DUE') return { ...moneyRow(amountCents, translate('caparra da versare')), tone: 'warn' };
  const row = moneyRow(amountCents, translate('caparra'));
  return state === 'PAID_VERIFIED'
    ? { ...row, value: translate('{amount} pagati', { amount: row.value }), tone: 'lime' }
    : row;
}

function moneyRow(cents: number, caption: string): MoneyRow {
  return { value: formatMoney(cents), caption, tone: 'text' };
}
