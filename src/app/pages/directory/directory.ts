import { Location, NgTemplateOutlet } from '@angular/common';
import {
  Component,
  type ElementRef,
  afterNextRender,
  computed,
  effect,
  inject,
  linkedSignal,
  signal,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationEnd, NavigationError, Router } from '@angular/router';
import type { DirectoryAvailability, DirectoryCity } from '../../../../contract/directory.ts';
import { PublicApi } from '../../core/api/public-api.ts';
import { BackButton } from '../../core/navigation/back-button.ts';
import { BackNavigationService, ORIGIN_PARAM } from '../../core/navigation/back-navigation.ts';
import { PageResponse } from '../../core/http/page-response.ts';
import { ServerResource } from '../../core/server-state/server-resource.ts';
import { ScrollService } from '../../core/navigation/scroll.ts';
import { SeoService } from '../../core/navigation/seo.ts';
import { artistRowFromDirectory } from '../../domain/artists/artist-rows.ts';
import { cityCoords } from '../../domain/catalog/cities.ts';
import { isSameCity } from '../../domain/catalog/city-choice.ts';
import { styleNameBySlug } from '../../domain/catalog/style-names.ts';
import { ArtistRowWidget } from '../../ui/artist-row.ts';
import { Button } from '../../ui/button.ts';
import { ChipStrip } from '../../ui/chip-strip.ts';
import { Chip } from '../../ui/chip.ts';
import { CittaSheet } from '../../ui/citta-sheet.ts';
import { EmptyState } from '../../ui/empty-state.ts';
import { ErrorState } from '../../ui/error-state.ts';
import { LoadingRow } from '../../ui/loading-row.ts';
import { StiliSheet } from '../../ui/stili-sheet.ts';
import { Tr } from '../../ui/tr.ts';
import { OriginService } from '../client-discovery/origin.ts';
import { PagedArtists } from './paged-artists.ts';
import { directorySeoMeta, facetHeading, facetIntro } from './directory-seo.ts';
import { DirectoryFilterStore } from './filter-store.ts';
import {
  AVAILABILITY_OPTIONS,
  FACET_QUERY_KEYS,
  type FacetQuery,
  type FacetResolution,
  type FilterGroup,
  citySheetLead,
  citySuffix,
  cityRow,
  directoryCacheKey,
  directoryCountLine,
  directoryEmptyText,
  isFiltered,
  directoryEndLabel,
  directoryQuery,
  filterChips,
  filtersFromUrl,
  filtersToFacet,
  filtersToUrl,
  isHeaderCollapsed,
  otherCitiesLabel,
  resolveFacet,
  sortCaption,
  sortCities,
} from './filters.ts';
import { quickStyles } from './quick-styles.ts';

/** First path segment of the pages about a style or a city. */
const FACETS: Readonly<Record<string, 'style' | 'city'>> = { stile: 'style', citta: 'city' };

/** List of all artists, filtered by style, city and availability. The URL contains the filters. */
@Component({
  selector: 'vl-page-directory',
  imports: [
    ArtistRowWidget,
    BackButton,
    Button,
    Chip,
    ChipStrip,
    CittaSheet,
    EmptyState,
    ErrorState,
    LoadingRow,
    NgTemplateOutlet,
    StiliSheet,
    Tr,
  ],
  templateUrl: './directory.html',
  styleUrl: './directory.css',
})
export class DirectoryPage {
  private readonly location = inject(Location);
  private readonly origin = inject(OriginService);
  private readonly publicApi = inject(PublicApi);
  private readonly response = inject(PageResponse);
  private readonly router = inject(Router);
  private readonly store = inject(DirectoryFilterStore);
  protected readonly back = inject(BackNavigationService);

  /** URL with the current filters. The router only knows the URL of the last navigation. */
  private readonly url = signal('');
  private readonly facet = signal<FacetResolution>({ kind: 'none' });
  protected readonly isUnknown = computed(() => this.facet().kind === 'unknown');
  protected readonly heading = computed(() => facetHeading(this.facet()));
  protected readonly intro = computed(() => facetIntro(this.facet()));

