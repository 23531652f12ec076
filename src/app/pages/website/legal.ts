import { Component, computed, effect, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { SeoService, breadcrumbJsonLd } from '../../core/navigation/seo.ts';
import { formatFullDate } from '../../domain/dates/date-texts.ts';
import { upperCase } from '../../domain/intl-formats.ts';
import { isItalianLocale, translate } from '../../domain/translate.ts';
import { Tr } from '../../ui/tr.ts';
import { LEGAL_DOCUMENTS, LEGAL_UPDATED, type LegalDocId, operatorSection } from './legal-documents.ts';

/** Page of a legal document. Headings and links are translated, but the binding text is always Italian. */
@Component({
  selector: 'vl-page-legal',
  imports: [RouterLink, Tr],
  template: `
    <header>
      <p class="vl-overline">{{ d().short | tr }}</p>
      <h1 class="vl-h-hero">{{ d().title | tr }}</h1>
      <p class="updated">{{ 'ULTIMO AGGIORNAMENTO · {date}' | tr: { date: updated() } }}</p>
      @if (translated()) {
        <p class="vl-p">
          {{ 'Il testo che segue è in italiano: è l’unica versione giuridicamente vincolante.' | tr }}
        </p>
      }
    </header>
    <div class="band">
      <div class="text">
        @for (section of sections(); track section.h) {
          <section [attr.id]="section.id" [attr.lang]="translated() ? 'it' : null">
            <h2 class="vl-h2">{{ section.h }}</h2>
            @for (paragraph of section.p; track $index) {
              <p>{{ paragraph }}</p>
            }
          </section>
        }
        <a class="other" [routerLink]="other().path">
          {{ 'Leggi anche: {title} →' | tr: { title: (other().title | tr) } }}
        </a>
      </div>
    </div>
  `,
  styleUrl: './legal.css',
})
export class LegalPage {
  readonly doc = input<LegalDocId>('privacy');

  protected readonly d = computed(() => LEGAL_DOCUMENTS[this.doc() === 'terms' ? 'terms' : 'privacy']);
  protected readonly other = computed(() => LEGAL_DOCUMENTS[this.d().id === 'terms' ? 'privacy' : 'terms']);
  protected readonly sections = computed(() => [...operatorSection(), ...this.d().sections]);
  protected readonly translated = computed(() => !isItalianLocale());
  protected readonly updated = computed(() => upperCase(formatFullDate(LEGAL_UPDATED)));

  constructor() {
    const seo = inject(SeoService);
    effect(() => {
      const { short, title, description, path } = this.d();
      seo.apply({
        title: `${translate(title)} — Vellora`,
        description: translate(description),
        path,
        jsonLd: breadcrumbJsonLd([
          { name: translate('Home'), path: '/' },
          { name: translate(short), path },
        ]),
      });
    });
  }
}
