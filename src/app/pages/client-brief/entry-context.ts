import { inject, Injectable } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { MAX_STYLES } from '../../../../contract/limits.ts';
import { DiscoverApi } from '../../core/api/discover-api.ts';
import { PublicApi } from '../../core/api/public-api.ts';
import { httpStatus } from '../../core/http/http.ts';
import type { BriefEntry } from '../../domain/brief/brief-entry.ts';
import { currentStyleSlug } from '../../domain/catalog/styles.ts';
import { askedSizes, type BriefAnswers } from './brief-answers.ts';
import {
  type BriefSource,
  type ContextError,
  flashSource,
  type TargetArtist,
  targetArtistOf,
  type TargetStudio,
  wantedSource,
} from './brief-target.ts';

/**
 * The recipient that a `BriefEntry` names, and the wanted post or flash design that the brief responds to.
 */
export interface EntryContext {
  readonly target: TargetArtist | null;
  readonly studio: TargetStudio | null;
  readonly source: BriefSource | null;
  /** Answers that the wanted post or flash design has already decided. */
  readonly answers?: Partial<BriefAnswers>;
}

export const NO_CONTEXT: EntryContext = { target: null, studio: null, source: null };

/** The recipient exists, but doesn't accept the brief. */
class EntryRefused extends Error {
  readonly reason: ContextError;

  constructor(reason: ContextError) {
    super(reason);
    this.reason = reason;
  }
}

export function contextErrorOf(error: unknown): ContextError {
  if (error instanceof EntryRefused) return error.reason;
  const status = httpStatus(error);
  if (status === 404) return 'NOT_FOUND';
  return status === 409 ? 'UNAVAILABLE' : 'NETWORK';
}

/** Loads the recipient of an entry. Rejects if the recipient is gone or doesn't accept briefs. */
@Injectable({ providedIn: 'root' })
export class EntryContexts {
  private readonly publicApi = inject(PublicApi);
  private readonly discoverApi = inject(DiscoverApi);

  async load(entry: BriefEntry): Promise<EntryContext> {
    switch (entry.mode) {
      case 'direct':
        return this.artist(entry.artistSlug);
      case 'wanted':
        return this.wantedPost(entry.wantedId);
      case 'flash':
        return this.flash(entry.flashId);
      case 'studio':
        return this.studio(entry.studioSlug);
      case 'discovery':
        return NO_CONTEXT;
    }
  }

  private async artist(slug: string): Promise<EntryContext> {
    const profile = await firstValueFrom(this.publicApi.artistPage(slug));
    if (!profile.claimed) throw new EntryRefused('UNAVAILABLE');
    return { ...NO_CONTEXT, target: targetArtistOf(profile) };
  }

  private async wantedPost(id: string): Promise<EntryContext> {
    const post = await firstValueFrom(this.discoverApi.wantedPost(id));
    const styleSlugs = post.styles.flatMap(({ slug }) => currentStyleSlug(slug) ?? []).slice(0, MAX_STYLES);
    const source = wantedSource(post);
    return {
      ...NO_CONTEXT,
      target: targetArtistOf(post.artist),
      source,
      answers: {
        styleSlugs,
        moodSlugs: post.moods.map(({ slug }) => slug),
        styleUnsure: false,
        // A size that was chosen for another tattoo doesn't apply to this post.
        sizeCm: null,
        sizeRange: askedSizes(source),
      },
    };
  }

  private async flash(id: string): Promise<EntryContext> {
    const flash = await firstValueFrom(this.discoverApi.flashItem(id));
    if (flash.status !== 'AVAILABLE') throw new EntryRefused('UNAVAILABLE');
    if (!flash.requestable) throw new EntryRefused('CLOSED');
    const { style, sizeCm } = flash;
    return {
      ...NO_CONTEXT,
      target: targetArtistOf(flash.artist),
      source: flashSource(flash),
      answers: {
        styleSlugs: style ? [style.slug] : [],
        moodSlugs: [],
        styleUnsure: false,
        sizeCm,
        hasFixedSize: true,
        // A flash design is always one tattoo, even if it covers several zones.
        sizeScope: 'ONE',
      },
    };
  }

  private async studio(slug: string): Promise<EntryContext> {
    const { name, slug: ownSlug } = await firstValueFrom(this.publicApi.studioPage(slug));
    return { ...NO_CONTEXT, studio: { slug: ownSlug, name } };
  }
}