  // Filters

  protected readonly filters = this.store.filters;
  protected readonly chips = computed(() => filterChips(this.filters()));
  protected readonly styleName = computed(() => styleNameBySlug(this.filters().style));
  protected readonly availabilities = AVAILABILITY_OPTIONS;
  protected readonly styles = computed(() => quickStyles());
  protected readonly isSameCity = isSameCity;

  // Cities

  /**
   * False during server rendering and hydration. The server doesn't know where the visitor is, and the first
   * render in the browser has to match its HTML.
   */
  private readonly isHydrated = signal(false);
  private readonly home = computed(() => (this.isHydrated() ? this.origin.located() : null));
  private readonly homeCoords = computed(() => cityCoords(this.home()));
  private readonly cityList = new ServerResource(() => {
    const from = this.homeCoords();
    return this.publicApi.cities(from ? { ...from, sort: 'near' } : { sort: 'count' });
  });
  /** Keeps the cities without distances until those with distances have loaded. */
  private readonly knownCities = linkedSignal<readonly DirectoryCity[] | undefined, readonly DirectoryCity[]>(
    {
      source: () => this.cityList.value()?.items,
      computation: (cities, before) => cities ?? before?.value ?? [],
    },
  );
  protected readonly hasOrigin = computed(() => this.homeCoords() !== null);
  protected readonly near = computed(() => this.filters().near && this.hasOrigin());
  protected readonly cities = computed(() => sortCities(this.knownCities(), this.near()));
  protected readonly cityRow = computed(() => {
    const { top, rest } = cityRow(this.cities(), this.filters().city);
    return {
      top: top.map((city) => ({ ...city, suffix: citySuffix(city, this.near()) })),
      rest: rest > 0 ? `${otherCitiesLabel(rest)} →` : '',
    };
  });
  protected readonly sortCaption = computed(() => sortCaption(this.near(), this.home()));
  protected readonly sorts = computed(() =>
    [true, false]
      .filter((near) => !near || this.hasOrigin())
      .map((near) => ({ near, label: sortCaption(near, this.home()) })),
  );
  protected readonly citySheetLead = computed(() => citySheetLead(this.sortCaption()));

  // The list of artists

  protected readonly list = new PagedArtists((page) =>
    this.publicApi.directory(directoryQuery(this.filters(), page)),
  );
  protected readonly artists = computed(() =>
    this.list.rows().map((artist) => artistRowFromDirectory(artist)),
  );
  protected readonly artistQuery = computed(() => ({ [ORIGIN_PARAM]: this.url() }));
  protected readonly countLine = computed(() => {
    const { claimedCount = 0, bookableCount = 0, unclaimedCount = 0 } = this.list.result() ?? {};
    return directoryCountLine(claimedCount, bookableCount, unclaimedCount);
  });
  protected readonly isFiltered = computed(() => isFiltered(this.filters()));
  protected readonly emptyText = computed(() => directoryEmptyText(this.filters()));
  protected readonly endLabel = computed(() => directoryEndLabel(this.list.result()?.total ?? 0));

  // The bar that replaces the filters once they are scrolled out of view

  protected readonly isCollapsed = signal(false);
  protected readonly panel = signal<FilterGroup | 'ordina' | null>(null);
  protected readonly sheet = signal<'citta' | 'stili' | null>(null);
  protected readonly styleSearch = signal('');
  private readonly results = viewChild.required<ElementRef<HTMLElement>>('results');

  constructor() {
    const seo = inject(SeoService);
    this.enter(this.browserUrl());
    this.router.events.pipe(takeUntilDestroyed()).subscribe((event) => {
      if (event instanceof NavigationEnd && this.browserUrl() !== this.url()) this.enter(this.browserUrl());
      // After a failed navigation the router restores the URL that it knows, which lacks the filters.
      if (event instanceof NavigationError) this.updateBrowserUrl();
    });
    effect(() => seo.apply(directorySeoMeta(this.facet(), this.list.rows(), this.list.isEmpty())));
    inject(ScrollService)
      .scroll$.pipe(takeUntilDestroyed())
      .subscribe(({ scrollTop }) => {
        this.isCollapsed.update((isCollapsed) => isHeaderCollapsed(isCollapsed, scrollTop));
        if (!this.isCollapsed()) this.panel.set(null);
      });
    afterNextRender(() => {
      this.isHydrated.set(true);
      void this.origin.locate();
    });
  }

