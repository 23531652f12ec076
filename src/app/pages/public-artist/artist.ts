import {
  Component,
  DOCUMENT,
  ElementRef,
  afterNextRender,
  afterRenderEffect,
  computed,
  effect,
  inject,
  input,
  signal,
} from '@angular/core';
import { PublicApi } from '../../core/api/public-api.ts';
import { StorageService } from '../../core/device/storage.ts';
import { PageResponse } from '../../core/http/page-response.ts';
import { HeaderTitleService } from '../../core/navigation/header-title.ts';
import { SeoService } from '../../core/navigation/seo.ts';
import { ServerResource } from '../../core/server-state/server-resource.ts';
import { AuthService } from '../../core/session/auth.ts';
import { isItalianLocale, translate } from '../../domain/translate.ts';
import { LoadingRow } from '../../ui/loading-row.ts';
import { Tr } from '../../ui/tr.ts';
import { ArtistProfile } from './artist-profile.ts';
import { artistSeoMeta } from './artist-seo.ts';
import { hasBegunBrief } from './begun-brief.ts';
import { fetchArtistPageAhead } from './fetch-ahead.ts';

/**
 * Public page of an artist, claimed or not. Most visitors only read it, so the server-rendered HTML is
 * hydrated only once they interact with it.
 */
@Component({
  selector: 'vl-page-artist',
  imports: [ArtistProfile, LoadingRow, Tr],
  template: `
    @defer (on immediate; hydrate on interaction) {
      <vl-artist-profile [slug]="slug()" [resource]="resource" />
    } @placeholder {
      <vl-loading-row class="vl-site" [label]="'Carico la pagina' | tr" />
    }
  `,
})
export class ArtistPage {
  readonly slug = input.required<string>();

  private readonly publicApi = inject(PublicApi);
  private readonly auth = inject(AuthService);

  protected readonly resource = new ServerResource(() => this.publicApi.artistPage(this.slug()));
  /** True if there is a brief to compare with the artist, or a side column that has to be measured. */
  private readonly hasMore = signal(false);
  /** Whether the page differs from the server-rendered HTML, which is the same for everybody. */
  protected readonly isPersonal = computed(
    () => !isItalianLocale() || this.auth.isAuthenticated() || this.hasMore(),
  );

  constructor() {
    const header = inject(HeaderTitleService);
    const seo = inject(SeoService);
    const response = inject(PageResponse);
    effect(() => {
      const artist = this.resource.value();
      header.setHeadingLevel(artist ? 'div' : null);
      if (artist) seo.apply(artistSeoMeta(artist));
    });
    effect(() => {
      if (this.resource.state() !== 'missing') return;
      response.notFound();
      seo.apply({
        title: `${translate('Tatuatore non trovato')} | Vellora`,
        description: translate('Questa pagina non esiste o non è più pubblica.'),
        path: `/artisti/${this.slug()}`,
        noIndex: true,
      });
    });
    fetchArtistPageAhead();
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // Trigger hydration by an event: Angular then replays taps made in the meantime. A condition on the
    // `@defer` block would lose them.
    afterRenderEffect(() => {
      if (this.isPersonal()) host.firstElementChild?.dispatchEvent(new Event('keydown', { bubbles: true }));
    });
    const storage = inject(StorageService);
    const window = inject(DOCUMENT).defaultView;
    afterNextRender(() => {
      const isWide = window?.matchMedia?.('(min-width: 1024px)').matches ?? false;
      this.hasMore.set(isWide || hasBegunBrief(storage));
    });
  }
}
