/** Cards of the client's projects. Projects that wait for the client come first, settled ones last. */
import type { Project, Proposal, Reply, ReplyState } from '../../../../../contract/projects.ts';
import type { MissingItem } from '../../../../../contract/shared.ts';
import { type Badge, projectBadge, unreadBadgeText } from '../../../domain/artists/badges.ts';
import { formatDayMonth } from '../../../domain/dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, type Instant } from '../../../domain/dates/day-keys.ts';
import { formatDaysAgo } from '../../../domain/dates/days-ago.ts';
import { formatCm } from '../../../domain/measures.ts';
import { formatMoney, formatMoneyRange } from '../../../domain/money.ts';
import { translateQuestion } from '../../../domain/requests/request-answers.ts';
import { joinParts, quoted } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { type BriefMode, modeFromEntryMode } from '../brief-steps.ts';
import { projectCardTitle } from '../project-card-title.ts';
import { estimatedHoursText } from '../../../domain/requests/proposal-texts.ts';
import {
  declineText,
  isChangePending,
  isOver,
  REPLY_CLOSED_HINT,
  type ShownState,
  shownState,
  studioText,
} from '../reply-texts.ts';

export interface DraftCard {
  readonly kind: 'draft';
  readonly token: string;
  readonly title: string;
  readonly note: string;
  readonly mode: BriefMode;
  readonly missing: readonly MissingItem[];
}

export interface SentCard {
  readonly kind: 'sent';
  readonly token: string;
  readonly title: string;
  readonly sub: string;
  readonly badge: Badge;
  readonly accent: 'amber' | 'lime' | 'none';
  readonly status: string;
  /** Every artist has answered. */
  readonly statusDone: boolean;
  readonly rows: readonly ReplyRow[];
}

export type ProjectCard = DraftCard | SentCard;

export interface ReplyRow {
  readonly key: string;
  /**
   * Path segments below the project's page: the conversation, or none if the client has to respond on the
   * project's page itself.
   */
  readonly path: readonly string[];
  readonly name: string;
  readonly photoUrl: string | null;
  readonly say: string;
  readonly tone: 'lime' | 'amber' | 'dim' | 'other';
  readonly detail: string;
  readonly unread: string | null;
}

type CardGroup = 'ACTION' | 'WAITING' | 'DRAFT' | 'SETTLED';

const CARD_ORDER: Readonly<Record<CardGroup, number>> = { ACTION: 0, WAITING: 1, DRAFT: 2, SETTLED: 3 };

/** States in which the artist waits for the client. */
const ACTION_STATES: readonly ReplyState[] = ['PROPOSAL', 'INFO_REQUESTED', 'DATE_CHOSEN'];

export function projectCards(
  projects: readonly Project[],
  now: Instant = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): ProjectCard[] {
  return projects
    .toSorted((a, b) => CARD_ORDER[cardGroup(a)] - CARD_ORDER[cardGroup(b)])
    .map((project) => (project.status === 'DRAFT' ? draftCard(project) : sentCard(project, now, zone)));
}

function cardGroup({ status, replies = [] }: Project): CardGroup {
  if (status === 'DRAFT') return 'DRAFT';
  if (replies.some(({ state }) => state === 'BOOKED' || state === 'DONE')) return 'SETTLED';
  return replies.some(needsClient) ? 'ACTION' : 'WAITING';
}

function draftCard(project: Project): DraftCard {
  const missing = project.missing ?? [];
  return {
    kind: 'draft',
    token: project.publicToken,
    title: projectCardTitle(project),
    note: draftNote(missing),
    mode: modeFromEntryMode(project.entryMode),
    missing,
  };
}

function sentCard(project: Project, now: Instant, zone: string): SentCard {
  const replies = project.replies ?? [];
  const states = replies.map((reply) => shownState(reply, now));
  const booked = states.includes('BOOKED');
  const actions = replies.filter(needsClient).length;
  const over = isOver(project, replies);
  // Don't count requests that the client has withdrawn or whose artist has deleted their account.
  const asked = replies.filter(({ state }) => state !== 'WITHDRAWN' && state !== 'GONE');
  const answered = asked.filter(({ state }) => state !== 'WAITING').length;
  return {
    kind: 'sent',
    token: project.publicToken,
    title: projectCardTitle(project),
    sub: projectSubLine(project),
    badge: projectBadge({
      booked,
      sessionDone: states.includes('SESSION_DONE'),
      datePassed: states.includes('DATE_PASSED'),
      done: states.includes('DONE'),
      actions,
      over,
    }),
    accent: actions > 0 ? 'amber' : booked ? 'lime' : 'none',
    status:
      studioText(project) ?? (over ? translate(REPLY_CLOSED_HINT) : replyStatusText(asked.length, answered)),
    statusDone: asked.length > 0 && answered === asked.length,
    rows: replies.map((reply) => replyRow(reply, now, zone)),
  };
}

/** Whether the artist waits for the client. After asking for a change, the client waits for the artist. */
function needsClient(reply: Reply): boolean {
  return ACTION_STATES.includes(reply.state) && !isChangePending(reply);
}

/** Dates are chosen and deposits paid on the project's page. Questions are answered in the conversation. */
function isAnsweredInProject(reply: Reply): boolean {
  return needsClient(reply) && reply.state !== 'INFO_REQUESTED';
}

/** "22 cm · 300–600 €" */
function projectSubLine({ sizeCm, budget }: Pick<Project, 'sizeCm' | 'budget'>): string {
  return joinParts(sizeCm ? formatCm(sizeCm) : '', formatMoneyRange(budget?.minCents, budget?.maxCents));
}

