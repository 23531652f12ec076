/**
 * Where a project stands with one artist, and how it moves on. A project sent to an artist is one row of
 * `submissions`: the artist's request and the client's reply are two readings of it. Only its state and the
 * status of its appointments are stored; everything else follows from the tables below.
 */
import { and, inArray, isNull } from 'drizzle-orm';
import type { ReplyState } from '../../contract/projects.ts';
import type {
  ArtistRequestState,
  RequestMicroState,
  RequestTab,
  SubmissionState,
} from '../../contract/requests.ts';
import type { BookingStatus } from '../../contract/shared.ts';
import { Refusal } from '../base/errors.ts';
import { submissions } from '../database/schema/projects.ts';

export type Stage =
  'new' | 'asked' | 'quoted' | 'date-chosen' | 'booked' | 'done' | 'declined' | 'withdrawn' | 'passed';

interface Reading {
  /** How the client reads it. A request that was passed on is not listed: the colleague's stands there. */
  readonly reply: ReplyState | null;
  readonly request: ArtistRequestState;
  readonly tab: RequestTab;
  readonly micro: RequestMicroState | null;
  /** The conversation takes no more messages. */
  readonly closed: boolean;
}

const reading = (
  reply: Reading['reply'],
  request: Reading['request'],
  tab: Reading['tab'],
  { micro = null, closed = false }: Partial<Reading> = {},
): Reading => ({ reply, request, tab, micro, closed });

export const READINGS: Readonly<Record<Stage, Reading>> = {
  new: reading('WAITING', 'NEW', 'nuove'),
  asked: reading('INFO_REQUESTED', 'INFO_REQUESTED', 'in-corso', { micro: 'INFO_REQUESTED' }),
  quoted: reading('PROPOSAL', 'QUOTED', 'in-corso', { micro: 'PROPOSAL_SENT' }),
  'date-chosen': reading('DATE_CHOSEN', 'ACCEPTED', 'in-corso', { micro: 'DATE_CHOSEN' }),
  booked: reading('BOOKED', 'ACCEPTED', 'prenotate'),
  done: reading('DONE', 'ACCEPTED', 'prenotate'),
  declined: reading('DECLINED', 'DECLINED', 'declinate', { closed: true }),
  withdrawn: reading('WITHDRAWN', 'DECLINED', 'declinate', { closed: true }),
  passed: reading(null, 'PASSED', 'declinate', { closed: true }),
};

const STAGES: Readonly<Record<Exclude<SubmissionState, 'ACCEPTED'>, Stage>> = {
  NEW: 'new',
  INFO_REQUESTED: 'asked',
  QUOTED: 'quoted',
  DECLINED: 'declined',
  WITHDRAWN: 'withdrawn',
  PASSED: 'passed',
};

/** The stage of a request whose appointments, but for the cancelled ones, now have these statuses. */
export function stageOf(state: SubmissionState, bookings: readonly BookingStatus[]): Stage {
  if (state !== 'ACCEPTED') return STAGES[state];
  if (bookings.includes('CONFIRMED')) return 'booked';
  if (bookings.includes('COMPLETED')) return 'done';
  return bookings.includes('PENDING') ? 'date-chosen' : 'booked';
}

/** The stages at which a request still waits for its date. */
const OPEN: readonly Stage[] = ['new', 'asked', 'quoted'];

export const isOpenStage = (stage: Stage): boolean => OPEN.includes(stage);

/** A date is chosen, or was: the appointments say what becomes of it. */
export const hasDate = (stage: Stage): boolean => READINGS[stage].request === 'ACCEPTED';

/** The states in which a request is stored at such stages. */
const statesAt = (holds: (stage: Stage) => boolean) =>
  (Object.keys(STAGES) as (keyof typeof STAGES)[]).filter((state) => holds(STAGES[state]));

export const OPEN_STATES: SubmissionState[] = statesAt(isOpenStage);
export const CLOSED_STATES: SubmissionState[] = statesAt((stage) => READINGS[stage].closed);

/** The artist doesn't want it. */
export const REFUSED_STATES: SubmissionState[] = ['DECLINED', 'PASSED'];

/** The artist has it on the list. What was taken off it goes on, but no longer asks for anything. */
export const isListed = isNull(submissions.removedAt);

/** It still waits for its date: such requests fill an artist's books and could fill a gap in the calendar. */
export const isOpenRequest = and(inArray(submissions.state, OPEN_STATES), isListed);

/** What somebody does, and at which stages they can. */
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

/** These end a request; with an appointment in the calendar that one has to go first. */
const ENDING: readonly Move[] = ['decline', 'withdraw'];

export function canMove(move: Move, stage: Stage): boolean {
  return (MOVES[move] as readonly Stage[]).includes(stage);
}

export function checkMove(move: Move, stage: Stage): void {
  if (canMove(move, stage)) return;
  throw new Refusal(hasDate(stage) && ENDING.includes(move) ? 'DATE_CHOSEN' : 'STATE_CHANGED');
}
