import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  signal,
  untracked,
} from '@angular/core';
import { Router } from '@angular/router';
import type { Observable } from 'rxjs';
import type { StudioRequest } from '../../../../../contract/studio-requests.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { isMissingError } from '../../../core/http/http.ts';
import { pollWhileVisible } from '../../../core/server-state/polling.ts';
import { LoadMore, PagedList } from '../../../core/lists/paged-list.ts';
import { restoreScroll } from '../../../core/lists/scroll-restoration.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { chunkRows, VirtualRows } from '../../../core/lists/virtual-rows.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Callout } from '../../../ui/callout.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { Tr } from '../../../ui/tr.ts';
import { bookedNote } from '../booked-note.ts';
import { StudioLoadError } from '../load-error.ts';
import { studioPageContext } from '../page-context.ts';
import { AssignSheet } from './assign-sheet.ts';
import { StudioRequestCardView } from './request-card.ts';
import {
  EMPTY_STUDIO_TAB_TEXTS,
  type StudioRequestTab,
  shiftStudioCounts,
  studioTabChipText,
  studioTabFromSlug,
  visibleStudioTabs,
} from './request-tabs.ts';
import { studioRequestCard } from './request-texts.ts';

/** The requests sent to a studio. The desk assigns them to artists, who only see their own here. */
@Component({
  selector: 'vl-page-studio-richieste',
  imports: [
    AssignSheet,
    Callout,
    Chip,
    ChipStrip,
    EmptyState,
    LoadMore,
    LoadingRow,
    StickyBar,
    StudioLoadError,
    StudioRequestCardView,
    Tr,
    VirtualRows,
  ],
  templateUrl: './requests.html',
  host: { class: 'vl-page' },
})
export class StudioRequestsPage {
  readonly id = input.required<string>();
  readonly stato = input<string>();
  /** Id of a request to assign. The sheet for assigning it opens at once. */
  readonly assegna = input<string>();

  private readonly api = inject(StudiosApi);
  protected readonly back = inject(BackNavigationService);
  private readonly router = inject(Router);
  private readonly injector = inject(Injector);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly context = studioPageContext(this.id);
  private readonly store = this.context.store;

  protected readonly permissions = computed(() => this.context.studio()?.permissions ?? null);
  /** A separate signal, so that reloading the studio doesn't reload its requests. */
  private readonly isKnown = computed(() => this.permissions() !== null);
  private readonly ownOnly = computed(() => this.permissions()?.ownOnly === true);
  protected readonly tab = computed(() => studioTabFromSlug(this.stato(), this.ownOnly()));
  private readonly list = new ServerResource((): Observable<StudioRequest[]> | null =>
    this.isKnown() ? this.pages.first() : null,
  );
  protected readonly pages = new PagedList<StudioRequest[], StudioRequest>({
    // Unassigned requests are loaded in full and not in batches, because the URL may name any of them.
    name: () => (this.tab().state === 'UNASSIGNED' ? null : `${this.id()}/${this.tab().state}`),
    read: (pagination) => this.api.requests(this.id(), this.tab().state, pagination),
    itemsOf: (requests) => requests,
    held: this.list.value,
    hold: (requests) => this.list.update(() => requests),
  });
  private readonly counts = new ServerResource(() =>
    this.isKnown() ? this.api.requestCounts(this.id()) : null,
  );
  protected readonly failed = computed(() => this.list.error() !== null || this.context.failed());
  protected readonly tabs = computed(() =>
    visibleStudioTabs(this.ownOnly()).map((tab) => ({
      tab,
      text: studioTabChipText(tab.label, this.counts.value()?.[tab.state]),
    })),
  );
  /** Grouped for virtual scrolling, because a busy studio closes hundreds of requests a year. */
  protected readonly groups = computed(() => {
    const [requests, now, zone] = [this.list.value(), Date.now(), this.context.tz()];
    const cards = requests?.map((request) => ({
      request,
      card: studioRequestCard(request, now, zone, this.ownOnly()),
      link: ['/studio', this.id(), 'richieste', request.id],
    }));
    return cards && chunkRows(cards);
  });
  protected readonly emptyText = computed(() => EMPTY_STUDIO_TAB_TEXTS[this.tab().state]);

