/** Texts about a request at the studio's desk. */
import type { StudioRequest, StudioRequestState } from '../../../../../contract/studio-requests.ts';
import { midSentenceLabel, styleLabel, timingLabel, zoneLabel } from '../../../domain/brief/stored-names.ts';
import { formatDayMonth } from '../../../domain/dates/date-texts.ts';
import { DAY_MS, DEFAULT_TIME_ZONE } from '../../../domain/dates/day-keys.ts';
import { formatMoney, formatMoneyRange } from '../../../domain/money.ts';
import { capitalizeFirst, joinParts } from '../../../domain/short-texts.ts';
import { ARCHIVE_REASONS } from '../../../domain/studios/studio-options.ts';
import { formatAgo } from '../../../domain/studios/studio-texts.ts';
import { currentLocale, isItalianLocale, msg, translate } from '../../../domain/translate.ts';
import { studioTabOfState } from './request-tabs.ts';

export interface StudioRequestCard {
  readonly id: string;
  readonly state: StudioRequestState;
  readonly tag: string;
  /** True if the request has been unassigned for too long. */
  readonly warn: boolean;
  readonly age: string;
  readonly title: string;
  /** Size and budget, followed by the request's status or, if it has none, the client's time frame. */
  readonly spec: string;
  readonly who: string;
  /** Label of the button. Empty if there is nothing to do. */
  readonly cta: string;
}

export const UNASSIGNED_WARNING_MS = DAY_MS;

export function studioRequestCard(
  request: StudioRequest,
  now = Date.now(),
  zone = DEFAULT_TIME_ZONE,
  ownOnly = false,
): StudioRequestCard {
  const { id, state, receivedAt, formerAssignee } = request;
  const { tag, age, status } = stateTexts(request, now, zone);
  return {
    id,
    state,
    tag,
    warn: state === 'UNASSIGNED' && now - Date.parse(receivedAt) >= UNASSIGNED_WARNING_MS,
    age,
    title: studioRequestTitle(request),
    spec: joinParts(studioRequestSpec(status ? { ...request, availabilityLabel: '' } : request), status),
    who: studioClientLine(request),
    // A former member keeps the request, so it can't be reassigned.
    cta: formerAssignee ? '' : studioCardCta(state, ownOnly),
  };
}

function stateTexts(request: StudioRequest, now: number, zone: string) {
  const { state, receivedAt, assignedAt, archivedAt, assignee, formerAssignee } = request;
  const received = formatAgo(receivedAt, now, zone);
  const since = (text: string, instant?: string) =>
    instant
      ? translate(text, { ago: formatAgo(instant, now, zone) })
      : translate('arrivata {ago}', { ago: received });
  switch (state) {
    case 'UNASSIGNED':
      return { tag: translate('SENZA ARTISTA'), age: received, status: '' };
    case 'ASSIGNED':
      return {
        tag: (assignee?.name ?? formerAssignee)?.toLocaleUpperCase('it') || translate('ASSEGNATA'),
        age: since(msg('assegnata {ago}'), assignedAt),
        status: assignedStatusLine(request, zone),
      };
    default:
      return {
        tag: closedTag(request),
        age: since(msg('chiusa {ago}'), archivedAt),
        status: closedStatusLine(request, zone),
      };
  }
}

/** Only closed requests without an appointment are labelled as declined. */
function closedTag(request: StudioRequest): string {
  if (isTattooed(request)) return translate('TATUATA');
  return activeSession(request) ? translate('CHIUSA') : translate('DECLINATA');
}

/**
 * Returns the label of the button on a card. Members who only see their own requests can only reopen them
 * here, and answer them in their own list.
 */
export function studioCardCta(state: StudioRequestState, ownOnly: boolean): string {
  return ownOnly && state !== 'ARCHIVED' ? '' : translate(studioTabOfState(state).cta);
}

export function activeSession({ session }: StudioRequest): StudioRequest['session'] {
  return session?.status === 'CANCELLED' ? undefined : session;
}

function isTattooed({ archiveReason, session }: StudioRequest): boolean {
  return archiveReason === ARCHIVE_REASONS.tattooed || session?.status === 'COMPLETED';
}

