import { Component, inject } from '@angular/core';
import { RouterLink } from '@angular/router';
import { PageResponse } from '../../core/http/page-response.ts';
import { SeoService } from '../../core/navigation/seo.ts';
import { msg, translate } from '../../domain/translate.ts';
import { Logo } from '../../ui/logo.ts';
import { Tr } from '../../ui/tr.ts';
import { NotFoundBox } from './not-found-box.ts';

@Component({
  selector: 'vl-page-not-found',
  imports: [Logo, NotFoundBox, RouterLink, Tr],
  template: `
    <a class="home" routerLink="/" [attr.aria-label]="'Vellora, torna alla home' | tr">
      <vl-logo variant="horizontal" width="132" alt="" priority />
    </a>
    <vl-not-found-box [heading]="'Questa pagina non esiste' | tr" [text]="hint | tr" />
  `,
  styles: `
    :host {
      display: block;
      margin-inline: auto;
    }
    .home {
      display: inline-block;
      padding: 14px var(--vl-gutter);
    }
    @media (min-width: 600px) {
      :host {
        max-width: var(--vl-width-narrow);
      }
    }
    /* On wide screens the site header shows the logo. */
    @media (min-width: 1024px) {
      .home {
        display: none;
      }
    }
  `,
})
export class NotFoundPage {
  protected readonly hint = msg(
    "Forse l'artista che cercavi ha cambiato indirizzo, o il link è vecchio. Da qui puoi ripartire.",
  );

  constructor() {
    inject(PageResponse).notFound();
    inject(SeoService).apply({
      title: `${translate('Pagina non trovata')} — Vellora`,
      description: translate('La pagina che cercavi non esiste più.'),
      path: '/404',
      noIndex: true,
    });
  }
}
