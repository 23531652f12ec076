import { type Signal, computed, inject } from '@angular/core';
import type { ClaimedArtist } from '../../../../contract/directory.ts';
import { ProjectsApi } from '../../core/api/projects-api.ts';
import { ServerResource } from '../../core/server-state/server-resource.ts';
import { moodBySlug } from '../../domain/catalog/moods.ts';
import { styleBySlug } from '../../domain/catalog/styles.ts';
import { clientFitReasons } from '../../domain/requests/fit.ts';
import type { BriefAnswers } from '../client-brief/brief-answers.ts';
import { BriefStore } from '../client-brief/brief-store.ts';

/** Compares the visitor's unfinished brief with an artist. */
export class BriefFit {
  private readonly artist: Signal<ClaimedArtist | null>;
  private readonly brief = inject(BriefStore);
  private readonly projects = inject(ProjectsApi);

  readonly hasBrief = computed(() => briefHasBasics(this.brief.answers()));
  private readonly slug = computed(() => this.artist()?.slug);
  private readonly fit = new ServerResource(() => {
    const token = this.hasBrief() ? this.brief.token() : null;
    const slug = this.slug();
    return token && slug ? this.projects.fit(token, slug) : null;
  });

  readonly whyRows = computed(() => (this.hasBrief() ? clientFitReasons(this.fit.value()?.rows) : []));
  /** Whether the brief matches what the artist is looking for. */
  readonly seekMatch = computed(() => {
    if (!this.hasBrief()) return false;
    const { styleSlugs, moodSlugs } = this.brief.answers();
    const wishes = [...styleSlugs.map(styleBySlug), ...moodSlugs.map(moodBySlug)];
    const names = wishes.map((wish) => wish?.name ?? '');
    return this.fit.value()?.seekMatch ?? seekingMatches(names, this.artist()?.lookingForText ?? null);
  });

  constructor(artist: Signal<ClaimedArtist | null>) {
    this.artist = artist;
  }

  restore(): Promise<void> {
    return this.brief.restore();
  }
}

/** Whether the brief has enough answers to be compared with an artist. */
function briefHasBasics(answers: BriefAnswers | null): boolean {
  if (!answers?.zoneSlugs.length) return false;
  return answers.styleSlugs.length > 0 || answers.styleUnsure;
}

/** Whether the text mentions one of these styles or moods. */
function seekingMatches(names: readonly string[], text: string | null): boolean {
  const sought = (text ?? '').toLowerCase();
  return names.some((name) => name !== '' && sought.includes(name.toLowerCase()));
}
