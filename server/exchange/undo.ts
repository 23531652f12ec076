import { UNDO_TIME } from '../../contract/limits.ts';
import { fromNow } from '../clock.ts';

/** The part of a mail that lets an undo drop it. */
export interface Undoable {
  readonly cause: string;
  readonly sendAfter: string;
}

export const closingCause = (submissionId: string) => `close:${submissionId}`;

export function undoable(submissionId: string): Undoable {
  return { cause: closingCause(submissionId), sendAfter: fromNow(UNDO_TIME) };
}