  protected readonly assigning = signal<StudioRequest | null>(null);
  protected readonly given = bookedNote(msg('Assegnata a {name}.'));
  /** The reopening in progress, identified by the id of the request. */
  protected readonly reopening = new Mutation<string>();

  constructor() {
    new InPageHistory();
    restoreScroll(() => this.groups() ?? []);
    pollWhileVisible(() => {
      this.list.refresh();
      this.counts.refresh();
    });
    let seen: string | undefined;
    effect(() => {
      const [id, list] = [this.assegna(), this.list.value()];
      if (!id || !list || id === seen || this.ownOnly()) return;
      seen = id;
      const request = list.find((each) => each.id === id);
      untracked(() => void this.openFromUrl(request));
    });
  }

  /**
   * Opens the sheet for the request in the URL. Removes the request from the URL first, so that the sheet
   * doesn't open again on reload or when the user comes back.
   */
  private async openFromUrl(request: StudioRequest | undefined): Promise<void> {
    const queryParams = { assegna: null };
    await this.router.navigate([], { queryParams, queryParamsHandling: 'merge', replaceUrl: true });
    if (request) this.assigning.set(request);
  }

  protected retry(): void {
    if (this.context.failed()) this.context.retry();
    else this.list.load();
  }

  protected pick(tab: StudioRequestTab): void {
    if (tab === this.tab()) return;
    this.reopening.clearError();
    const isFirst = tab === visibleStudioTabs(this.ownOnly())[0];
    void this.router.navigate([], { queryParams: isFirst ? {} : { stato: tab.slug }, replaceUrl: true });
  }

  protected act(request: StudioRequest): void {
    if (this.reopening.busy()) return;
    this.reopening.clearError();
    if (!this.ownOnly()) {
      this.assigning.set(request);
      return;
    }
    this.reopening.send(this.api.reopenRequest(this.id(), request.id), {
      what: request.id,
      task: msg('riaprire la richiesta di {name}'),
      values: { name: request.clientName },
      fallback: msg('Controlla la connessione e riprova.'),
      failed: (error) =>
        isMissingError(error)
          ? () => translate('Questa richiesta non è più assegnata a te, oppure non c’è più.')
          : undefined,
      done: (reopened) => this.take(request, reopened),
    });
  }

  protected onAssigned(updated: StudioRequest): void {
    const before = this.assigning();
    this.assigning.set(null);
    if (before) {
      this.focusNextTo(before);
      this.take(before, updated);
      if (updated.assignee) this.given.show(before.clientName, updated.assignee.name);
    }
    this.store.refreshQuietly();
  }

  /** Moves the focus to the request below the one that leaves the list, or above it if there is none below. */
  private focusNextTo({ id }: StudioRequest): void {
    const list = this.list.value() ?? [];
    const place = list.findIndex((each) => each.id === id);
    const next = list[place + 1] ?? list[place - 1];
    if (!next) return;
    const focus = () =>
      this.element.querySelector<HTMLElement>(`vl-studio-request-card a[href*="${next.id}"]`)?.focus();
    afterNextRender(focus, { injector: this.injector });
  }

  /**
   * Reloads the list, because the request may have changed: a colleague may have assigned it first, or it may
   * have been reopened although assigning it then failed.
   */
  protected closeSheet(): void {
    this.assigning.set(null);
    this.list.refresh();
    this.counts.refresh();
  }

  /** Updates a request, and removes it from the list if it has moved to another tab. */
  private take(before: StudioRequest, updated: StudioRequest): void {
    const { state } = this.tab();
    // If the request isn't in the list any more, a colleague has moved it and the counts are unknown.
    const isHere = this.list.value()?.some(({ id }) => id === before.id);
    this.list.update((list) =>
      list.map((each) => (each.id === updated.id ? updated : each)).filter((each) => each.state === state),
    );
    if (isHere) this.counts.update((counts) => shiftStudioCounts(counts, before.state, updated.state));
    else this.counts.refresh();
  }
}
