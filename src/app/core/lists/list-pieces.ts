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
import type { Piece } from '../../../../contract/shared.ts';
import { msg } from '../../domain/translate.ts';
import { Failure } from '../../ui/failure.ts';
import { LoadingRow } from '../../ui/loading-row.ts';
import { Tr } from '../../ui/tr.ts';
import { ScrollService } from '../navigation/scroll.ts';
import { Outdated } from '../server-state/outdated.ts';
import { Sending } from '../server-state/sending.ts';
import { comesBack } from './list-place.ts';

/** Batch size. After some years, a busy artist has thousands of records. */
const PIECE = 100;
/** The most items that the server returns at once. */
const ALL = 10_000;
/** Distance from the end of the list, in pixels, at which the next batch is loaded. */
const NEAR_END = 1600;

const FAILED = msg('Controlla la connessione e riprova.');

/** How many items of each list were loaded. A refresh, or going back to the page, loads as many again. */
@Injectable({ providedIn: 'root' })
class Lengths extends Map<string, number> {}

interface LongList<Answer, Item> {
  /** Identifies the list: a new name starts a new list. Null if the list is loaded as a whole. */
  readonly name: () => string | null;
  readonly read: (piece: Piece) => Observable<Answer>;
  readonly itemsOf: (answer: Answer) => readonly Item[];
  /** The loaded items. `drawn` returns those that are rendered, if the page doesn't render all of them. */
  readonly held: () => readonly Item[] | null;
  readonly drawn?: () => readonly Item[];
  readonly hold: (items: Item[]) => void;
}

/**
 * Infinite scrolling: loads a list in batches while the user scrolls down. For lists that grow over the
 * years. Create it in an injection context, such as a field of the page, and show `vl-next-piece` below the
 * list.
 */
export class ListPieces<Answer, Item extends { readonly id: string }> {
  private readonly list: LongList<Answer, Item>;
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
  readonly more = new Sending();
  /** The request for the whole list. */
  readonly rest = new Sending();

  constructor(list: LongList<Answer, Item>) {
    this.list = list;
    if (!comesBack()) this.lengths.clear();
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
    inject(Outdated)
      .pipe(takeUntilDestroyed())
      .subscribe(() => {
        if (this.more.error()) this.goOn();
      });
    // Runs in the last render phase, after `keepListPlace` has scrolled as far as the loaded items allow.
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
    const piece = name === null ? {} : { take: this.lengths.get(name) ?? PIECE };
    return this.list.read(piece).pipe(tap((answer) => this.noteEnd(name, answer, piece)));
  }

  goOn(): void {
    const held = this.list.held();
    if (!held || this.reached() !== false || this.rest.busy()) return;
    // Load the last item again. If it is missing from the response, items have left the list and the next
    // ones have moved up, so some would be skipped.
    const skip = Math.max(held.length - 1, 0);
    this.ask(this.more, { skip, take: held.length - skip + PIECE });
  }

  /** Loads the whole list before it calls `then`. For actions that concern all items, such as "select all". */
  whole(then: () => void): void {
    if (this.isWhole()) return then();
    this.more.reset();
    this.ask(this.rest, { take: ALL }, then);
  }

  private ask(sending: Sending, piece: { skip?: number; take: number }, then?: () => void): void {
    const name = this.list.name();
    if (name === null) return;
    sending.send(this.list.read(piece), {
      task: null,
      fallback: FAILED,
      done: (answer) => {
        const { skip = 0, take } = piece;
        const before = skip ? (this.list.held() ?? []) : [];
        const known = new Set(before.map(({ id }) => id));
        // Skip items that are already loaded. New ones at the top may have pushed them into this batch.
        const added = this.list.itemsOf(answer).filter(({ id }) => !known.has(id));
        if (skip && added.length === this.list.itemsOf(answer).length) {
          this.ask(sending, { take: skip + take }, then);
          return;
        }
        this.noteEnd(name, answer, piece);
        this.lengths.set(name, skip + take);
        this.list.hold([...before, ...added]);
        then?.();
      },
    });
  }

  private noteEnd(name: string | null, answer: Answer, { take = Infinity }: Piece): void {
    this.end.set({ name, isReached: this.list.itemsOf(answer).length < take });
  }

  private isNearEnd(): boolean {
    const container = this.scroll.container();
    const [drawn, held] = [this.list.drawn?.(), this.list.held()];
    if (!container || (drawn && held && drawn.length < held.length)) return false;
    return container.scrollHeight - container.scrollTop - container.clientHeight < NEAR_END;
  }
}

/**
 * Goes below a list with `ListPieces`. Shows that the next batch is loading, or offers a retry if it has
 * failed.
 */
@Component({
  selector: 'vl-next-piece',
  imports: [Failure, LoadingRow, Tr],
  template: `
    @if (of().more.busy()) {
      <vl-loading-row [label]="'Caricamento' | tr" />
    } @else if (of().more.error(); as text) {
      <vl-failure (retry)="of().goOn()">{{ text }}</vl-failure>
    }
  `,
})
export class NextPiece {
  readonly of = input.required<Pick<ListPieces<unknown, never>, 'more' | 'goOn'>>();
}
