/** How long clients have been waiting for an artist. */
import { and, eq, isNotNull, not, or, sql } from 'drizzle-orm';
import { submissions, threadItems } from '../database/schema/projects.ts';
import { isBookedElsewhere } from './stages.ts';

const { id, state, receivedAt, answeredAt, changeRequestedAt } = submissions;

/**
 * When the client began to wait for the artist. Starts again whenever the artist writes, for example "I'll reply
 * tomorrow". For queries of `submissions`.
 */
export const WAITS_SINCE = sql<string>`greatest(${receivedAt}, ${answeredAt}, ${changeRequestedAt}, (
  SELECT max(${threadItems.createdAt}) FROM ${threadItems}
  WHERE ${threadItems.submissionId} = ${id} AND ${threadItems.side} = 'ARTIST'))`.mapWith(receivedAt);

/**
 * SQL condition: the client waits for a first response or another proposal. Clients who let the offered dates pass have
 * to ask for new ones first.
 */
export const isArtistsTurn = and(
  or(eq(state, 'NEW'), and(eq(state, 'QUOTED'), isNotNull(changeRequestedAt))),
  not(isBookedElsewhere),
);
