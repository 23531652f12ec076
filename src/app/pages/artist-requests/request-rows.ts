/** Sorts an artist's requests, and builds the rows of the request list. */
import type { ArtistRequest } from '../../../../contract/requests.ts';
import { unreadBadgeText } from '../../domain/artists/badges.ts';
import { formatDayMonth, formatPrepositionDate } from '../../domain/dates/date-texts.ts';
import { formatDaysAgo, waitingDaysText } from '../../domain/dates/days-ago.ts';
import { DEFAULT_TIME_ZONE, type Instant } from '../../domain/dates/day-keys.ts';
import { formatFitPercent } from '../../domain/requests/fit.ts';
import { formatCm, formatDistance } from '../../domain/measures.ts';
import { formatMoney } from '../../domain/money.ts';
import { capitalizeFirst, formatShortName, joinParts } from '../../domain/short-texts.ts';
import { midSentenceLabel, styleLabel, zoneLabel } from '../../domain/brief/stored-names.ts';
import { msg, translate } from '../../domain/translate.ts';
import {
  askPresetPhrase,
  declineReasonPhrase,
  receivedAgoText,
  requestBudgetText,
  timingPhrase,
} from './request-phrases.ts';
import { awaitsDeposit } from './request-status.ts';

export interface RequestRowView {
  readonly id: string;
  /** "86%" */
  readonly fit: string;
  readonly strong: boolean;
  readonly title: string;
  readonly spec: string;
  readonly meta: string;
  /** "1 NUOVO": the number of unread messages from the client. */
  readonly unread: string | null;
}

const STRONG_FIT = 70;
/** Shortest distance to the client that is shown. */
const SHOWN_FROM_KM = 0.5;

/** Sorts by fit, then by date with the newest first. */
export function sortByFit(requests: readonly ArtistRequest[]): ArtistRequest[] {
  return requests.toSorted((a, b) => b.fit - a.fit || b.receivedAt.localeCompare(a.receivedAt));
}

/** Sorts booked and closed requests, most recently booked or closed first. Their fit doesn't matter any more. */
export function sortByNews(requests: readonly ArtistRequest[]): ArtistRequest[] {
  const settledAt = (request: ArtistRequest) => request.decline?.at ?? request.bookedAt ?? lastStep(request);
  return requests.toSorted((a, b) => settledAt(b).localeCompare(settledAt(a)));
}

export function requestRowView(
  request: ArtistRequest,
  now: Instant = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): RequestRowView {
  const { id, fit, sizeCm, budget } = request;
  const { detail, age } = progressOf(request, now, zone);
  return {
    id,
    fit: formatFitPercent(fit),
    strong: Math.round(fit) >= STRONG_FIT,
    title: requestTitle(request),
    spec: joinParts(sizeCm ? formatCm(sizeCm) : '', requestBudgetText(budget), detail),
    meta: joinParts(clientText(request), microTag(request), age),
    unread: unreadBadgeText(request.thread.unread),
  };
}

/** The client's title, or else the zones and style: "Avambraccio sx, fineline". */
export function requestTitle({ title, zones, styles }: ArtistRequest): string {
  if (title?.trim()) return title.trim();
  const style = styles[0] && midSentenceLabel(styleLabel(styles[0]));
  const parts = [zones.map(zoneLabel).join(' + '), style].filter(Boolean);
  return capitalizeFirst(parts.join(', ')) || translate('Richiesta senza titolo');
}

function clientText({ client }: ArtistRequest): string {
  const { city, distanceKm } = client;
  const isAway = distanceKm !== null && distanceKm >= SHOWN_FROM_KM;
  return joinParts(formatShortName(client), city, isAway ? formatDistance(distanceKm) : '');
}

function microTag(request: ArtistRequest): string {
  const { micro, needs } = request;
  switch (micro) {
    case 'PROPOSAL_SENT':
      if (needs === 'CHANGE') return translate('modifica richiesta');
      return needs === 'DATES' ? translate('servono nuove date') : translate('proposta inviata');
    case 'INFO_REQUESTED':
      return translate('info richieste');
    case 'DATE_CHOSEN':
      return awaitsDeposit(request) ? translate('attesa caparra') : '';
    default:
      return '';
  }
}

