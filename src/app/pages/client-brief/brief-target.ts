/** The recipient of a brief, and the wanted post or flash design that it responds to. */
import type { Flash, WantedPost } from '../../../../contract/discovery.ts';
import type {
  ArtistCard,
  DraftCreateBody,
  DraftPatch,
  BriefSource as StoredSource,
  Project,
} from '../../../../contract/projects.ts';
import type { BooksStatus, Named } from '../../../../contract/shared.ts';
import type { BriefEntry } from '../../domain/brief/brief-entry.ts';
import { ENTRY_MODE_OF } from './brief-steps.ts';

/** What the artist accepts and requires. Only known once the brief is saved. */
type Terms = Omit<NonNullable<Project['target']>, keyof ArtistCard>;

export interface TargetArtist extends Readonly<Partial<Terms>> {
  readonly id: string | null;
  readonly slug: string;
  readonly name: string;
  readonly photoUrl: string | null;
  readonly booksStatus: BooksStatus | null;
}

export type TargetStudio = Readonly<Named>;

/** Details of the wanted post or flash design that the brief shows. */
export type BriefSource = Readonly<Omit<StoredSource, 'holdUntil' | 'taken'>>;

/** Why a brief can't be addressed to a recipient. */
export type ContextError = 'UNAVAILABLE' | 'CLOSED' | 'NOT_FOUND' | 'NETWORK';

type ArtistRecord = Pick<ArtistCard, 'slug' | 'displayName'> & Partial<ArtistCard & Terms>;

export function targetArtistOf(artist: ArtistRecord): TargetArtist {
  return {
    id: artist.id ?? null,
    slug: artist.slug,
    name: artist.displayName,
    photoUrl: artist.photoUrl ?? null,
    booksStatus: artist.booksStatus ?? null,
    acceptsCustom: artist.acceptsCustom,
    acceptsCoverUp: artist.acceptsCoverUp,
    notAccepting: artist.notAccepting,
    lacking: artist.lacking,
  };
}

export function wantedSource(post: WantedPost): BriefSource {
  const { id, title, styles, sizeMinCm, sizeMaxCm, places, zones, reducedRate, sessions, priceNote } = post;
  return {
    kind: 'WANTED',
    id,
    title,
    styles,
    sizeMinCm,
    sizeMaxCm,
    priceCents: null,
    places: places.length ? places : zones,
    reducedRate,
    sessions,
    priceNote,
  };
}

export function flashSource({ id, title, style, sizeCm, sizeMaxCm, priceCents }: Flash): BriefSource {
  return {
    kind: 'FLASH',
    id,
    title,
    styles: style ? [style] : [],
    sizeMinCm: sizeCm,
    sizeMaxCm: sizeMaxCm ?? sizeCm,
    priceCents,
    places: [],
    reducedRate: false,
    sessions: null,
    priceNote: null,
  };
}

export function sameBriefEntry(entry: BriefEntry, other: BriefEntry): boolean {
  const key = ({ mode, ...target }: BriefEntry) => [mode, ...Object.values(target)].join(' ');
  return key(entry) === key(other);
}

/** If the recipient no longer exists, the project is open to any artist. */
export function entryFromProject(project: Project): BriefEntry {
  const { entryMode, target, source, targetStudio, targetMemberId } = project;
  if (entryMode === 'DIRECT' && target) return { mode: 'direct', artistSlug: target.slug };
  if (entryMode === 'WANTED' && source) return { mode: 'wanted', wantedId: source.id };
  if (entryMode === 'FLASH' && source) return { mode: 'flash', flashId: source.id };
  if (entryMode !== 'STUDIO' || !targetStudio) return { mode: 'discovery' };
  return {
    mode: 'studio',
    studioSlug: targetStudio.slug,
    ...(targetMemberId && { memberId: targetMemberId }),
  };
}

/**
 * Body of the request that creates a draft. The server measures distances from `originCity`, if it is known.
 */
export function draftCreateBody(entry: BriefEntry, originCity: string | null): DraftCreateBody {
  return {
    entryMode: ENTRY_MODE_OF[entry.mode],
    ...targetKeys(entry),
    ...(originCity && { origin: { city: originCity } }),
  };
}

/** Returns the fields to save when the recipient of a draft has changed. */
export function contextPatch(entry: BriefEntry): DraftPatch {
  return {
    entryMode: ENTRY_MODE_OF[entry.mode],
    targetArtistSlug: null,
    sourceWantedId: null,
    sourceFlashId: null,
    ...targetKeys(entry),
  };
}

function targetKeys(entry: BriefEntry) {
  switch (entry.mode) {
    case 'direct':
      return { targetArtistSlug: entry.artistSlug };
    case 'wanted':
      return { sourceWantedId: entry.wantedId };
    case 'flash':
      return { sourceFlashId: entry.flashId };
    case 'studio':
      return {
        targetStudioSlug: entry.studioSlug,
        ...(entry.memberId && { targetMemberId: entry.memberId }),
      };
    case 'discovery':
      return {};
  }
}
