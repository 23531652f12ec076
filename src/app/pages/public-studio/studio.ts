import { Component, computed, effect, inject, input, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { PublicApi } from '../../core/api/public-api.ts';
import { BackNavigationService } from '../../core/navigation/back-navigation.ts';
import { ContactList } from '../../core/links/contact-list.ts';
import { HeaderTitleService } from '../../core/navigation/header-title.ts';
import { restoreScroll } from '../../core/lists/scroll-restoration.ts';
import { PageResponse } from '../../core/http/page-response.ts';
import { ServerResource } from '../../core/server-state/server-resource.ts';
import { SeoService } from '../../core/navigation/seo.ts';
import { InPageHistory } from '../../core/navigation/in-page-history.ts';
import { personRowFromMember } from '../../domain/artists/member-rows.ts';
import { studioAddressLine } from '../../domain/place-line.ts';
import { translate } from '../../domain/translate.ts';
import { ArtistPersonRow } from '../../ui/artist-person-row.ts';
import { Aside } from '../../ui/aside.ts';
import { BadgeLabel } from '../../ui/badge.ts';
import { Button } from '../../ui/button.ts';
import { ErrorState } from '../../ui/error-state.ts';
import { LoadingRow } from '../../ui/loading-row.ts';
import { PhotoFrame } from '../../ui/photo-frame.ts';
import { PhotoGrid } from '../../ui/photo-grid.ts';
import { PhotoViewerSheet } from '../../ui/photo-viewer-sheet.ts';
import { Photo } from '../../ui/photo.ts';
import { SectionTitle } from '../../ui/section-title.ts';
import { Tr } from '../../ui/tr.ts';
import { fetchArtistPageAhead } from '../public-artist/fetch-ahead.ts';
import { NotFoundBox } from '../website/not-found-box.ts';
import { missingStudioMeta, studioSeoMeta } from './studio-seo.ts';
import {
  MISSING_HINT,
  NO_REQUESTS,
  canRequestStudio,
  guestSections,
  openingWeek,
  studioContacts,
  studioMetaLine,
  studioPhotoUrls,
  todayWeekday,
} from './studio-view.ts';

@Component({
  selector: 'vl-page-studio',
  imports: [
    ArtistPersonRow,
    Aside,
    BadgeLabel,
    Button,
    ContactList,
    ErrorState,
    LoadingRow,
    NotFoundBox,
    Photo,
    PhotoFrame,
    PhotoGrid,
    PhotoViewerSheet,
    RouterLink,
    SectionTitle,
    Tr,
  ],
  templateUrl: './studio.html',
  styleUrl: './studio.css',
})
export class StudioPublicPage {
  readonly slug = input.required<string>();

  private readonly publicApi = inject(PublicApi);
  private readonly back = inject(BackNavigationService);

  protected readonly resource = new ServerResource(() => this.publicApi.studioPage(this.slug()));
  protected readonly view = computed(() => {
    const studio = this.resource.value();
    return (
      studio && {
        ...studio,
        meta: studioMetaLine(studio),
        address: studioAddressLine(studio),
        canRequest: canRequestStudio(studio),
        team: studio.team.map((member) => ({
          row: personRowFromMember({ ...member, styles: member.styles.slice(0, 2) }),
          link: member.artistSlug ? ['/artisti', member.artistSlug] : null,
        })),
        guests: guestSections(studio),
        photoUrls: studioPhotoUrls(studio),
        week: openingWeek(studio.hours, todayWeekday(studio.timezone)),
        contacts: studioContacts(studio),
      }
    );
  });
  protected readonly tiles = computed(() => {
    const urls = this.view()?.photoUrls ?? [];
    return urls.map((src, index) => ({
      src,
      alt: translate('Apri la foto {n} di {total}', { n: index + 1, total: urls.length }),
    }));
  });
  protected readonly from = this.back.from;
  protected readonly noRequests = NO_REQUESTS;
  protected readonly missingHint = MISSING_HINT;
  /** Index of the photo being viewed. */
  protected readonly viewing = signal<number | null>(null);

  constructor() {
    new InPageHistory();
    restoreScroll(() => this.view()?.team ?? []);
    const header = inject(HeaderTitleService);
    const seo = inject(SeoService);
    const response = inject(PageResponse);
    fetchArtistPageAhead();
    effect(() => {
      const studio = this.resource.value();
      const isMissing = this.resource.state() === 'missing';
      header.setHeadingLevel(studio || isMissing ? 'div' : null);
      if (studio) seo.apply(studioSeoMeta(studio));
      if (!isMissing) return;
      response.notFound();
      seo.apply(missingStudioMeta(`/studi/${this.slug()}`));
    });
  }
}