/** The latest step of a request, and how long ago it was. */
interface Progress {
  readonly detail: string;
  readonly age: string;
}

function progressOf(request: ArtistRequest, now: Instant, zone: string): Progress {
  switch (request.tab) {
    case 'in-corso':
      return inProgress(request, now, zone);
    case 'prenotate':
      return booked(request, now, zone);
    case 'declinate':
      return closed(request, now, zone);
    default:
      return unanswered(request, now, zone);
  }
}

function unanswered({ timeWindow, receivedAt }: ArtistRequest, now: Instant, zone: string): Progress {
  return { detail: timingPhrase(timeWindow), age: receivedAgoText(receivedAt, now, zone) };
}

function inProgress(request: ArtistRequest, now: Instant, zone: string): Progress {
  const { micro, needs, waitsSince, proposal, infoRequest, deposit, bookedAt, firstSessionAt } = request;
  switch (micro) {
    case 'PROPOSAL_SENT':
      return {
        detail: offerText(request, zone),
        // Leave out the age: there is no record of when the last date became unavailable.
        age:
          needs === 'DATES'
            ? ''
            : waitingDaysText(waitsSince ?? proposal?.sentAt ?? lastStep(request), now, zone),
      };
    case 'INFO_REQUESTED': {
      const askedAt = infoRequest?.askedAt ?? lastStep(request);
      return {
        detail: translate('chiesto {what}', { what: askPresetPhrase(infoRequest?.preset) }),
        age: translate('chiesto {ago}', { ago: formatDaysAgo(askedAt, now, zone) }),
      };
    }
    case 'DATE_CHOSEN': {
      const date = firstSessionAt && formatDayMonth(firstSessionAt, zone);
      const amount =
        deposit?.amountCents && translate('caparra {amount}', { amount: formatMoney(deposit.amountCents) });
      const ago = formatDaysAgo(bookedAt ?? lastStep(request), now, zone);
      return {
        detail: [date, amount].filter(Boolean).join(', '),
        age: translate('data scelta {ago}', { ago }),
      };
    }
    default:
      return unanswered(request, now, zone);
  }
}

function offerText({ proposal, respondedAt }: ArtistRequest, zone: string): string {
  const dates = proposal?.slotCount ?? 0;
  if (dates >= 3) return translate('tre date proposte');
  if (dates === 2) return translate('due date proposte');
  const sentAt = proposal?.sentAt ?? respondedAt;
  return sentAt
    ? translate('inviata {date}', { date: formatPrepositionDate('il', sentAt, zone) })
    : translate('proposta inviata');
}

function booked(request: ArtistRequest, now: Instant, zone: string): Progress {
  const { firstSessionAt, bookedAt, deposit, confirmed, proposal } = request;
  const ago = formatDaysAgo(bookedAt ?? lastStep(request), now, zone);
  const session = proposal?.sessions === 1 ? msg('seduta del {date}') : msg('prima seduta {date}');
  return {
    detail: firstSessionAt ? translate(session, { date: formatDayMonth(firstSessionAt, zone) }) : '',
    age: joinParts(
      deposit?.state === 'PAID_VERIFIED'
        ? translate('caparra pagata')
        : confirmed
          ? translate('confermata')
          : '',
      translate('data scelta {ago}', { ago }),
    ),
  };
}

function closed(request: ArtistRequest, now: Instant, zone: string): Progress {
  const { decline } = request;
  const ago = formatDaysAgo(decline?.at ?? lastStep(request), now, zone);
  if (decline?.byClient) {
    return { detail: translate('ritirata dal cliente'), age: translate('ritirata {ago}', { ago }) };
  }
  if (decline?.returned) {
    return { detail: translate('tornata a {name}', { name: decline.passedTo ?? '' }), age: ago };
  }
  if (decline?.passedTo) {
    return {
      detail: translate('passata a {name}', { name: decline.passedTo }),
      age: translate('passata {ago}', { ago }),
    };
  }
  return {
    detail: decline?.studio
      ? translate('chiusa da {studio}', { studio: decline.studio })
      : declineReasonPhrase(decline?.reason ?? null),
    age: translate('declinata {ago}', { ago }),
  };
}

function lastStep({ respondedAt, receivedAt }: ArtistRequest): string {
  return respondedAt ?? receivedAt;
}
