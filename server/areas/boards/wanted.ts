import { and, desc, eq, type SQL } from 'drizzle-orm';
import type { WantedPost } from '../../../contract/discovery.ts';
import { artistBadge, BADGE } from '../../artists/cards.ts';
import { isPostOpen, takesAnswers } from '../../artists/wanted-posts.ts';
import { HttpError } from '../../base/errors.ts';
import { moodsOf, stylesOf, zonesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { artists, artistSettings, wantedPosts } from '../../database/schema/artists.ts';
import { sentProjectTokens, type Viewer } from '../projects/mine.ts';

/** Query limit: more than anybody scrolls through. */
const MOST_POSTS = 500;

/** Open wanted posts, newest first. */
export function wantedBoard(db: Database, viewer: Viewer): Promise<WantedPost[]> {
  return readPosts(db, and(artists.published, isPostOpen), viewer);
}

/** Returns one post. Throws if it no longer accepts replies. */
export async function readOpenPost(db: Database, id: string, viewer: Viewer): Promise<WantedPost> {
  const [post] = await readPosts(db, and(artists.published, eq(wantedPosts.id, id)), viewer);
  if (!post) throw new HttpError('NOT_FOUND');
  if (!takesAnswers(post)) throw new HttpError('TARGET_CLOSED');
  return post;
}

export async function readPosts(db: Database, where: SQL | undefined, viewer: Viewer): Promise<WantedPost[]> {
  const rows = await db
    .select({ post: wantedPosts, artist: BADGE })
    .from(wantedPosts)
    .innerJoin(artists, eq(artists.id, wantedPosts.artistId))
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(where)
    .orderBy(desc(wantedPosts.createdAt), wantedPosts.id)
    .limit(MOST_POSTS);
  const ids = rows.map(({ post }) => post.id);
  const tokens = await sentProjectTokens(db, viewer, 'sourceWantedId', ids);

  return rows.map(({ post, artist }) => {
    const badge = artistBadge(artist);
    return {
      ...post,
      description: post.description || null,
      places: [],
      zones: zonesOf(post.zoneSlugs),
      styles: stylesOf(post.styleSlugs),
      moods: moodsOf(post.moodSlugs),
      artist: { ...badge, logoUrl: badge.photoUrl },
      respondedByMe: tokens.has(post.id),
      respondedProjectToken: tokens.get(post.id) ?? null,
    };
  });
}