const DRAFT_NOTES: Readonly<Record<MissingItem, string>> = {
  ZONE: msg('Manca la zona del corpo'),
  SCOPE: msg('Manca se è un unico tatuaggio'),
  TRAVEL: msg('Manca la distanza che puoi fare'),
  TIMING: msg('Manca la tua disponibilità sulle date'),
};

function draftNote([first]: readonly MissingItem[]): string {
  if (!first) return translate('Manca solo l’invio');
  return translate(DRAFT_NOTES[first] ?? msg('Manca un dato'));
}

function replyStatusText(total: number, answered: number): string {
  if (total === 0) return '';
  if (answered === 0) {
    return total === 1
      ? translate('In attesa di {n} risposta', { n: total })
      : translate('In attesa di {n} risposte', { n: total });
  }
  return answered === 1
    ? translate('1 su {total} ha risposto', { total })
    : translate('{n} su {total} hanno risposto', { n: answered, total });
}

const REPLY_CARD_STATES: Readonly<Record<ShownState, { say: string; tone: ReplyRow['tone'] }>> = {
  PROPOSAL: { say: msg('Proposta ricevuta'), tone: 'lime' },
  INFO_REQUESTED: { say: msg('Ti ha fatto una domanda'), tone: 'amber' },
  DATE_CHOSEN: { say: msg('Caparra da pagare'), tone: 'amber' },
  TO_CONFIRM: { say: msg('Da confermare'), tone: 'dim' },
  BOOKED: { say: msg('Prenotato'), tone: 'lime' },
  SESSION_DONE: { say: msg('Seduta fatta'), tone: 'dim' },
  DATE_PASSED: { say: msg('Data passata'), tone: 'dim' },
  DONE: { say: msg('Completato'), tone: 'dim' },
  DECLINED: { say: msg('Declinata'), tone: 'dim' },
  WAITING: { say: msg('In attesa'), tone: 'dim' },
  WITHDRAWN: { say: msg('Hai rinunciato'), tone: 'dim' },
  GONE: { say: msg('Non è più su Vellora'), tone: 'dim' },
};

/** A state that this version of the app doesn't know is shown as it is. */
export function replyRow(reply: Reply, now: Instant = Date.now(), zone = DEFAULT_TIME_ZONE): ReplyRow {
  const { submissionId, artist } = reply;
  const state = shownState(reply, now);
  const known = REPLY_CARD_STATES[state];
  return {
    key: submissionId,
    path: isAnsweredInProject(reply) ? [] : [artist.slug],
    name: artist.displayName,
    photoUrl: artist.photoUrl,
    say: known ? translate(known.say) : state,
    tone: known?.tone ?? 'other',
    detail: joinParts(replyDetail(reply, now, zone), moneyDetail(reply)),
    unread: unreadBadgeText(reply.unread),
  };
}

/** Shows a deposit that was paid for an appointment that didn't take place. */
function moneyDetail({ held }: Reply): string {
  return held?.isPaid
    ? translate('Caparra versata: {amount}', { amount: formatMoney(held.amountCents) })
    : '';
}

function replyDetail(reply: Reply, now: Instant, zone: string): string {
  const { proposal, infoRequest, decline, passedFrom, sentAt, appointment } = reply;
  const question = translateQuestion(infoRequest?.text.trim() ?? '');
  switch (shownState(reply, now)) {
    case 'PROPOSAL':
      return isChangePending(reply) ? translate('Hai chiesto di cambiare la proposta') : offerLine(proposal);
    case 'INFO_REQUESTED':
      return question ? quoted(question) : '';
    case 'DECLINED':
      return declineCardText(decline);
    case 'WAITING':
      return passedFrom
        ? translate('Consigliato da {name}', { name: passedFrom.displayName })
        : translate('Inviato {ago}', { ago: formatDaysAgo(sentAt, now, zone) });
    case 'SESSION_DONE':
      return joinParts(
        appointment && formatDayMonth(appointment.startsAt, zone),
        translate('un’altra è possibile'),
      );
    default:
      return '';
  }
}

type Offer = Pick<Proposal, 'quoteCents' | 'estimatedHours' | 'sessions' | 'slotCount'>;

/** "450 € · 3 h · 2 date" */
function offerLine(offer: Offer | null): string {
  if (!offer) return '';
  const { quoteCents, estimatedHours, sessions, slotCount } = offer;
  return joinParts(
    quoteCents === null ? '' : formatMoney(quoteCents),
    estimatedHours ? estimatedHoursText(estimatedHours, sessions) : '',
    slotCount > 0 ? dateCountText(slotCount) : '',
  );
}

function dateCountText(count: number): string {
  return count === 1 ? translate('{n} data', { n: count }) : translate('{n} date', { n: count });
}

/** Returns who declined or why, without a full stop. Empty if the artist declined without a reason. */
function declineCardText(decline: Reply['decline']): string {
  const hasReason =
    decline?.studio || decline?.note?.trim() || (decline?.reason && decline.reason !== 'OTHER');
  return hasReason ? declineText(decline).replace(/[.\s]+$/, '') : '';
}

// Deleting a draft

export function withoutDeleted(
  cards: readonly ProjectCard[],
  deleted: Pick<ReadonlySet<string>, 'has'>,
): ProjectCard[] {
  return cards.filter(({ token }) => !deleted.has(token));
}

export function draftDeletedText(title: string): string {
  return translate('Bozza eliminata: {title}', { title });
}

export const DRAFT_DELETE_FAILED_TEXT = msg('La bozza non si è eliminata: è ancora qui. Riprova.');

export const DRAFT_WAS_SENT_TEXT = msg(
  'Questa bozza è stata inviata nel frattempo: un progetto inviato non si elimina.',
);
