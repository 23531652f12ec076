import { Component, DestroyRef, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router } from '@angular/router';
import { type Observable, type Subscription, firstValueFrom } from 'rxjs';
import type { RequestList, RequestTab } from '../../../../../contract/requests.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { BackNavigationService } from '../../../core/back-navigation.ts';
import { errorText } from '../../../core/http.ts';
import { UndoHistory } from '../../../core/undo-history.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { DividedList } from '../../../ui/divided-row.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { Failure } from '../../../ui/failure.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { ShortOffer } from '../../../ui/short-offer.ts';
import { Spinner } from '../../../ui/spinner.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import { ArtistRequestsStore } from '../artist-requests-store.ts';
import {
  type BulkAction,
  allDeclined,
  bulkActionLabel,
  bulkActionTargetTab,
  bulkActionsForTab,
  bulkResultLabel,
  deleteConfirmLabel,
  deleteWarningText,
  primaryBulkAction,
  selectAllLabel,
  selectAllOrNone,
  selectionCountLabel,
  toggleId,
} from '../bulk-actions.ts';
import { type DeclineOutcome, DeclineSheet } from '../decline-sheet.ts';
import { requestRowView, sortByFit } from '../request-rows.ts';
import {
  EMPTY_TAB_TEXTS,
  REQUEST_TABS,
  type RequestTabRow,
  isRequestTab,
  shiftTabCounts,
  tabChipLabel,
  tabCount,
} from '../request-tabs.ts';
import { RequestRow } from './request-row.ts';
import { RowsInReach } from './rows-in-reach.ts';

/** About a screenful. */
const GROUP_SIZE = 10;
/** Sooner than this nobody has read a warning: the tap belongs to a double one. */
const WARNING_MS = 600;

/** What can be taken back after a bulk action, and by which call. */
interface RequestUndo {
  readonly label: string;
  readonly ids: readonly string[];
  readonly undo: 'restore' | 'reopen';
}

/** A write on the selected requests, as it was started. */
interface BulkWrite {
  readonly action: BulkAction;
  readonly call: (id: string) => Observable<unknown>;
  readonly fallback: string;
  readonly after?: (ids: readonly string[]) => void;
}

