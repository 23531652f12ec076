import { UNDO_TIME } from '../../contract/limits.ts';
import { isoNow } from '../base/clock.ts';

/** Email fields that delay sending, so that an undo can still drop the email. */
export interface Undoable {
  readonly cause: string;
  readonly sendAfter: string;
}

export const closingCause = (submissionId: string) => `close:${submissionId}`;
export const offerCause = (dateId: string) => `offer:${dateId}`;
/** Cause of the email that the client wants another proposal. Drop it once the artist has sent one. */
export const changeCause = (submissionId: string) => `change:${submissionId}`;

const waiting = (cause: string): Undoable => ({ cause, sendAfter: isoNow(UNDO_TIME) });
export const undoable = (submissionId: string) => waiting(closingCause(submissionId));
export const undoableOffer = (dateId: string) => waiting(offerCause(dateId));
