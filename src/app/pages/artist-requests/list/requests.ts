import {
  Component,
  computed,
  effect,
  ElementRef,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { Router } from '@angular/router';
import { type Observable, tap } from 'rxjs';
import type {
  ArtistRequest,
  FailedRequests,
  RequestList,
  RequestTab,
} from '../../../../../contract/requests.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { pollWhileVisible } from '../../../core/server-state/polling.ts';
import { LoadMore, PagedList } from '../../../core/lists/paged-list.ts';
import { restoreScroll } from '../../../core/lists/scroll-restoration.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { chunkRows, VirtualRows } from '../../../core/lists/virtual-rows.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { formatShortName, joinWithAnd } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { DividedList } from '../../../ui/divided-row.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { UndoBarState } from '../../../ui/undo-bar-state.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import { ArtistRequestsStore } from '../artist-requests-store.ts';
import {
  type BulkAction,
  bulkActionTargetTab,
  bulkResultLabel,
  possibleFor,
  without,
} from '../bulk-actions.ts';
import { type DeclineOutcome, DeclineSheet } from '../decline-sheet.ts';
import { requestRowView, sortByFit, sortByNews } from '../request-rows.ts';
import {
  EMPTY_TAB_TEXTS,
  REQUEST_TABS,
  type RequestTabRow,
  isRequestTab,
  tabChipLabel,
  tabCount,
} from '../request-tabs.ts';
import { BulkBar } from './bulk-bar.ts';
import { RequestRow } from './request-row.ts';
import { Selection } from './selection.ts';

/** A bulk action that can be undone, and how to undo it. */
interface RequestUndo {
  readonly label: string;
  readonly ids: readonly string[];
  readonly undo: 'restore' | 'reopen';
}

const BULK_TASKS = {
  reopen: msg('riaprire le richieste'),
  archive: msg('togliere le richieste dalla lista'),
  delete: msg('eliminare le richieste'),
};

const BULK_FAILED = {
  reopen: msg('Non siamo riusciti a riaprirle tutte. Riprova.'),
  archive: msg('Non siamo riusciti a toglierle tutte dalla lista. Riprova.'),
  delete: msg('Non siamo riusciti a eliminarle tutte. Riprova.'),
};

const KEPT = msg(
  'Restano le richieste riaperte nel frattempo, e quelle di chi può averti versato una caparra.',
);

const MOVED_ON = {
  one: msg('La richiesta di {names} è cambiata nel frattempo: non l’abbiamo declinata.'),
  many: msg('Le richieste di {names} sono cambiate nel frattempo: non le abbiamo declinate.'),
};

const UNDO_TASKS = { restore: msg('rimettere le richieste nella lista'), reopen: BULK_TASKS.reopen };

const UNDO_FAILED = {
  restore: msg('Non siamo riusciti a rimetterle nella lista. Riprova tra poco.'),
  reopen: msg('Non siamo riusciti ad annullare. Le trovi in Declinate: riaprile da lì.'),
};

/** The artist's requests by tab, with bulk actions. */
@Component({
  selector: 'vl-page-artist-richieste',
  imports: [
    BulkBar,
    Button,
    Chip,
    ChipStrip,
    DeclineSheet,
    DividedList,
    EmptyState,
    ErrorState,
    LoadMore,
    LoadingRow,
    RequestRow,
    Tr,
    UndoBar,
    VirtualRows,
  ],
  templateUrl: './requests.html',
  styleUrl: './requests.css',
  host: { '(document:keydown.escape)': 'endSelection()' },
})
export class ArtistRequestsPage {
  readonly tabParam = input<string>(undefined, { alias: 'stato' });

  private readonly api = inject(ArtistApi);
  private readonly store = inject(ArtistRequestsStore);
  private readonly router = inject(Router);
  protected readonly back = inject(BackNavigationService);

  protected readonly tabs = REQUEST_TABS;
  protected readonly tab = this.store.lastTab;
  protected readonly list: ServerResource<RequestList>;
  /** The list of the current tab. Until it has loaded, this is the cached one from the last visit. */
  protected readonly page = computed(() => this.store.pages()[this.tab()] ?? null);
  protected readonly rows = computed(() => {
    const now = Date.now();
    const isOpen = this.tab() === 'nuove' || this.tab() === 'in-corso';
    const requests = this.page()?.items ?? [];
    return (isOpen ? sortByFit : sortByNews)(requests).map((request) => requestRowView(request, now));
  });
  protected readonly groups = computed(() => chunkRows(this.rows()));
  protected readonly emptyText = computed(() => translate(EMPTY_TAB_TEXTS[this.tab()]));

  protected readonly pages = new PagedList<RequestList, ArtistRequest>({
    name: this.tab,
    read: (pagination) => this.api.requests(this.tab(), pagination),
    itemsOf: ({ items }) => items,
    held: () => this.page()?.items ?? null,
    hold: (items) => this.hold(items),
  });

  protected readonly selection = new Selection(() => this.rows().map(({ id }) => id), this.pages.isWhole);
  private readonly selectButton = viewChild('select', { read: ElementRef<HTMLElement> });
  protected readonly declineOpen = signal(false);
  protected readonly toDecline = computed(() => {
    const ids = new Set(this.possible('decline'));
    return (this.page()?.items ?? []).filter(({ id }) => ids.has(id));
  });
  protected readonly bulk = new Mutation<BulkAction>();
  /** The value of `selection.turn` when the last bulk action was started. */
  private readonly bulkTurn = signal(0);
  protected readonly isBulkOfSelection = computed(
    () => this.selection.isOpen() && this.bulkTurn() === this.selection.turn(),
  );

  protected readonly undo = new UndoBarState<RequestUndo>();
  private readonly undoing = new Mutation();
  /** Errors of an action take precedence over those of the list, which is reloaded after every action. */
  protected readonly error = computed(
    () =>
      (this.isBulkOfSelection() ? null : this.bulk.error()) ??
      this.undoing.error() ??
      this.list.error() ??
      this.pages.rest.error(),
  );
  /** Text for screen readers. */
  protected readonly announce = signal('');

  constructor() {
    new InPageHistory({ mode: { isOn: this.selection.isOpen, end: () => this.endSelection() } });
    restoreScroll(this.rows);
    effect(() => {
      const tab = this.tabParam();
      if (isRequestTab(tab)) this.tab.set(tab);
    });
    this.list = new ServerResource(() => {
      const tab = this.tab();
      return this.pages.first().pipe(tap((list) => this.store.remember(tab, list)));
    }, msg('Non riesco a leggere le richieste. Controlla la connessione e riprova.'));
    pollWhileVisible(() => this.list.refresh());
    effect(() => {
      this.tab();
      untracked(() => {
        this.endSelection();
        this.clearActionErrors();
      });
    });
    effect(() => {
      this.rows();
      untracked(() => this.selection.keepListed());
    });
  }

  protected label({ id, label }: RequestTabRow): string {
    return tabChipLabel(label, tabCount(this.store.counts(), id));
  }

  protected pick(tab: RequestTab): void {
    if (tab === this.tab()) return;
    this.tab.set(tab);
    // Remove the tab from the URL. Otherwise it would be opened again when the user comes back from a request.
    if (this.tabParam()) {
      void this.router.navigate([], {
        queryParams: { stato: null },
        queryParamsHandling: 'merge',
        replaceUrl: true,
      });
    }
  }

  protected retry(): void {
    this.clearActionErrors();
    this.list.load();
  }

  private clearActionErrors(): void {
    this.bulk.clearError();
    this.undoing.clearError();
    this.pages.rest.clearError();
  }

  private hold(items: ArtistRequest[]): void {
    const page = this.page();
    if (page) this.store.remember(this.tab(), { ...page, items });
    // A response in flight may lack the rows that were just added, so load the list again.
    if (this.list.busy()) this.list.refresh();
  }

  // Selection

  protected startSelecting(...ids: string[]): void {
    this.selection.start(...ids);
    this.bulk.clearError();
  }

  protected toggleEvery(): void {
    if (this.pages.isWhole()) this.selection.toggleEvery();
    else this.pages.whole(() => this.selection.chooseEvery());
  }

  protected endSelection(): void {
    if (!this.selection.isOpen()) return;
    this.selection.end();
    this.declineOpen.set(false);
  }

  /** Moves the focus to the button that starts a selection, because the bar with the cancel button disappears. */
  protected cancelSelection(): void {
    this.endSelection();
    this.selectButton()?.nativeElement.focus();
  }

  // Bulk actions

  protected runBulk(action: BulkAction): void {
    if (action === 'decline') this.declineOpen.set(true);
    else this.write(action);
  }

  /**
   * Runs a bulk action. If it succeeds for all requests, ends the selection, unless the user has started a new
   * one in the meantime.
   */
  private write(action: Exclude<BulkAction, 'decline'>): void {
    if (this.bulk.busy()) return;
    const ids = this.possible(action);
    this.bulkTurn.set(this.selection.turn());
    this.announce.set('');
    this.bulk.send(this.callOf(action, ids), {
      what: action,
      task: BULK_TASKS[action],
      fallback: BULK_FAILED[action],
      stored: ({ left }) => this.store.moved(without(ids, left), bulkActionTargetTab(action)),
      done: ({ left }) => {
        const moved = without(ids, left);
        this.list.load();
        if (left.length) this.bulk.setError(action === 'delete' ? KEPT : BULK_FAILED[action]);
        else if (this.isBulkOfSelection()) this.endSelection();
        if (!moved.length) return;
        if (action === 'archive') this.offerUndo(action, moved, 'restore');
        if (action === 'delete') this.announce.set(bulkResultLabel(action, moved.length));
      },
      failed: () => this.reload(),
    });
  }

  private callOf(action: Exclude<BulkAction, 'decline'>, ids: string[]): Observable<FailedRequests> {
    return action === 'reopen'
      ? this.api.reopenRequests(ids)
      : this.api.removeRequests(ids, action === 'delete');
  }

  private possible(action: BulkAction): string[] {
    return possibleFor(action, this.page()?.items ?? [], this.selection.ids());
  }

  protected onDeclined({ ids, left }: DeclineOutcome): void {
    this.list.load();
    this.declineOpen.set(false);
    this.selection.keepListed();
    // More requests were selected than can be declined at once: keep the others selected for the next time.
    if (this.toDecline().every(({ id }) => left.some((request) => request.id === id))) this.endSelection();
    if (left.length) {
      const names = joinWithAnd(left.map(({ client }) => formatShortName(client)));
      this.bulkTurn.set(this.selection.turn());
      this.bulk.setError(left.length === 1 ? MOVED_ON.one : MOVED_ON.many, { names });
    }
    if (ids.length) this.offerUndo('decline', ids, 'reopen');
  }

  /** Reloads the current tab while its rows stay visible, and clears the cache of the other tabs. */
  private reload(): void {
    this.store.moved([], null);
    this.list.load();
  }

  private offerUndo(action: BulkAction, ids: readonly string[], undo: RequestUndo['undo']): void {
    this.undo.show({ label: bulkResultLabel(action, ids.length), ids, undo });
  }

  protected undoLast(): void {
    const offer = this.undoing.busy() ? null : this.undo.take();
    if (!offer) return;
    const ids = [...offer.ids];
    const call = offer.undo === 'restore' ? this.api.restoreRequests(ids) : this.api.reopenRequests(ids);
    this.undoing.send(call, {
      task: UNDO_TASKS[offer.undo],
      fallback: UNDO_FAILED[offer.undo],
      done: ({ left }) => {
        this.reload();
        if (left.length) this.undoing.setError(UNDO_FAILED[offer.undo]);
      },
      failed: () => this.reload(),
    });
  }
}
