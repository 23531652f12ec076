import { fromNow, SECOND } from '../clock.ts';

/** Who says no by mistake takes it back within moments: until then nobody is told. */
export const NOTICES_WAIT = 15 * SECOND;

/** A request that is reopened so soon is where it was before, as if it had never been closed. */
export const UNDO_TIME = 60 * SECOND;

/** The part of a mail that lets an undo drop it. */
export interface Undoable {
  readonly cause: string;
  readonly sendAfter: string;
}

export const closingCause = (submissionId: string) => `close:${submissionId}`;

export function undoable(submissionId: string): Undoable {
  return { cause: closingCause(submissionId), sendAfter: fromNow(NOTICES_WAIT) };
}
