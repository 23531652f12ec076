import { Component, DestroyRef, computed, effect, inject, signal, untracked } from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { PublicApi } from '../../../core/api/public-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { citySlug } from '../../../domain/catalog/cities.ts';
import { styleNameBySlug } from '../../../domain/catalog/style-names.ts';
import { ArtistPersonRow } from '../../../ui/artist-person-row.ts';
import { Button } from '../../../ui/button.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { CittaSheet } from '../../../ui/citta-sheet.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { StiliSheet } from '../../../ui/stili-sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { PagedArtists } from '../../directory/paged-artists.ts';
import { AVAILABILITY_OPTIONS } from '../../directory/filters.ts';
import {
  NO_FILTERS,
  SEARCH_QUERY_MAX,
  type SearchState,
  searchDirectoryQuery,
  searchEmptyState,
  searchPersonRow,
  searchStateFromQuery,
  searchUrlParams,
} from './search-state.ts';

const SEARCH_DEBOUNCE_MS = 250;

/** Searches for artists by name, studio or city. The search text and the filters are mirrored in the URL. */
@Component({
  selector: 'vl-page-client-cerca-artista',
  imports: [
    ArtistPersonRow,
    Button,
    Chip,
    ChipStrip,
    CittaSheet,
    EmptyState,
    ErrorState,
    LoadingRow,
    StiliSheet,
    TextInput,
    Tr,
  ],
  templateUrl: './cerca-artista.html',
  styleUrl: './cerca-artista.css',
  host: { class: 'vl-page' },
})
export class CercaArtistaPage {
  private readonly api = inject(PublicApi);
  protected readonly back = inject(BackNavigationService);
  private readonly route = inject(ActivatedRoute);
  private readonly router = inject(Router);

  protected readonly maxLength = SEARCH_QUERY_MAX;
  protected readonly availabilities = AVAILABILITY_OPTIONS;

  private readonly entered = searchStateFromQuery(this.route.snapshot.queryParamMap);
  protected readonly text = signal(this.entered.q);
  protected readonly styleSearch = signal('');
  protected readonly state = signal<SearchState>({ ...this.entered, q: this.entered.q.trim() });
  private typing?: ReturnType<typeof setTimeout>;
  /** The parameters that are already in the URL, serialised. */
  private lastUrlKey = JSON.stringify(searchUrlParams(this.entered));

  protected readonly list = new PagedArtists((page) =>
    this.api.directory(searchDirectoryQuery(untracked(this.state), page)),
  );
  protected readonly people = computed(() => this.list.rows().map(searchPersonRow));
  protected readonly empty = computed(() => searchEmptyState(this.state()));
  protected readonly styleName = computed(() => styleNameBySlug(this.state().style));
  protected readonly cityChoice = computed(() => {
    const { city } = this.state();
    return city ? { name: city, slug: citySlug(city) } : null;
  });

  protected readonly sheet = signal<'stili' | 'citta' | null>(null);
  private readonly wantsCities = signal(false);
  private readonly cityList = new ServerResource(() =>
    this.wantsCities() ? this.api.cities({ sort: 'count' }) : null,
  );
  protected readonly cities = computed(() => this.cityList.value()?.items ?? []);

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.typing));
    effect(() => {
      const state = this.state();
      untracked(() => {
        this.list.load();
        this.syncUrl(state);
      });
    });
  }

  protected onText(text: string): void {
    this.text.set(text);
    clearTimeout(this.typing);
    this.typing = setTimeout(() => this.search(), SEARCH_DEBOUNCE_MS);
  }

  protected submit(event: Event): void {
    event.preventDefault();
    this.search();
  }

  /** Applies a change to the search and closes the open sheet. */
  protected filter(change: Partial<SearchState>): void {
    this.sheet.set(null);
    const state = { ...this.state(), ...change };
    if (JSON.stringify(state) !== JSON.stringify(this.state())) this.state.set(state);
  }

  protected openCities(): void {
    if (this.cityList.state() === 'error') this.cityList.load();
    this.wantsCities.set(true);
    this.sheet.set('citta');
  }

  protected emptyAction(): void {
    if (this.empty().action === 'filters') {
      this.filter(NO_FILTERS);
    } else {
      this.text.set('');
      this.search();
    }
  }

  private search(): void {
    clearTimeout(this.typing);
    this.filter({ q: this.text().trim().slice(0, SEARCH_QUERY_MAX) });
  }

  private syncUrl(state: SearchState): void {
    const queryParams = searchUrlParams(state);
    const key = JSON.stringify(queryParams);
    if (key === this.lastUrlKey) return;
    this.lastUrlKey = key;
    void this.router.navigate([], {
      relativeTo: this.route,
      queryParams,
      queryParamsHandling: 'merge',
      replaceUrl: true,
    });
  }
}
