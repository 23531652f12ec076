/** Turns the items of a conversation into the rows that its page shows. */
import type { Named } from '../../../../contract/shared.ts';
import type { ThreadItem, ThreadItemData, ThreadItemKind } from '../../../../contract/threads.ts';
import { formatDateTime } from '../../domain/dates/date-texts.ts';
import { DEFAULT_TIME_ZONE } from '../../domain/dates/day-keys.ts';
import { askPresetText, translateQuestion } from '../../domain/requests/request-answers.ts';

/** State of the user's own message until the server has stored it. */
export interface Delivery {
  /** `waiting`: an earlier message has failed and has to be sent first. `refused`: retrying wouldn't help. */
  readonly state: 'sending' | 'waiting' | 'failed' | 'refused';
  /** Absent if the page shows the reason in place of the composer. */
  readonly reason?: string;
}

export interface MessageEntry {
  readonly kind: 'msg';
  /**
   * The user's own messages keep their `clientMessageId` here after delivery, so that screen readers don't
   * announce them twice.
   */
  readonly id: string;
  readonly mine: boolean;
  readonly text: string;
  readonly attachments: readonly string[];
  readonly when: string;
  readonly delivery?: Delivery;
}

export interface EventEntry {
  readonly kind: 'event';
  readonly id: string;
  readonly title: string;
  readonly text: string;
  readonly when: string;
  /** Label of the link to the project, where the user can respond to the event. */
  readonly action?: string;
}

export type TimelineEntry = MessageEntry | EventEntry;

/** Details of the project that appear in the texts of events. */
export interface TimelineContext {
  /** Italian zone names, translated when shown. */
  readonly zones: readonly string[];
  readonly styles: readonly Named[];
  readonly sizeCm: number | null;
  readonly tz?: string;
}

/** An event, with all that its text depends on. */
export interface ThreadEvent {
  /** Message that the client or artist wrote with the event. */
  readonly text: string;
  readonly data: ThreadItemData;
  readonly context: TimelineContext;
  readonly zone: string;
}

export type EventWords = (event: ThreadEvent) => readonly [title: string, text: string];

/** The differences between the client's and the artist's view of a conversation. */
export interface TimelineSide {
  readonly isArtist: boolean;
  /** Events without an entry here aren't shown. */
  readonly events: Partial<Record<ThreadItemKind, EventWords>>;
}

export function timelineOf(
  items: readonly ThreadItem[],
  context: TimelineContext,
  side: TimelineSide,
): TimelineEntry[] {
  return items.flatMap((item, index) => {
    if (isRepetition(item, items[index - 1])) return [];
    switch (item.kind) {
      case 'TEXT':
        return messageEntry(item, item.mine, item.text ?? '', context);
      case 'INFO_REQUESTED': {
        const question = questionText(item);
        return question ? messageEntry({ ...item, attachments: [] }, side.isArtist, question, context) : [];
      }
      default:
        return eventEntry(item, context, side);
    }
  });
}

/** Whether the item repeats the previous one: the date was chosen and confirmed in one step. */
function isRepetition(item: ThreadItem, previous?: ThreadItem): boolean {
  return (
    item.kind === 'BOOKED' &&
    previous?.kind === 'DATE_CHOSEN' &&
    item.data?.startsAt === previous.data?.startsAt
  );
}

function questionText({ text, data }: ThreadItem): string {
  return translateQuestion(text?.trim() ?? '') || askPresetText(data?.preset);
}

function messageEntry(
  { id, clientMessageId, attachments, createdAt }: ThreadItem,
  mine: boolean,
  text: string,
  { tz }: TimelineContext,
): MessageEntry {
  const when = formatDateTime(createdAt, tz);
  return { kind: 'msg', id: clientMessageId ?? id, mine, text, attachments: [...attachments], when };
}

function eventEntry(item: ThreadItem, context: TimelineContext, side: TimelineSide): EventEntry | [] {
  const words = side.events[item.kind];
  if (!words) return [];
  const zone = context.tz ?? DEFAULT_TIME_ZONE;
  const [title, text] = words({ text: item.text?.trim() ?? '', data: item.data ?? {}, context, zone });
  return { kind: 'event', id: item.id, title, text, when: formatDateTime(item.createdAt, zone) };
}