  protected setAvailability(availability: DirectoryAvailability): void {
    if (availability === this.filters().availability) return;
    this.store.setAvailability(availability);
    this.show();
  }

  /** Selects a city, or clears it if it was already selected. */
  protected toggleCity(city: DirectoryCity | null): void {
    const isChosen = city !== null && isSameCity(city.city, this.filters().city);
    this.store.setCity(city && !isChosen ? { name: city.city, slug: city.slug } : null);
    this.show();
  }

  protected pickCity(city: DirectoryCity): void {
    this.closeAll();
    if (!isSameCity(city.city, this.filters().city)) this.toggleCity(city);
  }

  protected toggleStyle(slug: string | null): void {
    this.pickStyle(slug === this.filters().style ? null : slug);
  }

  protected pickStyle(slug: string | null): void {
    this.closeAll();
    if (slug === this.filters().style) return;
    this.store.setStyle(slug);
    this.show();
  }

  protected sort(near: boolean): void {
    this.store.setNear(near);
    this.panel.set(null);
  }

  protected clear(): void {
    this.store.clear();
    this.panel.set(null);
    this.show();
  }

  protected togglePanel(panel: FilterGroup | 'ordina'): void {
    this.panel.update((open) => (open === panel ? null : panel));
  }

  protected load(): void {
    const key = directoryCacheKey(this.filters());
    this.list.load(this.store.cached(key), (page) => this.store.remember(key, page));
  }

  private closeAll(): void {
    this.sheet.set(null);
    this.panel.set(null);
  }

  /** Applies the filters in a URL. */
  private enter(url: string): void {
    this.url.set(url);
    this.isCollapsed.set(false);
    this.panel.set(null);
    const { root, queryParams } = this.router.parseUrl(url);
    const [section, slug] = root.children['primary']?.segments.map(({ path }) => path) ?? [];
    const facet = resolveFacet(FACETS[section] ?? null, slug);
    if (facet.kind === 'style' && facet.redirect) return this.moveTo(facet.redirect);

    this.store.setFromUrl(filtersFromUrl(facet, queryParams as FacetQuery));
    this.facet.set(facet.kind === 'unknown' ? facet : filtersToFacet(this.filters()));
    if (facet.kind !== 'unknown') return this.load();
    this.response.notFound();
    this.list.clear();
  }

  /** Redirects from the URL of an old style name. */
  private moveTo(path: string): void {
    this.response.movedTo(path);
    // Wait until the current navigation has finished.
    afterNextRender(() => void this.router.navigateByUrl(path, { replaceUrl: true }));
  }

  /** Shows the list for the current filters, and updates the URL without adding a history entry. */
  private show(): void {
    this.facet.set(filtersToFacet(this.filters()));
    const others = Object.entries(this.router.parseUrl(this.url()).queryParams).filter(
      ([key]) => !(FACET_QUERY_KEYS as readonly string[]).includes(key),
    );
    const { path, query } = filtersToUrl(this.filters());
    const queryParams = { ...Object.fromEntries(others), ...query };
    this.url.set(this.router.serializeUrl(this.router.createUrlTree([path], { queryParams })));
    this.updateBrowserUrl();
    // Start at the top of the new list if the visitor had scrolled down.
    if (this.isCollapsed()) this.results().nativeElement.scrollIntoView();
    this.load();
  }

  private updateBrowserUrl(): void {
    if (this.url() === this.browserUrl()) return;
    this.location.replaceState(this.url(), '', this.location.getState());
    this.back.replaced(this.url());
  }

  private browserUrl(): string {
    return this.router.serializeUrl(this.router.parseUrl(this.location.path()));
  }
}
