import { Location } from '@angular/common';
import { Component, computed, effect, inject, input, signal } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { PublicApi } from '../../core/api/public-api.ts';
import { BackNavigationService } from '../../core/navigation/back-navigation.ts';
import { HeaderTitleService } from '../../core/navigation/header-title.ts';
import { PageResponse } from '../../core/http/page-response.ts';
import { ServerResource } from '../../core/server-state/server-resource.ts';
import { ScrollService } from '../../core/navigation/scroll.ts';
import { SeoService } from '../../core/navigation/seo.ts';
import { StepHistory } from '../../core/navigation/step-history.ts';
import { type BriefEntry, briefEntryQuery } from '../../domain/brief/brief-entry.ts';
import { personRowFromMember } from '../../domain/artists/member-rows.ts';
import { translate } from '../../domain/translate.ts';
import { ArtistPersonRow } from '../../ui/artist-person-row.ts';
import { Button } from '../../ui/button.ts';
import { ChoiceCard } from '../../ui/choice-card.ts';
import { EmptyState } from '../../ui/empty-state.ts';
import { ErrorState } from '../../ui/error-state.ts';
import { LoadingRow } from '../../ui/loading-row.ts';
import { SectionTitle } from '../../ui/section-title.ts';
import { Tr } from '../../ui/tr.ts';
import { NotFoundBox } from '../website/not-found-box.ts';
import { missingStudioMeta } from './studio-seo.ts';
import { MISSING_HINT, NO_REQUESTS, membersWithArtistPage, studioRequestOptions } from './studio-view.ts';

type IntakeStep = 'ask' | 'pick';

const stepOf = (step: string | null | undefined): IntakeStep => (step === 'pick' ? 'pick' : 'ask');

/**
 * First page of a request to a studio. Asks whether it is for one of the studio's artists, or for the studio
 * to assign.
 */
@Component({
  selector: 'vl-page-intake',
  imports: [
    ArtistPersonRow,
    Button,
    ChoiceCard,
    EmptyState,
    ErrorState,
    LoadingRow,
    NotFoundBox,
    RouterLink,
    SectionTitle,
    Tr,
  ],
  templateUrl: './intake.html',
  styleUrl: './intake.css',
})
export class IntakePage {
  readonly slug = input.required<string>();

  private readonly back = inject(BackNavigationService);
  private readonly location = inject(Location);
  private readonly publicApi = inject(PublicApi);
  private readonly router = inject(Router);
  private readonly scroll = inject(ScrollService);

  protected readonly resource = new ServerResource(() => this.publicApi.studioPage(this.slug()));
  protected readonly studio = this.resource.value;
  protected readonly options = computed(() => {
    const studio = this.studio();
    return studio ? studioRequestOptions(studio) : { direct: false, studio: false };
  });
  protected readonly artists = computed(() =>
    membersWithArtistPage(this.studio()?.team ?? []).map((member) => ({
      slug: member.artistSlug,
      row: personRowFromMember({ ...member, styles: member.styles.slice(0, 2) }),
    })),
  );

  private readonly history = new StepHistory((step) => this.show(stepOf(step)));
  protected readonly step = signal<IntakeStep>(stepOf(this.history.initial()?.step));
  protected readonly noRequests = NO_REQUESTS;
  protected readonly missingHint = MISSING_HINT;

  constructor() {
    const header = inject(HeaderTitleService);
    const seo = inject(SeoService);
    const response = inject(PageResponse);
    effect(() => {
      const studio = this.studio();
      const isMissing = this.resource.state() === 'missing';
      header.setHeadingLevel(studio || isMissing ? 'div' : null);
      if (studio) {
        const { name, slug } = studio;
        seo.apply({
          title: `${translate('Richiesta a {name}', { name })} — Vellora`,
          description: translate(
            'Manda il tuo progetto a {name}: scegli un artista o lascia che lo studio lo assegni alla persona più adatta.',
            { name },
          ),
          path: `/studi/${slug}/richiesta`,
          noIndex: true,
        });
      }
      if (!isMissing) return;
      response.notFound();
      seo.apply(missingStudioMeta(`/studi/${this.slug()}/richiesta`));
    });
    this.back.useHandler(() => this.goBack());
  }

  protected yes(): void {
    const artists = this.artists();
    if (artists.length === 1) return this.goBrief({ mode: 'direct', artistSlug: artists[0].slug });
    this.history.push('pick');
    this.show('pick');
  }

  protected no(): void {
    const studio = this.studio();
    if (studio) this.goBrief({ mode: 'studio', studioSlug: studio.slug });
  }

  protected pick(artistSlug: string): void {
    this.goBrief({ mode: 'direct', artistSlug });
  }

  private goBrief(entry: BriefEntry): void {
    const queryParams = { ...briefEntryQuery(entry), ...this.back.from() };
    void this.router.navigate(['/app/progetti/brief'], { queryParams });
  }

  private show(step: IntakeStep): void {
    this.step.set(step);
    this.scroll.resetScroll();
  }

  private goBack(): boolean {
    if (this.resource.state() === 'missing') {
      // The studio's page doesn't exist either, so don't go back there.
      if (this.back.previous() !== null) this.location.back();
      else void this.router.navigateByUrl('/artisti', { replaceUrl: true });
      return true;
    }
    if (this.step() === 'ask') return false;
    if (!this.history.pop()) this.show('ask');
    return true;
  }
}
