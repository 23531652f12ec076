import { Component, computed, inject, signal } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import type { Observable } from 'rxjs';
import type {
  ArtistAction,
  ArtistAttentionCard,
  ArtistToday,
  TodayCounters,
} from '../../../../../contract/requests.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { renderIncrementally } from '../../../core/lists/incremental-rendering.ts';
import { LoadMore, PagedList } from '../../../core/lists/paged-list.ts';
import { restoreScroll } from '../../../core/lists/scroll-restoration.ts';
import { pollWhileVisible } from '../../../core/server-state/polling.ts';
import { ResponseCache } from '../../../core/server-state/response-cache.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { DEFAULT_TIME_ZONE, toDateKey } from '../../../domain/dates/day-keys.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Callout } from '../../../ui/callout.ts';
import { CounterTile } from '../../../ui/counter-tile.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { UndoBarState } from '../../../ui/undo-bar-state.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import { MissingHours } from '../../artist-settings/missing-hours.ts';
import { ArtistRequestsStore } from '../artist-requests-store.ts';
import { AttentionCard } from '../../../ui/attention-card.ts';
import { artistAttentionView } from '../../../domain/requests/attention-cards.ts';
import { bulkResultLabel } from '../bulk-actions.ts';
import { type AskedRequest, type DeclineOutcome, DeclineSheet } from '../decline-sheet.ts';
import {
  COUNTER_LINKS,
  TODAY_EMPTY_TEXT,
  booksOpenUntil,
  booksOpenedText,
  calendarQuery,
  conversationRow,
  resolveAttentionAction,
  todayCounterTiles,
  todayHeading,
} from './today-view.ts';

interface TodayUndo {
  readonly label: string;
  /** Id of the request to reopen. */
  readonly id: string;
}

/** The artist's home page, with the day's counters and everything that needs attention. */
@Component({
  selector: 'vl-page-artist-oggi',
  imports: [
    AttentionCard,
    BadgeLabel,
    Callout,
    CounterTile,
    DeclineSheet,
    EmptyState,
    ErrorState,
    ListGroup,
    ListRow,
    LoadMore,
    LoadingRow,
    MissingHours,
    RouterLink,
    SectionTitle,
    Tr,
    UndoBar,
  ],
  templateUrl: './today.html',
  styleUrl: './today.css',
  host: { class: 'vl-page' },
})
export class ArtistTodayPage {
  private readonly api = inject(ArtistApi);
  private readonly store = inject(ArtistRequestsStore);
  private readonly router = inject(Router);
  protected readonly back = inject(BackNavigationService);

  protected readonly day = new ServerResource(
    (): Observable<ArtistToday> => this.pages.first(),
    msg('Non riesco a leggere la giornata. Controlla la connessione e riprova.'),
    inject(ResponseCache).of('today'),
  );
  /** The card action in progress, identified by the id of the card. */
  protected readonly action = new Mutation<string>();
  protected readonly declining = signal<AskedRequest | null>(null);
  protected readonly undo = new UndoBarState<TodayUndo>();
  protected readonly opened = new UndoBarState<{ readonly label: string }>();

  private readonly date = computed(() => this.day.value()?.date ?? toDateKey(DEFAULT_TIME_ZONE, Date.now()));
  protected readonly heading = computed(() => todayHeading(this.date()));
  private readonly drawn = renderIncrementally(() => this.day.value()?.attention ?? []);
  protected readonly pages = new PagedList<ArtistToday, ArtistAttentionCard>({
    name: () => 'oggi',
    read: (pagination) => this.api.today(pagination),
    itemsOf: ({ attention }) => attention,
    held: () => this.day.value()?.attention ?? null,
    drawn: this.drawn,
    hold: (attention) => this.day.update((day) => ({ ...day, attention })),
  });
  protected readonly cards = computed(() =>
    this.drawn().map((card) => ({ card, view: artistAttentionView(card) })),
  );
  protected readonly conversations = computed(() =>
    (this.day.value()?.conversations ?? []).map((conversation) => conversationRow(conversation)),
  );
  protected readonly emptyText = TODAY_EMPTY_TEXT;
  protected readonly counters = todayCounterTiles;
  protected readonly leadsTo = COUNTER_LINKS;

