/** Whether a client waits for an artist, since when, and whether that is too long. */
import { and, eq, isNotNull, not, or, sql } from 'drizzle-orm';
import { artistSettings } from '../database/schema/artists.ts';
import { submissions, threadItems } from '../database/schema/projects.ts';
import { dayOf } from '../workplaces/workplace.ts';
import { isBookedElsewhere } from './stages.ts';

const { id, state, receivedAt, answeredAt, changeRequestedAt } = submissions;

/**
 * When the client began to wait for the artist. Starts again whenever the artist writes, for example "I'll reply
 * tomorrow". For queries that join another table to `submissions`: without a join, Drizzle leaves out the table names,
 * and the result is wrong.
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

/** SQL for the current day in the artist's time zone. */
export const TODAY = dayOf(sql`now()`);

/** SQL for the first day after the time in which the artist promises to respond. */
export const LATE_FROM = sql`${dayOf(WAITS_SINCE)} + ${artistSettings.respondsInDays} + 1`;

/**
 * SQL condition: the client has been waiting longer than the artist promises. For queries that join `artists` and
 * `artistSettings`.
 */
export const isLate = sql<boolean>`(${isArtistsTurn} AND ${LATE_FROM} <= ${TODAY})`;
