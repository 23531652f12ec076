/** Target of a project: any artist, one artist, a wanted post, a design or a studio. */
import { and, eq, sql, type SQL } from 'drizzle-orm';
import type { DraftPatch } from '../../../contract/projects.ts';
import { FLASH_TERMS, isDesignFree, takesFlash } from '../../artists/designs.ts';
import { takesAnswers } from '../../artists/wanted-posts.ts';
import { HttpError } from '../../base/errors.ts';
import { stylesOf, zonesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { artists, artistSettings, flashDesigns, wantedPosts } from '../../database/schema/artists.ts';
import type { KeptSource } from '../../database/schema/projects.ts';
import { studioMembers, studios } from '../../database/schema/studios.ts';
import type { ProjectRow } from '../../submissions/project-access.ts';
import { isActiveMember, isPublicStudio } from '../../workplaces/members.ts';

type TargetColumns = Pick<
  ProjectRow,
  | 'entryMode'
  | 'targetArtistId'
  | 'targetStudioId'
  | 'targetMemberId'
  | 'sourceWantedId'
  | 'sourceFlashId'
  | 'sourceCopy'
>;
type KnownAnswers = Partial<Pick<ProjectRow, 'styleSlugs' | 'moodSlugs' | 'sizeCm'>>;

interface Target {
  /** Why the target doesn't accept projects at the moment, or null if it does. */
  readonly refusal: 'TARGET_CLOSED' | 'FLASH_TAKEN' | null;
  readonly columns: TargetColumns;
  /** Answers that the wanted post or design already gives. */
  readonly answers: KnownAnswers;
}

/** The fields that choose a draft's target: an artist, a studio, a wanted post or a flash design. */
type Entry = Pick<
  DraftPatch,
  | 'entryMode'
  | 'targetArtistSlug'
  | 'sourceWantedId'
  | 'sourceFlashId'
  | 'targetStudioSlug'
  | 'targetMemberId'
>;

/** No target: open to any artist. */
export const NO_TARGET: TargetColumns = {
  entryMode: 'DISCOVERY',
  targetArtistId: null,
  targetStudioId: null,
  targetMemberId: null,
  sourceWantedId: null,
  sourceFlashId: null,
  sourceCopy: null,
};

/**
 * Finds the target that the client has chosen. Throws if it doesn't accept projects, unless the project already has
 * this target.
 */
export async function newTarget(db: Database, entry: Entry, current?: ProjectRow): Promise<Target> {
  const target = await findTarget(db, entry);
  const isOwn = (['targetArtistId', 'targetStudioId', 'sourceWantedId', 'sourceFlashId'] as const).every(
    (key) => current?.[key] === target.columns[key],
  );
  if (target.refusal && !isOwn) throw new HttpError(target.refusal);
  return target;
}

function findTarget(db: Database, entry: Entry): Promise<Target> {
  switch (entry.entryMode ?? 'DISCOVERY') {
    case 'DISCOVERY':
      return Promise.resolve({ refusal: null, columns: NO_TARGET, answers: {} });
    case 'DIRECT':
      return artistTarget(db, eq(artists.slug, named(entry.targetArtistSlug)));
    case 'WANTED':
      return wantedTarget(db, named(entry.sourceWantedId));
    case 'FLASH':
      return flashTarget(db, named(entry.sourceFlashId));
    case 'STUDIO':
      return studioTarget(db, eq(studios.slug, named(entry.targetStudioSlug)), entry.targetMemberId);
  }
}

/**
 * The project's target in its current state. A project keeps its target even if the page, post or design has closed or
 * been deleted.
 */
export function currentTarget(db: Database, project: ProjectRow): Promise<Target> {
  const { entryMode, targetArtistId, sourceWantedId, sourceFlashId, targetStudioId, targetMemberId } =
    project;
  switch (entryMode) {
    case 'DISCOVERY':
      return findTarget(db, {});
    case 'DIRECT':
      return artistTarget(db, eq(artists.id, kept(targetArtistId)));
    case 'WANTED':
      return wantedTarget(db, kept(sourceWantedId));
    case 'FLASH':
      return flashTarget(db, kept(sourceFlashId));
    case 'STUDIO':
      return studioTarget(db, eq(studios.id, kept(targetStudioId)), targetMemberId);
  }
}

function named(key: string | null | undefined): string {
  if (!key) throw new HttpError('INVALID');
  return key;
}

function kept(id: string | null): string {
  if (!id) throw new HttpError('TARGET_CLOSED');
  return id;
}

async function artistTarget(db: Database, where: SQL): Promise<Target> {
  const [artist] = await db
    .select({ id: artists.id, published: artists.published })
    .from(artists)
    .where(where);
  if (!artist) throw new HttpError('TARGET_CLOSED');
  return {
    refusal: artist.published ? null : 'TARGET_CLOSED',
    columns: { ...NO_TARGET, entryMode: 'DIRECT', targetArtistId: artist.id },
    answers: {},
  };
}

async function wantedTarget(db: Database, id: string): Promise<Target> {
  const [found] = await db
    .select({ post: wantedPosts, published: artists.published })
    .from(wantedPosts)
    .innerJoin(artists, eq(artists.id, wantedPosts.artistId))
    .where(eq(wantedPosts.id, id));
  if (!found) throw new HttpError('TARGET_CLOSED');
  const { post, published } = found;
  const source: KeptSource = {
    kind: 'WANTED',
    id,
    title: post.title,
    styles: stylesOf(post.styleSlugs),
    sizeMinCm: post.sizeMinCm,
    sizeMaxCm: post.sizeMaxCm,
    priceCents: null,
    places: zonesOf(post.zoneSlugs),
    reducedRate: post.reducedRate,
    sessions: post.sessions,
    priceNote: post.priceNote,
  };
  return {
    refusal: published && takesAnswers(post) ? null : 'TARGET_CLOSED',
    columns: {
      ...NO_TARGET,
      entryMode: 'WANTED',
      targetArtistId: post.artistId,
      sourceWantedId: id,
      sourceCopy: source,
    },
    answers: { styleSlugs: post.styleSlugs, moodSlugs: post.moodSlugs },
  };
}

async function flashTarget(db: Database, id: string): Promise<Target> {
  const [found] = await db
    .select({
      design: flashDesigns,
      published: artists.published,
      terms: FLASH_TERMS,
      isFree: isDesignFree,
    })
    .from(flashDesigns)
    .innerJoin(artists, eq(artists.id, flashDesigns.artistId))
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(eq(flashDesigns.id, id));
  if (!found) throw new HttpError('FLASH_TAKEN');
  const { design, published, terms, isFree } = found;
  const isOpen = published && takesFlash(terms);
  const source: KeptSource = {
    kind: 'FLASH',
    id,
    title: design.title,
    styles: stylesOf(design.styleSlug ? [design.styleSlug] : []),
    sizeMinCm: design.sizeCm,
    sizeMaxCm: design.sizeMaxCm ?? design.sizeCm,
    priceCents: design.priceCents,
    places: [],
    reducedRate: false,
    sessions: null,
    priceNote: null,
  };
  return {
    refusal: !isFree ? 'FLASH_TAKEN' : isOpen ? null : 'TARGET_CLOSED',
    columns: {
      ...NO_TARGET,
      entryMode: 'FLASH',
      targetArtistId: design.artistId,
      sourceFlashId: id,
      sourceCopy: source,
    },
    answers: { styleSlugs: source.styles.map(({ slug }) => slug), moodSlugs: [], sizeCm: design.sizeCm },
  };
}

async function studioTarget(db: Database, where: SQL, memberId?: string | null): Promise<Target> {
  const [studio] = await db
    .select({
      id: studios.id,
      isOpen: sql<boolean>`${isPublicStudio}
        AND (${studios.acceptsStudioRequests} OR ${studios.allowDirectArtistRequests})`,
    })
    .from(studios)
    .where(where);
  if (!studio) throw new HttpError('TARGET_CLOSED');
  return {
    refusal: studio.isOpen ? null : 'TARGET_CLOSED',
    columns: {
      ...NO_TARGET,
      entryMode: 'STUDIO',
      targetStudioId: studio.id,
      targetMemberId: memberId ? await activeMember(db, studio.id, memberId) : null,
    },
    answers: {},
  };
}

/** Returns null if the member has left the studio. Its desk then assigns the project. */
async function activeMember(db: Database, studioId: string, memberId: string): Promise<string | null> {
  const { id } = studioMembers;
  const [member] = await db
    .select({ id })
    .from(studioMembers)
    .where(and(eq(sql`${id}::text`, memberId), eq(studioMembers.studioId, studioId), isActiveMember));
  return member?.id ?? null;
}
