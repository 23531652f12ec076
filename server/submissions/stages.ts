/**
 * The states of a project at one artist, and the moves between them. Each project at an artist is a row in
 * `submissions`, which the artist sees as a request and the client as a reply.
 */
import { and, inArray, isNull, not, sql } from 'drizzle-orm';
import type { ReplyState } from '../../contract/projects.ts';
import type {
  ArtistRequestState,
  RequestMicroState,
  RequestTab,
  SubmissionState,
} from '../../contract/requests.ts';
import type { BookingStatus } from '../../contract/shared.ts';
import { HttpError } from '../base/errors.ts';
import { isNoShow } from '../calendar/entries.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { submissions } from '../database/schema/projects.ts';

/** The stored state, with `ACCEPTED` divided into three stages by the statuses of the appointments. */
export type Stage = Exclude<SubmissionState, 'ACCEPTED'> | 'CHOSEN' | 'BOOKED' | 'DONE';

interface StageView {
  /** The state that the client sees. Null if the request was passed on, since the colleague's is shown instead. */
  readonly reply: ReplyState | null;
  readonly tab: RequestTab;
  readonly micro: RequestMicroState | null;
}

const stageView = (
  reply: StageView['reply'],
  tab: StageView['tab'],
  micro: StageView['micro'] = null,
): StageView => ({ reply, tab, micro });

export const STAGE_VIEWS: Readonly<Record<Stage, StageView>> = {
  NEW: stageView('WAITING', 'nuove'),
  INFO_REQUESTED: stageView('INFO_REQUESTED', 'in-corso', 'INFO_REQUESTED'),
  QUOTED: stageView('PROPOSAL', 'in-corso', 'PROPOSAL_SENT'),
  CHOSEN: stageView('DATE_CHOSEN', 'in-corso', 'DATE_CHOSEN'),
  BOOKED: stageView('BOOKED', 'prenotate'),
  DONE: stageView('DONE', 'prenotate'),
  DECLINED: stageView('DECLINED', 'declinate'),
  WITHDRAWN: stageView('WITHDRAWN', 'declinate'),
  PASSED: stageView(null, 'declinate'),
};

/** `bookings` are the current statuses of the request's appointments, without cancelled ones. */
export function stageOf(state: SubmissionState, bookings: readonly BookingStatus[]): Stage {
  if (state !== 'ACCEPTED') return state;
  if (bookings.includes('CONFIRMED')) return 'BOOKED';
  if (bookings.includes('COMPLETED')) return 'DONE';
  return bookings.includes('PENDING') ? 'CHOSEN' : 'BOOKED';
}

/** The states before a date is chosen. From then on, the state is `ACCEPTED`. */
export const OPEN_STATES: SubmissionState[] = ['NEW', 'INFO_REQUESTED', 'QUOTED'];

/** The states of a request that has ended. Messages are still possible while the artist may have the client's money. */
export const CLOSED_STATES: SubmissionState[] = ['DECLINED', 'WITHDRAWN', 'PASSED'];

/** The states in which the artist has declined the request or passed it on. */
export const REFUSED_STATES: SubmissionState[] = ['DECLINED', 'PASSED'];

/** Returns the state for the artist's pages, where withdrawn requests count as declined. */
export const stateForArtist = (state: SubmissionState): ArtistRequestState =>
  state === 'WITHDRAWN' ? 'DECLINED' : state;

/**
 * Matches requests that the artist hasn't removed from their list. Removed ones keep their appointments, but no longer
 * count as open.
 */
export const isListed = isNull(submissions.removedAt);

/** Requests without a date. They count towards the artist's limit. */
export const isOpenRequest = and(inArray(submissions.state, OPEN_STATES), isListed);

/**
 * Matches requests whose client has a date with another artist for the same project, and may not need a reply any more.
 * To select it, join another table: otherwise Drizzle leaves out the table names, and the result is wrong.
 */
export const isBookedElsewhere = sql`EXISTS (
  SELECT FROM ${submissions} AS chosen WHERE chosen.project_id = ${submissions.projectId}
    AND chosen.id <> ${submissions.id} AND chosen.state = 'ACCEPTED')`;

/** Matches requests whose client has missed an appointment, unless the artist has responded since. */
const hasNoShow = sql`EXISTS (
  SELECT FROM ${calendarEntries} WHERE ${calendarEntries.submissionId} = ${submissions.id} AND ${isNoShow}
    AND (${submissions.respondedAt} > ${calendarEntries.cancelledAt}) IS NOT TRUE)`;

/** Matches requests whose client still seems to want a date. They can fill gaps in the calendar. */
export const wantsDate = and(isOpenRequest, not(isBookedElsewhere), not(hasNoShow));

/** The states in which each move is allowed. */
const MOVES = {
  ask: ['NEW', 'INFO_REQUESTED'],
  answer: ['INFO_REQUESTED'],
  propose: OPEN_STATES,
  offerDate: OPEN_STATES,
  requestChange: ['QUOTED'],
  chooseDate: ['QUOTED'],
  decline: OPEN_STATES,
  passOn: ['NEW', 'INFO_REQUESTED'],
  reopen: REFUSED_STATES,
  withdraw: OPEN_STATES,
} as const satisfies Record<string, readonly SubmissionState[]>;

type Move = keyof typeof MOVES;

/** Moves that end a request. An appointment must be cancelled first. */
const ENDING: readonly Move[] = ['decline', 'withdraw'];

export function canMove(move: Move, state: SubmissionState): boolean {
  return (MOVES[move] as readonly SubmissionState[]).includes(state);
}

export function checkMove(move: Move, state: SubmissionState): void {
  if (canMove(move, state)) return;
  throw new HttpError(state === 'ACCEPTED' && ENDING.includes(move) ? 'DATE_CHOSEN' : 'STATE_CHANGED');
}
