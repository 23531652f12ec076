import { DestroyRef, ElementRef, Injector, afterNextRender, computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { Observable, Subscription } from 'rxjs';
import type { DirectoryResult } from '../../../../contract/directory.ts';
import { restoreScroll } from '../../core/lists/scroll-restoration.ts';
import { ScrollService } from '../../core/navigation/scroll.ts';
import { RefetchTrigger } from '../../core/server-state/refetch-trigger.ts';
import { fetchArtistPageAhead } from '../public-artist/fetch-ahead.ts';

/**
 * Distance from the end of the page, in pixels, at which more artists are loaded. Large enough for slow
 * connections.
 */
const LOAD_AHEAD_PX = 1200;

/** List of artists with infinite scrolling. Must be created in an injection context. */
export class PagedArtists {
  private readonly ask: (page: number) => Observable<DirectoryResult>;
  private readonly injector = inject(Injector);
  private readonly page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly scroll = inject(ScrollService);

  private readonly first = signal<'loading' | 'ready' | 'error'>('loading');
  private readonly next = signal<'idle' | 'loading' | 'error'>('idle');
  private readonly shown = signal<DirectoryResult | null>(null);
  private running?: Subscription;
  private remember?: (page: DirectoryResult) => void;

  /** Loading state of the first page. While it is reloaded, the previous artists stay visible. */
  readonly state = this.first.asReadonly();
  /** Loading state of the pages after the first. */
  readonly more = this.next.asReadonly();
  /** All artists loaded so far, with the counts for the whole list. */
  readonly result = this.shown.asReadonly();
  readonly rows = computed(() => this.shown()?.items ?? []);
  readonly isEmpty = computed(() => this.first() === 'ready' && this.shown()?.total === 0);
  readonly isComplete = computed(
    () => this.first() === 'ready' && this.rows().length > 0 && !this.shown()?.hasMore,
  );

  /** `ask` requests one page of the list with the current filters. */
  constructor(ask: (page: number) => Observable<DirectoryResult>) {
    this.ask = ask;
    restoreScroll(this.rows);
    fetchArtistPageAhead();
    this.scroll.scroll$.pipe(takeUntilDestroyed()).subscribe(() => {
      // The error message itself causes a scroll event, so loading again here would never end.
      if (this.next() !== 'error') this.fillViewport();
    });
    inject(RefetchTrigger)
      .pipe(takeUntilDestroyed())
      .subscribe(() => {
        if (this.first() === 'error') this.load(null, this.remember);
        else if (this.next() === 'error') this.loadMore();
      });
    inject(DestroyRef).onDestroy(() => this.running?.unsubscribe());
  }

  /**
   * Reloads the list from the first page. If `known` is set, uses it as that page and sends no request.
   * Otherwise, `loaded` receives the response.
   */
  load(known: DirectoryResult | null = null, loaded?: (page: DirectoryResult) => void): void {
    this.running?.unsubscribe();
    this.next.set('idle');
    this.remember = loaded;
    if (known) return this.show(known);
    this.first.set('loading');
    this.running = this.ask(1).subscribe({
      next: (page) => {
        loaded?.(page);
        this.show(page);
      },
      error: () => this.first.set('error'),
    });
  }

  loadMore(): void {
    const shown = this.shown();
    if (this.first() !== 'ready' || this.next() === 'loading' || !shown?.hasMore) return;
    this.next.set('loading');
    this.running = this.ask(shown.page + 1).subscribe({
      next: ({ items, page, hasMore, total }) => {
        // The order may have changed between the requests, so an artist can be on two pages.
        const known = new Set(shown.items.map(({ slug }) => slug));
        const added = items.filter(({ slug }) => !known.has(slug));
        this.next.set('idle');
        this.show({ ...shown, items: [...shown.items, ...added], page, hasMore, total });
      },
      error: () => this.next.set('error'),
    });
  }

  /** Empties the list, and cancels a request in flight. */
  clear(): void {
    this.running?.unsubscribe();
    this.shown.set(null);
  }

  private show(result: DirectoryResult): void {
    this.shown.set(result);
    this.first.set('ready');
    afterNextRender(() => this.fillViewport(), { injector: this.injector });
  }

  /**
   * Loads more artists near the end of the page. The site footer doesn't count, so that visitors needn't
   * scroll down to it.
   */
  private fillViewport(): void {
    const container = this.scroll.container();
    if (!container) return;
    const [pageEnd, viewEnd] = [this.page, container].map(
      (element) => element.getBoundingClientRect().bottom,
    );
    if (pageEnd - viewEnd < LOAD_AHEAD_PX) this.loadMore();
  }
}
