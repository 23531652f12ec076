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
import type { Piece } from '../../../contract/shared.ts';
import { msg } from '../domain/translate.ts';
import { Failure } from '../ui/failure.ts';
import { LoadingRow } from '../ui/loading-row.ts';
import { Tr } from '../ui/tr.ts';
import { comesBack } from './navigation/list-place.ts';
import { ScrollService } from './navigation/scroll.ts';
import { Outdated } from './outdated.ts';
import { Sending } from './sending.ts';

/** So many are read at once: whoever is busy has thousands after some years. */
const PIECE = 100;
/** As many as the server gives at once. */
const ALL = 10_000;
/** So near to the end of what is there, in pixels, the next piece is asked for. */
const NEAR_END = 1600;

const FAILED = msg('Controlla la connessione e riprova.');

/** How much has been read of each list: it is read anew that far, also for whoever comes back to it. */
@Injectable({ providedIn: 'root' })
class Lengths extends Map<string, number> {}

interface LongList<Answer, Item> {
  /** Another name is another list. Null: this one comes whole. */
  readonly name: () => string | null;
  readonly read: (piece: Piece) => Observable<Answer>;
  readonly itemsOf: (answer: Answer) => readonly Item[];
  /** What the page holds of it, and the part of that which it draws. */
  readonly held: () => readonly Item[] | null;
  readonly drawn?: () => readonly Item[];
  readonly hold: (items: Item[]) => void;
}

/** A long list that the server gives in pieces: it goes on while somebody scrolls down. Created with its page. */
export class ListPieces<Answer, Item extends { readonly id: string }> {
  private readonly list: LongList<Answer, Item>;
  private readonly scroll = inject(ScrollService);
  private readonly lengths = inject(Lengths);
  /** Whether the list of this name had more when it was last read. */
  private readonly end = signal<{ readonly name: string | null; readonly isReached: boolean } | null>(null);
  private readonly reached = computed(() => {
    const end = this.end();
    return end?.name === this.list.name() ? end?.isReached : undefined;
  });

  readonly isWhole = computed(() => this.reached() === true);
  /** The next piece. */
  readonly more = new Sending();
  /** All that is left. */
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
    // After a failure it waits for whoever asks again: scrolling would do so without end.
    const goOn = () => !this.more.error() && this.isNearEnd() && this.goOn();
    this.scroll.scroll$.pipe(takeUntilDestroyed()).subscribe(goOn);
    inject(Outdated)
      .pipe(takeUntilDestroyed())
      .subscribe(() => {
        if (this.more.error()) this.goOn();
      });
    // Last, so that `keepListPlace` has gone as far as it gets with what is there.
    afterRenderEffect({
      read: () => {
        list.held();
        list.drawn?.();
        untracked(goOn);
      },
    });
  }

  /** Reads it from the start, as far as it had been read. */
  first(): Observable<Answer> {
    const name = this.list.name();
    const piece = name === null ? {} : { take: this.lengths.get(name) ?? PIECE };
    return this.list.read(piece).pipe(tap((answer) => this.noteEnd(name, answer, piece)));
  }

  goOn(): void {
    const held = this.list.held();
    if (!held || this.reached() !== false || this.rest.busy()) return;
    // The last one once more: if it doesn't come, others have left the list, and the next ones have moved up unread.
    const skip = Math.max(held.length - 1, 0);
    this.ask(this.more, { skip, take: held.length - skip + PIECE });
  }

  /** For what concerns all of them, also those that nobody has scrolled to. */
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
        // What has come meanwhile has pushed the others on.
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

/** Stands below a long list while it goes on, or can't. */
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
