/** The status of a request for its artist, and the actions that it allows. */
import type {
  ArtistRequest,
  ArtistRequestDetail,
  ArtistRequestState,
} from '../../../../contract/requests.ts';
import { unknownCase } from '../../domain/cases.ts';
import { slotWhenText } from '../../domain/dates/date-texts.ts';
import { formatDaysAgo } from '../../domain/dates/days-ago.ts';
import { DEFAULT_TIME_ZONE, type Instant } from '../../domain/dates/day-keys.ts';
import { formatMoney } from '../../domain/money.ts';
import { sessionsText } from '../../domain/requests/proposal-texts.ts';
import { capitalizeFirst, joinParts, quoted } from '../../domain/short-texts.ts';
import { msg, translate } from '../../domain/translate.ts';
import { askPresetPhrase, declineReasonPhrase } from './request-phrases.ts';

export interface RequestStatusPanel {
  readonly tag: string;
  readonly tone: 'amber' | 'lime' | 'grey';
  readonly text: string;
}

/** Null for a new request, which is only waiting for the artist. */
export function requestStatusPanel(
  request: ArtistRequest,
  now: Instant = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): RequestStatusPanel | null {
  const ago = (instant: Instant) => formatDaysAgo(instant, now, zone);
  switch (request.tab) {
    case 'nuove':
      return null;
    case 'in-corso':
      return progressPanel(request, ago, zone);
    case 'prenotate': {
      const { firstSessionAt } = request;
      const text = firstSessionAt
        ? firstSessionText(firstSessionAt, request, zone)
        : translate('Appuntamento confermato.');
      return { tag: translate('PRENOTATA'), tone: 'lime', text };
    }
    default:
      return closedPanel(request, ago);
  }
}

/**
 * Returns the error to show when an answer couldn't be sent. If the request is closed, returns its status
 * instead, because retrying won't help.
 */
export function answerErrorText(request: ArtistRequest, error: string | null): string | null {
  return error && request.decline ? (requestStatusPanel(request)?.text ?? error) : error;
}

/** Shown when another client has taken the flash design, so that no date can be proposed. */
export function designTakenPanel(): RequestStatusPanel {
  return {
    tag: translate('FLASH GIÀ PRESO'),
    tone: 'amber',
    text: translate(
      'Questo flash l’ha preso un altro cliente: puoi scrivere a chi te l’ha chiesto, o declinare.',
    ),
  };
}

type Ago = (instant: Instant) => string;

function progressPanel(request: ArtistRequest, ago: Ago, zone: string): RequestStatusPanel {
  const { micro } = request;
  if (micro === 'INFO_REQUESTED') {
    return { tag: translate('INFO RICHIESTE'), tone: 'amber', text: questionText(request, ago) };
  }
  if (micro === 'DATE_CHOSEN') {
    const chosen = choiceText(request, zone);
    return awaitsDeposit(request)
      ? {
          tag: translate('ATTESA CAPARRA'),
          tone: 'amber',
          text: `${chosen} ${translate('Confermi tu l’appuntamento quando ricevi la caparra.')}`,
        }
      : {
          tag: translate('DATA SCELTA'),
          tone: 'amber',
          text: `${chosen} ${translate('Confermi tu l’appuntamento dal calendario.')}`,
        };
  }
  if (request.needs === 'CHANGE') {
    const text = `${translate('Il cliente chiede di cambiare la proposta')}.`;
    return { tag: translate('MODIFICA RICHIESTA'), tone: 'amber', text };
  }
  if (request.needs === 'DATES') {
    const text = translate('Le date che avevi proposto non valgono più: mandane di nuove.');
    return { tag: translate('SERVONO NUOVE DATE'), tone: 'amber', text };
  }
  return { tag: translate('PROPOSTA INVIATA'), tone: 'lime', text: proposalText(request, ago) };
}

/**
 * Whether the client still has to pay a deposit. If the artist has cancelled a date, the deposit paid for it
 * counts for the next one.
 */
export function awaitsDeposit({ deposit }: ArtistRequest): boolean {
  return !!deposit?.amountCents && deposit.state === 'DUE';
}

function questionText({ infoRequest, respondedAt }: ArtistRequest, ago: Ago): string {
  const what = askPresetPhrase(infoRequest?.preset);
  const askedAt = infoRequest?.askedAt ?? respondedAt;
  return askedAt
    ? translate('Hai chiesto {what} {ago}. Quando risponde, la richiesta torna qui.', {
        what,
        ago: ago(askedAt),
      })
    : translate('Hai chiesto {what}. Quando risponde, la richiesta torna qui.', { what });
}

