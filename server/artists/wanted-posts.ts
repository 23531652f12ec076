import { and, eq, gt, isNull, or, sql } from 'drizzle-orm';
import { isPast } from '../base/clock.ts';
import { wantedPosts } from '../database/schema/artists.ts';

const { status, expiresAt } = wantedPosts;

/** Matches posts that accept answers: not expired, and not paused by the artist. */
export const isPostOpen = and(eq(status, 'OPEN'), or(isNull(expiresAt), gt(expiresAt, sql`now()`)));

/** Like `isPostOpen`, for a post that has been read already. */
export const takesAnswers = (post: { status: string; expiresAt: string | null }): boolean =>
  post.status === 'OPEN' && !(post.expiresAt && isPast(post.expiresAt));
