/** The records of a conversation as the rows that its page shows. */
import type { Named } from '../../../../contract/shared.ts';
import type { ThreadItem, ThreadItemData, ThreadItemKind } from '../../../../contract/threads.ts';
import { formatDateTime } from '../../domain/dates.ts';
import { DEFAULT_TIME_ZONE } from '../../domain/day-keys.ts';
import { askedText, askPresetText } from '../../domain/request-answers.ts';

/** Where an own message stands that the server hasn't stored. */
export interface Delivery {
  /** `waiting`: for one before it, which has failed. `refused`: another try would end the same way. */
  readonly state: 'sending' | 'waiting' | 'failed' | 'refused';
  /** Nothing where the page says it in place of the field. */
  readonly reason?: string;
}

export interface MessageEntry {
  readonly kind: 'msg';
  /** Own messages keep it when they arrive: whoever hears the page is told of them once. */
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
  /** What its reader can do about it in the project. */
  readonly action?: string;
}

export type TimelineEntry = MessageEntry | EventEntry;

/** What the rows say of the project. */
export interface TimelineContext {
  /** Italian zone names. */
  readonly zones: readonly string[];
  readonly styles: readonly Named[];
  readonly sizeCm: number | null;
  readonly tz?: string;
}

/** Something that happened, as the words for it are chosen from. */
export interface ThreadEvent {
  /** What somebody wrote with it. */
  readonly text: string;
  readonly data: ThreadItemData;
  readonly context: TimelineContext;
  readonly zone: string;
}

export type EventWords = (event: ThreadEvent) => readonly [title: string, text: string];

/** How one side reads a conversation. */
export interface TimelineSide {
  readonly isArtist: boolean;
  /** What has no words here isn't shown. */
  readonly events: Partial<Record<ThreadItemKind, EventWords>>;
}

export function timelineOf(
  items: readonly ThreadItem[],
  context: TimelineContext,
  side: TimelineSide,
): TimelineEntry[] {
  return items.flatMap((item, index) => {
    if (isToldAlready(item, items[index - 1])) return [];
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

/** A date that was chosen and confirmed in one step. */
function isToldAlready(item: ThreadItem, previous?: ThreadItem): boolean {
  return (
    item.kind === 'BOOKED' &&
    previous?.kind === 'DATE_CHOSEN' &&
    item.data?.startsAt === previous.data?.startsAt
  );
}

function questionText({ text, data }: ThreadItem): string {
  return askedText(text?.trim() ?? '') || askPresetText(data?.preset);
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
