import { and, count, eq, inArray } from 'drizzle-orm';
import type { WantedBody, WantedPatch } from '../../../contract/artist-work.ts';
import type { WantedPost } from '../../../contract/discovery.ts';
import { MAX_WANTED_STYLES, MAX_WANTED_ZONES } from '../../../contract/limits.ts';
import { cityColumns } from '../../artists/derived-columns.ts';
import { changedList } from '../../base/changes.ts';
import { HttpError } from '../../base/errors.ts';
import { acceptMoods, acceptZones, distinct, knownStyle } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { isExactly } from '../../database/is-exactly.ts';
import { wantedPosts } from '../../database/schema/artists.ts';
import { projects } from '../../database/schema/projects.ts';
import { NOBODY } from '../projects/mine.ts';
import { readPosts } from '../boards/wanted.ts';

const ownPost = (artistId: string, id: string) =>
  and(eq(wantedPosts.id, id), eq(wantedPosts.artistId, artistId));

/** Returns the artist's wanted posts, or one of them, with the number of clients who replied. */
export async function readOwnPosts(db: Database, artistId: string, id?: string): Promise<WantedPost[]> {
  const where = id ? ownPost(artistId, id) : eq(wantedPosts.artistId, artistId);
  const posts = await readPosts(db, where, NOBODY);
  const ids = posts.map((post) => post.id);
  const answers = await db
    .select({ id: projects.sourceWantedId, count: count() })
    .from(projects)
    .where(and(inArray(projects.sourceWantedId, ids), eq(projects.status, 'SENT')))
    .groupBy(projects.sourceWantedId);
  const counts = new Map(answers.map((row) => [row.id, row.count]));
  return posts.map((post) => ({ ...post, answers: counts.get(post.id) ?? 0 }));
}

export async function publishPost(db: Database, artistId: string, body: WantedBody): Promise<WantedPost> {
  const wanted = { ...body, ...accepted(body), artistId, status: 'OPEN' as const };
  const { id } = wantedPosts;
  const [known] = await db.select({ id }).from(wantedPosts).where(isExactly(wantedPosts, wanted));
  const [published] = known ? [known] : await db.insert(wantedPosts).values(wanted).returning({ id });
  const [post] = await readOwnPosts(db, artistId, published.id);
  return post;
}

export async function changePost(
  db: Database,
  artistId: string,
  id: string,
  { from, ...patch }: WantedPatch,
): Promise<WantedPost> {
  const own = ownPost(artistId, id);
  await db.transaction(async (tx) => {
    const [before] = await tx.select().from(wantedPosts).where(own).for('update');
    if (!before) throw new HttpError('NOT_FOUND');
    const list = (field: 'zoneSlugs' | 'styleSlugs' | 'moodSlugs', max?: number) =>
      changedList(before[field], patch[field] ?? before[field], from?.[field], max);
    const after = {
      ...before,
      ...patch,
      zoneSlugs: list('zoneSlugs', MAX_WANTED_ZONES),
      styleSlugs: list('styleSlugs', MAX_WANTED_STYLES),
      moodSlugs: list('moodSlugs'),
    };
    if (after.sizeMinCm > after.sizeMaxCm) throw new HttpError('STATE_CHANGED');
    await tx
      .update(wantedPosts)
      .set({ ...after, ...accepted(after) })
      .where(own);
  });
  const [post] = await readOwnPosts(db, artistId, id);
  return post;
}

/** Deletes a wanted post. Projects sent in reply to it keep their own copy. */
export async function removePost(db: Database, artistId: string, id: string): Promise<void> {
  await db.delete(wantedPosts).where(ownPost(artistId, id));
}

type Choices = Pick<
  WantedBody,
  'zoneSlugs' | 'styleSlugs' | 'moodSlugs' | 'sizeMinCm' | 'sizeMaxCm' | 'priceNote' | 'city'
>;

function accepted({ zoneSlugs, styleSlugs, moodSlugs, sizeMinCm, sizeMaxCm, priceNote, city }: Choices) {
  if (sizeMinCm > sizeMaxCm) throw new HttpError('INVALID');
  return {
    zoneSlugs: acceptZones(zoneSlugs),
    styleSlugs: distinct(styleSlugs.map(knownStyle)),
    moodSlugs: acceptMoods(moodSlugs),
    priceNote: priceNote || null,
    city: cityColumns(city).city,
  };
}
