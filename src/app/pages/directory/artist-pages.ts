import { DestroyRef, ElementRef, Injector, afterNextRender, computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { Observable, Subscription } from 'rxjs';
import type { DirectoryResult } from '../../../../contract/directory.ts';
import { keepListPlace } from '../../core/navigation/list-place.ts';
import { ScrollService } from '../../core/navigation/scroll.ts';
import { Outdated } from '../../core/outdated.ts';
import { fetchArtistPageAhead } from '../public-artist/fetch-ahead.ts';

/** So near to the page's end, in pixels, the list goes on by itself: early enough for a slow line. */
const NEAR_END = 1200;

/** A list of artists that grows while somebody scrolls down. Created while its page is being created. */
export class ArtistPages {
  private readonly ask: (page: number) => Observable<DirectoryResult>;
  private readonly injector = inject(Injector);
  private readonly page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly scroll = inject(ScrollService);

  private readonly first = signal<'loading' | 'ready' | 'error'>('loading');
  private readonly next = signal<'idle' | 'loading' | 'error'>('idle');
  private readonly shown = signal<DirectoryResult | null>(null);
  private running?: Subscription;
  private remember?: (page: DirectoryResult) => void;

  /** Of the first page; while another one is on its way, the artists of before stay. */
  readonly state = this.first.asReadonly();
  /** Of the pages after it. */
  readonly more = this.next.asReadonly();
  /** All artists so far, with the counts of the whole list. */
  readonly result = this.shown.asReadonly();
  readonly rows = computed(() => this.shown()?.items ?? []);
  readonly isEmpty = computed(() => this.first() === 'ready' && this.shown()?.total === 0);
  readonly isComplete = computed(
    () => this.first() === 'ready' && this.rows().length > 0 && !this.shown()?.hasMore,
  );

  /** `ask` reads one page of the list as it is wanted now. */
  constructor(ask: (page: number) => Observable<DirectoryResult>) {
    this.ask = ask;
    keepListPlace(this.rows);
    fetchArtistPageAhead();
    this.scroll.scroll$.pipe(takeUntilDestroyed()).subscribe(() => {
      // The message about a failure moves the page itself: asking again by that would never end.
      if (this.next() !== 'error') this.fillViewport();
    });
    inject(Outdated)
      .pipe(takeUntilDestroyed())
      .subscribe(() => {
        if (this.first() === 'error') this.load(null, this.remember);
        else if (this.next() === 'error') this.loadMore();
      });
    inject(DestroyRef).onDestroy(() => this.running?.unsubscribe());
  }

  /** Begins anew, without asking when the first page is `known`. `loaded` gets one that was asked for. */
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
        // Somebody whose date has changed meanwhile may come a second time.
        const known = new Set(shown.items.map(({ slug }) => slug));
        const added = items.filter(({ slug }) => !known.has(slug));
        this.next.set('idle');
        this.show({ ...shown, items: [...shown.items, ...added], page, hasMore, total });
      },
      error: () => this.next.set('error'),
    });
  }

  /** There is nothing to ask for. */
  clear(): void {
    this.running?.unsubscribe();
    this.shown.set(null);
  }

  private show(result: DirectoryResult): void {
    this.shown.set(result);
    this.first.set('ready');
    afterNextRender(() => this.fillViewport(), { injector: this.injector });
  }

  /** The site's footer below the page doesn't count: nobody should have to scroll into it. */
  private fillViewport(): void {
    const container = this.scroll.container();
    if (!container) return;
    const [pageEnd, viewEnd] = [this.page, container].map(
      (element) => element.getBoundingClientRect().bottom,
    );
    if (pageEnd - viewEnd < NEAR_END) this.loadMore();
  }
}
