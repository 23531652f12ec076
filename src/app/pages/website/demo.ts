import { Component, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import type { DirectoryArtist } from '../../../../contract/directory.ts';
import { PublicApi } from '../../core/api/public-api.ts';
import { Environment } from '../../core/device/platform.ts';
import { InPageHistory } from '../../core/navigation/in-page-history.ts';
import { SeoService, faqJsonLd, webApplicationJsonLd } from '../../core/navigation/seo.ts';
import { ServerResource } from '../../core/server-state/server-resource.ts';
import { artistRowFromDirectory } from '../../domain/artists/artist-rows.ts';
import { localizeStyles } from '../../domain/catalog/style-names.ts';
import { joinNames } from '../../domain/short-texts.ts';
import { translate } from '../../domain/translate.ts';
import { BooksBadge } from '../../ui/books-badge.ts';
import { Button } from '../../ui/button.ts';
import { Facts } from '../../ui/facts.ts';
import { type FaqItem, FaqList } from '../../ui/faq-list.ts';
import { Photo } from '../../ui/photo.ts';
import { Tr } from '../../ui/tr.ts';
import { quickStyles } from '../directory/quick-styles.ts';
import {
  DEFAULT_OPEN_FAQ,
  DEMO_QUICK_STYLE_NAMES,
  HOME_HERO_TEXT,
  HOME_STEPS,
  heroSampleCards,
  homeNextLine,
  homeFaqs,
} from './home-data.ts';
import { Jump } from './jump.ts';
import { StyleLinks } from './style-links.ts';

const DEMO_ARTIST_COUNT = 4;

/** The website's home page for people who want a tattoo. */
@Component({
  selector: 'vl-page-home',
  imports: [BooksBadge, Button, Facts, FaqList, Jump, Photo, RouterLink, StyleLinks, Tr],
  templateUrl: './demo.html',
  styleUrls: ['./site.css', './demo.css'],
})
export class HomePage {
  private readonly api = inject(PublicApi);

  protected readonly hero = computed(() => translate(HOME_HERO_TEXT).split('\n'));
  protected readonly heroCards = computed(() => heroSampleCards());
  protected readonly styles = computed(() => quickStyles(DEMO_QUICK_STYLE_NAMES));
  protected readonly steps = HOME_STEPS;
  protected readonly faqs = computed(homeFaqs);
  protected readonly openFaq = signal<FaqItem['id'] | null>(DEFAULT_OPEN_FAQ);

  private readonly rows = new ServerResource(() =>
    this.api.directory({ availability: 'on_platform', pageSize: DEMO_ARTIST_COUNT }),
  );
  protected readonly loading = computed(() => this.rows.state() === 'loading');
  protected readonly artists = computed(() =>
    (this.rows.value()?.items ?? [])
      .filter(({ claimed }) => claimed)
      .slice(0, DEMO_ARTIST_COUNT)
      .map(demoArtistRow),
  );

  constructor() {
    new InPageHistory();
    inject(SeoService).apply({
      title: `Vellora · ${translate('Dimmi cosa vuoi tatuarti')}`,
      description: translate(
        'Dimmi cosa vuoi tatuarti: ti dico chi può fartelo, dove sarà e quando. Descrivi il tuo progetto senza account e mandalo ai tatuatori con i books aperti.',
      ),
      path: Environment.preregistration ? '/demo' : '/',
      jsonLd: [webApplicationJsonLd(), faqJsonLd(homeFaqs())],
    });
  }
}

const demoArtistRow = (artist: DirectoryArtist) => ({
  ...artistRowFromDirectory(artist),
  stylesLine: joinNames(localizeStyles(artist.styles), 2),
  next: homeNextLine(artist.next),
});