const SUBMISSION_TEXTS: Readonly<Record<NonNullable<StudioRequest['submissionState']>, string>> = {
  NEW: msg('proposta da mandare'),
  INFO_REQUESTED: msg('in attesa cliente'),
  QUOTED: msg('in attesa cliente'),
  ACCEPTED: msg('seduta da fissare'),
  DECLINED: msg('declinata dall’artista'),
  WITHDRAWN: msg('il cliente ha rinunciato'),
  PASSED: msg('passata a un collega'),
};

function assignedStatusLine(request: StudioRequest, zone: string): string {
  const session = activeSession(request);
  if (session) {
    const text = session.isOnly ? msg('seduta del {date}') : msg('prima seduta {date}');
    return translate(text, { date: formatDayMonth(session.startsAt, zone) });
  }
  const { submissionState, needs } = request;
  if (needs) return needs === 'CHANGE' ? translate('modifica richiesta') : translate('servono nuove date');
  return submissionState ? translate(SUBMISSION_TEXTS[submissionState] ?? '') : '';
}

function closedStatusLine(request: StudioRequest, zone: string): string {
  const session = activeSession(request);
  if (!isTattooed(request)) return session ? assignedStatusLine(request, zone) : archiveReasonText(request);
  return session ? translate('seduta del {date}', { date: formatDayMonth(session.startsAt, zone) }) : '';
}

/** The server's reason, changed so that it fits within a sentence. */
export function archiveReasonText({ archiveReason }: Pick<StudioRequest, 'archiveReason'>): string {
  const reason = archiveReason?.trim() ?? '';
  return reason && lowerFirst(translate(reason).replace(/\.$/, ''));
}

function lowerFirst(text: string): string {
  return text.charAt(0).toLocaleLowerCase('it') + text.slice(1);
}

function studioClientLine({ clientShort, clientName, clientCity }: StudioRequest): string {
  return joinParts(clientShort.trim() || clientName.trim() || translate('Cliente'), clientCity?.trim());
}

function studioRequestSpec({ sizeCm, sizeLabel, budgetLabel, availabilityLabel }: StudioRequest): string {
  const size = /null|undefined/.test(sizeLabel) ? '' : sizeLabel;
  return joinParts(
    sizeCm ? `${sizeCm} cm` : size,
    budgetLabelText(budgetLabel),
    timingLabel(lowerFirst(availabilityLabel.trim())),
  );
}

/** "Avambraccio dx + Polso dx, fineline illustrativo" */
export function studioRequestTitle({
  zones,
  placementLabel,
  styles,
  styleLabel: style,
}: StudioRequest): string {
  const place = zones.filter(({ name }) => name).map(zoneLabel);
  const named = styles.filter(({ name }) => name);
  const styleText = named.length
    ? named.map(styleInTitle).join(isItalianLocale() ? ' ' : ' + ')
    : style && styleFromText(style);
  const where = place.join(' + ') || placementLabel || translate('Zona da definire');
  return capitalizeFirst(`${where}, ${styleText || translate('stile aperto')}`);
}

function styleInTitle(style: StudioRequest['styles'][number]): string {
  if (isItalianLocale()) return style.name.toLowerCase();
  const label = styleLabel(style);
  return currentLocale() === 'en' ? label : midSentenceLabel(label);
}

function styleFromText(text: string): string {
  const isKnown = !isItalianLocale() && styleLabel(text) !== text;
  return isKnown ? styleInTitle({ name: text, slug: '' }) : translate(text.toLowerCase());
}

/** Formats the server's budget in the current language. */
export function budgetLabelText(label: string): string {
  const text = label.trim();
  const amounts = (text.match(/\d[\d.]*/g) ?? []).map((run) => Number(run.replaceAll('.', '')) * 100);
  if (!amounts.length) return text;
  const isOpen = /\+\s*$|oltre/i.test(text);
  const [from, to] = amounts.slice(0, 2).sort((one, other) => one - other);
  if (to === undefined) {
    if (/fino a/i.test(text)) return formatMoneyRange(null, from);
    return isOpen ? formatMoneyRange(from, null) : formatMoney(from);
  }
  if (from === 0) return formatMoneyRange(null, to);
  return formatMoneyRange(from, isOpen ? null : to);
}
