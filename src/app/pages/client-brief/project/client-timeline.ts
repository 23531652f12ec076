import type { ThreadItem } from '../../../../../contract/threads.ts';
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
    CHANGE_REQUESTED: () => [
      translate('MODIFICA RICHIESTA'),
      translate('Hai chiesto di cambiare la proposta'),
    ],
    WITHDRAWN: ({ data }) => [
      translate('HAI RINUNCIATO'),
      data.reason?.trim() || translate('La richiesta è chiusa'),
    ],
    DECLINED: ({ text, data }) => [
      translate('DECLINATA'),
      declineText({ reason: data.reason, note: text || data.note }),
    ],
    PASSED: ({ data }) =>
      data.returned
        ? [translate('TORNATA ALLO STUDIO'), data.toName ?? '']
        : [translate('PASSATA A UN COLLEGA'), passedText(data.fromName?.trim())],
  },
};

/** The conversation as the client reads it. */
export function buildTimeline(items: readonly ThreadItem[], context: TimelineContext): TimelineEntry[] {
  return timelineOf(items, context, CLIENT_SIDE);
}

function passedText(name: string | undefined): string {
  return name
    ? translate('Arriva da {name}, dello stesso studio', { name })
    : translate('Dallo stesso studio');
}
