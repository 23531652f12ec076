import { Component, computed, inject, signal } from '@angular/core';
import { ActivatedRoute, Router, RouterLink } from '@angular/router';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { restoreScroll } from '../../../core/lists/scroll-restoration.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { styleNameBySlug } from '../../../domain/catalog/style-names.ts';
import { currentStyleSlug } from '../../../domain/catalog/styles.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { msg } from '../../../domain/translate.ts';
import { Avatar } from '../../../ui/avatar.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { StiliSheet } from '../../../ui/stili-sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { fetchArtistPageAhead } from '../../public-artist/fetch-ahead.ts';
import { OriginService } from '../origin.ts';
import {
  guestCityChips,
  guestSpotCard,
  guestStyleEmptyText,
  NEAR_ME_LABEL,
  sortGuestSpots,
} from './guest-texts.ts';
import { OriginLine } from './origin-line.ts';

/** Board of guest spots near the client, or in a chosen city. */
@Component({
  selector: 'vl-page-client-guest',
  imports: [
    Avatar,
    Button,
    Card,
    Chip,
    ChipStrip,
    EmptyState,
    ErrorState,
    LoadingRow,
    OriginLine,
    RouterLink,
    StiliSheet,
    Tr,
  ],
  templateUrl: './guest.html',
  styleUrl: './guest.css',
  host: { class: 'vl-page' },
})
export class GuestPage {
  private readonly api = inject(DiscoverApi);
  protected readonly back = inject(BackNavigationService);
  private readonly origin = inject(OriginService);
  private readonly route = inject(ActivatedRoute);
  private readonly router = inject(Router);
  private readonly query = this.route.snapshot.queryParamMap;

  protected readonly nearMe = NEAR_ME_LABEL;
  protected readonly city = signal(this.query.get('citta')?.trim() || null);
  protected readonly style = signal(currentStyleSlug(this.query.get('stile')?.trim()));
  protected readonly styleName = computed(() => styleNameBySlug(this.style()));
  protected readonly stylesOpen = signal(false);
  protected readonly styleSearch = signal('');

  private readonly cities = new ServerResource(() => this.api.guestSpotCities());
  /**
   * Empty until the cities are loaded. All chips then appear at once, and the selected one is scrolled into
   * view at its final position.
   */
  protected readonly chips = computed(() => {
    const cities = (this.cities.value() ?? []).map(({ city }) => city);
    return this.cities.state() === 'loading' ? [] : guestCityChips(cities, this.city());
  });
  protected readonly board = new ServerResource(
    () =>
      this.api.guestSpots({
        ...this.origin.query(),
        city: this.city() ?? undefined,
        style: this.style() ?? undefined,
      }),
    msg('Non riesco a caricare i guest spot. Controlla la connessione e riprova.'),
  );
  protected readonly cards = computed(() => {
    const near = this.city() === null;
    return sortGuestSpots(this.board.value() ?? [], near).map((spot) => guestSpotCard(spot, near));
  });
  protected readonly styleEmpty = computed(() => {
    const name = this.styleName();
    return name && guestStyleEmptyText(name, this.city());
  });

  constructor() {
    new InPageHistory();
    restoreScroll(this.cards);
    fetchArtistPageAhead();
    void this.origin.locate();
  }

  protected isCity(name: string): boolean {
    return this.city()?.toLowerCase() === name.toLowerCase();
  }

  protected pick(city: string | null): void {
    this.city.set(city);
    this.syncUrl();
  }

  protected pickStyle(slug: string | null): void {
    this.stylesOpen.set(false);
    this.style.set(slug);
    this.syncUrl();
  }

  private syncUrl(): void {
    void this.router.navigate([], {
      relativeTo: this.route,
      queryParams: { citta: this.city(), stile: this.style() },
      queryParamsHandling: 'merge',
      replaceUrl: true,
    });
  }
}
