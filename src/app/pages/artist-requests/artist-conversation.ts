/** The conversation about a request, worded for the artist. */
import type { Thread, ThreadItem } from '../../../../contract/threads.ts';
import { declineReasonSentence } from '../../domain/requests/request-answers.ts';
import { formatShortName, joinParts } from '../../domain/short-texts.ts';
import { translate } from '../../domain/translate.ts';
import { projectTitle } from '../../domain/brief/project-texts.ts';
import { SHARED_EVENTS } from '../conversation/shared-events.ts';
import {
  type ThreadEvent,
  type TimelineContext,
  type TimelineEntry,
  type TimelineSide,
  timelineOf,
} from '../conversation/timeline.ts';

const ARTIST_SIDE: TimelineSide = {
  isArtist: true,
  events: {
    ...SHARED_EVENTS,
    CHANGE_REQUESTED: () => [
      translate('MODIFICA RICHIESTA'),
      translate('Il cliente chiede di cambiare la proposta'),
    ],
    WITHDRAWN: ({ data }) => [
      translate('RITIRATA DAL CLIENTE'),
      data.reason?.trim() || translate('La richiesta è chiusa'),
    ],
    DECLINED: (event) => [translate('DECLINATA'), declinedText(event)],
    PASSED: (event) => passedWords(event),
  },
};

export function buildArtistTimeline(items: readonly ThreadItem[], context: TimelineContext): TimelineEntry[] {
  return timelineOf(items, context, ARTIST_SIDE);
}

function declinedText({ text, data }: ThreadEvent): string {
  if (data.studio) return translate('{studio} ha declinato il progetto.', { studio: data.studio });
  const words = text || data.note?.trim() || declineReasonSentence(data.reason);
  return words || translate('Hai declinato la richiesta.');
}

function passedWords({ text, data }: ThreadEvent): [title: string, text: string] {
  const from = data.fromName?.trim();
  if (from) {
    const passed = translate('Te l’ha passata {name}, dello stesso studio', { name: from });
    return [translate('ARRIVA DA UN COLLEGA'), joinParts(passed, text && `«${text}»`)];
  }
  const to = data.toName?.trim();
  if (data.returned) return [translate('TORNATA ALLO STUDIO'), to ?? ''];
  return [
    translate('PASSATA A UN COLLEGA'),
    to
      ? translate('L’hai passata a {name}', { name: to })
      : translate('L’hai passata a un collega dello studio'),
  ];
}

export interface ThreadHeader {
  readonly name: string;
  readonly project: string;
}

export function artistThreadHeader({ client, project }: Thread): ThreadHeader {
  return { name: formatShortName(client) || translate('Cliente'), project: projectTitle(project) };
}

/** Explains why the conversation is closed. Null while it is open. */
export function artistClosedText({ closed, readerGone, state, items }: Thread): string | null {
  if (!closed) return null;
  if (readerGone)
    return translate('Il cliente ha ritirato il progetto o chiuso l’account: qui non legge più nessuno.');
  const handOver = state === 'PASSED' ? items.findLast(({ kind }) => kind === 'PASSED') : null;
  if (handOver?.data?.returned) return translate('Questa conversazione è chiusa.');
  return state === 'WITHDRAWN'
    ? translate('Il cliente ha ritirato la richiesta: la conversazione è chiusa.')
    : translate('Questa conversazione è chiusa. Per scrivere di nuovo, riapri la richiesta.');
}
