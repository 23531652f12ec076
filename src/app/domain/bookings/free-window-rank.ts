import type { FreeWindow } from '../../../../contract/calendar.ts';

/**
 * Rank of a free time for a proposal, from 0 for the best. Times that the client prefers come first, and among equally
 * good ones those that no other client can choose.
 */
export const freeWindowRank = ({ preferred, isOffered }: FreeWindow): number =>
  (preferred ? 0 : 2) + (isOffered ? 1 : 0);
