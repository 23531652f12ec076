import { Component, computed, inject } from '@angular/core';
import { RouterLink } from '@angular/router';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { restoreScroll } from '../../../core/lists/scroll-restoration.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { LineupRowWidget } from '../../../ui/lineup-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Photo } from '../../../ui/photo.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Tr } from '../../../ui/tr.ts';
import { fetchArtistPageAhead } from '../../public-artist/fetch-ahead.ts';
import { OriginService } from '../origin.ts';
import { conventionCard } from './convention-texts.ts';
import { OriginLine } from './origin-line.ts';

/** Board of upcoming conventions, with the artists at each. */
@Component({
  selector: 'vl-page-client-convention',
  imports: [
    Button,
    Card,
    EmptyState,
    ErrorState,
    LineupRowWidget,
    LoadingRow,
    OriginLine,
    Photo,
    RouterLink,
    SectionTitle,
    Tr,
  ],
  templateUrl: './convention.html',
  styleUrl: './convention.css',
  host: { class: 'vl-page' },
})
export class ConventionPage {
  private readonly api = inject(DiscoverApi);
  protected readonly back = inject(BackNavigationService);
  private readonly origin = inject(OriginService);

  protected readonly board = new ServerResource(
    () => this.api.conventions(this.origin.query()),
    msg('Non riesco a caricare le convention. Controlla la connessione e riprova.'),
  );
  protected readonly cards = computed(() => (this.board.value() ?? []).map(conventionCard));

  constructor() {
    new InPageHistory();
    restoreScroll(this.cards);
    fetchArtistPageAhead();
    void this.origin.locate();
  }
}