function choiceText(request: ArtistRequest, zone: string): string {
  const { chosenSlotAt, firstSessionAt } = request;
  if (chosenSlotAt) return translate('Ha scelto {when}.', { when: slotWhenText(chosenSlotAt, zone) });
  return firstSessionAt ? firstSessionText(firstSessionAt, request, zone) : translate('Ha scelto una data.');
}

function firstSessionText(startsAt: Instant, { proposal }: ArtistRequest, zone: string): string {
  const text = proposal?.sessions === 1 ? msg('Seduta {when}.') : msg('Prima seduta {when}.');
  return translate(text, { when: slotWhenText(startsAt, zone) });
}

function proposalText({ proposal, respondedAt }: ArtistRequest, ago: Ago): string {
  const parts = joinParts(
    proposal?.priceCents == null ? '' : formatMoney(proposal.priceCents),
    proposal?.sessions ? sessionsText(proposal.sessions) : '',
    datesText(proposal?.slots.length ?? 0),
  );
  const sentAt = proposal?.sentAt ?? respondedAt;
  if (!sentAt) {
    return parts
      ? translate('Inviata: {parts}. Ora sceglie il cliente.', { parts })
      : translate('Inviata. Ora sceglie il cliente.');
  }
  return parts
    ? translate('Inviata {ago}: {parts}. Ora sceglie il cliente.', { ago: ago(sentAt), parts })
    : translate('Inviata {ago}. Ora sceglie il cliente.', { ago: ago(sentAt) });
}

function datesText(dates: number): string {
  if (dates === 1) return translate('1 data');
  return dates ? translate('{n} date', { n: dates }) : '';
}

function closedPanel({ decline, respondedAt }: ArtistRequest, ago: Ago): RequestStatusPanel {
  if (decline?.byClient) {
    const text = translate('Il cliente l’ha ritirata {ago}.', { ago: ago(decline.at) });
    return { tag: translate('RITIRATA'), tone: 'grey', text };
  }
  if (decline?.studio) {
    const text = translate('L’ha chiusa {studio} {ago}.', { studio: decline.studio, ago: ago(decline.at) });
    return { tag: translate('DECLINATA'), tone: 'grey', text };
  }
  if (decline?.returned) {
    const text = translate('È tornata a {name} {ago}.', {
      name: decline.passedTo ?? '',
      ago: ago(decline.at),
    });
    return { tag: translate('PASSATA'), tone: 'grey', text };
  }
  if (decline?.passedTo) {
    const text = translate('L’hai passata a {name} {ago}. Il cliente vede il passaggio, non un rifiuto.', {
      name: decline.passedTo,
      ago: ago(decline.at),
    });
    return { tag: translate('PASSATA'), tone: 'grey', text };
  }
  const at = decline?.at ?? respondedAt;
  const declined = at ? translate('declinata {ago}', { ago: ago(at) }) : translate('declinata');
  const said = joinParts(capitalizeFirst(declined), declineReasonPhrase(decline?.reason ?? null));
  const text = decline?.note ? `${said}. ${quoted(decline.note)}` : `${said}.`;
  return { tag: translate('DECLINATA'), tone: 'grey', text };
}

export interface RequestActions {
  /** Label of the button. Null if no proposal can be sent. */
  readonly propose: string | null;
  readonly ask: boolean;
  readonly decline: boolean;
  readonly reopen: boolean;
  readonly calendar: boolean;
}

const NO_ACTIONS: RequestActions = {
  propose: null,
  ask: false,
  decline: false,
  reopen: false,
  calendar: false,
};

export function requestActions({
  state,
  decline,
  designTaken,
}: Pick<ArtistRequestDetail, 'state' | 'decline' | 'designTaken'>): RequestActions {
  switch (state) {
    case 'NEW':
    case 'INFO_REQUESTED':
      return {
        ...NO_ACTIONS,
        propose: designTaken ? null : translate(PROPOSE),
        ask: true,
        decline: true,
      };
    case 'QUOTED':
      return { ...NO_ACTIONS, propose: designTaken ? null : translate(PROPOSE_AGAIN), decline: true };
    case 'ACCEPTED':
      return { ...NO_ACTIONS, calendar: true };
    case 'DECLINED':
    case 'PASSED':
      return { ...NO_ACTIONS, reopen: !decline?.byClient && !decline?.returned };
    default:
      return unknownCase(state, NO_ACTIONS);
  }
}

const PROPOSE = msg('Manda una proposta');
const PROPOSE_AGAIN = msg('Manda una nuova proposta');

/** Whether the request can still be passed to a colleague in the studio. */
export function isPassable(state: ArtistRequestState): boolean {
  return state === 'NEW' || state === 'INFO_REQUESTED';
}
