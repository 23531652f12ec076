import { Component, computed, inject, input, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import type { ArtistRequestDetail } from '../../../../../contract/requests.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { pollWhileVisible } from '../../../core/server-state/polling.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { ScrollService } from '../../../core/navigation/scroll.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { DEFAULT_TIME_ZONE, toDateKey } from '../../../domain/dates/day-keys.ts';
import { unreadBadgeText } from '../../../domain/artists/badges.ts';
import { artistFitReasons, fitLevelLabel } from '../../../domain/requests/fit.ts';
import { leftDepositText } from '../../../domain/requests/proposal-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Aside } from '../../../ui/aside.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { BriefpienoSheet } from '../../../ui/briefpieno-sheet.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { FitReasons } from '../../../ui/fit-reasons.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { PhotoFrame } from '../../../ui/photo-frame.ts';
import { PhotoViewerSheet } from '../../../ui/photo-viewer-sheet.ts';
import { Photo } from '../../../ui/photo.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Spinner } from '../../../ui/spinner.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { Tr } from '../../../ui/tr.ts';
import { briefRows } from '../../../domain/brief/brief-rows.ts';
import { OtherAccount } from '../../auth/other-account.ts';
import { ArtistRequestsStore } from '../artist-requests-store.ts';
import { DeclineSheet } from '../decline-sheet.ts';
import { DepositNoteWidget } from '../deposit-note.ts';
import { RequestBrief } from '../request-brief.ts';
import {
  clientAnswerCard,
  notAcceptingText,
  referenceThumbs,
  requestClientLine,
  requestContactLinks,
  requestName,
  requestQuotes,
  requestSpecLines,
  sortFitChecks,
  strongSignalText,
} from '../request-details.ts';
import { designTakenPanel, isPassable, requestActions, requestStatusPanel } from '../request-status.ts';
import { AskSheet } from './ask-sheet.ts';
import { ProposalSheet } from './proposal-sheet.ts';

interface ShownPhotos {
  readonly urls: readonly string[];
  readonly index: number;
  readonly title: string;
}

/** A client's request with its fit and status, and everything the artist can do about it. */
@Component({
  selector: 'vl-page-artist-richiesta',
  imports: [
    Aside,
    AskSheet,
    BadgeLabel,
    BriefpienoSheet,
    Button,
    Callout,
    Card,
    DeclineSheet,
    DepositNoteWidget,
    EmptyState,
    ErrorState,
    FitReasons,
    ListGroup,
    ListRow,
    LoadingRow,
    OtherAccount,
    Photo,
    PhotoFrame,
    PhotoViewerSheet,
    ProposalSheet,
    RequestBrief,
    RouterLink,
    SectionTitle,
    Spinner,
    StickyBar,
    Tr,
  ],
  templateUrl: './request.html',
  styleUrl: './request.css',
  host: { class: 'vl-page' },
})
export class ArtistRequestPage {
  readonly id = input.required<string>();

  private readonly api = inject(ArtistApi);
  private readonly store = inject(ArtistRequestsStore);
  protected readonly back = inject(BackNavigationService);
  private readonly scroll = inject(ScrollService);

  protected readonly request = new ServerResource(() => this.api.request(this.id()));
  protected readonly detail = this.request.value;
  protected readonly sheet = signal<'si' | 'chiedi' | 'no' | 'brief' | null>(null);
  protected readonly viewer = signal<ShownPhotos | null>(null);
  protected readonly reopening = new Mutation();

  protected readonly tz = DEFAULT_TIME_ZONE;
  /** View model of the request. */
  protected readonly shown = computed(() => {
    const request = this.detail();
    if (!request) return null;
    const { strongSignal, notAcceptingMatch, sessionAt } = request;
    return {
      answer: clientAnswerCard(request),
      status: request.designTaken ? designTakenPanel() : requestStatusPanel(request),
      leftDeposits: (request.leftDeposits ?? []).map(leftDepositText),
      signals: [
        strongSignal && strongSignalText(strongSignal),
        notAcceptingMatch && notAcceptingText(notAcceptingMatch),
      ].filter((text) => text !== null),
      verdict: fitLevelLabel(request.fitLabel),
      reasons: artistFitReasons(sortFitChecks(request.checks)),
      thumbs: referenceThumbs(request),
      name: requestName(request),
      lines: requestSpecLines(request),
      quotes: requestQuotes(request),
      client: requestClientLine(request),
      unread: unreadBadgeText(request.thread.unread),
      contacts: requestContactLinks(request),
      actions: requestActions(request),
      toConfirm: request.micro === 'DATE_CHOSEN',
      day: sessionAt && toDateKey(this.tz, sessionAt),
    };
  });
  protected readonly briefRows = computed(() => {
    const request = this.detail();
    return request ? briefRows(request.brief) : [];
  });
  protected readonly isPassable = isPassable;

  constructor() {
    new InPageHistory();
    pollWhileVisible(() => this.request.refresh());
  }

  protected openSheet(sheet: 'si' | 'chiedi' | 'no' | 'brief'): void {
    this.reopening.clearError();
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

  protected setViewerIndex(index: number): void {
    this.viewer.update((viewer) => viewer && { ...viewer, index });
  }

  protected take(detail: ArtistRequestDetail): void {
    this.request.set(detail);
    this.finishAnswer();
  }

  protected onDeclined(): void {
    this.request.refresh();
    this.finishAnswer();
  }

  /** Closes the sheet and scrolls to the top, where the new status is shown. */
  private finishAnswer(): void {
    this.sheet.set(null);
    this.scroll.resetScroll();
  }

  protected reopen(): void {
    this.reopening.send(this.api.reopenRequest(this.id()), {
      task: msg('riaprire la richiesta'),
      fallback: msg('Non siamo riusciti a riaprirla. Controlla la connessione e riprova.'),
      stored: () => this.store.invalidate(),
      done: (detail) => this.take(detail),
    });
  }
}