/** The artist's requests by tab, one by one or several at once. */
@Component({
  selector: 'vl-page-artist-richieste',
  imports: [
    Button,
    Callout,
    Chip,
    ChipStrip,
    DeclineSheet,
    DividedList,
    EmptyState,
    Failure,
    LoadingRow,
    RequestRow,
    RowsInReach,
    Spinner,
    StickyBar,
    Tr,
    UndoBar,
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
  private readonly destroyRef = inject(DestroyRef);
  private readonly back = inject(BackNavigationService);
  protected readonly origin = computed(() => this.back.from());

  protected readonly tabs = REQUEST_TABS;
  protected readonly tab = this.store.lastTab;
  protected readonly loading = signal(false);
  protected readonly error = signal<string | null>(null);
  protected readonly page = computed<RequestList | null>(() => this.store.pages()[this.tab()] ?? null);
  protected readonly rows = computed(() => {
    const now = Date.now();
    return sortByFit(this.page()?.items ?? []).map((request) => requestRowView(request, now));
  });
  /** As many as are drawn together. */
  protected readonly groups = computed(() => groupsOf(GROUP_SIZE, this.rows()));
  protected readonly emptyText = computed(() => translate(EMPTY_TAB_TEXTS[this.tab()]));

  protected readonly selecting = signal(false);
  protected readonly selected = signal<readonly string[]>([]);
  protected readonly isSelected = computed(() => new Set(this.selected()));
  private readonly allIds = computed(() => this.rows().map(({ id }) => id));
  protected readonly allLabel = computed(() => selectAllLabel(this.selected(), this.allIds()));

  protected readonly bulk = computed(() => primaryBulkAction(this.tab()));
  protected readonly bulkCta = computed(() => bulkActionLabel(this.bulk()));
  protected readonly hasExtras = computed(() => bulkActionsForTab(this.tab()).length > 1);
  protected readonly bulkLabel = computed(() => {
    const count = this.selected().length;
    return count ? selectionCountLabel(count) : translate('Scegli le richieste');
  });
  protected readonly deletable = computed(() => allDeclined(this.page()?.items ?? [], this.selected()));
  /** Deleting for good takes two taps; the first was made. */
  protected readonly armed = signal(false);
  private armedAt = 0;
  protected readonly deleteLabel = computed(() =>
    this.armed() ? deleteConfirmLabel(this.selected().length) : bulkActionLabel('delete'),
  );
  protected readonly armedWarning = computed(() => deleteWarningText(this.selected().length));
  protected readonly bulkBusy = signal<BulkAction | null>(null);
  protected readonly bulkError = signal<string | null>(null);

  protected readonly declineOpen = signal(false);
  protected readonly undo = new ShortOffer<RequestUndo>();
  /** Read aloud. */
  protected readonly announce = signal('');

  private listLoad?: Subscription;
  /** Counts selections, so that a late answer leaves the next one alone. */
  private selectionTurn = 0;

  constructor() {
    new UndoHistory({ mode: { isOn: this.selecting, end: () => this.endSelection() } });
    effect(() => {
      const tab = this.tabParam();
      if (isRequestTab(tab)) this.tab.set(tab);
    });
    effect(() => {
      const tab = this.tab();
      untracked(() => {
        this.endSelection();
        this.load(tab);
      });
    });
    effect((onCleanup) => {
      if (this.selecting()) onCleanup(untracked(() => this.back.register(() => this.leaveSelection())));
    });
  }

  protected label({ id, label }: RequestTabRow): string {
    return tabChipLabel(label, tabCount(this.store.counts(), id));
  }

  protected pick(tab: RequestTab): void {
    if (tab === this.tab()) return;
    this.tab.set(tab);
    // Else coming back from a request would open the tab that the address still names.
    if (this.tabParam()) {
      void this.router.navigate([], {
        queryParams: { stato: null },
        queryParamsHandling: 'merge',
        replaceUrl: true,
      });
    }
  }

  protected load(tab = this.tab()): void {
    this.error.set(null);
    this.loading.set(true);
    this.listLoad?.unsubscribe();
    this.listLoad = this.api
      .requests(tab)
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe({
        next: (list) => {
          this.store.remember(tab, list);
          this.loading.set(false);
          this.keepListed(list);
        },
        error: (error: unknown) => {
          this.loading.set(false);
          const fallback = translate(
            'Non riesco a leggere le richieste. Controlla la connessione e riprova.',
          );
          // An action that failed just before says more.
          this.error.update((shown) => shown ?? errorText(error, fallback));
        },
      });
  }

  // Selecting

  protected startSelecting(...ids: string[]): void {
    this.selectionTurn++;
    this.selecting.set(true);
    this.selected.set(ids);
    this.armed.set(false);
    this.bulkError.set(null);
  }

  protected toggle(id: string): void {
    this.selected.update((ids) => toggleId(ids, id));
    this.armed.set(false);
  }

  protected toggleEvery(): void {
    this.selected.update((ids) => selectAllOrNone(ids, this.allIds()));
    this.armed.set(false);
  }

  protected endSelection(): void {
    if (!this.selecting()) return;
    this.selecting.set(false);
    this.selected.set([]);
    this.declineOpen.set(false);
    this.armed.set(false);
    this.bulkError.set(null);
  }

  private leaveSelection(): boolean {
    this.endSelection();
    return true;
  }

  /** What has left the tab meanwhile can't be chosen any more. */
  private keepListed({ items }: RequestList): void {
    const listed = new Set(items.map(({ id }) => id));
    if (this.selected().every((id) => listed.has(id))) return;
    this.selected.update((ids) => ids.filter((id) => listed.has(id)));
    this.armed.set(false);
  }

  // Bulk actions

  protected runBulk(action: BulkAction): void {
    if (!this.selected().length || this.bulkBusy()) return;
    this.bulkError.set(null);
    if (action !== 'delete') this.armed.set(false);
    switch (action) {
      case 'decline':
        this.declineOpen.set(true);
        break;
      case 'reopen':
        void this.write({
          action,
          call: (id) => this.api.reopenRequest(id),
          fallback: translate('Non siamo riusciti a riaprirle tutte. Riprova.'),
        });
        break;
      case 'archive':
        void this.write({
          action,
          call: (id) => this.api.removeRequest(id),
          fallback: translate('Non siamo riusciti a toglierle tutte dalla lista. Riprova.'),
          after: (ids) => this.offerUndo(action, ids, 'restore'),
        });
        break;
      case 'delete':
        this.deleteForGood();
    }
  }

  private deleteForGood(): void {
    if (!this.deletable()) return;
    if (!this.armed()) {
      this.armed.set(true);
      this.armedAt = Date.now();
      return;
    }
    if (Date.now() - this.armedAt < WARNING_MS) return;
    this.armed.set(false);
    void this.write({
      action: 'delete',
      call: (id) => this.api.removeRequest(id, true),
      fallback: translate('Non siamo riusciti a eliminarle tutte. Riprova.'),
      after: (ids) => this.announce.set(bulkResultLabel('delete', ids.length)),
    });
  }

  protected onDeclined({ ids }: DeclineOutcome): void {
    this.moved(this.tab(), ids, 'decline');
    if (this.declineOpen()) this.endSelection();
    this.offerUndo('decline', ids, 'reopen');
  }

  /** The answer may find another tab or another selection: it touches only what it was started for. */
  private async write({ action, call, fallback, after }: BulkWrite): Promise<void> {
    const ids = this.selected();
    const tab = this.tab();
    const turn = this.selectionTurn;
    const isStillOpen = () => this.selecting() && this.selectionTurn === turn;

    this.bulkBusy.set(action);
    this.announce.set('');
    const failure = await firstFailure(ids, call);
    this.bulkBusy.set(null);
    if (!failure) {
      this.moved(tab, ids, action);
      if (isStillOpen()) this.endSelection();
      after?.(ids);
      return;
    }
    const text = errorText(failure.reason, fallback);
    this.reload();
    if (isStillOpen()) this.bulkError.set(text);
    else this.error.set(text);
  }

  /** The rows leave at once; the list that is loaded then confirms it. */
  private moved(tab: RequestTab, ids: readonly string[], action: BulkAction): void {
    const list = this.store.pages()[tab];
    this.store.invalidate();
    if (list) {
      const items = list.items.filter(({ id }) => !ids.includes(id));
      const left = list.items.length - items.length;
      const counts = shiftTabCounts(list.counts, tab, bulkActionTargetTab(action), left);
      this.store.remember(tab, { items, counts });
    }
    this.load();
  }

  /** Reads the tab again and leaves its rows in place meanwhile; the other tabs are forgotten. */
  private reload(): void {
    const shown = this.page();
    this.store.invalidate();
    if (shown) this.store.remember(this.tab(), shown);
    this.load();
  }

  private offerUndo(action: BulkAction, ids: readonly string[], undo: RequestUndo['undo']): void {
    this.undo.show({ label: bulkResultLabel(action, ids.length), ids, undo });
  }

  protected async undoLast(): Promise<void> {
    const offer = this.undo.take();
    if (!offer) return;
    const isRestore = offer.undo === 'restore';
    const failure = await firstFailure(offer.ids, (id) =>
      isRestore ? this.api.restoreRequest(id) : this.api.reopenRequest(id),
    );
    this.reload();
    if (!failure) return;
    const fallback = isRestore
      ? translate('Non siamo riusciti a rimetterle nella lista. Riprova tra poco.')
      : translate('Non siamo riusciti ad annullare. Le trovi in Declinate: riaprile da lì.');
    this.error.set(errorText(failure.reason, fallback));
  }
}

/** Makes all calls together and waits for every one, so that the list read afterwards is final. */
async function firstFailure(
  ids: readonly string[],
  call: (id: string) => Observable<unknown>,
): Promise<PromiseRejectedResult | undefined> {
  const results = await Promise.allSettled(ids.map((id) => firstValueFrom(call(id))));
  return results.find((result) => result.status === 'rejected');
}

function groupsOf<T>(size: number, items: readonly T[]): T[][] {
  const count = Math.ceil(items.length / size);
  return Array.from({ length: count }, (_, index) => items.slice(index * size, (index + 1) * size));
}
