import { Component, computed, inject } from '@angular/core';
import { RouterLink } from '@angular/router';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { keepListPlace } from '../../../core/lists/list-place.ts';
import { Reading } from '../../../core/server-state/reading.ts';
import { UndoHistory } from '../../../core/navigation/undo-history.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { Failure } from '../../../ui/failure.ts';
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
    Failure,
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

  protected readonly board = new Reading(
    () => this.api.conventions(this.origin.query()),
    msg('Non riesco a caricare le convention. Controlla la connessione e riprova.'),
  );
  protected readonly cards = computed(() => (this.board.value() ?? []).map(conventionCard));

  constructor() {
    new UndoHistory();
    keepListPlace(this.cards);
    fetchArtistPageAhead();
    void this.origin.locate();
  }
}