  constructor() {
    new InPageHistory();
    restoreScroll(this.drawn);
    pollWhileVisible(() => this.day.refresh());
  }

  protected run(card: ArtistAttentionCard, action: ArtistAction | null): void {
    if (!action || this.action.busy()) return;
    this.action.clearError();
    const resolved = resolveAttentionAction(card, action);
    switch (resolved.kind) {
      case 'open-request':
        void this.router.navigate(['/artista/richieste', resolved.submissionId], {
          queryParams: this.back.from(),
        });
        break;
      case 'decline':
        this.declining.set(resolved.request);
        break;
      case 'open-books':
        this.openBooks(card);
        break;
      case 'reshelf-flash':
        this.inPlace(
          card,
          this.api.setFlashStatus(resolved.flashId, { status: 'AVAILABLE', from: 'RESERVED' }),
          {
            task: msg('rimettere il flash sul muro'),
            fallback: msg('Non siamo riusciti a rimetterlo sul muro. Riprova.'),
          },
        );
        break;
      case 'keep-date':
        this.inPlace(card, this.api.keepBookingDate(resolved.appointmentId), {
          task: msg('lasciare l’appuntamento dov’è'),
          fallback: msg('Non siamo riusciti a salvarlo. Controlla la connessione e riprova.'),
        });
        break;
      case 'slot':
      case 'calendar':
        void this.router.navigate(['/artista/calendario'], {
          queryParams: { ...this.back.from(), ...calendarQuery(resolved) },
        });
    }
  }

  private openBooks(card: ArtistAttentionCard): void {
    const until = booksOpenUntil(this.date());
    this.inPlace(card, this.api.setBooks({ status: 'OPEN', until }), {
      task: msg('aprire i books'),
      fallback: msg('Non siamo riusciti ad aprire i books. Riprova.'),
      after: () => this.opened.show({ label: booksOpenedText(until) }),
    });
  }

  /** Runs a card's action without leaving the page, and then removes the card. */
  private inPlace(
    { id }: ArtistAttentionCard,
    request: Observable<unknown>,
    { after, ...words }: { readonly task: string; readonly fallback: string; readonly after?: () => void },
  ): void {
    this.action.send(request, {
      what: id,
      ...words,
      done: () => {
        this.removeCards((card) => card.id === id);
        after?.();
      },
    });
  }

  protected changeBooks(): void {
    this.opened.take();
    void this.router.navigate(['/artista/impostazioni/books'], { queryParams: this.back.from() });
  }

  private removeCards(isGone: (card: ArtistAttentionCard) => boolean): void {
    this.day.update((day) => ({ ...day, attention: day.attention.filter((card) => !isGone(card)) }));
  }

  protected onDeclined({ ids: [id], kind, passedTo }: DeclineOutcome): void {
    this.declining.set(null);
    this.removeCards(({ data }) => data.submissionId === id);
    this.day.update((day) => ({ ...day, counters: withOneNewLess(day.counters) }));
    const label =
      kind === 'passed' && passedTo
        ? translate('Passata a {name}', { name: passedTo })
        : bulkResultLabel('decline', 1);
    this.undo.show({ label, id });
    this.day.refresh();
  }

  protected undoDecline(): void {
    const offer = this.action.busy() ? null : this.undo.take();
    if (!offer) return;
    this.action.send(this.api.reopenRequest(offer.id), {
      task: msg('riaprire la richiesta'),
      fallback: msg('Non siamo riusciti ad annullare. La trovi in Richieste, tra le declinate.'),
      stored: () => this.store.invalidate(),
      done: () => this.day.refresh(),
    });
  }
}

function withOneNewLess(counters: TodayCounters): TodayCounters {
  return { ...counters, newRequests: Math.max(0, counters.newRequests - 1) };
}
