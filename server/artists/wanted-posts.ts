import { and, eq, gt, isNull, or, sql } from 'drizzle-orm';
import { isPast } from '../base/clock.ts';
import { wantedPosts } from '../database/schema/artists.ts';

const { status, expiresAt } = wantedPosts;

/** A post takes answers until its end, unless the artist has paused it. */
export const isPostOpen = and(eq(status, 'OPEN'), or(isNull(expiresAt), gt(expiresAt, sql`now()`)));

/** The same question for one that was read. */
export const takesAnswers = (post: { status: string; expiresAt: string | null }): boolean =>
  post.status === 'OPEN' && !(post.expiresAt && isPast(post.expiresAt));
