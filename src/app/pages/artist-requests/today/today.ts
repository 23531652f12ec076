import { Component, DestroyRef, computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router } from '@angular/router';
import { type Observable, type Subscription } from 'rxjs';
import type { ArtistAction, ArtistAttentionCard, ArtistToday } from '../../../../../contract/requests.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { BackNavigationService } from '../../../core/back-navigation.ts';
import { errorText } from '../../../core/http.ts';
import { UndoHistory } from '../../../core/undo-history.ts';
import { DEFAULT_TIME_ZONE, toDateKey } from '../../../domain/day-keys.ts';
import { translate } from '../../../domain/translate.ts';
import { Callout } from '../../../ui/callout.ts';
import { CounterTile } from '../../../ui/counter-tile.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { Failure } from '../../../ui/failure.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { ShortOffer } from '../../../ui/short-offer.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import { ArtistRequestsStore } from '../artist-requests-store.ts';
import { AttentionCard } from '../attention-card.ts';
import { artistAttentionView } from '../attention-cards.ts';
import { bulkResultLabel } from '../bulk-actions.ts';
import { type DeclineOutcome, DeclineSheet } from '../decline-sheet.ts';
import {
  TODAY_EMPTY_TEXT,
  booksOpenUntil,
  booksOpenedText,
  calendarQuery,
  resolveAttentionAction,
  todayCounterTiles,
  todayHeading,
} from './today-view.ts';

interface TodayUndo {
  readonly label: string;
  /** The request to reopen. */
  readonly id: string;
}

/** The artist's home: the day in numbers, and what needs an answer now. */
@Component({
  selector: 'vl-page-artist-oggi',
  imports: [
    AttentionCard,
    Callout,
    CounterTile,
    DeclineSheet,
    EmptyState,
    Failure,
    LoadingRow,
    SectionTitle,
    Tr,
    UndoBar,
  ],
  templateUrl: './today.html',
  styleUrl: './today.css',
})
export class ArtistTodayPage {
  private readonly api = inject(ArtistApi);
  private readonly store = inject(ArtistRequestsStore);
  private readonly router = inject(Router);
  private readonly back = inject(BackNavigationService);
  private readonly destroyRef = inject(DestroyRef);

  protected readonly data = signal<ArtistToday | null>(null);
  protected readonly loadError = signal<string | null>(null);
  protected readonly actionError = signal<string | null>(null);
  /** The card whose action runs. */
  protected readonly busyId = signal<string | null>(null);
  /** The card whose request is being declined. */
  protected readonly declining = signal<ArtistAttentionCard | null>(null);
  protected readonly undo = new ShortOffer<TodayUndo>();
  protected readonly opened = new ShortOffer<{ readonly label: string }>();

  private readonly date = computed(() => this.data()?.date ?? toDateKey(DEFAULT_TIME_ZONE, Date.now()));
  protected readonly heading = computed(() => todayHeading(this.date()));
  protected readonly cards = computed(() =>
    (this.data()?.attention ?? []).map((card) => ({ card, view: artistAttentionView(card) })),
  );
  protected readonly declineIds = computed(() => {
    const id = this.declining()?.data.submissionId;
    return id ? [id] : [];
  });
  protected readonly emptyText = TODAY_EMPTY_TEXT;
  protected readonly counters = todayCounterTiles;

  private dayLoad?: Subscription;

  constructor() {
    new UndoHistory();
    this.load();
  }

  protected load(): void {
    this.loadError.set(null);
    this.readDay((error) => {
      const fallback = translate('Non riesco a leggere la giornata. Controlla la connessione e riprova.');
      this.loadError.set(errorText(error, fallback));
    });
  }

  /** Only the latest answer counts. */
  private readDay(onFailure: (error: unknown) => void): void {
    this.dayLoad?.unsubscribe();
    this.dayLoad = this.api
      .today()
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe({ next: (day) => this.data.set(day), error: onFailure });
  }

  protected run(card: ArtistAttentionCard, action: ArtistAction | null): void {
    if (!action || this.busyId() !== null) return;
    this.actionError.set(null);
    const resolved = resolveAttentionAction(card, action);
    switch (resolved.kind) {
      case 'open-request':
        void this.router.navigate(['/artista/richieste', resolved.submissionId], {
          queryParams: this.back.from(),
        });
        break;
      case 'decline':
        this.declining.set(card);
        break;
      case 'open-books':
        this.openBooks(card);
        break;
      case 'reshelf-flash':
        this.inPlace(
          card,
          this.api.setFlashStatus(resolved.flashId, 'AVAILABLE'),
          translate('Non siamo riusciti a rimetterlo sul muro. Riprova.'),
        );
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
    this.inPlace(
      card,
      this.api.setBooks({ status: 'OPEN', until }),
      translate('Non siamo riusciti ad aprire i books. Riprova.'),
      () => this.opened.show({ label: booksOpenedText(until) }),
    );
  }

  /** What a card asked for is done without leaving the page; then the card goes. */
  private inPlace(
    { id }: ArtistAttentionCard,
    request: Observable<unknown>,
    fallback: string,
    after?: () => void,
  ): void {
    this.busyId.set(id);
    request.subscribe({
      next: () => {
        this.busyId.set(null);
        this.removeCards((card) => card.id === id);
        after?.();
      },
      error: (error: unknown) => {
        this.busyId.set(null);
        this.actionError.set(errorText(error, fallback));
      },
    });
  }

  protected changeBooks(): void {
    this.opened.take();
    void this.router.navigate(['/artista/impostazioni/books'], { queryParams: this.back.from() });
  }

  private removeCards(isGone: (card: ArtistAttentionCard) => boolean): void {
    this.data.update((day) => day && { ...day, attention: day.attention.filter((card) => !isGone(card)) });
  }

  protected onDeclined({ ids: [id], kind, passedTo }: DeclineOutcome): void {
    this.declining.set(null);
    this.store.invalidate();
    this.removeCards(({ data }) => data.submissionId === id);
    this.data.update((day) => day && { ...day, counters: withOneNewLess(day.counters) });
    const label =
      kind === 'passed' && passedTo
        ? translate('Passata a {name}', { name: passedTo })
        : bulkResultLabel('decline', 1);
    this.undo.show({ label, id });
    this.readDay(() => undefined);
  }

  protected undoDecline(): void {
    const offer = this.undo.take();
    if (!offer) return;
    this.api.reopenRequest(offer.id).subscribe({
      next: () => {
        this.store.invalidate();
        this.load();
      },
      error: (error: unknown) => {
        const fallback = translate(
          'Non siamo riusciti ad annullare. La trovi in Richieste, tra le declinate.',
        );
        this.actionError.set(errorText(error, fallback));
      },
    });
  }
}

function withOneNewLess(counters: ArtistToday['counters']): ArtistToday['counters'] {
  return { ...counters, newRequests: Math.max(0, counters.newRequests - 1) };
}
