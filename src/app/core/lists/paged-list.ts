import {
  Component,
  Injectable,
  afterRenderEffect,
  computed,
  effect,
  inject,
  input,
  signal,
  untracked,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { type Observable, tap } from 'rxjs';
import type { Pagination } from '../../../../contract/shared.ts';
import { msg } from '../../domain/translate.ts';
import { ErrorState } from '../../ui/error-state.ts';
import { LoadingRow } from '../../ui/loading-row.ts';
import { Tr } from '../../ui/tr.ts';
import { ScrollService } from '../navigation/scroll.ts';
import { Mutation } from '../server-state/mutation.ts';
import { RefetchTrigger } from '../server-state/refetch-trigger.ts';
import { isReturning } from './scroll-restoration.ts';

/** Batch size. After some years, a busy artist has thousands of records. */
const PAGE_SIZE = 100;
/** The most items that the server returns at once. */
const MAX_PAGE_SIZE = 10_000;
/** Distance from the end of the list, in pixels, at which the next batch is loaded. */
const LOAD_AHEAD_PX = 1600;

const FAILED = msg('Controlla la connessione e riprova.');

/** How many items of each list were loaded. A refresh, or going back to the page, loads as many again. */
@Injectable({ providedIn: 'root' })
class Lengths extends Map<string, number> {}

interface PagedListOptions<Answer, Item> {
  /** Identifies the list: a new name starts a new list. Null if the list is loaded as a whole. */
  readonly name: () => string | null;
  readonly read: (pagination: Pagination) => Observable<Answer>;
  readonly itemsOf: (answer: Answer) => readonly Item[];
  /** The loaded items. `drawn` returns those that are rendered, if the page doesn't render all of them. */
  readonly held: () => readonly Item[] | null;
  readonly drawn?: () => readonly Item[];
  readonly hold: (items: Item[]) => void;
}

/**
 * Infinite scrolling: loads a list in batches while the user scrolls down. For lists that grow over the
 * years. Create it in an injection context, such as a field of the page, and show `vl-load-more` below the
 * list.
 */
export class PagedList<Answer, Item extends { readonly id: string }> {
  private readonly list: PagedListOptions<Answer, Item>;
  private readonly scroll = inject(ScrollService);
  private readonly lengths = inject(Lengths);
  /** Whether the list with this name has been loaded to its end. */
  private readonly end = signal<{ readonly name: string | null; readonly isReached: boolean } | null>(null);
  private readonly reached = computed(() => {
    const end = this.end();
    return end?.name === this.list.name() ? end?.isReached : undefined;
  });

  readonly isWhole = computed(() => this.reached() === true);
  /** The request for the next batch. */
  readonly more = new Mutation();
  /** The request for the whole list. */
  readonly rest = new Mutation();

  constructor(list: PagedListOptions<Answer, Item>) {
    this.list = list;
    if (!isReturning()) this.lengths.clear();
    effect(() => {
      list.name();
      untracked(() => {
        this.more.reset();
        this.rest.reset();
      });
    });
    // After a failure, wait until the user retries. Otherwise every scroll event would send another request.
    const goOn = () => !this.more.error() && this.isNearEnd() && this.goOn();
    this.scroll.scroll$.pipe(takeUntilDestroyed()).subscribe(goOn);
    inject(RefetchTrigger)
      .pipe(takeUntilDestroyed())
      .subscribe(() => {
        if (this.more.error()) this.goOn();
      });
    // Runs in the last render phase, after `restoreScroll` has scrolled as far as the loaded items allow.
    afterRenderEffect({
      read: () => {
        list.held();
        list.drawn?.();
        untracked(goOn);
      },
    });
  }

  /** Loads the list from the start, with as many items as were loaded before. */
  first(): Observable<Answer> {
    const name = this.list.name();
    const pagination = name === null ? {} : { take: this.lengths.get(name) ?? PAGE_SIZE };
    return this.list.read(pagination).pipe(tap((answer) => this.noteEnd(name, answer, pagination)));
  }

  goOn(): void {
    const held = this.list.held();
    if (!held || this.reached() !== false || this.rest.busy()) return;
    // Load the last item again. If it is missing from the response, items have left the list and the next
    // ones have moved up, so some would be skipped.
    const skip = Math.max(held.length - 1, 0);
    this.ask(this.more, { skip, take: held.length - skip + PAGE_SIZE });
  }

  /** Loads the whole list before it calls `then`. For actions that concern all items, such as "select all". */
  whole(then: () => void): void {
    if (this.isWhole()) return then();
    this.more.reset();
    this.ask(this.rest, { take: MAX_PAGE_SIZE }, then);
  }

  private ask(mutation: Mutation, pagination: { skip?: number; take: number }, then?: () => void): void {
    const name = this.list.name();
    if (name === null) return;
    mutation.send(this.list.read(pagination), {
      task: null,
      fallback: FAILED,
      done: (answer) => {
        const { skip = 0, take } = pagination;
        const before = skip ? (this.list.held() ?? []) : [];
        const known = new Set(before.map(({ id }) => id));
        // Skip items that are already loaded. New ones at the top may have pushed them into this batch.
        const added = this.list.itemsOf(answer).filter(({ id }) => !known.has(id));
        if (skip && added.length === this.list.itemsOf(answer).length) {
          this.ask(mutation, { take: skip + take }, then);
          return;
        }
        this.noteEnd(name, answer, pagination);
        this.lengths.set(name, skip + take);
        this.list.hold([...before, ...added]);
        then?.();
      },
    });
  }

  private noteEnd(name: string | null, answer: Answer, { take = Infinity }: Pagination): void {
    this.end.set({ name, isReached: this.list.itemsOf(answer).length < take });
  }

  private isNearEnd(): boolean {
    const container = this.scroll.container();
    const [drawn, held] = [this.list.drawn?.(), this.list.held()];
    if (!container || (drawn && held && drawn.length < held.length)) return false;
    return container.scrollHeight - container.scrollTop - container.clientHeight < LOAD_AHEAD_PX;
  }
}

/**
 * Goes below a list with `PagedList`. Shows that the next batch is loading, or offers a retry if it has
 * failed.
 */
@Component({
  selector: 'vl-load-more',
  imports: [ErrorState, LoadingRow, Tr],
  template: `
    @if (of().more.busy()) {
      <vl-loading-row [label]="'Caricamento' | tr" />
    } @else if (of().more.error(); as text) {
      <vl-error-state (retry)="of().goOn()">{{ text }}</vl-error-state>
    }
  `,
})
export class LoadMore {
  readonly of = input.required<Pick<PagedList<unknown, never>, 'more' | 'goOn'>>();
}
