import type { ThreadItem, ThreadItemKind } from '../../../../../contract/threads.ts';
import { translate } from '../../../domain/translate.ts';
import { SHARED_EVENTS } from '../../conversation/shared-events.ts';
import {
  timelineOf,
  type TimelineContext,
  type TimelineEntry,
  type TimelineSide,
} from '../../conversation/timeline.ts';
import { declineText } from '../reply-texts.ts';

const CLIENT_SIDE: TimelineSide = {
  isArtist: false,
  events: {
    ...SHARED_EVENTS,
    BRIEF_RECEIVED: (event) => [translate('BRIEF INVIATO'), SHARED_EVENTS.BRIEF_RECEIVED(event)[1]],
    PROPOSAL_SENT: (event) => [translate('PROPOSTA RICEVUTA'), SHARED_EVENTS.PROPOSAL_SENT(event)[1]],
    CHANGE_REQUESTED: () => [
      translate('MODIFICA RICHIESTA'),
      translate('Hai chiesto di cambiare la proposta'),
    ],
    WITHDRAWN: ({ data }) => [
      translate('HAI RINUNCIATO'),
      data.reason?.trim() || translate('La richiesta è chiusa'),
    ],
    DECLINED: ({ text, data }) => [translate('DECLINATA'), declineText({ ...data, note: text || data.note })],
    PASSED: ({ data }) =>
      data.returned
        ? [translate('TORNATA ALLO STUDIO'), data.toName ?? '']
        : [translate('PASSATA A UN COLLEGA'), passedText(data.fromName?.trim())],
  },
};

/** Events that offer dates, and events that end the choice between them. */
const OFFERS: readonly ThreadItemKind[] = ['PROPOSAL_SENT', 'SLOT_OFFERED'];
const DECISIONS: readonly ThreadItemKind[] = ['DATE_CHOSEN', 'BOOKED', 'WITHDRAWN', 'DECLINED', 'PASSED'];

/**
 * Returns the conversation as the client reads it. The latest offer that hasn't been answered links to the
 * choice of a date.
 */
export function buildTimeline(
  items: readonly ThreadItem[],
  context: TimelineContext,
  isClosed = false,
): TimelineEntry[] {
  const last = items.findLast(({ kind }) => OFFERS.includes(kind) || DECISIONS.includes(kind));
  const openId = !isClosed && last && OFFERS.includes(last.kind) ? last.id : null;
  return timelineOf(items, context, CLIENT_SIDE).map((entry) =>
    entry.kind === 'event' && entry.id === openId
      ? { ...entry, action: translate('Scegli una data') }
      : entry,
  );
}

function passedText(name: string | undefined): string {
  return name
    ? translate('Arriva da {name}, dello stesso studio', { name })
    : translate('Dallo stesso studio');
}
