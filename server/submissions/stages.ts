/**
 * The stages of a project at one artist, and the moves between them. Each project at an artist is a row in
 * `submissions`, which the artist sees as a request and the client as a reply. Only its state and the statuses of its
 * appointments are stored. The tables below define the rest.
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

export type Stage =
  'new' | 'asked' | 'quoted' | 'date-chosen' | 'booked' | 'done' | 'declined' | 'withdrawn' | 'passed';

interface StageView {
  /** The state that the client sees. Null if the request was passed on, since the colleague's is shown instead. */
  readonly reply: ReplyState | null;
  readonly request: ArtistRequestState;
  readonly tab: RequestTab;
  readonly micro: RequestMicroState | null;
  /** The request has ended. Messages are still possible while the artist may have the client's money. */
  readonly closed: boolean;
}

const stageView = (
  reply: StageView['reply'],
  request: StageView['request'],
  tab: StageView['tab'],
  { micro = null, closed = false }: Partial<StageView> = {},
): StageView => ({ reply, request, tab, micro, closed });

export const STAGE_VIEWS: Readonly<Record<Stage, StageView>> = {
  new: stageView('WAITING', 'NEW', 'nuove'),
  asked: stageView('INFO_REQUESTED', 'INFO_REQUESTED', 'in-corso', { micro: 'INFO_REQUESTED' }),
  quoted: stageView('PROPOSAL', 'QUOTED', 'in-corso', { micro: 'PROPOSAL_SENT' }),
  'date-chosen': stageView('DATE_CHOSEN', 'ACCEPTED', 'in-corso', { micro: 'DATE_CHOSEN' }),
  booked: stageView('BOOKED', 'ACCEPTED', 'prenotate'),
  done: stageView('DONE', 'ACCEPTED', 'prenotate'),
  declined: stageView('DECLINED', 'DECLINED', 'declinate', { closed: true }),
  withdrawn: stageView('WITHDRAWN', 'DECLINED', 'declinate', { closed: true }),
  passed: stageView(null, 'PASSED', 'declinate', { closed: true }),
};

const STAGES: Readonly<Record<Exclude<SubmissionState, 'ACCEPTED'>, Stage>> = {
  NEW: 'new',
  INFO_REQUESTED: 'asked',
  QUOTED: 'quoted',
  DECLINED: 'declined',
  WITHDRAWN: 'withdrawn',
  PASSED: 'passed',
};

/** `bookings` are the current statuses of the request's appointments, without cancelled ones. */
export function stageOf(state: SubmissionState, bookings: readonly BookingStatus[]): Stage {
  if (state !== 'ACCEPTED') return STAGES[state];
  if (bookings.includes('CONFIRMED')) return 'booked';
  if (bookings.includes('COMPLETED')) return 'done';
  return bookings.includes('PENDING') ? 'date-chosen' : 'booked';
}

/** The stages before a date is chosen. */
const OPEN: readonly Stage[] = ['new', 'asked', 'quoted'];

export const isOpenStage = (stage: Stage): boolean => OPEN.includes(stage);

/** Whether a date has been chosen. From then on, the appointments determine the stage. */
export const hasDate = (stage: Stage): boolean => STAGE_VIEWS[stage].request === 'ACCEPTED';

/** Returns the stored states whose stages meet the condition. */
const statesAt = (holds: (stage: Stage) => boolean) =>
  (Object.keys(STAGES) as (keyof typeof STAGES)[]).filter((state) => holds(STAGES[state]));

export const OPEN_STATES: SubmissionState[] = statesAt(isOpenStage);
export const CLOSED_STATES: SubmissionState[] = statesAt((stage) => STAGE_VIEWS[stage].closed);

/** The states in which the artist has declined the request or passed it on. */
export const REFUSED_STATES: SubmissionState[] = ['DECLINED', 'PASSED'];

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

/** The stages at which each move is allowed. */
const MOVES = {
  ask: ['new', 'asked'],
  answer: ['asked'],
  propose: OPEN,
  offerDate: OPEN,
  requestChange: ['quoted'],
  chooseDate: ['quoted'],
  decline: OPEN,
  passOn: ['new', 'asked'],
  reopen: ['declined', 'passed'],
  withdraw: OPEN,
} as const satisfies Record<string, readonly Stage[]>;

type Move = keyof typeof MOVES;

/** Moves that end a request. An appointment must be cancelled first. */
const ENDING: readonly Move[] = ['decline', 'withdraw'];

export function canMove(move: Move, stage: Stage): boolean {
  return (MOVES[move] as readonly Stage[]).includes(stage);
}

export function checkMove(move: Move, stage: Stage): void {
  if (canMove(move, stage)) return;
  throw new HttpError(hasDate(stage) && ENDING.includes(move) ? 'DATE_CHOSEN' : 'STATE_CHANGED');
}
