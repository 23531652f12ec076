import { Component, DestroyRef, type OnInit, computed, inject, input, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { RouterLink } from '@angular/router';
import type { Subscription } from 'rxjs';
import type { ArtistRequestDetail } from '../../../../../contract/requests.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { BackNavigationService } from '../../../core/back-navigation.ts';
import { errorText, isMissingError } from '../../../core/http.ts';
import { ScrollService } from '../../../core/scroll.ts';
import { UndoHistory } from '../../../core/undo-history.ts';
import { DEFAULT_TIME_ZONE } from '../../../domain/day-keys.ts';
import { artistFitReasons, fitLevelLabel } from '../../../domain/fit.ts';
import { translate } from '../../../domain/translate.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { BriefpienoSheet } from '../../../ui/briefpieno-sheet.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { Failure } from '../../../ui/failure.ts';
import { FitReasons } from '../../../ui/fit-reasons.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { PhotoFrame } from '../../../ui/photo-frame.ts';
import { PhotoViewerSheet } from '../../../ui/photo-viewer-sheet.ts';
import { Photo } from '../../../ui/photo.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Spinner } from '../../../ui/spinner.ts';
import { Tr } from '../../../ui/tr.ts';
import { briefRows } from '../../client-brief/brief-rows.ts';
import { unreadBadgeText } from '../artist-conversation.ts';
import { ArtistRequestsStore } from '../artist-requests-store.ts';
import { DeclineSheet } from '../decline-sheet.ts';
import { RequestBrief } from '../request-brief.ts';
import {
  clientAnswerCard,
  notAcceptingText,
  referenceThumbs,
  requestClientLine,
  requestContactLinks,
  requestQuotes,
  requestSpecLines,
  sortFitChecks,
  strongSignalText,
} from '../request-details.ts';
import { isPassable, requestActions, requestStatusPanel } from '../request-status.ts';
import { AskSheet } from './ask-sheet.ts';
import { ProposalSheet } from './proposal-sheet.ts';

interface ShownPhotos {
  readonly urls: readonly string[];
  readonly index: number;
  readonly title: string;
}

/** What a client wants, how well it fits, where it stands, and everything the artist can answer. */
@Component({
  selector: 'vl-one-request',
  imports: [
    AskSheet,
    BadgeLabel,
    BriefpienoSheet,
    Button,
    Callout,
    Card,
    DeclineSheet,
    EmptyState,
    Failure,
    FitReasons,
    ListGroup,
    ListRow,
    LoadingRow,
    Photo,
    PhotoFrame,
    PhotoViewerSheet,
    ProposalSheet,
    RequestBrief,
    RouterLink,
    SectionTitle,
    Spinner,
    Tr,
  ],
  templateUrl: './one-request.html',
  styleUrl: './one-request.css',
})
export class OneRequest implements OnInit {
  readonly id = input.required<string>();

  private readonly api = inject(ArtistApi);
  private readonly store = inject(ArtistRequestsStore);
  private readonly back = inject(BackNavigationService);
  private readonly scroll = inject(ScrollService);
  private readonly destroyRef = inject(DestroyRef);
  /** The query with which the next page leads back here. */
  protected readonly origin = computed(() => this.back.from());

  protected readonly view = signal<'loading' | 'ready' | 'missing' | 'error'>('loading');
  protected readonly detail = signal<ArtistRequestDetail | null>(null);
  protected readonly sheet = signal<'si' | 'chiedi' | 'no' | 'brief' | null>(null);
  protected readonly viewer = signal<ShownPhotos | null>(null);
  protected readonly reopening = signal(false);
  protected readonly actionError = signal<string | null>(null);

  protected readonly tz = DEFAULT_TIME_ZONE;
  /** The request in words. */
  protected readonly shown = computed(() => {
    const request = this.detail();
    if (!request) return null;
    const { strongSignal, notAcceptingMatch } = request;
    return {
      answer: clientAnswerCard(request),
      status: requestStatusPanel(request),
      signals: [
        strongSignal && strongSignalText(strongSignal),
        notAcceptingMatch && notAcceptingText(notAcceptingMatch),
      ].filter((text) => text !== null),
      verdict: fitLevelLabel(request.fitLabel),
      reasons: artistFitReasons(sortFitChecks(request.checks)),
      thumbs: referenceThumbs(request),
      lines: requestSpecLines(request),
      quotes: requestQuotes(request),
      client: requestClientLine(request),
      unread: unreadBadgeText(request.thread.unread),
      contacts: requestContactLinks(request),
      actions: requestActions(request),
    };
  });
  protected readonly briefRows = computed(() => {
    const request = this.detail();
    return request ? briefRows(request.brief) : [];
  });
  protected readonly declineIds = computed(() => {
    const request = this.detail();
    return request ? [request.id] : [];
  });
  protected readonly passable = computed(() => {
    const request = this.detail();
    return request !== null && isPassable(request.state);
  });

  private detailLoad?: Subscription;

  constructor() {
    new UndoHistory();
  }

  ngOnInit(): void {
    this.load();
  }

  /** Quietly, what is shown stays until something newer can take its place. */
  protected load(quiet = false): void {
    if (!quiet) this.view.set('loading');
    this.detailLoad?.unsubscribe();
    this.detailLoad = this.api
      .request(this.id())
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe({
        next: (detail) => {
          this.detail.set(detail);
          this.view.set('ready');
        },
        error: (error: unknown) => {
          if (quiet && this.detail()) return;
          this.view.set(isMissingError(error) ? 'missing' : 'error');
        },
      });
  }

  protected openSheet(sheet: 'si' | 'chiedi' | 'no' | 'brief'): void {
    this.actionError.set(null);
    this.sheet.set(sheet);
  }

  protected showAnswerPhotos(index: number): void {
    const urls = this.shown()?.answer?.photos ?? [];
    this.viewer.set({ urls, index, title: translate('La sua risposta') });
  }

  protected showReferences(index: number): void {
    const urls = (this.shown()?.thumbs ?? []).map(({ url }) => url);
    this.viewer.set({ urls, index, title: translate('Reference') });
  }

  protected turnTo(index: number): void {
    this.viewer.update((viewer) => viewer && { ...viewer, index });
  }

  /** What the server answered to the artist's own doing is the newest there is. */
  protected take(detail: ArtistRequestDetail): void {
    this.detailLoad?.unsubscribe();
    this.detail.set(detail);
    this.finishAnswer();
  }

  protected onDeclined(): void {
    this.finishAnswer();
    this.load(true);
  }

  /** Where the request stands now is told at the top. */
  private finishAnswer(): void {
    this.sheet.set(null);
    this.store.invalidate();
    this.scroll.resetScroll();
  }

  protected reopen(): void {
    if (this.reopening()) return;
    this.reopening.set(true);
    this.actionError.set(null);
    this.api
      .reopenRequest(this.id())
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe({
        next: (detail) => {
          this.reopening.set(false);
          this.take(detail);
        },
        error: (error: unknown) => {
          this.reopening.set(false);
          const fallback = translate('Non siamo riusciti a riaprirla. Controlla la connessione e riprova.');
          this.actionError.set(errorText(error, fallback));
        },
      });
  }
}
