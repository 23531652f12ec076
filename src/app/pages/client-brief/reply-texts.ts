/** Texts of an artist's reply, as the client reads them. */
import type { Project, Reply, ReplyState } from '../../../../contract/projects.ts';
import { isOneOf } from '../../domain/cases.ts';
import { formatPrepositionDate } from '../../domain/dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, type Instant } from '../../domain/dates/day-keys.ts';
import { daysBetweenInstants } from '../../domain/dates/days-ago.ts';
import { formatMoney } from '../../domain/money.ts';
import { cancelledText, heldDepositLines } from '../../domain/requests/proposal-texts.ts';
import { declineReasonSentence } from '../../domain/requests/request-answers.ts';
import { firstWord } from '../../domain/short-texts.ts';
import { msg, translate } from '../../domain/translate.ts';

export const WITHDRAWN_TEXT = msg('Hai rinunciato: la richiesta è chiusa.');
export const REPLY_CLOSED_HINT = msg('Con lo stesso progetto puoi cercare altri artisti.');

/**
 * - `SESSION_DONE`: the last booked session is over, but more may follow.
 * - `DATE_PASSED`: the date was never certain (`TO_CONFIRM`), so nobody knows whether the session took place.
 */
export type ShownState = ReplyState | 'SESSION_DONE' | 'DATE_PASSED';

export function shownState({ state, appointment }: Reply, now: Instant = Date.now()): ShownState {
  if (!isOneOf(state, 'BOOKED', 'TO_CONFIRM') || !appointment) return state;
  const { startsAt, endsAt = startsAt } = appointment;
  if (new Date(endsAt) >= new Date(now)) return state;
  return state === 'BOOKED' ? 'SESSION_DONE' : 'DATE_PASSED';
}

type Awaited = Pick<Reply, 'sentAt'> & {
  readonly artist: Pick<Reply['artist'], 'respondsInDays'>;
};

/** Says when the request was sent, and how soon the artist usually responds, if that is known. */
export function waitingLine({ sentAt, artist }: Awaited, zone = DEFAULT_TIME_ZONE): string {
  const date = formatPrepositionDate('il', sentAt, zone, true);
  const sent = translate('Richiesta inviata {date}.', { date });
  const { respondsInDays: days } = artist;
  return days === null || days < 0 ? sent : `${sent} ${responseHabit(days)}`;
}

/** Days after which a studio's desk is overdue. */
const DESK_DAYS = 3;

/** Whether to suggest other artists: one of those asked is late, or none will respond any more. */
export function needsOthers(
  { waitsAtStudio, studioMember }: Pick<Project, 'waitsAtStudio' | 'studioMember'>,
  replies: readonly Reply[],
): boolean {
  if (!waitsAtStudio) return replies.every(isClosed) || replies.some(({ isLate }) => isLate);
  return !studioMember?.hasBooked && daysBetweenInstants(waitsAtStudio, Date.now()) > DESK_DAYS;
}

function responseHabit(days: number): string {
  if (days === 0) return translate('Di solito risponde in giornata.');
  return days === 1
    ? translate('Di solito risponde entro {n} giorno.', { n: days })
    : translate('Di solito risponde entro {n} giorni.', { n: days });
}

/** Status of a project that was sent to a studio, while no artist with a page has it. */
export function studioText({
  targetStudio,
  declinedByStudio,
  waitsAtStudio,
  studioMember,
}: Pick<Project, 'targetStudio' | 'declinedByStudio' | 'waitsAtStudio' | 'studioMember'>): string | null {
  if (!targetStudio) return null;
  const { name } = targetStudio;
  if (declinedByStudio) return translate('{artist} non può prendere il tuo progetto', { artist: name });
  if (studioMember) return translate('Ti risponde {name}', { name: studioMember.name });
  return waitsAtStudio ? translate('{name} sceglie chi ti risponde', { name }) : null;
}

/** Whether no artist will respond any more, and no studio is looking for one. */
export function isOver(
  { waitsAtStudio }: Pick<Project, 'waitsAtStudio'>,
  replies: readonly Reply[],
): boolean {
  return !waitsAtStudio && replies.every(isClosed);
}

const isClosed = ({ state }: Reply): boolean => isOneOf(state, 'DECLINED', 'WITHDRAWN', 'GONE');

/** Says which date was cancelled. */
export function cancelledLine({ cancelled, state }: Reply): string {
  return cancelled && state !== 'GONE' ? cancelledText(cancelled.startsAt, cancelled.isLate) : '';
}

/**
 * Tells the client that the artist has deleted their account, and what that means for the appointment and the
 * deposit.
 */
export function closedAccountLines({ artist, lost }: Reply): string[] {
  return [
    `${translate('{artist} ha chiuso il suo account', { artist: artist.displayName })}.`,
    ...(lost?.startsAt ? [cancelledText(lost.startsAt)] : []),
    ...(lost?.dueCents
      ? [
          translate(
            'Se hai versato la caparra di {amount}, per parlarne con {artist} rispondi all’email che ti abbiamo mandato.',
            { amount: formatMoney(lost.dueCents), artist: artist.displayName },
          ),
        ]
      : []),
    ...(lost?.paidCents
      ? [
          translate(
            'Avevi versato una caparra di {amount}: per parlarne con {artist} rispondi all’email che ti abbiamo mandato.',
            { amount: formatMoney(lost.paidCents), artist: artist.displayName },
          ),
        ]
      : []),
  ];
}

/** Texts about a deposit for an appointment that didn't take place. */
export function heldMoneyLines({ held, state, artist }: Reply): string[] {
  // `GONE` has its own texts. With `DATE_CHOSEN`, the card shows the deposit that is due now.
  if (!held || state === 'GONE' || state === 'DATE_CHOSEN') return [];
  const isClosed = state === 'DECLINED' || state === 'WITHDRAWN';
  return heldDepositLines(held, artist.displayName, isClosed);
}

export function askingLine(displayName: string): string {
  return translate('{name} vuole sapere una cosa', { name: firstWord(displayName) || displayName });
}

interface Decline {
  readonly reason?: string | null;
  readonly note?: string | null;
  readonly studio?: string | null;
}

/** The artist's own words take precedence over the reason picked from a list. */
export function declineText(decline: Decline | null): string {
  if (decline?.studio) return translate('{studio} ha declinato il progetto.', { studio: decline.studio });
  const words = decline?.note?.trim() || declineReasonSentence(decline?.reason);
  return words || translate('Ha declinato il progetto.');
}

export function withdrawUndoLabel({ state, artist }: Reply): string {
  const name = artist.displayName;
  return state === 'WAITING'
    ? translate('Hai ritirato la richiesta a {name}', { name })
    : translate('Hai rinunciato alla proposta di {name}', { name });
}

/** Whether the client asked for another proposal and hasn't got it yet. */
export const isChangePending = ({ changeRequestedAt }: Reply): boolean => changeRequestedAt !== null;

export function changeLine({ changeRequestedAt, artist }: Reply, zone = DEFAULT_TIME_ZONE): string {
  if (!changeRequestedAt) return '';
  return translate('Hai chiesto una modifica {date}: {name} ti manda una nuova proposta.', {
    date: formatPrepositionDate('il', changeRequestedAt, zone, true),
    name: artist.displayName,
  });
}

export function passedLine(
  passedFrom: { readonly displayName: string },
  artist: { readonly displayName: string },
): string {
  return translate('{from} ha passato la tua richiesta a {to}, dello stesso studio.', {
    from: passedFrom.displayName,
    to: artist.displayName,
  });
}
