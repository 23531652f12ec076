import { Component, computed, inject } from '@angular/core';
import { RouterLink } from '@angular/router';
import { HeaderTitleService } from '../core/header-title.ts';
import { RouteMetaService } from '../core/route-meta.ts';
import { SeoService } from '../core/seo.ts';
import { AuthService } from '../core/session/auth.ts';
import { translate } from '../domain/translate.ts';
import { Button } from '../ui/button.ts';
import { SectionTitle } from '../ui/section-title.ts';
import { Tr } from '../ui/tr.ts';

/** Stands on the routes whose page is still being made. */
@Component({
  selector: 'vl-page-coming-soon',
  imports: [Button, RouterLink, SectionTitle, Tr],
  template: `
    <vl-section-title size="hero" />
    @if (!route.hasHeader()) {
      <p class="vl-overline vl-overline--lime">{{ route.meta().title | tr }}</p>
    }
    <h1 class="vl-h1">{{ 'In arrivo' | tr }}</h1>
    <p class="vl-p">{{ 'Stiamo ancora preparando questa pagina.' | tr }}</p>
    @if (!isForArtists()) {
      <a vl-button="primary-m" routerLink="/app/progetti/brief">{{ 'Descrivi il tuo progetto' | tr }}</a>
    } @else {
      <a vl-button="secondary-m" routerLink="/artista/richieste">{{ 'Richieste' | tr }}</a>
    }
  `,
  styles: `
    :host {
      display: grid;
      justify-items: center;
      align-content: center;
      gap: 14px;
      min-height: 60vh;
      padding: 40px var(--vl-gutter);
      text-align: center;
    }
    a {
      margin-top: 10px;
    }
  `,
})
export class ComingSoonPage {
  protected readonly route = inject(RouteMetaService);
  private readonly auth = inject(AuthService);
  protected readonly isForArtists = computed(
    () => this.auth.isArtist() && ['art', 'std'].includes(this.route.meta().shell),
  );

  constructor() {
    inject(HeaderTitleService).setHeadingLevel('div');
    inject(SeoService).apply({
      title: `${translate('In arrivo')} — Vellora`,
      description: translate('Stiamo ancora preparando questa pagina.'),
      path: '/',
      noIndex: true,
    });
  }
}
